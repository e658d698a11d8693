/** Boxes to tick as signs in the text of their page, whichever way they are drawn. */

import type { Box } from '../geometry/rect.ts';
import type { PageTextItem } from './page-text-items.ts';
import { letterStops, textSize } from './text-item-quad.ts';

export interface TickBox extends Box {
  ticked: boolean;
}

/** What people type into a box, and boxes that are letters: printed ones, and those that only their own font can show. */
const TICK = /^[xX×✓✔✕✖✗✘☓•●☐□▢❏❑\p{Co}]$/u;

/** In text sizes: from one column of a table to the next. A drawn box further off is no answer to anything. */
const FARTHEST_TEXT = 20;

export const signOf = ({ ticked }: TickBox) => (ticked ? '☒' : '☐');
const isLevel = ({ transform: [, b] }: PageTextItem) => Math.abs(b) < 0.01;

/** Whether the box stands in the line of the item. */
function isInLine(item: PageTextItem, { y1, y2 }: Box): boolean {
  const size = textSize(item);
  const middle = item.transform[5] + 0.35 * size;
  return isLevel(item) && Math.abs((y1 + y2) / 2 - middle) < 0.5 * Math.max(size, y2 - y1);
}

/** The letters that stand in the box; none when the item begins behind it or ends before it. */
function lettersIn(item: PageTextItem, box: Box): [start: number, end: number] | undefined {
  const [x, stops] = [item.transform[4], letterStops(item)];
  if (!isInLine(item, box) || x > box.x2 || x + item.width < box.x1) return undefined;
  const middles = Array.from(item.str, (_, index) => x + ((stops[index] + stops[index + 1]) / 2) * item.width);
  const start = middles.findIndex((middle) => middle > box.x1 && middle < box.x2);
  return start < 0 ? undefined : [start, middles.findLastIndex((middle) => middle < box.x2) + 1];
}

/** The sign takes the place of these letters, with a blank to either side. */
function withSignAt<Item extends PageTextItem>(item: Item, [start, end]: [number, number], sign: string): Item {
  const { str } = item;
  const before = start > 0 && str[start - 1].trim() ? ' ' : '';
  const after = end < str.length && str[end].trim() ? ' ' : '';
  const text = before + sign + after;
  const stops = letterStops(item);
  const step = (stops[end] - stops[start]) / text.length;
  const own = Array.from(text, (_, index) => stops[start] + index * step);
  return {
    ...item,
    str: str.slice(0, start) + text + str.slice(end),
    letterStops: [...stops.slice(0, start), ...own, ...stops.slice(end)],
  };
}

/** In the line and size of `base`. */
function signIn<Item extends PageTextItem>(box: TickBox, base: Item): Item {
  const transform = base.transform.with(4, box.x1);
  return { ...base, str: signOf(box), transform, width: box.x2 - box.x1, letterStops: undefined };
}

/** Beside the nearest text of its line, in its place among the items; undefined when no text is near. */
function withSignBeside<Item extends PageTextItem>(
  items: readonly Item[],
  box: TickBox,
  reach: number,
): readonly Item[] | undefined {
  const gapTo = ({ transform, width }: Item) => Math.max(transform[4] - box.x2, box.x1 - transform[4] - width);
  const inLine = items.filter((item) => item.str.trim() && isInLine(item, box));
  const [nearest] = inLine.sort((a, b) => gapTo(a) - gapTo(b));
  if (!nearest || gapTo(nearest) > reach * textSize(nearest)) return undefined;
  const [next] = inLine
    .filter(({ transform }) => transform[4] > box.x1)
    .sort((a, b) => a.transform[4] - b.transform[4]);
  const base = next ?? nearest;
  const own = signIn(box, base);
  const at = items.indexOf(base);
  return next
    ? items.toSpliced(at, 0, { ...own, hasEOL: false })
    : items.toSpliced(at, 1, { ...base, hasEOL: false }, own);
}

function withSign<Item extends PageTextItem>(items: readonly Item[], box: TickBox, reach: number): readonly Item[] {
  for (const [index, item] of items.entries()) {
    const letters = lettersIn(item, box);
    if (!letters) continue;
    const inside = item.str.slice(...letters).trim();
    if (inside && !TICK.test(inside)) return items;
    if (inside !== item.str.trim()) return items.with(index, withSignAt(item, letters, signOf(box)));
    // A tick that was typed later stands behind all other text.
    const others = items.toSpliced(index, 1);
    if (item.hasEOL && index > 0) others[index - 1] = { ...others[index - 1], hasEOL: true };
    return withSignBeside(others, box, reach) ?? items.with(index, signIn(box, item));
  }
  return withSignBeside(items, box, reach) ?? items;
}

/** All is measured as the page is seen. */
export function withTickSigns<Item extends PageTextItem>(
  items: readonly Item[],
  { fields, drawn }: { fields: readonly TickBox[]; drawn: readonly TickBox[] },
): readonly Item[] {
  const withFields = fields.reduce((all, box) => withSign(all, box, Number.POSITIVE_INFINITY), items);
  return drawn.reduce((all, box) => withSign(all, box, FARTHEST_TEXT), withFields);
}

/**
 * Boxes printed as letters that people have ticked with a letter of their own, which comes behind the page's text: the
 * first `ownCount` items.
 */
export function withTypedTicks<Item extends PageTextItem>(
  items: readonly Item[],
  ownCount: number,
): { items: readonly Item[]; ownCount: number } {
  const [own, typed] = [items.slice(0, ownCount), items.slice(ownCount)];
  const marks = typed.filter(({ str }) => /^[xX✓✔✗✘]$/.test(str.trim()));
  if (marks.length === 0) return { items, ownCount };
  const used = new Set<Item>();
  const boxes = own.flatMap((item) =>
    [...item.str.matchAll(/[☐□▢❏❑]/g)].map(({ index }): TickBox => {
      const [x, stops, size] = [item.transform[4], letterStops(item), textSize(item)];
      const [x1, x2] = [x + stops[index] * item.width, x + stops[index + 1] * item.width];
      const isOver = (mark: Item) => {
        const middle = mark.transform[4] + mark.width / 2;
        return middle > x1 && middle < x2 && Math.abs(mark.transform[5] - item.transform[5]) < 0.5 * size;
      };
      const over = marks.filter(isOver);
      for (const mark of over) used.add(mark);
      return {
        x1,
        x2,
        y1: item.transform[5] - 0.15 * size,
        y2: item.transform[5] + 0.85 * size,
        ticked: over.length > 0,
      };
    }),
  );
  if (used.size === 0) return { items, ownCount };
  // Boxes in a font of their own often come behind the words of their line.
  const words: Item[] = [];
  for (const item of own) {
    if (!/^[☐□▢❏❑]$/.test(item.str.trim())) words.push(item);
    else if (item.hasEOL && words.length > 0) words.push({ ...words.pop()!, hasEOL: true });
  }
  const ticked = withTickSigns(words, { fields: boxes, drawn: [] });
  return { items: [...ticked, ...typed.filter((item) => !used.has(item))], ownCount: ticked.length };
}

/** Where letters stand that only their own font can show. */
export function signBoxes(icons: readonly PageTextItem[]): Box[] {
  return icons
    .filter((icon) => isLevel(icon) && icon.str.trim().length === 1)
    .map((icon) => {
      const [x, y] = icon.transform.slice(4);
      const size = textSize(icon);
      return { x1: x, x2: x + icon.width, y1: y - 0.25 * size, y2: y + 0.95 * size };
    });
}
