/** Finds a free place above or below for what was laid across the text of a page, which is read as if it stood there. */

import type { PDFPage } from '@cantoo/pdf-lib';
import { pageRotation } from '../../pdf/drawing/page-placement.ts';
import { cropRect } from '../../pdf/geometry/crop-rect.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, type Rect } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';

/** To the lines above and below, in points: nearer ones would take it for their entry. */
const GAP = 24;
/** Below the baseline and above it, as shares of the text size. */
const [DEPTH, HEIGHT] = [0.25, 0.8];

/** Bounds on a page as it is seen: to the right and up. */
type Seen = (points: readonly (readonly number[])[]) => Rect;

function cornersOfItem({ transform: [a, b, c, d, x, y], width }: PageTextItem): Point[] {
  const length = Math.hypot(a, b) || 1;
  const end: Point = [x + (a / length) * width, y + (b / length) * width];
  return [[x, y] as Point, end].flatMap(([px, py]) =>
    [-DEPTH, HEIGHT].map((rise): Point => [px + rise * c, py + rise * d]),
  );
}

/** How far to move what reaches from `low` to `high` so that it is free; undefined without room for it. */
function shiftToRoom([, low, , high]: Rect, taken: readonly Rect[], [, bottom, , top]: Rect): number | undefined {
  const shifts: number[] = [];
  let floor = bottom;
  for (const [, from, , to] of [...taken].sort((a, b) => a[1] - b[1]).concat([[0, top, 0, top]])) {
    const [lowest, highest] = [floor + GAP, from - GAP - (high - low)];
    if (lowest <= highest) shifts.push(Math.min(Math.max(low, lowest), highest) - low);
    floor = Math.max(floor, to);
  }
  return shifts.sort((a, b) => Math.abs(a) - Math.abs(b))[0];
}

export interface PageRoom {
  seen: Seen;
  /** Where text stands. */
  written: Rect[];
  /** The way on the page from `place` to where nothing is; undefined when there is no such place. */
  wayToRoom: (place: Rect, others: readonly Rect[]) => Point | undefined;
}

export function roomOf(page: PDFPage, items: readonly PageTextItem[]): PageRoom {
  const angle = (pageRotation(page) * Math.PI) / 180;
  const [cos, sin] = [Math.round(Math.cos(angle)), Math.round(Math.sin(angle))];
  const seen: Seen = (points) => boundingRect(points.map(([x, y]) => [x * cos + y * sin, y * cos - x * sin]));
  const written = items.filter(({ str }) => /[\p{L}\p{N}]/u.test(str)).map((item) => seen(cornersOfItem(item)));
  const paper = seen(cornersOf(cropRect(page)));
  return {
    seen,
    written,
    wayToRoom: (place, others) => {
      const shift = shiftToRoom(place, [...written, ...others], paper);
      return shift === undefined ? undefined : [-sin * shift, cos * shift];
    },
  };
}
