/** The strokes that appearances are made of. They are drawn in the page's space, inside the annotation's rectangle. */

import {
  beginText,
  concatTransformationMatrix,
  endText,
  LineCapStyle,
  LineJoinStyle,
  lineTo,
  moveText,
  moveTo,
  type PDFDict,
  type PDFDocument,
  type PDFHexString,
  type PDFOperator,
  setDashPattern,
  setFontAndSize,
  setLineCap,
  setLineJoin,
  setLineWidth,
  setStrokingRgbColor,
  showText,
} from '@cantoo/pdf-lib';
import { buildAppearanceStream } from '../../pdf/drawing/appearance.ts';
import { rotatedPlacement } from '../../pdf/drawing/page-placement.ts';
import type { Rgb } from '../../pdf/geometry/colors.ts';
import type { Matrix, Point } from '../../pdf/geometry/matrix.ts';
import { dictAt, dictsAt, hasName } from '../../pdf/objects/dict-entries.ts';
import { borderWidthOf, colorAt, numbersOf, opacityOf, rectOf, setEntries } from './annotation-entries.ts';

export const BLACK: Rgb = [0, 0, 0];
export const WHITE: Rgb = [1, 1, 1];
/** What readers take for a note or a highlight that names no colour. */
export const YELLOW: Rgb = [1, 1, 0];

export const ROUND_CAPS = setLineCap(LineCapStyle.Round);

export function pen(color: Rgb, width: number): PDFOperator[] {
  return [setLineWidth(width), setStrokingRgbColor(...color), setLineJoin(LineJoinStyle.Round)];
}

/** Colour, width and dashes as the annotation names them. */
export function penOf(annot: PDFDict): PDFOperator[] {
  const border = dictAt(annot, 'BS');
  const dashes = numbersOf(border, 'D');
  const dashed = hasName(border, 'S', 'D') ? [setDashPattern(dashes.some(Boolean) ? dashes : [3], 0)] : [];
  return [...pen(colorAt(annot, 'C') ?? BLACK, borderWidthOf(annot)), ...dashed];
}

export function path(points: readonly Point[]): PDFOperator[] {
  return points.map(([x, y], index) => (index === 0 ? moveTo(x, y) : lineTo(x, y)));
}

export function textAt([x, y]: Point, text: PDFHexString, fontName: string, size: number): PDFOperator[] {
  return [beginText(), setFontAndSize(fontName, size), moveText(x, y), showText(text), endText()];
}

/** Turns by degrees against the clock, then moves to the point. */
export function turnedAt([x, y]: Point, degrees: number): Matrix {
  const [cos, sin] = [Math.cos, Math.sin].map((part) => Number(part((degrees * Math.PI) / 180).toFixed(6)));
  return [cos, sin, -sin, cos, x, y];
}

/** The rectangle as it is seen on a turned page. After `transform`, 0 0 is its lower left corner. */
export function uprightIn(rect: readonly number[], rotation: number) {
  const { x, y, width, height } = rotatedPlacement(rect, rotation);
  const matrix = turnedAt([x, y], rotation);
  return { width, height, matrix, transform: concatTransformationMatrix(...matrix) };
}

/** Whether the text shows through, as under a marker. Some programs store such marks as a rectangle or as ink. */
export function isSeenThrough(annot: PDFDict): boolean {
  const resources = dictAt(dictAt(dictAt(annot, 'AP'), 'N'), 'Resources');
  return dictsAt(resources, 'ExtGState').some((state) => hasName(state, 'BM', 'Multiply'));
}

/** Faded by the annotation's opacity, and seen through if it was, unless the options say otherwise. */
export function setAppearance(
  doc: PDFDocument,
  annot: PDFDict,
  drawing: PDFOperator[],
  options?: Parameters<typeof buildAppearanceStream>[3],
): void {
  const blend = isSeenThrough(annot) ? 'Multiply' : undefined;
  const N = buildAppearanceStream(doc, rectOf(annot), drawing, { opacity: opacityOf(annot), blend, ...options });
  setEntries(annot, { AP: { N }, AS: undefined });
}
