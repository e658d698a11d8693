/**
 * Fonts that came through a PostScript printer: their letters are only numbered in the order in which they appear, so
 * that "3,50 €" reads as "$,!% &". Nobody can tell them but by their look.
 */

import type { PageTextItem } from '../pdf/text/page-text-items.ts';

const CODES = /[^\P{Cc}\t\n]/gu;
const SIGNS = /[^\s\p{Cc}]/gu;

const UNKNOWN = '\u0001';
const UNKNOWN_WORD = new RegExp(`${UNKNOWN}{3}`);

const count = (text: string, pattern: RegExp) => text.match(pattern)?.length ?? 0;

/** The most frequent letters come first and have codes without a sign. In other fonts, only ligatures or digits do. */
function isNumbered(text: string): boolean {
  const codes = count(text, CODES);
  return codes > 0 && codes >= count(text, SIGNS);
}

/** All letters of such fonts become codes, which no export takes for text. */
export function withNumberedFonts(items: readonly PageTextItem[]): readonly PageTextItem[] {
  const texts = new Map<string, string>();
  for (const { fontName, str } of items) texts.set(fontName, (texts.get(fontName) ?? '') + str);
  const numbered = new Set([...texts].filter(([, text]) => isNumbered(text)).map(([fontName]) => fontName));
  if (numbered.size === 0) return items;
  return items.map((item) => (numbered.has(item.fontName) ? { ...item, str: UNKNOWN.repeat(item.str.length) } : item));
}

export const holdUnknownWords = (items: readonly PageTextItem[]) => items.some(({ str }) => UNKNOWN_WORD.test(str));

/** In text sizes. */
const LONGEST_END = 2.5;

/** Some letters read as blanks, which the engine drops at the ends of a text: wide enough for them, up to the next of `texts`. */
export function withDroppedEnds(item: PageTextItem, texts: readonly PageTextItem[]): PageTextItem {
  if (!item.str.startsWith(UNKNOWN)) return item;
  const [a, b, c, d, x, y] = item.transform;
  const [length, size] = [Math.hypot(a, b) || 1, Math.hypot(c, d)];
  const [dx, dy] = [a / length, b / length];
  let [before, after] = [LONGEST_END * size, LONGEST_END * size];
  for (const { transform, width } of texts) {
    const [toX, toY] = [transform[4] - x, transform[5] - y];
    if (Math.abs(dx * toY - dy * toX) > size) continue;
    const start = dx * toX + dy * toY;
    if (start >= item.width) after = Math.min(after, start - item.width);
    else before = Math.min(before, Math.max(0, -start - width));
  }
  const transform = [a, b, c, d, x - dx * before, y - dy * before];
  return { ...item, transform, width: before + item.width + after };
}
