/** Rows of boxes for one letter each, as on payment slips and forms. */

import type { GrayImage } from '../../pdf/raster/gray-page.ts';

/** The line between two boxes. */
export interface Stroke {
  x: number;
  y0: number;
  y1: number;
}

/** In points: how high a box is, and how wide. Lines that go on belong to a table, whose cells are words of their own. */
const [LOWEST, HIGHEST] = [9, 26];
const [NARROWEST, WIDEST] = [8, 25];
const FEWEST_BOXES = 8;
/** More are a drawing or a photo. */
const MOST_STROKES = 3000;
/** In points: above and below the boxes of a form there is room for a caption, between the rows of a table there is none. */
const ROOM = 4;
/** In points: how thick a stroke is, how far a scan tears it, and how uneven the ends of those in a row are. */
const [THICKEST, TORN, UNEVEN] = [1.6, 1.2, 2];
/** Of the paper beside it: the light of a stroke. Of its length: how much of it is seen. */
const [STROKE_LIGHT, SEEN] = [0.93, 0.75];
/** Of a box's width. */
const UNEVEN_BOX = 0.12;

/** `scale` is pixels per point. */
function findStrokes({ data, width, height }: GrayImage, scale: number): Stroke[] {
  const [beside, torn, lowest, highest] = [THICKEST, TORN, LOWEST, HIGHEST].map((points) => Math.round(points * scale));
  const [starts, ends, counts] = [new Int32Array(width).fill(-1), new Int32Array(width), new Int32Array(width)];
  const strokes: (Stroke & { right: number })[] = [];
  const close = (x: number) => {
    const [y0, y1] = [starts[x], ends[x] + 1];
    starts[x] = -1;
    if (y1 - y0 < lowest || y1 - y0 > highest || counts[x] < SEEN * (y1 - y0)) return;
    const same = strokes.find(
      (other) => Math.abs(other.right - x) <= beside && Math.abs(other.y0 - y0) < lowest && other.y1 > y0,
    );
    if (!same) strokes.push({ x, right: x, y0, y1 });
    else {
      [same.x, same.right] = [Math.min(same.x, x), Math.max(same.right, x)];
      [same.y0, same.y1] = [Math.min(same.y0, y0), Math.max(same.y1, y1)];
    }
  };
  for (let y = 0; y < height && strokes.length < MOST_STROKES; y++) {
    for (let x = beside, at = y * width + beside; x < width - beside; x++, at++) {
      const level = data[at] / STROKE_LIGHT;
      if (level < data[at - beside] && level < data[at + beside]) {
        if (starts[x] < 0) [starts[x], counts[x]] = [y, 0];
        ends[x] = y;
        counts[x]++;
      } else if (starts[x] >= 0 && y - ends[x] > torn) close(x);
    }
  }
  if (strokes.length >= MOST_STROKES) return [];
  for (let x = 0; x < width; x++) if (starts[x] >= 0) close(x);
  return strokes.map(({ x, right, y0, y1 }) => ({ x: (x + right) / 2, y0, y1 })).sort((a, b) => a.x - b.x);
}

/** Strokes at even distances. One may be lost in the scan. */
function rowFrom(first: Stroke, strokes: readonly Stroke[], scale: number): Stroke[] {
  const isLevel = (one: Stroke, other: Stroke) =>
    Math.abs(one.y0 - other.y0) < UNEVEN * scale && Math.abs(one.y1 - other.y1) < UNEVEN * scale;
  const second = strokes.find(
    (stroke) => stroke.x - first.x > NARROWEST * scale && stroke.x - first.x < WIDEST * scale && isLevel(first, stroke),
  );
  if (!second) return [];
  const row = [first, second];
  const nextAt = (x: number, last: Stroke, pitch: number) =>
    strokes.find((stroke) => Math.abs(stroke.x - x) < UNEVEN_BOX * pitch && isLevel(last, stroke));
  for (;;) {
    const last = row[row.length - 1];
    const pitch = (last.x - first.x) / (row.length - 1);
    const next = nextAt(last.x + pitch, last, pitch);
    const afterNext = next ? undefined : nextAt(last.x + 2 * pitch, last, pitch);
    if (next) row.push(next);
    else if (afterNext) row.push({ ...last, x: (last.x + afterNext.x) / 2 }, afterNext);
    else return row;
  }
}

/** The strokes of each row of boxes, from left to right. */
export function findLetterBoxes(image: GrayImage, scale: number): Stroke[][] {
  const strokes = new Set(findStrokes(image, scale));
  const rows: Stroke[][] = [];
  for (const stroke of strokes) {
    const row = rowFrom(stroke, [...strokes], scale);
    if (row.length <= FEWEST_BOXES) continue;
    rows.push(row);
    for (const taken of row) strokes.delete(taken);
  }
  const isBelow = (row: readonly Stroke[], other: readonly Stroke[]) =>
    Math.abs(row[0].y0 - other[0].y1) < ROOM * scale &&
    row[0].x < other[other.length - 1].x &&
    row[row.length - 1].x > other[0].x;
  return rows.filter((row) => !rows.some((other) => isBelow(row, other) || isBelow(other, row)));
}
