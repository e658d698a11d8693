/** Draws a text box from its entries. It keeps its upper left corner and grows until the whole text shows. */

import {
  fill,
  type PDFDict,
  type PDFDocument,
  type PDFOperator,
  type PDFPage,
  PDFString,
  rectangle,
  setFillingRgbColor,
  stroke,
} from '@cantoo/pdf-lib';
import { formatPdfNumber } from '../../pdf/content/content-write.ts';
import { pageRotation } from '../../pdf/drawing/page-placement.ts';
import { letterMeasure } from '../../pdf/fonts/letter-widths.ts';
import { embedMatchingFont } from '../../pdf/fonts/standard-fonts.ts';
import { hexToRgb, type Rgb } from '../../pdf/geometry/colors.ts';
import { cropRect } from '../../pdf/geometry/crop-rect.ts';
import { invertMatrix, type Matrix, type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, type Rect } from '../../pdf/geometry/rect.ts';
import { entryAt, numberAt } from '../../pdf/objects/dict-entries.ts';
import { wrapText } from '../../pdf/text/wrap-text.ts';
import { typeFor } from '../../pdf/typesetting/mixed-text.ts';
import {
  borderWidthOf,
  colorAt,
  colorOfParts,
  innerRectOf,
  numbersOf,
  pointsOf,
  rectOf,
  setEntries,
  textOf,
  turnOf,
} from './annotation-entries.ts';
import { BLACK, path, pen, setAppearance, textAt, uprightIn } from './drawing.ts';
import { arrowHead } from './shapes.ts';

/** In text sizes, as the view's own editor sets its lines. */
const LINE_STEP = 1.35;
const USUAL_SIZE = 12;

const FILL_COLOR = /(?:^|\s)((?:[\d.]+\s+){1,4})(?:rg|g|k)(?=\s|\/|$)/;
const LINE_COLOR = /(?:^|\s)((?:[\d.]+\s+){1,4})(?:RG|G|K)(?=\s|\/|$)/;

function colorIn(operators: string, kind: RegExp): Rgb | undefined {
  const parts = kind.exec(operators)?.[1].trim().split(/\s+/);
  return parts && colorOfParts(parts.map((part) => Number(part) || 0));
}

