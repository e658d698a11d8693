/** Where single letters of a text item stand on the page. */

import { StandardFontEmbedder, StandardFonts } from '@cantoo/pdf-lib';
import type { Quad } from '../geometry/quad.ts';
import type { PageTextItem } from './page-text-items.ts';

/**
 * The quad around the characters `start` to `end` (exclusive) of an item. `padding` widens it along the text, as a
 * share of the text size. Exact for measured items; for others the letters are taken to be as wide as in Helvetica.
 */
export function textItemQuad(item: PageTextItem, start: number, end: number, padding = 0): Quad {
  const stops = letterStops(item);
  const margin = textSize(item) * padding;
  const last = (item.letterStops && item.letterEnds?.[end - 1]) ?? stops[end] ?? 1;
  const rises = item.letterRises?.slice(start, end) ?? [];
  const edges = rises.length > 0 ? risenEdges(LETTER_EDGES, rises, textSize(item)) : LETTER_EDGES;
  return quadBetween(item, (stops[start] ?? 0) * item.width - margin, last * item.width + margin, edges);
}

const PUNCTUATION = /[^\s\p{L}\p{N}]/u;

/** Above and below the baseline, as shares of the text size. */
const LETTER_EDGES = [0.92, -0.24] as const;
/** Recognition only guesses the size of the letters in the picture. */
const PICTURE_EDGES = [1.1, -0.3] as const;

/** Around letters that stand at different heights. */
const risenEdges = ([above, below]: readonly [number, number], rises: readonly number[], size: number) => [
  above + Math.max(...rises) / size,
  below + Math.min(...rises) / size,
];

/**
 * The same, but over all that the word may take up in the picture beneath hidden text. There every letter is as wide as
 * the next, so a word ends somewhere in the comma behind it.
 */
export function coveringQuad(item: PageTextItem, start: number, end: number, padding = 0): Quad {
  const { str, wordReach, width } = item;
  if (!wordReach) return textItemQuad(item, start, end, padding);
  let [first, last] = [start, end];
  while (first > 0 && PUNCTUATION.test(str[first - 1])) first--;
  while (last < str.length && PUNCTUATION.test(str[last])) last++;
  const stops = letterStops(item);
  const margin = textSize(item) * padding;
  // The blank's end is where the next word begins.
  const right = Math.max((stops[last] ?? 1) * width + margin, (wordReach[last] ?? 0) * width);
  const rises = item.letterRises?.slice(first, last) ?? [];
  const edges = rises.length > 0 ? risenEdges(PICTURE_EDGES, rises, textSize(item)) : PICTURE_EDGES;
  return quadBetween(item, (stops[first] ?? 0) * width - margin, right, edges);
}

export const textSize = ({ transform: [a, b, c, d], height }: PageTextItem) =>
  Math.hypot(c, d) || height || Math.hypot(a, b) || 1;

/** `first` and `last` are points from the item's start, in reading direction. */
function quadBetween(
  item: PageTextItem,
  first: number,
  last: number,
  [above, below]: readonly number[] = LETTER_EDGES,
): Quad {
  const [a, b, , , x, y] = item.transform;
  const scale = Math.hypot(a, b) || 1;
  const [ux, uy] = [a / scale, b / scale];
  const size = textSize(item);
  // The string is in reading order, the position is always that of the item's left end.
  const [left, right] = item.dir === 'rtl' ? [item.width - last, item.width - first] : [first, last];
  const corner = (along: number, up: number) => [x + along * ux - up * uy, y + along * uy + up * ux];
  const [top, bottom] = [above * size, below * size];
  return [corner(left, top), corner(right, top), corner(left, bottom), corner(right, bottom)].flat() as Quad;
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
