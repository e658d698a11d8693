/** Arabic and Hebrew words whose letters a PDF draws one by one come as one text, in the order of reading. */

import type { PageTextItem } from '../pdf/text/page-text-items.ts';

const FROM_RIGHT = /[\p{Script=Arabic}\p{Script=Hebrew}]/u;
const FROM_LEFT = /[\p{L}\p{N}]/u;
/** Letters in the shape that they have at the start, in the middle or at the end of a word. */
const SHAPED = /[\ufb1d-\ufdff\ufe70-\ufefc]+/g;
/** In text sizes: next to each other in a line, and a gap that is a blank. */
const [FARTHEST, BLANK] = [0.8, 0.15];

const sizeOf = ({ transform: [a, b] }: PageTextItem) => Math.hypot(a, b) || 1;
const startOf = ({ transform }: PageTextItem) => transform[4];
const endOf = (item: PageTextItem) => startOf(item) + item.width;

function isBeside(item: PageTextItem, next: PageTextItem): boolean {
  const size = sizeOf(item);
  const gap = Math.max(startOf(next) - endOf(item), startOf(item) - endOf(next));
  const isLevel = [item, next].every(({ transform: [a, b] }) => a > 0 && Math.abs(b) < 0.01 * a);
  return isLevel && Math.abs(next.transform[5] - item.transform[5]) < 0.1 * size && gap < FARTHEST * size;
}

/** `pieces` stand beside each other, from left to right. */
function joined(pieces: readonly PageTextItem[]): PageTextItem {
  const [first] = pieces;
  let str = '';
  for (const [index, piece] of pieces.entries()) {
    const before = pieces[index - 1];
    const isApart = before && startOf(piece) - endOf(before) > BLANK * sizeOf(piece);
    const blank = isApart && !/^\s/.test(str) && !/\s$/.test(piece.str) ? ' ' : '';
    str = piece.str + blank + str;
  }
  str = str.replace(SHAPED, (letters) => letters.normalize('NFKC'));
  return {
    ...first,
    str,
    dir: 'rtl',
    width: endOf(pieces[pieces.length - 1]) - startOf(first),
    letterStops: undefined,
  };
}

/** With a blank behind it, where the file only leaves room. */
function withBlankBefore(text: PageTextItem, next: PageTextItem | undefined): PageTextItem {
  const isApart = next && Math.abs(startOf(next) - endOf(text)) > BLANK * sizeOf(text);
  return isApart && !/\s$/.test(text.str) && !/^\s/.test(next.str) ? { ...text, str: `${text.str} ` } : text;
}

/** The pieces of one line from left to right, with neighbouring words that are read from the right as one. */
function joinLine(line: readonly PageTextItem[]): PageTextItem[] {
  const sorted = line.toSorted((a, b) => startOf(a) - startOf(b));
  const texts: PageTextItem[] = [];
  for (let at = 0; at < sorted.length; at++) {
    let end = at;
    for (let next = at; next < sorted.length; next++) {
      if (FROM_RIGHT.test(sorted[next].str)) end = next + 1;
      else if (FROM_LEFT.test(sorted[next].str) || end === at) break;
    }
    texts.push(end > at ? joined(sorted.slice(at, end)) : sorted[at]);
    at = Math.max(at, end - 1);
  }
  return texts.map((text, index) => withBlankBefore(text, texts[index + 1]));
}

/** As many items as before, so that places in the list stay what they are: the last ones of a joined line are empty. */
export function withWordsFromRight(items: readonly PageTextItem[]): readonly PageTextItem[] {
  const fromRight = items.filter(({ str }) => FROM_RIGHT.test(str));
  const isInLetters = fromRight.filter(({ str }) => str.trim().length < 3).length > fromRight.length / 2;
  // Where whole words are drawn, the engine has their order.
  if (!isInLetters) return items;
  const all = [...items];
  for (let start = 0; start < items.length; start++) {
    if (!items[start].str) continue;
    let end = start + 1;
    while (end < items.length && items[end].str && isBeside(items[end - 1], items[end])) end++;
    const line = items.slice(start, end);
    const isFromRight = line.some(({ str }) => FROM_RIGHT.test(str));
    // The next cell of the row.
    const next = items[end]?.str && !items[end - 1].hasEOL ? items[end] : undefined;
    if (isFromRight || (next && FROM_RIGHT.test(next.str))) {
      const texts = isFromRight ? joinLine(line) : [...line];
      texts.push(withBlankBefore(texts.pop()!, next));
      for (const [index, item] of line.entries()) {
        const text = texts[index] ?? { ...item, str: '', width: 0, letterStops: undefined };
        all[start + index] = { ...text, hasEOL: index === line.length - 1 && items[end - 1].hasEOL };
      }
    }
    start = end - 1;
  }
  return all;
}
