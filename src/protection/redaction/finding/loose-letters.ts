/**
 * Text that no search finds because its letters don't follow each other: set one by one along a curve in another order
 * than they are read, or as the fill of an area.
 */

import type { PDFDict, PDFPage } from '@cantoo/pdf-lib';
import { dictAt, numberAt } from '../../../pdf/objects/dict-entries.ts';
import { pageResources } from '../../../pdf/resources/stream-content.ts';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';

/** Of the direction from one letter to the next, as a sine. */
const LEAST_TURN = 0.0005;
/** From the end of a letter to the next, as shares of the text size. */
const [FARTHEST_BACK, FARTHEST_ON] = [-0.3, 2];
/** A text with words along two rings has fewer such steps. */
const FEWEST = 5;

/** Undefined for two letters that stand on one line. */
function stepInBend({ transform: [a, b, , , x, y], width }: PageTextItem, next: PageTextItem): number | undefined {
  const [nextA, nextB, , , nextX, nextY] = next.transform;
  const size = Math.hypot(a, b) || 1;
  const turn = Math.abs(a * nextB - b * nextA) / (size * Math.hypot(nextA, nextB) || 1);
  return turn > LEAST_TURN ? (((nextX - x) * a + (nextY - y) * b) / size - width) / size : undefined;
}

export function holdsLooseLetters(items: readonly PageTextItem[]): boolean {
  const letters = items.filter(({ str }) => str.trim());
  const steps = letters.slice(1).flatMap((next, index) => {
    const [one, other] = [letters[index], next].map(({ str }) => /^[\p{L}\p{N}]$/u.test(str));
    return (one && other && stepInBend(letters[index], next)) || [];
  });
  const loose = steps.filter((step) => step < FARTHEST_BACK || step > FARTHEST_ON);
  return loose.length >= FEWEST && 2 * loose.length > steps.length;
}

const valuesOf = (list: PDFDict | undefined) => (list?.keys() ?? []).map((name) => dictAt(list, name.decodeText()));

/** Whether an area of the page may be filled with text. */
export const hasTextInFills = (page: PDFPage): boolean =>
  valuesOf(dictAt(pageResources(page), 'Pattern')).some(
    (pattern) => numberAt(pattern, 'PatternType') === 1 && !!dictAt(dictAt(pattern, 'Resources'), 'Font'),
  );
