/** Where single letters of a text item stand on the page. */

import { StandardFontEmbedder, StandardFonts } from '@cantoo/pdf-lib';
import type { Quad } from '../geometry/quad.ts';
import type { PageTextItem } from './page-text-items.ts';

/**
 * The quad around the characters `start` to `end` (exclusive) of an item. `padding` widens it along the text, as a
 * share of the text size. Exact for measured items; for others the letters are taken to be as wide as in Helvetica.
 */
export function textItemQuad(item: PageTextItem, start: number, end: number, padding = 0): Quad {
  return quadBetween(item, letterStops(item)[start] ?? 0, letterStops(item)[end] ?? 1, padding);
}

const PUNCTUATION = /[^\s\p{L}\p{N}]/u;

/**
 * The same, but over all that the word may take up in the picture beneath hidden text. There every letter is as wide as
 * the next, so a word ends somewhere in the comma behind it.
 */
export function coveringQuad(item: PageTextItem, start: number, end: number, padding = 0): Quad {
  const { str, wordReach } = item;
  if (!wordReach) return textItemQuad(item, start, end, padding);
  let [first, last] = [start, end];
  while (first > 0 && PUNCTUATION.test(str[first - 1])) first--;
  while (last < str.length && PUNCTUATION.test(str[last])) last++;
  const stops = letterStops(item);
  return quadBetween(item, stops[first] ?? 0, Math.max(stops[last] ?? 1, wordReach[last] ?? 0), padding);
}

function quadBetween(item: PageTextItem, from: number, to: number, padding: number): Quad {
  const [a, b, c, d, x, y] = item.transform;
  const scale = Math.hypot(a, b) || 1;
  const [ux, uy] = [a / scale, b / scale];
  const size = Math.hypot(c, d) || item.height || scale;
  // The string is in reading order, the position is always that of the item's left end.
  const [left, right] = item.dir === 'rtl' ? [1 - to, 1 - from] : [from, to];

  const corner = (along: number, above: number) => [x + along * ux - above * uy, y + along * uy + above * ux];
  const first = item.width * left - size * padding;
  const last = item.width * right + size * padding;
  const [top, bottom] = [0.92 * size, -0.24 * size];
  return [corner(first, top), corner(last, top), corner(first, bottom), corner(last, bottom)].flat() as Quad;
}

/** The share of the item's width before each UTF-16 position; one entry more than the item's string is long. */
export function letterStops(item: PageTextItem): readonly number[] {
  return item.letterStops ?? textWidthFractions(item.str);
}

/** The share of the text's width in Helvetica that lies before each UTF-16 position, and 1 at the end. */
export function textWidthFractions(text: string): number[] {
  const ends = [0];
  let width = 0;
  for (const char of text) {
    width += helveticaWidth(char);
    for (let unit = 0; unit < char.length; unit++) ends.push(width);
  }
  return ends.map((end) => (width ? end / width : 0));
}

/** The library doesn't export this type. Its names are those of `StandardFonts`. */
type StandardFontName = Parameters<typeof StandardFontEmbedder.for>[0];

let helvetica: StandardFontEmbedder | undefined;
const widths = new Map<string, number>();

/** In thousandths of the text size. */
function helveticaWidth(char: string): number {
  let width = widths.get(char);
  if (width === undefined) {
    helvetica ??= StandardFontEmbedder.for(StandardFonts.Helvetica as string as StandardFontName);
    const known = helvetica.encoding.canEncodeUnicodeCodePoint((char || ' ').codePointAt(0)!);
    width = (known && helvetica.widthOfTextAtSize(char || ' ', 1000)) || 556;
    widths.set(char, width);
  }
  return width;
}
