/** Bullets that are drawn and not written: small discs, rings and squares in front of a line. */

import type { ContentOp } from '../../pdf/content/content-ops.ts';
import { readPageScene } from '../../pdf/content/page-scene.ts';
import { boundingRect, type Rect } from '../../pdf/geometry/rect.ts';

/** In points; whether it fits the text beside it shows later. */
const LARGEST = 12;

const isSquare = ([x1, y1, x2, y2]: Rect) => Math.abs(x2 - x1 - (y2 - y1)) < 0.1 * (x2 - x1);

export function findDrawnBullets(ops: readonly ContentOp[]): Rect[] {
  if (!ops.some(({ operator }) => operator === 'c' || operator === 're')) return [];
  return readPageScene(ops)
    .shapes.filter(({ isBlank }) => !isBlank)
    .map(({ points }) => boundingRect(points))
    .filter((box) => box[2] - box[0] < LARGEST && isSquare(box));
}

/** In sizes of the text. */
const SIZES = [0.15, 0.6];
const GAPS = [0.2, 2.5];
const HEIGHTS = [0.1, 0.7];

const isWithin = (value: number, [least, most]: readonly number[]) => value > least && value < most;

export const isBulletOf = (
  [x1, y1, x2, y2]: Rect,
  { left, baseline, size }: Record<'left' | 'baseline' | 'size', number>,
): boolean =>
  isWithin((x2 - x1) / size, SIZES) &&
  isWithin((left - x2) / size, GAPS) &&
  isWithin(((y1 + y2) / 2 - baseline) / size, HEIGHTS);
