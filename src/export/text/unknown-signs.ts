/** Signs that only their own font can show. A text without them may say something else: "5 mg" for "more than 5 mg". */

import type { Box } from '../../pdf/geometry/rect.ts';
import { iconBullets } from '../../pdf/text/drawn-bullets.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { signBoxes } from '../../pdf/text/tick-signs.ts';
import { itemSize } from '../layout/seen-page.ts';
import { doBoxesTouch } from '../layout/signs/tick-boxes.ts';

/** In text sizes; signs further from the text beside them are decoration. */
const FARTHEST_TEXT = 1;
const WORDS = 3;

/** The text around each sign that stands in a line, with an ellipsis in its place. `known` signs are told in another way. */
export function aroundUnknownSigns(
  icons: readonly PageTextItem[],
  items: readonly PageTextItem[],
  known: readonly Box[],
): string[] {
  const told = [...known, ...iconBullets(icons)];
  const unknown = icons.filter(
    (icon) => !signBoxes([icon]).some((box) => told.some((other) => doBoxesTouch(box, other))),
  );
  return unknown.flatMap((icon) => {
    const [size, [x, y]] = [itemSize(icon), icon.transform.slice(4)];
    const line = items
      .filter((item) => item.str.trim() && Math.abs(item.transform[5] - y) < 0.4 * size)
      .sort((a, b) => a.transform[4] - b.transform[4]);
    const before = line.filter((item) => item.transform[4] < x);
    const after = line.slice(before.length);
    const last = before.at(-1);
    const isBeside =
      (last && x - last.transform[4] - last.width < FARTHEST_TEXT * size) ||
      (after.length > 0 && after[0].transform[4] - x - icon.width < FARTHEST_TEXT * size);
    if (!isBeside) return [];
    const wordsOf = (part: readonly PageTextItem[]) => part.flatMap(({ str }) => str.trim().split(/\s+/));
    return [...wordsOf(before).slice(-WORDS), '…', ...wordsOf(after).slice(0, WORDS)].join(' ');
  });
}
