/**
 * Replaces text that a page already has. The old glyphs are taken out of the page's content, everything else stays byte
 * for byte, and the new text is drawn where the old one began: in the page's own font whenever that can show it.
 */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { isolateAndAppend, preparePageDrawing, writePageContent } from '../../pdf/content/page-content.ts';
import { type PageRuns, readPageRuns } from '../../pdf/content/page-runs.ts';
import { colorToRgb, type TextRun } from '../../pdf/content/text-runs.ts';
import { type FontStyle, standardFontStyle } from '../../pdf/fonts/standard-fonts.ts';
import type { Rgb } from '../../pdf/geometry/colors.ts';
import { drawLineText, drawRichText } from '../rich-text/draw-rich-text.ts';
import { textWidth } from '../rich-text/rich-layout.ts';
import { type RichRun, runFont, runsDifferFromStyle, type TextStyle } from '../rich-text/rich-runs.ts';
import { fontFor, textInPageFonts } from './page-font-text.ts';
import { type ParagraphFrame, type ParagraphLayout, paragraphFrame, sortLines } from './paragraph-frame.ts';
import { assertTextEditable, blankTextRuns } from './run-blanking.ts';
import { encodeInRun, measureInRun, type PlacedLine, textBlockInRunFont } from './run-text-block.ts';
import { type LineAnchor, offsetAlongLine, type RunPart, runsOnLine, seenSize } from './run-tools.ts';

export type { ParagraphLayout };

/** Whatever is set here makes the new text leave the page's own font. */
export interface StyleOverride {
  font?: FontStyle;
  size?: number;
  color?: Rgb;
}

/** Replaces one line on a page (0-based); a blank text deletes it. */
export async function replaceLineText(
  document: PDFDocument,
  pageIndex: number,
  anchor: LineAnchor,
  text: string,
  override: StyleOverride = {},
): Promise<void> {
  const old = takeOutLines(document, pageIndex, [anchor]);
  const { page, content, first } = old;
  const line = text.replace(/[\t\n\v\f\r]+/g, ' ');
  const shown = line.trim() && !isSet(override) ? encodeInRun(first.run, line) : null;
  if (shown) {
    const placed = [{ shown, ...offsetFromRun(first) }];
    writePageContent(document, page, isolateAndAppend(content, textBlockInRunFont(first.run, placed)));
  } else if (line.trim() && !isSet(override)) {
    await replaceParagraphText(document, pageIndex, [anchor], line, {}, { wrap: false });
  } else if (line.trim()) {
    const style = styleOf(first, anchor, override);
    const font = await fontFor(document, style.font, line);
    preparePageDrawing(document, page, content);
    drawLineText(page, first.origin, { ...style, text: line, font }, angleOf(anchor));
  } else writePageContent(document, page, content);
}

/**
 * Replaces the lines as one paragraph, which wraps at their width; a blank text deletes them. `marks` are raised or
 * lowered lines among them that go as well.
 */
export async function replaceParagraphText(
  document: PDFDocument,
  pageIndex: number,
  anchors: readonly LineAnchor[],
  text: string,
  override: StyleOverride = {},
  layout: ParagraphLayout = {},
  runs?: readonly RichRun[],
  marks: readonly LineAnchor[] = [],
): Promise<void> {
  if (anchors.length === 0) return;
  const lines = sortLines(anchors);
  const [top] = lines;
  const { page, pageRuns, content, first, parts } = takeOutLines(document, pageIndex, lines, marks);
  if (!text.trim()) return writePageContent(document, page, content);

  const style = styleOf(first, top, override);
  const frame = paragraphFrame(lines, first, layout);
  const { align, leading, width } = frame;
  const styled = runs && runsDifferFromStyle(runs, style);
  if (!isSet(override)) {
    const base = withEvenSpacing(first.run, parts);
    const placed = !styled && align !== 'justify' && placeInRunFont(base, text, frame);
    const fonts = { page, base, old: parts.map((part) => part.run), runs: pageRuns.runs };
    const block = placed
      ? textBlockInRunFont(base, placed)
      : await textInPageFonts(document, fonts, runs ?? [{ text }], style, frame);
    return writePageContent(document, page, isolateAndAppend(content, block));
  }

  const angle = angleOf(top);
  if (styled) for (const run of runs) await fontFor(document, runFont(run, style), run.text);
  const font = await fontFor(document, style.font, styled ? '' : text);
  const measure = (line: string) => textWidth(font, line, style.size);
  preparePageDrawing(document, page, content);
  if (styled || align) {
    const room = align ? width : frame.room(measure);
    const box = { width: Number.isFinite(room) ? room : undefined, leading: leading / style.size, align };
    return drawRichText(document, pageIndex, frame.start, runs ?? [{ text }], style, angle, box);
  }
  frame.wrap(text, measure).forEach((line, index) => {
    if (line) drawLineText(page, frame.lineStart(index, measure(line)), { ...style, text: line, font }, angle);
  });
}

