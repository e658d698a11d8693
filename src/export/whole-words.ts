/** Puts letters and words together that the engine reports in pieces, because the PDF draws them in pieces. */

import type { PDFPageProxy } from 'pdfjs-dist';
import { LOOSE_ACCENTS, letterUnderAccent } from '../pdf/text/loose-accents.ts';
import { withNumberedFonts } from '../pdf/text/numbered-fonts.ts';
import { type PageTextItem, readTextContent } from '../pdf/text/page-text-items.ts';
import { letterStops } from '../pdf/text/text-item-quad.ts';
import { partUnknownLetters } from './plain-letters.ts';
import { withWordsFromRight } from './words-from-right.ts';

const LAST_ACCENT = new RegExp(`\\s*([${LOOSE_ACCENTS}])\\s*$`, 'u');
/** "C h i n a": scans and headlines whose letters stand far apart. */
const SPACED_LETTERS = /(?<!\S)\S(?:\s\S){2,}(?!\S)/u;
/** They stand in no word: in "90 € § 2" a narrow gap parts two cells. */
const LONE_SIGN = /^[\p{Sc}§%]$/u;
/** A narrower gap is no blank; in text sizes. */
const NARROWEST_BLANK = 0.2;

const scaleOf = ({ transform: [a, b] }: PageTextItem) => Math.hypot(a, b) || 1;

/** How far `next` begins behind the start of `item`, and how far above its line. */
function offsetOf(next: PageTextItem, item: PageTextItem): [along: number, above: number] {
  const [a, b, , , x, y] = item.transform;
  const [dx, dy] = [next.transform[4] - x, next.transform[5] - y];
  return [(a * dx + b * dy) / scaleOf(item), (a * dy - b * dx) / scaleOf(item)];
}

/** Changes both items when the first ends with an accent that is drawn over the first letter of the second. */
function joinAccent(item: PageTextItem, next: PageTextItem, before: PageTextItem | undefined): void {
  const found = LAST_ACCENT.exec(item.str);
  const size = scaleOf(item);
  const [start, above] = offsetOf(next, item);
  const overlap = item.width - start;
  if (!found || overlap < 0.05 * size || overlap > 1.2 * size || Math.abs(above) > 0.6 * size) return;
  const letter = letterUnderAccent(next.str[0], found[1]);
  if (!letter) return;
  const textEnd = letterStops(item)[found.index] * item.width;
  const blank = found.index > 0 && start - textEnd > NARROWEST_BLANK * size ? ' ' : '';
  item.str = item.str.slice(0, found.index) + blank;
  item.width = Math.max(0, start);
  // To the engine, the step back to the letter looks like the start of a line.
  item.hasEOL = false;
  next.str = letter + next.str.slice(1);
  // The accent alone made the engine see a blank before it.
  if (!item.str && before && !before.str.trim() && offsetOf(next, before)[0] < NARROWEST_BLANK * size) before.str = '';
}

/** TeX's older fonts have no low quotation marks: it draws the high ones below the line. */
const LOWERED_QUOTE = /^\s*[”’]\s*$/;

/** Changes the item when it is a mark that was lowered before the text that follows it. */
function raiseQuote(item: PageTextItem, next: PageTextItem): void {
  const [start, above] = offsetOf(next, item);
  const size = scaleOf(item);
  if (Math.abs(start - item.width) > 0.2 * size || above < 0.4 * size || above > 0.8 * size) return;
  const [a, b, c, d, x, y] = item.transform;
  item.str = item.str.replace('”', '„').replace('’', '‚');
  item.transform = [a, b, c, d, x - (b / size) * above, y + (a / size) * above];
  item.hasEOL = false;
}

/** What TeX draws on top of each other: a stroke and the sign that it negates, a box and its tick. */
const STROKE = '\u0338';
const DRAWN_TOGETHER = /^(?:\u0338|[☐□])$/;

/** Changes both items when the first is part of the sign that the second begins with. */
function joinSign(item: PageTextItem, next: PageTextItem, between: readonly PageTextItem[]): void {
  const [start, above] = offsetOf(next, item);
  const size = scaleOf(item);
  if (Math.abs(start) > 0.2 * size || Math.abs(above) > 0.2 * size) return;
  const [first] = next.str;
  const sign = item.str === STROKE ? (first + STROKE).normalize('NFC') : /[✓✔]/.test(first) ? '☑' : undefined;
  if (!sign) return;
  // The engine may see a blank between the two, which then stands before both.
  item.str = between.some(({ str }) => str) ? ' ' : '';
  item.hasEOL = false;
  for (const blank of between) Object.assign(blank, { str: '', hasEOL: false });
  next.str = sign + next.str.slice(first.length);
}

function joinSpacedLetters(item: PageTextItem): string {
  const stops = letterStops(item);
  const isLone = (index: number) => !item.str[index]?.trim();
  const isSign = (index: number) => LONE_SIGN.test(item.str[index] ?? '');
  return item.str.replace(/ /g, (blank, index: number) => {
    const isNarrow = (stops[index + 1] - stops[index]) * item.width < NARROWEST_BLANK * scaleOf(item);
    const isInWord = isLone(index - 2) && isLone(index + 2) && !isSign(index - 1) && !isSign(index + 1);
    return isNarrow && isInWord ? '' : blank;
  });
}

export function joinPieces(measured: readonly PageTextItem[]): PageTextItem[] {
  const items = measured.map((item) => {
    const str = SPACED_LETTERS.test(item.str) && item.letterStops ? joinSpacedLetters(item) : item.str;
    return str === item.str ? { ...item } : { ...item, str, letterStops: undefined };
  });
  for (const [index, item] of items.entries()) {
    const next = items[index + 1];
    if (next?.str.trim() && item.transform) {
      joinAccent(item, next, items[index - 1]);
      if (LOWERED_QUOTE.test(item.str)) raiseQuote(item, next);
    }
    if (!DRAWN_TOGETHER.test(item.str)) continue;
    const at = items.findIndex(({ str }, place) => place > index && str.trim());
    if (at > 0 && at < index + 3) joinSign(item, items[at], items.slice(index + 1, at));
  }
  return items.map(({ letterStops: stops, ...item }, index) =>
    item.str === measured[index].str && item.width === measured[index].width ? { ...item, letterStops: stops } : item,
  );
}

/**
 * The page's text items. Only pages with such pieces have to be measured, which takes as long as drawing them, and those
 * whose letters the caller wants to find `exactly`.
 */
export async function readWholeWords(page: PDFPageProxy, exactly = false): Promise<readonly PageTextItem[]> {
  const { items } = await readTextContent(page);
  if (page.isPureXfa) return withNumberedFonts(items);
  const isInPieces = items.some(
    ({ str }) =>
      LAST_ACCENT.test(str) ||
      LOWERED_QUOTE.test(str) ||
      DRAWN_TOGETHER.test(str) ||
      SPACED_LETTERS.test(str) ||
      partUnknownLetters(str).length > 1,
  );
  if (!(isInPieces || exactly)) return withWordsFromRight(withNumberedFonts(items));
  const { measuredTextItems } = await import('../pdf/text/measured-text-items.ts');
  return withWordsFromRight(withNumberedFonts(joinPieces(await measuredTextItems(page))));
}
