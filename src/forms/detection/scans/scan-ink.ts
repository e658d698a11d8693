/** Which pixels of a scanned page are ink, and the pieces that hang together. */

import type { GrayImage } from '../../../pdf/raster/gray-page.ts';

/** One byte per pixel, row by row: 1 is ink. */
export interface Ink {
  data: Uint8Array;
  width: number;
  height: number;
}

/** A piece of ink that hangs together, in pixels; `x2` and `y2` lie behind the last one. */
export interface InkPiece {
  x1: number;
  y1: number;
  x2: number;
  y2: number;
  /** How many pixels it has. */
  count: number;
}

/** Ink is darker than this share of the ground around it. */
const INK_SHARE = 0.87;
/** A scan makes hairlines paler than that. */
export const FAINT_INK_SHARE = 0.93;

/** `noise` tells for each gray of the ground by how much it may be darker without ink. */
export function inkOf(
  { data, width, height }: GrayImage,
  ground: GrayImage,
  inkShare = INK_SHARE,
  noise?: Uint8Array,
): Ink {
  const levels = Float64Array.from({ length: 256 }, (_, gray) =>
    Math.min(inkShare * gray, gray - (noise?.[gray] ?? 0)),
  );
  const ink = new Uint8Array(width * height);
  for (let y = 0, at = 0; y < height; y++) {
    const row = (y >> 1) * ground.width;
    for (let x = 0; x < width; x++, at++) if (data[at] < levels[ground.data[row + (x >> 1)]]) ink[at] = 1;
  }
  return { data: ink, width, height };
}

/** What is printed in white on a coloured ground. `lightShare` is how much lighter it is. */
export function lightInkOf({ data, width, height }: GrayImage, ground: GrayImage, lightShare: number): Ink {
  const ink = new Uint8Array(width * height);
  for (let y = 0, at = 0; y < height; y++) {
    const row = (y >> 1) * ground.width;
    for (let x = 0; x < width; x++, at++) if (data[at] > lightShare * ground.data[row + (x >> 1)]) ink[at] = 1;
  }
  return { data: ink, width, height };
}

export function joinInks(a: Ink, b: Ink): Ink {
  const data = a.data.slice();
  for (let at = 0; at < data.length; at++) data[at] |= b.data[at];
  return { ...a, data };
}

/** Rows become columns. */
export function transpose({ data, width, height }: Ink): Ink {
  const turned = new Uint8Array(data.length);
  for (let y = 0, at = 0; y < height; y++) for (let x = 0; x < width; x++, at++) turned[x * height + y] = data[at];
  return { data: turned, width: height, height: width };
}

/** Pixels that touch at a side or a corner belong together. */
export function findPieces({ data, width, height }: Ink): InkPiece[] {
  const pieces: InkPiece[] = [];
  const parents: number[] = [];
  const rootOf = (index: number) => {
    let root = index;
    while (parents[root] !== root) root = parents[root] = parents[parents[root]];
    return root;
  };
  let above: [from: number, to: number, piece: number][] = [];
  for (let y = 0; y < height; y++) {
    const row: typeof above = [];
    let next = 0;
    for (let x = 0, at = y * width; x < width; x++) {
      if (!data[at + x]) continue;
      const from = x;
      while (x < width && data[at + x]) x++;
      while (next < above.length && above[next][1] < from) next++;
      let piece = -1;
      for (let i = next; i < above.length && above[i][0] <= x; i++) {
        const other = rootOf(above[i][2]);
        if (piece < 0) piece = other;
        else if (piece !== other) {
          const [kept, gone] = [pieces[piece], pieces[other]];
          parents[other] = piece;
          kept.x1 = Math.min(kept.x1, gone.x1);
          kept.y1 = Math.min(kept.y1, gone.y1);
          kept.x2 = Math.max(kept.x2, gone.x2);
          kept.y2 = Math.max(kept.y2, gone.y2);
          kept.count += gone.count;
        }
      }
      if (piece < 0) {
        piece = pieces.length;
        parents.push(piece);
        pieces.push({ x1: from, y1: y, x2: x, y2: y + 1, count: x - from });
      } else {
        const known = pieces[piece];
        known.x1 = Math.min(known.x1, from);
        known.x2 = Math.max(known.x2, x);
        known.y2 = y + 1;
        known.count += x - from;
      }
      row.push([from, x, piece]);
    }
    above = row;
  }
  return pieces.filter((_, index) => parents[index] === index);
}
