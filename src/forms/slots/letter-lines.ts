/** Lines that take single letters: rows of underscores, dates, and lines with short strokes on them. */

import type { Box } from '../../pdf/geometry/rect.ts';
import type { DetectedField } from '../detection/detect-fields.ts';
import { hasFill, isRealWord, type WordBox } from '../detection/word-boxes.ts';
import type { Slot } from './slot.ts';

type Find = Pick<DetectedField, 'rect' | 'reason' | 'letters' | 'datePart'>;

/** Strokes on a line part it evenly. */
export function combSpans({ rect: [x1, , x2], reason, letters }: Find): [number, number][] | undefined {
  if (!letters || reason !== 'Schreiblinie') return undefined;
  const width = (x2 - x1) / letters;
  return Array.from({ length: letters }, (_, index) => [x1 + index * width, x1 + (index + 1) * width]);
}

/** In "__.__.____" a whole date has no room at the place for the day: each digit gets its own. */
export function dateSpans(finds: readonly Find[], index: number): [number, number][] | undefined {
  const parts = finds.slice(index, index + 3);
  if (parts.length < 3 || parts.some(({ datePart }, part) => datePart !== part)) return undefined;
  const widths = parts.map(({ rect: [x1, , x2] }) => x2 - x1);
  return parts.flatMap(({ rect: [x1] }, part) => {
    const digits = part === 2 && widths[2] > 1.4 * widths[0] ? 4 : 2;
    const width = widths[part] / digits;
    return Array.from({ length: digits }, (_, digit): [number, number] => [
      x1 + digit * width,
      x1 + (digit + 1) * width,
    ]);
  });
}

/** Strokes between the groups of an account number would read as ones in a text written across them. */
export function lettersOn(line: Slot, spans: readonly [number, number][], words: readonly WordBox[]): Slot[] {
  const middles = spans.map(([x1, x2]) => (x1 + x2) / 2);
  const carrier = words.find((word) => word.x1 < middles[0] && word.x2 > middles[0] && word.baseline === line.baseline);
  const century = /(?<![\p{L}\d])(19|20)__/u.exec(carrier?.str ?? '')?.[1];
  return spans.map(([x1, x2], index) => {
    const filled = words.some(
      (word) => word.x1 < middles[index] && word.x2 > middles[index] && isWrittenOver(word, line.baseline!),
    );
    return { ...line, x1, x2, filled, letterPlaces: middles.slice(index), ...(century && { century }) };
  });
}

/** The underscores and their label come as one piece of text; an entry is another, and may run beyond them. */
export function isEntryOn(word: WordBox, { x1, x2 }: Box, baseline: number): boolean {
  const shared = Math.min(x2, word.x2) - Math.max(x1, word.x1);
  return shared > Math.min(0.5 * (word.x2 - word.x1), 15) && isWrittenOver(word, baseline);
}

/** "__.__.20__" has only short runs of underscores, and is no entry on itself either. */
function isWrittenOver(word: WordBox, baseline: number): boolean {
  const isOver = word.baseline > baseline - 0.3 * word.size && word.baseline < baseline + 0.7 * word.size;
  return isOver && !hasFill(word) && !word.str.includes('__') && isRealWord(word);
}
