/** Where pictures and shapes stand on a page. */

import { AnnotationMode, OPS, type PDFPageProxy } from 'pdfjs-dist';
import { type Matrix, multiplyMatrix, transformPoint } from '../geometry/matrix.ts';
import { type Box, boundingBox } from '../geometry/rect.ts';

const PAINTS: ReadonlySet<number> = new Set([
  ...[OPS.fill, OPS.eoFill, OPS.fillStroke, OPS.eoFillStroke],
  // The circles of lists inside lists are hollow.
  ...[OPS.stroke, OPS.closeStroke],
]);
const PICTURES: ReadonlySet<number> = new Set([
  OPS.paintImageXObject,
  OPS.paintInlineImageXObject,
  OPS.paintImageMaskXObject,
]);
/** In points; larger shapes are no bullets. */
const LARGEST_BULLET = 12;
/** In points; lower or narrower ones are lines. */
const SMALLEST_PICTURE = 15;
/** More of them on a page are a drawing. */
const MOST_SHAPES = 300;
const MOST_STROKES = 1500;

export interface PaintedBoxes {
  /** Small ones that are as wide as high, and may be bullets. */
  shapes: Box[];
  /** All of them, lines included, of which boxes to tick are made. */
  strokes: Box[];
  /** Those that text is written beside, and not on. */
  pictures: Box[];
}

/** Through `start`. */
export async function readPaintedBoxes(page: PDFPageProxy, start: Matrix): Promise<PaintedBoxes> {
  const { fnArray, argsArray } = await page.getOperatorList({ annotationMode: AnnotationMode.DISABLE });
  const saved: Matrix[] = [];
  const shapes: Box[] = [];
  const strokes: Box[] = [];
  const pictures: Box[] = [];
  let ctm = start;
  /** Of the form that is painted last: a shading fills it, as in the balls before the items of TeX's slides. */
  let frame: ArrayLike<number> | undefined;
  for (const [index, operator] of fnArray.entries()) {
    const args: unknown[] = argsArray[index] ?? [];
    if (operator === OPS.save || operator === OPS.paintFormXObjectBegin) saved.push(ctm);
    if (operator === OPS.paintFormXObjectEnd) frame = undefined;
    if (operator === OPS.restore || operator === OPS.paintFormXObjectEnd) ctm = saved.pop() ?? start;
    if (operator === OPS.transform) ctm = multiplyMatrix(args as unknown as Matrix, ctm);
    if (operator === OPS.paintFormXObjectBegin && args[0]) ctm = multiplyMatrix(args[0] as Matrix, ctm);
    if (operator === OPS.paintFormXObjectBegin) frame = args[1] as ArrayLike<number> | undefined;
    const shaded = operator === OPS.shadingFill && frame;
    const path = operator === OPS.constructPath && PAINTS.has(args[0] as number) && (args[2] as ArrayLike<number>);
    const extent = PICTURES.has(operator) ? [0, 0, 1, 1] : path || shaded;
    if (!extent) continue;
    const [x1, y1, x2, y2] = Array.from(extent);
    const box = boundingBox([transformPoint(ctm, [x1, y1]), transformPoint(ctm, [x2, y2])]);
    const [width, height] = [box.x2 - box.x1, box.y2 - box.y1];
    if ((path || shaded) && width > 0.5 && width < LARGEST_BULLET && Math.abs(width - height) < 0.25 * width)
      shapes.push(box);
    if (path) strokes.push(box);
    if (Math.min(width, height) > SMALLEST_PICTURE) pictures.push(box);
  }
  const few = (boxes: Box[], most = MOST_SHAPES) => (boxes.length > most ? [] : boxes);
  return { shapes: few(shapes), strokes: few(strokes, MOST_STROKES), pictures: few(pictures) };
}
