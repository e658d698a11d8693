/** The text of a page with boxes that really lie over its letters, whichever way these run. */

import type { PDFPageProxy } from 'pdfjs-dist';
import { endsInAccent } from '../../../pdf/text/loose-accents.ts';
import { inkedTextItems, isMirroredFont } from '../../../pdf/text/measured-text-items.ts';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { closeItemSpacing } from './letter-spacing.ts';

/** As a share of the text size. */
const THINNEST_BLANK = 0.08;

/** Fewer characters in a row may be the columns of a table. */
const SHORTEST_COMB = 5;
/** Between letters, as a share of the text size. */
const WIDEST_SPACING = 1.2;
/** From the end of an item to the middle of its last letter, as a share of the text size. */
const HALF_LETTER = 0.28;

/** The middle of the item's first or last letter. */
function letterAt(end: 'first' | 'last', { str, transform: [a, b, c, d, x, y], width }: PageTextItem): number[] {
  const half = str.length === 1 ? width / 2 : HALF_LETTER * Math.hypot(c, d);
  const along = (end === 'first' ? half : width - half) / (Math.hypot(a, b) || 1);
  return [x + a * along, y + b * along];
}

/** The blanks between characters that stand in a row of equal boxes, as account numbers do on paper forms. */
function combBlanks(items: readonly PageTextItem[]): Set<PageTextItem> {
  const blanks = new Set<PageTextItem>();
  const isInBoxes = (item?: PageTextItem) => /^\S(?: \S)*$/.test(item?.str ?? '');
  let run: PageTextItem[] = [];
  let step = 0;
  for (const [index, item] of items.entries()) {
    const [blank, next] = [items[index + 1], items[index + 2]];
    if (!isInBoxes(item) || !isInBoxes(next) || blank.str !== ' ' || item.hasEOL || blank.hasEOL) continue;
    const [[x, y], [nextX, nextY]] = [letterAt('last', item), letterAt('first', next)];
    const distance = Math.hypot(nextX - x, nextY - y);
    const goesOn = run.at(-1) === items[index - 1] && Math.abs(distance - step) < 0.25 * step;
    if (!goesOn) [run, step] = [[], distance];
    run.push(blank);
    if (run.length >= SHORTEST_COMB - 1) for (const one of run) blanks.add(one);
  }
  return blanks;
}

/** A letter that stands alone at the end or the start of an item. Signs may stand close to it. */
const LAST_ALONE = /(?:(?<!\S)\S|(?<![\p{L}\p{M}\p{N}])\p{L})$/u;
const FIRST_ALONE = /^(?:\S(?!\S)|\p{L}(?![\p{L}\p{M}\p{N}]))/u;

/**
 * The blanks between letters that are set wider apart than words usually are; on such a line words stand farther apart
 * still. The last letter may be one item with the text behind it.
 */
function wideLetterBlanks(items: readonly PageTextItem[]): Set<PageTextItem> {
  const blanks = new Set<PageTextItem>();
  let gaps: PageTextItem[] = [];
  for (const [index, item] of items.entries()) {
    const [, , c, d] = item.transform;
    const isBetweenLetters =
      item.str === ' ' && LAST_ALONE.test(items[index - 1]?.str ?? '') && FIRST_ALONE.test(items[index + 1]?.str ?? '');
    if (isBetweenLetters && item.width < WIDEST_SPACING * Math.hypot(c, d)) gaps.push(item);
    if ((!item.hasEOL || endsInAccent(item.str)) && index < items.length - 1) continue;
    const narrowest = Math.min(...gaps.map(({ width }) => width));
    const alike = gaps.filter(({ width }) => width < 1.25 * narrowest);
    if (alike.length >= SHORTEST_COMB - 1) for (const gap of alike) blanks.add(gap);
    gaps = [];
  }
  return blanks;
}

/** From the end of a letter to the start of the next, as a share of the text size. */
const WIDEST_BEND = 0.35;
/** The same where letters are set wide, with the blank between two words. */
const WIDEST_SPACED_BEND = 2;
/** By how much more than between its letters a word stands off the next one, as a share of the text size. */
const NARROWEST_BLANK = 0.13;

/** Of the direction from one item to the next, as a sine. Words of a scan may lie askew; single letters do so only in a bend. */
const LEAST_TURN = { words: 0.01, letters: 0.0005 };

/** Between two items of which the second goes on right behind the first in another direction, as a share of the text size. */
function gapInBend({ str, transform: [a, b, , , x, y], width }: PageTextItem, next: PageTextItem): number | undefined {
  if (!str.trim() || !next.str.trim()) return undefined;
  const [nextA, nextB, , , nextX, nextY] = next.transform;
  const size = Math.hypot(a, b) || 1;
  const areLetters = str.length === 1 && next.str.length === 1;
  const turn = Math.abs(a * nextB - b * nextA) / (size * Math.hypot(nextA, nextB) || 1);
  const gap = Math.hypot(nextX - x - (a * width) / size, nextY - y - (b * width) / size) / size;
  const [least, widest] = areLetters ? [LEAST_TURN.letters, WIDEST_SPACED_BEND] : [LEAST_TURN.words, WIDEST_BEND];
  return turn > least && gap < widest ? gap : undefined;
}

