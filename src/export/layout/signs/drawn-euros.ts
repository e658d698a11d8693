/** Fonts without a euro sign get one by two lines across a C, which text alone reads as "12,50 C". */

import type { Box } from '../../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { letterStops } from '../../../pdf/text/text-item-quad.ts';
import { itemSize } from '../seen-page.ts';

/** In points. */
const THICKEST = 1.5;
/** In text sizes; where a letter of a longer text begins is partly a guess. */
const NEAR = 0.35;

/** Both measured as the page is seen. */
export function withDrawnEuros<Item extends PageTextItem>(items: readonly Item[], strokes: readonly Box[]): Item[] {
  const lines = strokes.filter(({ x1, x2, y1, y2 }) => y2 - y1 < THICKEST && x2 - x1 > 2 * (y2 - y1));
  return items.map((item) => {
    if (lines.length < 2 || !item.str.includes('C')) return item;
    const [[, b, , , x, y], size, stops] = [item.transform, itemSize(item), letterStops(item)];
    if (Math.abs(b) > 0.01) return item;
    const isCrossed = (index: number) => {
      const [left, right] = [stops[index], stops[index + 1]].map((stop) => x + stop * item.width);
      const across = lines.filter((line) => {
        const height = ((line.y1 + line.y2) / 2 - y) / size;
        const reach = (line.x2 - line.x1) / (right - left);
        const isOn = Math.abs(line.x1 - left) < NEAR * size && reach > 0.5 && reach < 1.3;
        return isOn && height > 0.2 && height < 0.5;
      });
      // A third one strikes it out.
      return across.length === 2 || across.length === 3;
    };
    return { ...item, str: item.str.replace(/C/g, (letter, index: number) => (isCrossed(index) ? '€' : letter)) };
  });
}
