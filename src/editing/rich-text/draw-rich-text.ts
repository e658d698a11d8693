/** Draws new text on a page: styled runs or plain text, in lines, aligned and turned. */

import {
  concatTransformationMatrix,
  degrees,
  drawText,
  type PDFDocument,
  type PDFFont,
  type PDFName,
  type PDFPage,
  popGraphicsState,
  pushGraphicsState,
  rgb,
} from '@cantoo/pdf-lib';
import { canEncode, embedMatchingFont, type FontStyle } from '../../pdf/fonts/standard-fonts.ts';
import type { Rgb } from '../../pdf/geometry/colors.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { wrapText } from '../../pdf/text/wrap-text.ts';
import { MixedText } from '../../pdf/typesetting/mixed-text.ts';
import { assertDrawable, drawableText } from './drawable-text.ts';
import { breakRunsIntoLines, lineSpaceCount, lineWidth, type PlacedPiece, textWidth } from './rich-layout.ts';
import {
  DEFAULT_LEADING,
  mergeRuns,
  type RichRun,
  runFont,
  runSize,
  type TextLayout,
  type TextStyle,
} from './rich-runs.ts';

const fontKeys = new WeakMap<PDFPage, Map<PDFFont, PDFName>>();

/** The page's resource name of a font: the library would add a new one for every word. */
export function fontKey(page: PDFPage, font: PDFFont): PDFName {
  let keys = fontKeys.get(page);
  if (!keys) {
    keys = new Map();
    fontKeys.set(page, keys);
  }
  let key = keys.get(font);
  if (!key) {
    key = page.node.newFontDictionary(font.name, font.ref);
    keys.set(font, key);
  }
  return key;
}

interface LineText {
  text: string;
  font: PDFFont;
  size: number;
  color: Rgb;
}

/** With letters of the device's fonts among those of the program's. False for an ordinary font. */
function drawMixedText(page: PDFPage, [x, y]: Point, { text, font, size, color }: LineText, angle: number): boolean {
  const mixed = mixedTexts.get(font);
  if (!mixed) return false;
  const [cos, sin] = [Math.cos((angle * Math.PI) / 180), Math.sin((angle * Math.PI) / 180)];
  page.pushOperators(pushGraphicsState(), concatTransformationMatrix(cos, sin, -sin, cos, x, y));
  mixed.drawOn(page, [{ encoded: font.encodeText(text), x: 0, y: 0 }], size, clamped(color));
  page.pushOperators(popGraphicsState());
  return true;
}

/** One piece of text without line breaks, from its baseline start. */
function drawLineText(page: PDFPage, [x, y]: Point, { text, font, size, color }: LineText, angle: number): void {
  if (drawMixedText(page, [x, y], { text, font, size, color }, angle)) return;
  const look = { color: rgb(...clamped(color)), font: fontKey(page, font), size };
  const turn = { rotate: degrees(angle), xSkew: degrees(0), ySkew: degrees(0) };
  page.pushOperators(...drawText(font.encodeText(text), { ...look, ...turn, x, y }));
}

/** The library refuses channels outside 0 to 1, which files may hold. */
function clamped([red, green, blue]: Rgb): Rgb {
  const clamp = (channel: number) => Math.min(1, Math.max(0, channel || 0));
  return [clamp(red), clamp(green), clamp(blue)];
}

const mixedTexts = new WeakMap<PDFFont, MixedText>();

/** The text as it is drawn, and a font that has all of it. */
async function withFont(document: PDFDocument, style: FontStyle, typed: string) {
  const text = drawableText(typed);
  const font = await embedMatchingFont(document, style, text);
  const mixed = canEncode(font, text.replaceAll('\n', '')) ? undefined : MixedText.with(document, font);
  if (!mixed) assertDrawable(font, text);
  else mixedTexts.set(mixed.font, mixed);
  return { text, font: mixed?.font ?? font };
}

/** `start` is where the first baseline begins. Gives how far below it the last one with text lies. */
export async function drawPlainText(
  document: PDFDocument,
  pageIndex: number,
  start: Point,
  typed: string,
  style: TextStyle,
  angle = 0,
  layout: TextLayout = {},
): Promise<number> {
  if (layout.align) return drawRichText(document, pageIndex, start, [{ text: typed }], style, angle, layout);
  const page = document.getPage(pageIndex);
  const { text, font } = await withFont(document, style.font, typed);
  const { size, color } = style;
  const lines = layout.width ? wrapText(text, (line) => textWidth(font, line, size), layout.width) : text.split('\n');
  const distance = size * (layout.leading || DEFAULT_LEADING);
  const place = placer(start, angle);
  lines.forEach((line, index) => {
    if (line) drawLineText(page, place(0, index * distance, 0), { text: line, font, size, color }, angle);
  });
  return distance * lines.findLastIndex((line) => line.trim());
}

