/** The four corners of a piece of text, which may stand at any angle. */

import { boundingRect, type Rect } from './rect.ts';

/** x and y in points, in reading direction: above the start, above the end, below the start, below the end. */
export type Quad = [number, number, number, number, number, number, number, number];

export function quadRect(quad: readonly number[]): Rect {
  return boundingRect([0, 2, 4, 6].map((index) => [quad[index], quad[index + 1]]));
}
