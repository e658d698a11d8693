/** The part of a page that readers show. */

import { PDFName, type PDFPage } from '@cantoo/pdf-lib';
import { resolveObject } from '../object-readers.ts';
import { readNumberArray } from '../objects/dict-entries.ts';
import { normalizeRect, type Rect } from './rect.ts';

/** What readers take for a page that says no size. */
const LETTER: Rect = [0, 0, 612, 792];

export const intersection = (a: Rect, b: Rect): Rect => [
  Math.max(a[0], b[0]),
  Math.max(a[1], b[1]),
  Math.min(a[2], b[2]),
  Math.min(a[3], b[3]),
];

export const shortSide = ([x1, y1, x2, y2]: Rect) => Math.min(x2 - x1, y2 - y1);

function storedBox({ doc, node }: PDFPage, key: PDFName): Rect | undefined {
  const numbers = readNumberArray(resolveObject(doc, node.getInheritableAttribute(key)));
  const box = numbers && numbers.length >= 4 ? normalizeRect(numbers) : undefined;
  return box && shortSide(box) > 0 ? box : undefined;
}

export const sheetRect = (page: PDFPage): Rect => storedBox(page, PDFName.MediaBox) ?? LETTER;

/** As readers have it: the crop box as far as it lies on the sheet. */
export function cropRect(page: PDFPage): Rect {
  const media = sheetRect(page);
  const shown = intersection(storedBox(page, PDFName.CropBox) ?? media, media);
  return shortSide(shown) > 0 ? shown : media;
}
