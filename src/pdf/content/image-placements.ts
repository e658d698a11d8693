/** The images a page draws, with the frame they are seen in, and the three changes a placed image can take. */

import { PDFDict, type PDFDocument, PDFName, PDFNumber, type PDFPage, PDFStream } from '@cantoo/pdf-lib';
import {
  cmOperator,
  IDENTITY_MATRIX,
  invertMatrix,
  type Matrix,
  multiplyMatrix,
  type Point,
  transformPoint,
} from '../geometry/matrix.ts';
import type { ContentOperand } from './content-lexer.ts';
import { type ContentOp, parseContentOps } from './content-ops.ts';
import { dictEntry, operandNumber, operandsMatrix } from './operands.ts';
import { readPageContent, spliceContent, writePageContent } from './page-content.ts';

export interface ImagePlacement {
  /** Index of the `Do` or `BI` operation. */
  op: number;
  /** Index of the first operation that belongs to the image: a clip directly before it, else `op`. */
  start: number;
  /** Resource name, null for an inline image. */
  name: string | null;
  /** The image's unit square is drawn through this. */
  matrix: Matrix;
  /** x, y, width and height inside the unit square. */
  clip: [number, number, number, number] | null;
  /** The unit square through this is what can be seen. */
  frame: Matrix;
  /** The frame's corners: lower left, lower right, upper right, upper left of the image. */
  corners: [Point, Point, Point, Point];
  pixels: [width: number, height: number];
}

export interface LocatedImage {
  page: PDFPage;
  data: Uint8Array;
  ops: ContentOp[];
  image: ImagePlacement;
}

/** Pixel sizes of the page's image resources by name. Forms are not listed. */
export function imageXObjectSizes(page: PDFPage): Map<string, [number, number]> {
  const sizes = new Map<string, [number, number]>();
  const resources = page.node.Resources();
  const objects = resources?.lookup(PDFName.XObject);
  if (!(objects instanceof PDFDict)) return sizes;
  for (const key of objects.keys()) {
    const object = objects.lookup(key);
    if (!(object instanceof PDFStream) || object.dict.lookup(PDFName.of('Subtype')) !== PDFName.of('Image')) continue;
    const [width, height] = ['Width', 'Height'].map((side) => {
      const value = object.dict.lookup(PDFName.of(side));
      return value instanceof PDFNumber ? value.asNumber() : 0;
    });
    sizes.set(key.decodeText(), [width, height]);
  }
  return sizes;
}

export function findImagePlacements(
  ops: readonly ContentOp[],
  sizes: ReadonlyMap<string, [number, number]>,
): ImagePlacement[] {
  const placements: ImagePlacement[] = [];
  const saved: Matrix[] = [];
  let ctm = IDENTITY_MATRIX;
  ops.forEach(({ operator, operands }, op) => {
    if (operator === 'q') saved.push(ctm);
    else if (operator === 'Q') ctm = saved.pop() ?? IDENTITY_MATRIX;
    else if (operator === 'cm') ctm = multiplyMatrix(operandsMatrix(operands), ctm);
    const drawn = drawnImage(operator, operands[0], sizes);
    if (!drawn) return;
    const clip = clipBefore(ops, op);
    const frame = clip ? multiplyMatrix([clip[2], 0, 0, clip[3], clip[0], clip[1]], ctm) : ctm;
    const corner = (x: number, y: number) => transformPoint(frame, [x, y]);
    placements.push({
      ...drawn,
      op,
      start: clip ? op - 3 : op,
      matrix: ctm,
      clip,
      frame,
      corners: [corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1)],
    });
  });
  return placements;
}

function drawnImage(
  operator: string,
  operand: ContentOperand | undefined,
  sizes: ReadonlyMap<string, [number, number]>,
): Pick<ImagePlacement, 'name' | 'pixels'> | undefined {
  if (operator === 'Do' && operand?.type === 'name') {
    const pixels = sizes.get(operand.value);
    return pixels && { name: operand.value, pixels };
  }
  if (operator !== 'BI' || operand?.type !== 'dict') return undefined;
  const { entries } = operand;
  const side = (long: string, short: string) => operandNumber(dictEntry(entries, long) ?? dictEntry(entries, short));
  return { name: null, pixels: [side('Width', 'W'), side('Height', 'H')] };
}

/** Only `re W n` directly before the image is a clip that moves with it. */
function clipBefore(ops: readonly ContentOp[], op: number): ImagePlacement['clip'] {
  const [rectangle, clip, end] = ops.slice(Math.max(0, op - 3), op);
  if (rectangle?.operator !== 're' || clip?.operator !== 'W' || end?.operator !== 'n') return null;
  const [x, y, width, height] = [0, 1, 2, 3].map((index) => operandNumber(rectangle.operands[index]));
  return [x, y, width, height];
}

export function listPageImages(document: PDFDocument, pageIndex: number): ImagePlacement[] {
  const page = document.getPage(pageIndex);
  return findImagePlacements(parseContentOps(readPageContent(document, page)), imageXObjectSizes(page));
}

export function locateImage(document: PDFDocument, pageIndex: number, op: number): LocatedImage {
  const page = document.getPage(pageIndex);
  const data = readPageContent(document, page);
  const ops = parseContentOps(data);
  const image = findImagePlacements(ops, imageXObjectSizes(page)).find((placement) => placement.op === op);
  if (!image) throw new Error('Das Bild wurde nicht gefunden.');
  return { page, data, ops, image };
}

/** Draws the image, with its clip, through another matrix. */
export function transformImage(document: PDFDocument, pageIndex: number, op: number, matrix: Matrix): void {
  const { page, data, ops, image } = locateImage(document, pageIndex, op);
  const change = multiplyMatrix(matrix, invertMatrix(image.matrix));
  const start = ops[image.start].start;
  const end = ops[op].end;
  const placing = ops[image.start - 1];
  // A matrix that places this image alone is changed itself: each nudge would add one more q … Q otherwise.
  const alone = ops[image.start - 2]?.operator === 'q' && placing.operator === 'cm' && ops[op + 1]?.operator === 'Q';
  const edits = alone
    ? [{ ...placing, text: cmOperator(multiplyMatrix(change, operandsMatrix(placing.operands))) }]
    : [
        { start, end: start, text: `q ${cmOperator(change)} ` },
        { start: end, end, text: ' Q' },
      ];
  writePageContent(document, page, spliceContent(data, edits));
}

/** The image matrix under which what is seen of the image fills the new frame. */
export function reframeMatrix(placement: ImagePlacement, frame: Matrix): Matrix {
  return multiplyMatrix(multiplyMatrix(placement.matrix, invertMatrix(placement.frame)), frame);
}

/** Removes the image and its clip; a q … Q around them stays. */
export function deleteImage(document: PDFDocument, pageIndex: number, op: number): void {
  const { page, data, ops, image } = locateImage(document, pageIndex, op);
  const edit = { start: ops[image.start].start, end: ops[op].end, text: '' };
  writePageContent(document, page, spliceContent(data, [edit]));
}
