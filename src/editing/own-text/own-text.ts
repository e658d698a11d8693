/**
 * Text that the program adds to a page stays editable: it stands in marked content whose properties hold everything
 * needed to open it again. Other programs just see text.
 */

import { type PDFDocument, PDFName, PDFOperator, PDFOperatorNames } from '@cantoo/pdf-lib';
import { indexOfText } from '../../formats/bytes.ts';
import type { ContentOperand } from '../../pdf/content/content-lexer.ts';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { formatPdfNumber, serializeOperand } from '../../pdf/content/content-write.ts';
import { findMarkedSpans } from '../../pdf/content/marked-spans.ts';
import { dictEntry, operandFlag, operandNumber, operandText } from '../../pdf/content/operands.ts';
import {
  preparePageDrawing,
  readPageContent,
  spliceContent,
  writePageContent,
} from '../../pdf/content/page-content.ts';
import { dropUnusedResources, letterShapesIn } from '../../pdf/content/unused-resources.ts';
import type { FontFamily } from '../../pdf/fonts/standard-fonts.ts';
import { cropRect } from '../../pdf/geometry/crop-rect.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { drawPlainText, drawRichText, unbrokenWidth } from '../rich-text/draw-rich-text.ts';
import {
  mergeRuns,
  parseRuns,
  type RichRun,
  runsDifferFromStyle,
  runsText,
  type TextAlignment,
  type TextLayout,
  type TextStyle,
} from '../rich-text/rich-runs.ts';
import { roomBelow, widestLine } from './text-room.ts';

/** Key of the program's own marked content; texts have the value `Text`, page marks others. */
const OWN_TEXT_MARK = 'PARVELA';

export interface OwnText {
  /** Unique on its page; copies of a page hold the same ids. */
  id: string;
  /** 1-based. */
  page: number;
  text: string;
  /** Start of the first baseline. */
  x: number;
  y: number;
  style: TextStyle;
  /** Degrees, counter-clockwise. */
  angle: number;
  layout: TextLayout;
  /** Only for text with more than one look. */
  runs?: RichRun[];
}

/** An own text with its byte range in the page's content. */
export interface OwnTextSpan extends OwnText {
  start: number;
  end: number;
}

export interface OwnTextChanges {
  text?: string;
  x?: number;
  y?: number;
  style?: Partial<TextStyle>;
  layout?: TextLayout;
  /** null makes the text plain. */
  runs?: RichRun[] | null;
}

export function randomId(): string {
  return Math.random().toString(36).slice(2, 10);
}

/** Draws the text above everything else on the page (0-based) and gives its id. */
export async function addOwnText(
  document: PDFDocument,
  pageIndex: number,
  point: Point,
  text: string,
  style: TextStyle,
  angle = 0,
  id = randomId(),
  wantedLayout: TextLayout = {},
  runs?: readonly RichRun[],
): Promise<string> {
  const page = document.getPage(pageIndex);
  const styled = runs && runsDifferFromStyle(runs, style) ? mergeRuns(runs) : undefined;
  const plain = styled ? runsText(styled) : text;
  const layout = { ...wantedLayout };
  if (!layout.width) {
    const widest = widestLine(cropRect(page), point, angle, style.size);
    const isTooWide = (await unbrokenWidth(document, styled ?? [{ text: plain }], style)) > widest;
    if (isTooWide) layout.width = Math.floor(widest * 10) / 10;
  }
  preparePageDrawing(document, page);
  const properties = writeProperties({ id, text: plain, x: point[0], y: point[1], style, angle, layout, runs: styled });
  page.pushOperators(PDFOperator.of(PDFOperatorNames.BeginMarkedContentSequence, [PDFName.of('Span'), properties]));
  const depth = styled
    ? await drawRichText(document, pageIndex, point, styled, style, angle, layout)
    : await drawPlainText(document, pageIndex, point, plain, style, angle, layout);
  if (depth > roomBelow(cropRect(page), point, angle)) {
    throw new Error('Der Text reicht über den unteren Rand der Seite. Kürze ihn, oder schiebe ihn nach oben.');
  }
  page.pushOperators(PDFOperator.of(PDFOperatorNames.EndMarkedContent));
  return id;
}

function writeProperties({ id, text, x, y, style, angle, layout, runs }: Omit<OwnText, 'page'>): string {
  const { font, size, color } = style;
  const name = (value: string) => serializeOperand({ type: 'name', value });
  const entries: [key: string, value: string | undefined | false][] = [
    [OWN_TEXT_MARK, '/Text'],
    ['ID', /^\w*$/.test(id) ? `(${id})` : String(pdfText(id))],
    ['Text', String(pdfText(text))],
    ['X', formatPdfNumber(x)],
    ['Y', formatPdfNumber(y)],
    ['Size', formatPdfNumber(size)],
    ['Family', name(font.family)],
    ['Bold', String(font.bold)],
    ['Italic', String(font.italic)],
    ['Color', `[${color.map(formatPdfNumber).join(' ')}]`],
    ['Angle', formatPdfNumber(angle)],
    ['W', !!layout.width && formatPdfNumber(layout.width)],
    ['L', !!layout.leading && formatPdfNumber(layout.leading)],
    ['Align', layout.align && name(layout.align)],
    ['Rich', runs && String(pdfText(JSON.stringify(runs)))],
  ];
  return `<<${entries.flatMap(([key, value]) => (value ? [`/${key} ${value}`] : [])).join(' ')}>>`;
}

