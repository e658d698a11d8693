/** Coloured bands with a letter's head or foot. They are no brighter than the table, but the sheet's sides run on beside them. */

import type { Point } from '../../pdf/geometry/matrix.ts';
import type { Corners } from './scan-geometry.ts';

export type Colour = readonly [red: number, green: number, blue: number];

/** Of the strongest channel, by which the band differs from what the sheet lies on. */
const LEAST_DIFFERENCE = 20;
/** Pixels from a side to what is compared on either hand of it. */
const BESIDE = 3;
/** Rows in which letters or a fold may hide the sides. */
const LONGEST_GAP = 3;
const LEAST_ROWS = 8;
const PLACES = 9;

const difference = (a: Colour, b: Colour) => Math.max(...a.map((value, channel) => Math.abs(value - b[channel])));

const between = ([ax, ay]: Point, [bx, by]: Point, share: number): Point => [
  ax + (bx - ax) * share,
  ay + (by - ay) * share,
];

const unit = ([ax, ay]: Point, [bx, by]: Point): Point => {
  const length = Math.hypot(bx - ax, by - ay) || 1;
  return [(bx - ax) / length, (by - ay) / length];
};

const middleOf = (colours: Colour[]): Colour => {
  const sorted = (channel: number) => colours.map((colour) => colour[channel]).sort((a, b) => a - b);
  const middle = colours.length >> 1;
  return [sorted(0)[middle], sorted(1)[middle], sorted(2)[middle]];
};

/** Gives nothing outside the photo. */
type ColourAt = (point: Point) => Colour | undefined;

/** Whether the sheet goes on between these points, where its sides would run on. */
function isBand(from: Point, to: Point, colourAt: ColourAt): boolean | undefined {
  const [x, y] = unit(from, to);
  const beside = (point: Point, by: number) => colourAt([point[0] + x * by, point[1] + y * by]);
  const ends = [beside(from, BESIDE), beside(from, -BESIDE), beside(to, -BESIDE), beside(to, BESIDE)];
  const places = Array.from({ length: PLACES }, (_, place) => between(from, to, (place + 1) / (PLACES + 1)));
  const colours = [...ends, ...places.map(colourAt)].filter((colour) => colour !== undefined);
  if (colours.length < ends.length + PLACES) return undefined;
  const [fromIn, fromOut, toIn, toOut, ...inside] = colours;
  const band = middleOf(inside);
  const pairs = [
    [fromIn, fromOut],
    [toIn, toOut],
    [band, fromOut],
    [band, toOut],
  ];
  return pairs.every(([one, other]) => difference(one, other) > LEAST_DIFFERENCE);
}

export function withDarkBands(corners: Corners, colourAt: ColourAt): Corners {
  const grown = [...corners];
  for (let side = 0; side < 4; side++) {
    const next = (side + 1) % 4;
    const sideOn = unit(corners[(side + 3) % 4], corners[side]);
    const nextOn = unit(corners[(side + 2) % 4], corners[next]);
    const further = ([x, y]: Point, [dx, dy]: Point, by: number): Point => [x + dx * by, y + dy * by];
    let [last, rows] = [0, 0];
    for (let row = 2; row - last <= LONGEST_GAP + 1; row++) {
      const found = isBand(further(corners[side], sideOn, row), further(corners[next], nextOn, row), colourAt);
      // The boards of a table and the squares of a cloth run on to the end of the photo; a sheet ends before.
      if (found === undefined) {
        rows = 0;
        break;
      }
      if (found) [last, rows] = [row, rows + 1];
    }
    if (rows < LEAST_ROWS) continue;
    grown[side] = further(grown[side], sideOn, last);
    grown[next] = further(grown[next], nextOn, last);
  }
  return [grown[0], grown[1], grown[2], grown[3]];
}
