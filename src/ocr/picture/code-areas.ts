/** Barcodes and QR codes in a picture. They may hold a name or an account that no text shows. */

import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { PixelBox } from '../words/words.ts';

/** In points: the squares that are looked at. Lines of text leave paper between them within a few such squares. */
const CELL = 6;
/** In such squares: a code is at least so wide and high, and has gaps of up to so many. Of them: how many look like one. */
const [LEAST, GAP, ALIKE] = [4, 2, 0.8];
/** Grays between ink and paper, at least, and the part of that range in which few pixels of a code lie. */
const [CONTRAST, BETWEEN, MOST_BETWEEN] = [90, [0.35, 0.65], 0.4];
/** Of a square: how much of it is ink, in how many of its rows or columns there is any, and how often these change between ink and paper. */
const [LEAST_INK, MOST_INK, LEAST_FILLED, LEAST_CHANGES] = [0.3, 0.75, 0.75, 1.1];

function isCode({ data, width }: GrayImage, left: number, top: number, size: number): boolean {
  let [least, most] = [255, 0];
  for (let y = top; y < top + size; y++) {
    for (const gray of data.subarray(y * width + left, y * width + left + size)) {
      if (gray < least) least = gray;
      if (gray > most) most = gray;
    }
  }
  const range = most - least;
  if (range < CONTRAST) return false;
  const [dark, level, light] = [BETWEEN[0], 0.5, BETWEEN[1]].map((share) => least + share * range);
  let [ink, between, across, down] = [0, 0, 0, 0];
  const [rows, columns] = [new Uint8Array(size), new Uint8Array(size)];
  for (let y = 0; y < size; y++) {
    for (let x = 0, at = (top + y) * width + left; x < size; x++, at++) {
      const isInk = data[at] < level;
      if (data[at] > dark && data[at] < light) between++;
      if (x > 0 && isInk !== data[at - 1] < level) across++;
      if (y > 0 && isInk !== data[at - width] < level) down++;
      if (!isInk) continue;
      ink++;
      rows[y] = 1;
      columns[x] = 1;
    }
  }
  const share = ink / size ** 2;
  const isFilled = (parts: Uint8Array) => parts.reduce((sum, part) => sum + part, 0) >= LEAST_FILLED * size;
  const changes = Math.max(across, down) / size;
  const isSharp = between < MOST_BETWEEN * size ** 2;
  return (
    isSharp && share > LEAST_INK && share < MOST_INK && changes > LEAST_CHANGES && (isFilled(rows) || isFilled(columns))
  );
}

/** `scale` is pixels per point. */
export function findCodes(image: GrayImage, scale: number): PixelBox[] {
  const size = Math.max(4, Math.round(CELL * scale));
  const [across, down] = [Math.floor(image.width / size), Math.floor(image.height / size)];
  const cells = Uint8Array.from({ length: across * down }, (_, at) =>
    isCode(image, (at % across) * size, Math.floor(at / across) * size, size) ? 1 : 0,
  );
  const codes: PixelBox[] = [];
  for (let row = 0; row + LEAST <= down; row++) {
    for (let column = 0; column + LEAST <= across; column++) {
      let count = 0;
      for (let y = row; y < row + LEAST; y++)
        for (let x = column; x < column + LEAST; x++) count += cells[y * across + x];
      if (count < ALIKE * LEAST ** 2) continue;
      const box = { x0: column, y0: row, x1: column + LEAST, y1: row + LEAST };
      const same = codes.find(
        ({ x0, x1, y0, y1 }) => x0 <= box.x1 + GAP && x1 >= box.x0 - GAP && y0 <= box.y1 && y1 >= box.y0,
      );
      if (!same) codes.push(box);
      else {
        [same.x0, same.y0] = [Math.min(same.x0, box.x0), Math.min(same.y0, box.y0)];
        [same.x1, same.y1] = [Math.max(same.x1, box.x1), Math.max(same.y1, box.y1)];
      }
    }
  }
  return codes.map(({ x0, y0, x1, y1 }) => ({ x0: x0 * size, y0: y0 * size, x1: x1 * size, y1: y1 * size }));
}
