/**
 * The engine loses its place at the edges of form objects and where a program draws a text twice: there it joins texts
 * that stand far apart to one word, in which neither can be found.
 */

/** As the engine reports it. */
interface Placed {
  str: string;
  transform: number[];
  width: number;
  dir?: string;
  hasEOL?: boolean;
}

/** As shares of the text size: beside the line, back along it, and ahead. */
const REACH = { beside: 0.7, back: 0.5, ahead: 0.4 };

function standsApart({ transform: [a, b, c, d, x, y], width, dir }: Placed, next: Placed): boolean {
  const length = Math.hypot(a, b);
  const size = Math.max(Math.hypot(c, d), Math.hypot(next.transform[2], next.transform[3]));
  if (!length || !size || dir === 'ttb') return false;
  const [dx, dy] = [next.transform[4] - x, next.transform[5] - y];
  const beside = Math.abs(dy * a - dx * b) / length;
  if (beside > REACH.beside * size) return true;
  const gap = (dx * a + dy * b) / length - width;
  return dir !== 'rtl' && next.dir !== 'rtl' && (gap < -REACH.back * size || gap > REACH.ahead * size);
}

/** Ends a line after each item whose text would otherwise run into that of another place. */
export function endLines<Item extends Placed>(items: readonly Item[]): Item[] {
  const ended = [...items];
  let last = -1;
  for (const [index, item] of items.entries()) {
    if (item.str && last >= 0 && !/\s$/.test(items[last].str) && !/^\s/.test(item.str)) {
      if (standsApart(items[last], item)) ended[last] = { ...items[last], hasEOL: true };
    }
    if (item.hasEOL) last = -1;
    else if (item.str) last = index;
  }
  return ended;
}