function stepBetween(item: PageTextItem, next: PageTextItem): number {
  const [[x, y], [nextX, nextY]] = [letterAt('last', item), letterAt('first', next)];
  return Math.hypot(nextX - x, nextY - y);
}

/** As a share of the usual one. */
const WIDEST_EVEN_STEP = 1.4;

/**
 * Programs that make stamps turn each letter by the same angle, so that much room is left beside an "I". Undefined where
 * the steps go by the widths of the letters.
 */
function evenStepOf(steps: readonly number[]): number | undefined {
  const usual = steps.toSorted((one, other) => one - other)[steps.length >> 1];
  const even = steps.filter((step) => Math.abs(step - usual) < 0.03 * usual);
  return steps.length >= SHORTEST_COMB && even.length > 0.7 * steps.length ? usual : undefined;
}

/**
 * Whether a line ends behind an item of a text that runs along a curve, as around a stamp. The engine ends one behind each
 * letter, or none at all where the curve is flat. Here they stand between the words, as such a text often has no blanks.
 */
function endsInBends(items: readonly PageTextItem[]): Map<PageTextItem, boolean> {
  const endsLine = new Map<PageTextItem, boolean>();
  let run: { last: PageTextItem; ends: PageTextItem[]; gap: number; step: number }[] = [];
  const closeRun = () => {
    const gaps = run.map(({ gap }) => gap).sort((one, other) => one - other);
    const widest = gaps.length < SHORTEST_COMB ? WIDEST_BEND : gaps[gaps.length >> 1] + NARROWEST_BLANK;
    const evenStep = evenStepOf(run.map(({ step }) => step));
    for (const { last, ends, gap, step } of run) {
      const isInWord = evenStep ? step < WIDEST_EVEN_STEP * evenStep : gap < widest;
      if (isInWord) for (const end of ends) endsLine.set(end, false);
      else if (ends.length === 0 && gaps.length >= SHORTEST_COMB) endsLine.set(last, true);
    }
    run = [];
  };
  let last: PageTextItem | undefined;
  let ends: PageTextItem[] = [];
  for (const item of items) {
    // Where the font changes, as for a ligature, the line may end with an empty item.
    if (item.str) {
      const gap = last && gapInBend(last, item);
      if (last && gap !== undefined) run.push({ last, ends, gap, step: stepBetween(last, item) });
      else if (ends.length > 0) closeRun();
      [last, ends] = [item, []];
    }
    if (item.hasEOL) ends.push(item);
  }
  closeRun();
  return endsLine;
}

/** Where letters are set one by one, the engine takes every small gap for a blank: "P ro p e rty" hides a word. */
export function withoutGaps(items: readonly PageTextItem[]): PageTextItem[] {
  // A number before a heading and the mark of a footnote stand as close, but are no part of the word.
  const isGap = ({ str, width, transform: [, , c, d] }: PageTextItem, index: number) =>
    str === ' ' &&
    width < THINNEST_BLANK * Math.hypot(c, d) &&
    // A letter of which only the number is known reads as a control character.
    /[\p{L}\p{Cc}]$/u.test(items[index - 1]?.str ?? '') &&
    /^\p{Ll}/u.test(items[index + 1]?.str ?? '');
  const needless = new Set([...combBlanks(items), ...wideLetterBlanks(items)]);
  const endsLine = endsInBends(items);
  return items.map((item, index) => {
    if (isGap(item, index) || needless.has(item)) return { ...item, str: '' };
    const closed = closeItemSpacing(item);
    const hasEOL = endsLine.get(item);
    return hasEOL === undefined ? closed : { ...closed, hasEOL };
  });
}

/** The middle of a letter's box above its baseline, as a share of the text size. */
const MIDDLE = 0.34;

/** Boxes are laid out along a baseline with the letters to its left. Vertical and mirrored text gets such a line. */
function withBaseline(page: PDFPageProxy, item: PageTextItem): PageTextItem {
  const [a, b, ...rest] = item.transform;
  const [x, y] = rest.slice(2);
  const [c, d] = isMirroredFont(page, item.fontName) ? [-rest[0], -rest[1]] : rest;
  if (item.dir === 'ttb') {
    const letterStops = Array.from({ length: item.str.length + 1 }, (_, index) => index / item.str.length);
    return {
      ...item,
      transform: [-c, -d, a, b, x - MIDDLE * a, y - MIDDLE * b],
      width: item.height,
      letterStops,
      letterRises: undefined,
    };
  }
  if (a * d - b * c >= 0) return { ...item, transform: [a, b, c, d, x, y] };
  return { ...item, transform: [a, b, -c, -d, x + 2 * MIDDLE * c, y + 2 * MIDDLE * d] };
}

/** One for each item of the text layer, letter for letter. */
export async function placedTextItems(page: PDFPageProxy): Promise<PageTextItem[]> {
  return (await inkedTextItems(page)).map((item) => withBaseline(page, item));
}

/** For reading: each word in one piece. */
export async function placedWords(page: PDFPageProxy): Promise<PageTextItem[]> {
  return withoutGaps(await inkedTextItems(page)).map((item) => withBaseline(page, item));
}
