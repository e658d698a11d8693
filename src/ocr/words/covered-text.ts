/** Text under a black stamp: the engine reads some of it as nonsense, and passes over the rest without a word. */

import type { OcrWord } from './words.ts';

/** In points: how far away what lies under the same stamp stands, in either direction. */
const REACH = [100, 45];
const LINE = 5;
/** Points of confidence: what is less certain is nonsense, the more so the less. */
const NONSENSE = 60;
/** Of such points, together: single words that were misread reach some 90. */
const MOST_DOUBT = 95;

const middleOf = ({ rect: [left, bottom, right, top] }: OcrWord) => [(left + right) / 2, (bottom + top) / 2];

/** Whether nonsense stands close together in several lines of the sheet, which is so many times larger than its page. */
export function hasCoveredText(words: readonly OcrWord[], enlarged = 1): boolean {
  const nonsense = words.filter(({ confidence }) => confidence < NONSENSE);
  return nonsense.some((word) => {
    const near = nonsense.filter((other) =>
      middleOf(other).every((at, axis) => Math.abs(at - middleOf(word)[axis]) < REACH[axis] / enlarged),
    );
    const feet = near.map(({ rect }) => rect[1]);
    const doubt = near.reduce((sum, { confidence }) => sum + NONSENSE - confidence, 0);
    return doubt > MOST_DOUBT && Math.max(...feet) - Math.min(...feet) > LINE / enlarged;
  });
}
