/** Finds words with a line through them, which flowing text shows as if they still counted: an old price, a clause. */

import type { Box } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { itemSize } from '../layout/seen-page.ts';

/** Of the text's size: how high the line stands above the baseline, and how thick it may be. */
const [LOWEST, HIGHEST, THICKEST] = [0.15, 0.45, 0.15];
/** A line of a table or a drawing reaches beyond the words that it happens to cross. */
const LEAST_COVERED = 0.6;

/** The words of each line that runs through some, from the left. */
export function struckWords(items: readonly PageTextItem[], strokes: readonly Box[]): string[] {
  const level = items.filter(({ str, transform: [a, b] }) => str.trim() && a > 0 && Math.abs(b) < 0.01 * a);
  return strokes.flatMap(({ x1, y1, x2, y2 }) => {
    const words: { text: string; x: number; width: number }[] = [];
    for (const item of level) {
      const size = itemSize(item);
      const [x, y] = item.transform.slice(4);
      const height = (y1 + y2) / 2 - y;
      if (y2 - y1 > THICKEST * size || x2 - x1 < size || height < LOWEST * size || height > HIGHEST * size) continue;
      for (const { 0: text, index } of item.str.matchAll(/\S+/g)) {
        const [start, width] = [index, text.length].map((letters) => (letters / item.str.length) * item.width);
        const middle = x + start + width / 2;
        if (middle > x1 && middle < x2) words.push({ text, x: x + start, width });
      }
    }
    const covered = words.reduce((sum, { width }) => sum + width, 0);
    const text = words
      .sort((a, b) => a.x - b.x)
      .map((word) => word.text)
      .join(' ');
    // An underline runs through the small figures below the line, as in "H₂O".
    return covered > LEAST_COVERED * (x2 - x1) && /[\p{L}\p{N}].*[\p{L}\p{N}]/u.test(text) ? [text] : [];
  });
}
