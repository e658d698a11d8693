/** Where a picture hides what lies beneath it. One with a mask does so only where that lets it show. */

import { type PDFDocument, PDFRawStream } from '@cantoo/pdf-lib';
import type { Rect } from '../../pdf/geometry/rect.ts';
import { dictAt, entryAt, flagAt, itemsOf, numberAt } from '../../pdf/objects/dict-entries.ts';
import { undoRowFilters } from '../../pdf/resources/row-filters.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';

const WHOLE: Rect = [0, 0, 1, 1];
/** The picture is looked at in so many rows and columns. */
const GRID = 48;
/** Of 255. */
const OPAQUE = 190;
/** From here on a stream's rows are stored as differences. */
const ROW_FILTERS = 10;

interface Mask {
  width: number;
  height: number;
  isSolidAt(x: number, y: number): boolean;
}

/** `isStencil`: one bit for each pixel, which is painted where the bit is 0. */
function readMask(doc: PDFDocument, mask: PDFRawStream, isStencil: boolean): Mask | undefined {
  const [width = 0, height = 0] = ['Width', 'Height'].map((side) => numberAt(mask.dict, side));
  const bits = isStencil ? 1 : numberAt(mask.dict, 'BitsPerComponent');
  if (width * height === 0 || (bits !== 1 && bits !== 8)) return undefined;
  const row = Math.ceil((width * bits) / 8);
  const data = tryDecodeStream(doc, mask);
  const isFiltered = (numberAt(dictAt(mask.dict, 'DecodeParms'), 'Predictor') ?? 1) >= ROW_FILTERS;
  const samples = data && isFiltered ? undoRowFilters(data, row, 1) : data;
  if (!samples || samples.length < row * height) return undefined;
  const [lowest] = itemsOf(entryAt(mask.dict, 'Decode'));
  const isTurned = (String(lowest ?? 0) === '1') !== isStencil;
  const valueAt = (x: number, y: number) =>
    bits === 8 ? samples[y * row + x] : 255 * ((samples[y * row + (x >> 3)] >> (7 - (x & 7))) & 1);
  return { width, height, isSolidAt: (x, y) => (isTurned ? 255 - valueAt(x, y) : valueAt(x, y)) >= OPAQUE };
}

/** Strips across the unit square in which the picture is drawn. */
function solidStrips({ width, height, isSolidAt }: Mask): Rect[] {
  const [columns, rows] = [Math.min(GRID, width), Math.min(GRID, height)];
  const isSolidCell = (column: number, row: number) => {
    const at = (index: number, count: number, size: number, share: number) =>
      Math.min(size - 1, Math.floor(((index + share) * size) / count));
    return [0.1, 0.5, 0.9].every((down) =>
      [0.1, 0.5, 0.9].every((along) => isSolidAt(at(column, columns, width, along), at(row, rows, height, down))),
    );
  };
  const strips: Rect[] = [];
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++) {
      const from = column;
      while (column < columns && isSolidCell(column, row)) column++;
      if (column > from) strips.push([from / columns, 1 - (row + 1) / rows, column / columns, 1 - row / rows]);
    }
  }
  return strips;
}

/** In the unit square in which the picture is drawn. */
export function solidParts(doc: PDFDocument, picture: PDFRawStream): Rect[] {
  const isStencil = flagAt(picture.dict, 'ImageMask') === true;
  const given = isStencil ? picture : (entryAt(picture.dict, 'SMask') ?? entryAt(picture.dict, 'Mask'));
  if (!given) return [WHOLE];
  // A colour that isn't painted is mostly that of the paper around a signature.
  if (!(given instanceof PDFRawStream)) return [];
  const mask = readMask(doc, given, isStencil || !entryAt(picture.dict, 'SMask'));
  return mask ? solidStrips(mask) : [];
}

/** In points. */
const NEARLY = 0.5;

/** Strips that lie on each other, as a pen leaves them that goes to and fro, become one area. */
export function joinStrips(areas: readonly Rect[]): Rect[] {
  const joined: Rect[] = [];
  for (const axis of [1, 0]) {
    const across = 1 - axis;
    const sorted = (axis === 1 ? [...areas] : joined.splice(0)).sort(
      (a, b) => a[across] - b[across] || a[axis] - b[axis],
    );
    for (const area of sorted) {
      const last = joined.at(-1);
      const isNext =
        last &&
        Math.abs(last[across] - area[across]) <= NEARLY &&
        Math.abs(last[across + 2] - area[across + 2]) <= NEARLY &&
        area[axis] <= last[axis + 2] + NEARLY &&
        area[axis + 2] >= last[axis] - NEARLY;
      if (isNext) {
        // A frame's side starts a hair before the area within, and may lie on the far end of it.
        last[axis] = Math.min(last[axis], area[axis]);
        last[axis + 2] = Math.max(last[axis + 2], area[axis + 2]);
      } else joined.push([...area]);
    }
  }
  return joined;
}
