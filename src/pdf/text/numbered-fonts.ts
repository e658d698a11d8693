/**
 * Fonts that came through a PostScript printer: their letters are only numbered in the order in which they appear, so
 * that "3,50 €" reads as "$,!% &". Nobody can tell them but by their look.
 */

import type { PageTextItem } from './page-text-items.ts';

const CODES = /[^\P{Cc}\t\n]/gu;
const SIGNS = /[^\s\p{Cc}]/gu;

const UNKNOWN = '\u0001';
const UNKNOWN_WORD = new RegExp(`${UNKNOWN}{3}`);

const count = (text: string, pattern: RegExp) => text.match(pattern)?.length ?? 0;

/** Numbers that were taken for the names of such signs. */
const ORNAMENTS = /[\u2700-\u27bf]/g;
/** Different ones. A legend or a list of ticks has fewer. */
const FEWEST_ORNAMENTS = 10;

/** The most frequent letters come first and have codes without a sign. In other fonts, only ligatures or digits do. */
function isNumbered(text: string): boolean {
  if (new Set(text.match(ORNAMENTS)).size >= FEWEST_ORNAMENTS && !/[\p{L}\p{N}]/u.test(text)) return true;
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

function isWrittenOver(item: PageTextItem, text: PageTextItem): boolean {
  const [a, b, c, d, x, y] = item.transform;
  const [toX, toY] = [text.transform[4] - x, text.transform[5] - y];
  const length = Math.hypot(a, b) || 1;
  const [along, up] = [(a * toX + b * toY) / length, (a * toY - b * toX) / length];
  return Math.abs(up) < Math.hypot(c, d) / 2 && along < item.width && along + text.width > 0;
}

/** Without those letters that a recognition has written over with known `texts`. */
export const withoutRecognised = (items: readonly PageTextItem[], texts: readonly PageTextItem[]) =>
  items.filter((item) => !(item.str.includes(UNKNOWN) && texts.some((text) => isWrittenOver(item, text))));

/** The texts whose letters are known. `isComplete` is false where words are missing. */
export function knownTexts(items: readonly PageTextItem[]): { items: readonly PageTextItem[]; isComplete: boolean } {
  const texts = withNumberedFonts(items);
  const known = texts.map((item) => (item.str.includes(UNKNOWN) ? { ...item, str: '' } : item));
  return { items: texts === items ? items : known, isComplete: !holdUnknownWords(texts) };
}

/** Whether there are words that nobody can search. */
export function holdUnknownWords(items: readonly PageTextItem[]): boolean {
  const unknown = items.filter(({ str }) => UNKNOWN_WORD.test(str));
  const texts = unknown.length > 0 ? items.filter(({ str }) => str.trim() && !str.includes(UNKNOWN)) : [];
  return withoutRecognised(unknown, texts).length > 0;
}

export function countKnownLetters(items: readonly PageTextItem[]): number {
  return withNumberedFonts(items).reduce((sum, { str }) => sum + str.replaceAll(UNKNOWN, '').trim().length, 0);
}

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
