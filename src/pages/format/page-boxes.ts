/** The part of a page that is shown, and cropping it. What lies outside stays in the file. */

import { type PDFDocument, PDFName, type PDFPage } from '@cantoo/pdf-lib';
import { pageRotation } from '../../pdf/drawing/page-placement.ts';
import { cropRect, intersection, shortSide } from '../../pdf/geometry/crop-rect.ts';
import { normalizeRect, type Rect } from '../../pdf/geometry/rect.ts';
import { mmToPoints } from '../../pdf/geometry/units.ts';
import { numberArray, pdfName } from '../../pdf/objects/dict-entries.ts';

/** In points, each for the side as it is seen. */
export interface CropMargins {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

/** Half an inch. */
const MIN_SIDE = 36;

/** 0 to 3. Readers ignore a turn that is no multiple of 90. */
export function quarterTurns(page: PDFPage): number {
  const turns = pageRotation(page) / 90;
  return Number.isInteger(turns) ? turns : 0;
}

export function visibleSize(page: PDFPage): [width: number, height: number] {
  const [x1, y1, x2, y2] = cropRect(page);
  return quarterTurns(page) % 2 ? [y2 - y1, x2 - x1] : [x2 - x1, y2 - y1];
}

/** Print shops cut the paper along these boxes, and would bring back what was cropped away. */
function setCropRect({ node, doc }: PDFPage, box: Rect): void {
  node.set(PDFName.CropBox, doc.context.obj(box));
  for (const key of ['TrimBox', 'ArtBox'].map(pdfName)) {
    const numbers = numberArray(node.lookup(key), 4);
    if (!numbers) continue;
    const left = intersection(normalizeRect(numbers), box);
    if (shortSide(left) > 0) node.set(key, doc.context.obj(left));
    else node.delete(key);
  }
}

/** Leaves the page alone when too little of it would be left. */
export function cropToBox(doc: PDFDocument, pageIndex: number, box: Rect): void {
  const page = doc.getPage(pageIndex);
  const cropped = intersection(cropRect(page), box);
  if (shortSide(cropped) >= MIN_SIDE) setCropRect(page, cropped);
}

export function cropByMargins(doc: PDFDocument, pageIndices: readonly number[], margins: CropMargins): void {
  const clockwise = [margins.top, margins.right, margins.bottom, margins.left];
  for (const index of pageIndices) {
    const page = doc.getPage(index);
    const [top, right, bottom, left] = clockwise.map((_, side) => clockwise[(side + quarterTurns(page)) % 4]);
    const [x1, y1, x2, y2] = cropRect(page);
    const cropped: Rect = [x1 + left, y1 + bottom, x2 - right, y2 - top];
    if (shortSide(cropped) < MIN_SIDE) {
      throw new Error('So viel Rand lässt sich nicht abschneiden: Die Seite wäre kleiner als ein halber Zoll.');
    }
    setCropRect(page, cropped);
  }
}

/** Millimetres as typed, in points; undefined unless all are lengths and one of them cuts something off. */
export function parseMargins(texts: Record<keyof CropMargins, string>): CropMargins | undefined {
  const lengths = [texts.top, texts.right, texts.bottom, texts.left].map((text) => Number(text.replace(',', '.')));
  if (!lengths.every((mm) => Number.isFinite(mm) && mm >= 0) || !lengths.some((mm) => mm > 0)) return undefined;
  const [top, right, bottom, left] = lengths.map(mmToPoints);
  return { top, right, bottom, left };
}
