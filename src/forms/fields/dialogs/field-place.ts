/** A field's place in millimetres on the page as it is seen, and back. */

import type { PageFrame } from '../../../pdf/drawing/page-placement.ts';
import { boundingRect, type Rect } from '../../../pdf/geometry/rect.ts';
import { mmToPoints, pointsToMm } from '../../../pdf/geometry/units.ts';
import { formatDecimal } from '../field-tables.ts';

export const PLACE_LABELS = ['Von links', 'Von oben', 'Breite', 'Höhe'];

/** In points, in the order of the labels. */
function seenPlace([x1, y1, x2, y2]: Rect, { toUser, h }: PageFrame): number[] {
  const [x0, y0] = toUser(0, 0);
  const along = ([x, y]: number[], [toX, toY]: number[]) => (x - x0) * (toX - x0) + (y - y0) * (toY - y0);
  const seen = (point: number[]) => [along(point, toUser(1, 0)), along(point, toUser(0, 1))] as const;
  const [left, bottom, right, top] = boundingRect([seen([x1, y1]), seen([x2, y2])]);
  return [left, h - top, right - left, top - bottom];
}

const ptToMm = (points: number) => Math.round(pointsToMm(points) * 10) / 10 || 0;

export function placeTexts(rect: Rect, frame: PageFrame): string[] {
  return seenPlace(rect, frame).map((points) => formatDecimal(ptToMm(points)));
}

/** Undefined when the texts are no place. A number that wasn't touched keeps its exact value instead of the rounded one. */
export function rectFromTexts(texts: readonly string[], before: Rect, frame: PageFrame): Rect | undefined {
  const shown = placeTexts(before, frame);
  const place = seenPlace(before, frame).map((points, index) =>
    texts[index] === shown[index] ? points : mmToPoints(Number.parseFloat(texts[index].replace(',', '.'))),
  );
  const [left, fromTop, width, height] = place;
  if (!place.every(Number.isFinite) || width <= 0 || height <= 0) return undefined;
  const top = frame.h - fromTop;
  return boundingRect([frame.toUser(left, top - height), frame.toUser(left + width, top)]);
}