/** The own texts of one page (0-based), in the order in which they end in its content. */
export function readOwnTexts(document: PDFDocument, pageIndex: number): OwnTextSpan[] {
  const content = readPageContent(document, document.getPage(pageIndex));
  // Most pages have none, and searching is far quicker than parsing.
  if (indexOfText(content, OWN_TEXT_MARK) < 0) return [];
  const spans = findMarkedSpans(parseContentOps(content), (properties) => readProperties(properties, pageIndex + 1));
  return spans.map(({ value, start, end }) => ({ ...value, start, end }));
}

function readProperties(properties: readonly [string, ContentOperand][], page: number): OwnText | undefined {
  const entry = (key: string) => dictEntry(properties, key);
  const oneOf = <T extends string>(key: string, names: readonly T[]) => {
    const operand = entry(key);
    return names.find((name) => operand?.type === 'name' && operand.value === name);
  };
  if (!oneOf(OWN_TEXT_MARK, ['Text'])) return undefined;
  const color = entry('Color');
  const channel = (index: number) => (color?.type === 'array' ? operandNumber(color.items[index]) : 0);
  const family = oneOf<FontFamily>('Family', ['sans', 'serif', 'mono']) ?? 'sans';
  const width = operandNumber(entry('W'));
  const leading = operandNumber(entry('L'));
  const align = oneOf<TextAlignment>('Align', ['center', 'right', 'justify']);
  const runs = parseRuns(operandText(entry('Rich')));
  return {
    id: operandText(entry('ID')),
    page,
    text: operandText(entry('Text')),
    x: operandNumber(entry('X')),
    y: operandNumber(entry('Y')),
    style: {
      font: { family, bold: operandFlag(entry('Bold')), italic: operandFlag(entry('Italic')) },
      size: operandNumber(entry('Size'), 11),
      color: [channel(0), channel(1), channel(2)],
    },
    angle: operandNumber(entry('Angle')),
    layout: { ...(width && { width }), ...(leading && { leading }), ...(align && { align }) },
    ...(runs && { runs }),
  };
}

/** Whether the operation opens one of these texts. */
export function isOwnTextMark({ operands: [, properties] }: ContentOp): boolean {
  return properties?.type === 'dict' && readProperties(properties.entries, 0) !== undefined;
}

/** Only what the texts know of themselves; how they are drawn is up to the caller. */
function rewriteOwnTexts(content: Uint8Array, change: (own: OwnText) => OwnText): Uint8Array {
  if (indexOfText(content, OWN_TEXT_MARK) < 0) return content;
  const edits = parseContentOps(content).flatMap(({ operator, operands: [, properties], start, end }) => {
    const own = operator === 'BDC' && properties?.type === 'dict' && readProperties(properties.entries, 0);
    return own ? [{ start, end, text: `/Span ${writeProperties(change(own))} BDC` }] : [];
  });
  return spliceContent(content, edits);
}

/**
 * For a page that is drawn larger or smaller: the texts know their new places and sizes. Without that, they would jump
 * back when they are edited, and off a smaller page.
 */
export function scaleOwnTexts(content: Uint8Array, factor: number): Uint8Array {
  return rewriteOwnTexts(content, (own) => {
    const { x, y, style, layout, runs } = own;
    return {
      ...own,
      x: x * factor,
      y: y * factor,
      style: { ...style, size: style.size * factor },
      layout: { ...layout, width: layout.width && layout.width * factor },
      runs: runs?.map((run) => ({ ...run, size: run.size && run.size * factor })),
    };
  });
}

/** For texts that were moved with all that stands around them. */
export function placeOwnTexts(content: Uint8Array, placeOf: (old: Point) => Point): Uint8Array {
  return rewriteOwnTexts(content, (own) => {
    const [x, y] = placeOf([own.x, own.y]);
    return { ...own, x, y };
  });
}

/** The own texts of the whole document, page by page. */
export function listOwnTexts(document: PDFDocument): OwnText[] {
  return document
    .getPageIndices()
    .flatMap((pageIndex) => readOwnTexts(document, pageIndex).map(({ start: _start, end: _end, ...text }) => text));
}

/** False when the page (0-based) has no such text. */
export function deleteOwnText(document: PDFDocument, pageIndex: number, id: string): boolean {
  return cutOwnText(document, pageIndex, id) !== undefined;
}

function cutOwnText(document: PDFDocument, pageIndex: number, id: string): OwnText | undefined {
  const span = readOwnTexts(document, pageIndex).find((text) => text.id === id);
  if (!span) return undefined;
  const page = document.getPage(pageIndex);
  const { start, end } = span;
  const content = readPageContent(document, page);
  const shapes = letterShapesIn(document, page, content.subarray(start, end));
  writePageContent(document, page, spliceContent(content, [{ start, end, text: '' }]));
  if (shapes.length > 0) dropUnusedResources(document, new Set(shapes));
  return span;
}

/** Writes the text anew above everything else on the page; a blank one is only removed. False when it isn't there. */
export async function updateOwnText(
  document: PDFDocument,
  pageIndex: number,
  id: string,
  changes: OwnTextChanges,
): Promise<boolean> {
  const old = cutOwnText(document, pageIndex, id);
  if (!old) return false;
  const text = changes.text ?? old.text;
  if (!text.trim()) return true;
  const point: Point = [changes.x ?? old.x, changes.y ?? old.y];
  const style = { ...old.style, ...changes.style };
  const keptRuns = changes.text === undefined ? old.runs : undefined;
  const runs = changes.runs === null ? undefined : (changes.runs ?? keptRuns);
  await addOwnText(document, pageIndex, point, text, style, old.angle, id, changes.layout ?? old.layout, runs);
  return true;
}