/** `start` is where the first baseline begins, for text that isn't left-aligned the left edge of its box. Gives as above. */
export async function drawRichText(
  document: PDFDocument,
  pageIndex: number,
  start: Point,
  runs: readonly RichRun[],
  style: TextStyle,
  angle = 0,
  layout: TextLayout = {},
): Promise<number> {
  const page = document.getPage(pageIndex);
  const lines = breakRunsIntoLines(await embedPieces(document, runs, style), layout.width);
  const boxWidth = layout.width || Math.max(0, ...lines.map(lineWidth));
  const place = placer(start, angle);
  let down = 0;
  let depth = 0;
  lines.forEach((line, index) => {
    const size = Math.max(style.size, ...line.pieces.map((piece) => piece.size));
    if (index > 0) down += size * (layout.leading || DEFAULT_LEADING);
    const slack = Math.max(0, boxWidth - lineWidth(line));
    const blanks = lineSpaceCount(line);
    const stretch = layout.align === 'justify' && !line.end && blanks > 0 ? slack / blanks : 0;
    let along = layout.align === 'center' ? slack / 2 : layout.align === 'right' ? slack : 0;
    for (const piece of line.pieces) {
      along = drawPiece(page, piece, along, stretch, angle, (x, rise) => place(x, down, rise));
      depth = down;
    }
  });
  return depth;
}

/** Points of the widest line while nothing breaks it. */
export async function unbrokenWidth(
  document: PDFDocument,
  runs: readonly RichRun[],
  style: TextStyle,
): Promise<number> {
  return Math.max(0, ...breakRunsIntoLines(await embedPieces(document, runs, style)).map(lineWidth));
}

async function embedPieces(document: PDFDocument, runs: readonly RichRun[], style: TextStyle) {
  const pieces = [];
  for (const run of mergeRuns(runs)) {
    const size = runSize(run, style);
    pieces.push({
      ...(await withFont(document, runFont(run, style), run.text)),
      size: run.script && run.size === undefined ? 0.65 * size : size,
      color: run.color ?? style.color,
      underline: run.underline ?? false,
      strike: run.strike ?? false,
      highlight: run.highlight,
      rise: run.script === 'super' ? 0.35 * size : run.script === 'sub' ? -0.15 * size : 0,
    });
  }
  return pieces;
}

/** Draws a piece and gives where the next one begins. */
function drawPiece(
  page: PDFPage,
  piece: PlacedPiece,
  start: number,
  stretch: number,
  angle: number,
  place: (along: number, rise: number) => Point,
): number {
  const { font, size, rise, highlight } = piece;
  let along = start;
  const blank = stretch && textWidth(font, ' ', size) + stretch;
  const words = stretch ? piece.text.split(' ') : [piece.text];
  words.forEach((text, index) => {
    if (index > 0) along += blank;
    if (!text) return;
    const width = textWidth(font, text, size);
    if (highlight) {
      const [x, y] = place(along, rise - 0.22 * size);
      const color = rgb(...clamped(highlight));
      page.drawRectangle({ x, y, width, height: 1.12 * size, rotate: degrees(angle), color });
    }
    drawLineText(page, place(along, rise), { ...piece, text }, angle);
    along += width;
  });
  const offsets = [piece.underline && -0.12, piece.strike && 0.3].filter((offset) => offset !== false);
  for (const offset of offsets) {
    const [x1, y1] = place(start, rise + offset * size);
    const [x2, y2] = place(along, rise + offset * size);
    const thickness = Math.max(0.5, size / 16);
    const color = rgb(...clamped(piece.color));
    page.drawLine({ start: { x: x1, y: y1 }, end: { x: x2, y: y2 }, thickness, color });
  }
  return along;
}

/** Maps distances along the text, down from the first baseline and up from the own one to a point on the page. */
function placer([x, y]: Point, angle: number): (along: number, down: number, rise: number) => Point {
  const cos = Math.cos((angle * Math.PI) / 180);
  const sin = Math.sin((angle * Math.PI) / 180);
  return (along, down, rise) => [x + cos * along + sin * (down - rise), y + sin * along - cos * (down - rise)];
}