/** The text's lines in the font of the run, or nothing when that lacks a character. */
function placeInRunFont(run: TextRun, text: string, frame: ParagraphFrame): PlacedLine[] | undefined {
  const encode = (line: string) => encodeInRun(run, line) ?? encodeInRun(run, line.replace(/\s/g, ' '));
  if (!encode(text.replace(/\s+/g, ' '))) return undefined;
  const measure = (line: string) => measureInRun(run, encode(line) ?? []);
  return frame.wrap(text, measure).flatMap((line, index) => {
    const shown = line ? encode(line) : null;
    if (!shown) return [];
    const [x, y] = frame.lineStart(index, measureInRun(run, shown));
    return [{ shown, dx: x - run.origin[0], dy: y - run.origin[1] }];
  });
}

interface TakenOut {
  page: PDFPage;
  pageRuns: PageRuns;
  /** The page's content without the glyphs of the lines. */
  content: Uint8Array;
  parts: RunPart[];
  /** What the first line, or failing that any line, begins with. */
  first: RunPart;
}

/** Changes nothing yet: whatever can't be edited is refused before anything is written. */
function takeOutLines(
  document: PDFDocument,
  pageIndex: number,
  lines: readonly LineAnchor[],
  marks: readonly LineAnchor[] = [],
): TakenOut {
  const page = document.getPage(pageIndex);
  const pageRuns = readPageRuns(document, page);
  const lineParts = lines.map((line) => runsOnLine(pageRuns, line));
  const parts = lineParts.flat();
  assertTextEditable(parts);
  const [top] = lines;
  const candidates = lineParts[0].length > 0 ? lineParts[0] : parts;
  const first = candidates.reduce((a, b) => (offsetAlongLine(b, top) < offsetAlongLine(a, top) ? b : a));
  const gone = [...parts, ...marks.flatMap((mark) => runsOnLine(pageRuns, mark))];
  return { page, pageRuns, parts, first, content: blankTextRuns(pageRuns.content, pageRuns.ops, gone) };
}

function isSet({ font, size, color }: StyleOverride): boolean {
  return font !== undefined || size !== undefined || color !== undefined;
}

function styleOf({ run }: RunPart, anchor: LineAnchor, override: StyleOverride): TextStyle {
  return {
    font: override.font ?? standardFontStyle(run.info),
    size: override.size ?? seenSize(run, anchor.size),
    color: override.color ?? colorToRgb(run.fill),
  };
}

function offsetFromRun({ run, origin }: RunPart): Pick<PlacedLine, 'dx' | 'dy'> {
  return { dx: origin[0] - run.origin[0], dy: origin[1] - run.origin[1] };
}

function angleOf({ dir }: LineAnchor): number {
  return (Math.atan2(dir[1], dir[0]) * 180) / Math.PI;
}

/** Justified lines each have their own spacing. New lines break elsewhere, so they take none of it. */
function withEvenSpacing(run: TextRun, parts: readonly RunPart[]): TextRun {
  const even = (key: 'charSpacing' | 'wordSpacing') =>
    parts.every((part) => part.run[key] === run[key]) ? run[key] : 0;
  return { ...run, charSpacing: even('charSpacing'), wordSpacing: even('wordSpacing') };
}
