/** Lists and footnotes whose bullets or numbers stand apart from their texts: each item is a paragraph of its own. */

import type { Box } from '../geometry/rect.ts';
import { LIST_MARKER_PATTERN } from './paragraphs.ts';
import type { TextLine } from './text-lines.ts';

const LONGEST_MARKER = 5;

/** Marks the lines that begin an item. `drawn` are filled shapes of the page, which may be bullets. */
export function withItemStarts(lines: readonly TextLine[], drawn: readonly Box[]): TextLine[] {
  const short = lines.filter(({ text }) => text.length <= LONGEST_MARKER);
  const markers = short.filter(({ text }) => LIST_MARKER_PATTERN.test(`${text} `));
  const numbers = short.filter(({ text }) => /^\d{1,3}$/.test(text));
  return lines.map((line) => {
    const { origin, dir, size } = line;
    if (dir[0] < 0.999) return line;
    const [left, baseline] = origin;
    const isBefore = (end: number) => end < left && end > left - 3 * size;
    const isMarker = (marker: TextLine) =>
      isBefore(marker.origin[0] + marker.width) && Math.abs(marker.origin[1] - baseline) < 0.2 * size;
    /** The raised number of a footnote. */
    const isNumber = (number: TextLine) => {
      const [gap, rise] = [left - number.origin[0] - number.width, number.origin[1] - baseline];
      return number.size < 0.88 * size && Math.abs(gap) < 0.6 * size && rise > 0.1 * size && rise < 0.6 * size;
    };
    const isBullet = ({ x1, x2, y1, y2 }: Box) =>
      isBefore(x2) &&
      Math.max(x2 - x1, y2 - y1) < 0.8 * size &&
      Math.min(x2 - x1, y2 - y1) > 0.1 * size &&
      y1 > baseline - 0.1 * size &&
      y2 < baseline + size;
    const startsItem = markers.some(isMarker) || numbers.some(isNumber) || drawn.some(isBullet);
    return startsItem ? { ...line, startsItem } : line;
  });
}