/** Where there is a style sheet (DS), it names the text's size and colour, and DA that of the frame. */
export function freeTextStyle(annot: PDFDict): { color: Rgb; frameColor: Rgb; size: number } {
  const operators = textOf(annot, 'DA');
  const sheet = textOf(annot, 'DS');
  const styled = /(?:^|[;\s])color:\s*(#[0-9a-f]{6})/i.exec(sheet)?.[1];
  const styledSize = /(?:^|[;\s])font(?:-size)?:[^;]*?([\d.]+)pt/i.exec(sheet)?.[1];
  const named = colorIn(operators, FILL_COLOR) ?? BLACK;
  const size = Number(styledSize ?? /([\d.]+)\s+Tf/.exec(operators)?.[1]) || USUAL_SIZE;
  return { color: styled ? hexToRgb(styled) : named, frameColor: colorIn(operators, LINE_COLOR) ?? named, size };
}

export function defaultAppearance(color: Rgb, size = USUAL_SIZE): string {
  return `/Helv ${formatPdfNumber(size)} Tf ${color.map(formatPdfNumber).join(' ')} rg`;
}

export function setFreeTextColor(annot: PDFDict, color: Rgb): void {
  setEntries(annot, {
    DA: PDFString.of(defaultAppearance(color, freeTextStyle(annot).size)),
    DS: undefined,
    RC: undefined,
  });
}

/** Points that bare text keeps from the page's edge, as it does while it is written. */
const MARGIN = 7;

/** From the box's left edge to the page's right one, as the text runs. */
function roomOnPage(page: PDFPage, box: Matrix): number {
  const [x1, y1, x2, y2] = cropRect(page);
  const corners: Point[] = [
    [x1, y1],
    [x2, y2],
  ];
  return Math.max(...corners.map((corner) => transformPoint(invertMatrix(box), corner)[0]));
}

/** The margins around the box, which hold a callout's line, stay. */
function resizeBox(annot: PDFDict, box: Rect): void {
  const outer = boundingRect(pointsOf([...rectOf(annot), ...box]));
  const margins = [box[0] - outer[0], box[1] - outer[1], outer[2] - box[2], outer[3] - box[3]];
  setEntries(annot, { Rect: outer, RD: entryAt(annot, 'RD') && margins });
}

function calloutOf(annot: PDFDict, color: Rgb, width: number): PDFOperator[] {
  const points = pointsOf(numbersOf(annot, 'CL'));
  if (points.length < 2) return [];
  const head = String(entryAt(annot, 'LE')).includes('Arrow') ? arrowHead(points[1], points[0], width) : [];
  return [...pen(color, width), ...path(points), ...head, stroke()];
}

export async function drawFreeText(doc: PDFDocument, annot: PDFDict, page: PDFPage): Promise<void> {
  const text = textOf(annot, 'Contents');
  const { color, frameColor, size } = freeTextStyle(annot);
  const own = await embedMatchingFont(doc, { family: 'sans', bold: false, italic: false }, text);
  // Many readers show no text box that comes without its look, and none has the same signs.
  const type = typeFor(doc, own, text);
  const { font, mixed } = type ?? { font: own };
  const widthOf = mixed ? (line: string) => font.widthOfTextAtSize(line, 1) : letterMeasure(font);
  const measure = (line: string) => widthOf(line.replace(/\s/g, ' ')) * size;
  const background = colorAt(annot, 'C');
  const border = borderWidthOf(annot, 0);
  const padding = border > 0 || background ? border + 2 : 0;
  const rotation = turnOf(annot, pageRotation(page));

  const old = uprightIn(innerRectOf(annot), rotation);
  // A box that shows keeps its width; bare text runs on nearly to the edge of the page.
  const edge = roomOnPage(page, old.matrix);
  const room = padding || old.width > edge + MARGIN ? old.width - 2 * padding : edge - MARGIN;
  const lines = wrapText(text, measure, Math.max(room, size));
  const width = lines.reduce((widest, line) => Math.max(widest, measure(line) + 2 * padding), old.width);
  const height = Math.max(old.height, lines.length * LINE_STEP * size + 2 * padding);
  const corners: Point[] = [
    [0, old.height],
    [width, old.height - height],
  ];
  const box = boundingRect(corners.map((corner) => transformPoint(old.matrix, corner)));
  resizeBox(annot, box);

  const frame = rectangle(border / 2, border / 2, width - border, height - border);
  // 0 is left, 1 centred, 2 right.
  const alignment = Math.min(2, Math.max(0, numberAt(annot, 'Q') ?? 0)) / 2;
  const placed = lines.map((line, index) => ({
    encoded: font.encodeText(line.replace(/\s/g, ' ')),
    x: padding + (width - 2 * padding - measure(line)) * alignment,
    y: height - padding - size * (1 + index * LINE_STEP),
  }));
  const letters = mixed?.draw(placed, size, color) ?? {
    operators: placed.flatMap(({ encoded, x, y }) => textAt([x, y], encoded, 'F1', size)),
    resources: { Font: { F1: font.ref } },
  };
  const drawing = [
    ...calloutOf(annot, frameColor, border || 1),
    uprightIn(box, rotation).transform,
    ...(background ? [setFillingRgbColor(...background), frame, fill()] : []),
    ...(border > 0 ? [...pen(frameColor, border), frame, stroke()] : []),
    setFillingRgbColor(...color),
    ...letters.operators,
  ];
  setEntries(annot, { Rotate: rotation || undefined });
  // Without the fonts of a device, readers do better with their own.
  if (type) setAppearance(doc, annot, drawing, letters.resources);
  else setEntries(annot, { AP: undefined });
}
