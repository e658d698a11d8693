/**
 * Built-up formulas in one line, as one types them: what stands above and below a fraction's line, under a root or
 * around the sign of a sum would be read as lines of its own, and "1/2" as "1 2".
 */

import type { Box } from '../../../pdf/geometry/rect.ts';
import type { MarkableItem } from '../../../pdf/text/raised-marks.ts';
import { itemSize } from '../seen-page.ts';
import { joinedLines, meetsUpright } from '../signs/drawn-lines.ts';
import { withBlanks, withoutLineEnds, withoutOuterBlanks } from './blanks.ts';
import { withLimitsInLine } from './limits.ts';
import { baselineOf, endOf, startOf, textInLine, withBracketsInLine } from './one-line.ts';

/** In points. */
const LONGEST_LINE = 400;
/** In text sizes. */
const MARGIN = 0.35;
const FARTHEST_ROW = 1.9;
const WIDEST_OVERHANG = 0.8;
const LARGEST_SHIFT = 0.35;
const FARTHEST_NEIGHBOUR = 1.5;
/** Of a fraction's line above the baseline of its formula. */
const [LOWEST_AXIS, AXIS, HIGHEST_AXIS] = [0.1, 0.25, 0.45];

const ROOT = '√';
const BRACKET = /^[()[\]{}|]$/;
/** A number, a letter or a word, with its marks. */
const SIMPLE = /^(?:\d[\d.,]*|\p{L}|\p{L}{3,})[²³¹⁰⁴-⁹₀-₉]*$/u;

const inBrackets = (text: string) => (SIMPLE.test(text) ? text : `(${text})`);

/** Neighbours in the order of the content, in which a formula's parts follow each other. */
interface Run {
  from: number;
  /** Exclusive. */
  to: number;
}

function runsUnder<Item extends MarkableItem>(items: readonly Item[], line: Box): Run[] {
  const runs: Run[] = [];
  for (const [index, item] of items.entries()) {
    const size = itemSize(item);
    const isNear = Math.abs(baselineOf(item) - line.y1) < FARTHEST_ROW * size;
    const middle = (startOf(item) + endOf(item)) / 2;
    const last = runs.at(-1);
    const isOpen = last?.to === index;
    if (!item.str.trim()) {
      if (isOpen) last.to++;
    } else if (
      isNear &&
      middle > line.x1 &&
      middle < line.x2 &&
      endOf(item) - startOf(item) < line.x2 - line.x1 + size
    ) {
      if (isOpen) last.to++;
      else runs.push({ from: index, to: index + 1 });
    }
  }
  return runs.map(({ from, to }) => ({ from, to: items.findLastIndex(({ str }, at) => at < to && str.trim()) + 1 }));
}

/** Its text in one item, on the line and in the size of `base`. */
function replaceRun<Item extends MarkableItem>(
  items: readonly Item[],
  { from, to }: Run,
  { str, left, right, base, baseline }: { str: string; left: number; right: number; base: Item; baseline: number },
): Item[] {
  const transform = base.transform.with(4, left).with(5, baseline);
  const joined = { ...items[to - 1], str, transform, width: right - left, height: base.height, letterStops: undefined };
  return [...items.slice(0, from), joined, ...items.slice(to)];
}

const textBefore = <Item extends MarkableItem>(items: readonly Item[], index: number) =>
  items.findLast(({ str }, at) => at < index && str.trim());
const textFrom = <Item extends MarkableItem>(items: readonly Item[], index: number) =>
  items.find(({ str }, at) => at >= index && str.trim());

function withRoot<Item extends MarkableItem>(items: readonly Item[], line: Box): Item[] | undefined {
  const at = items.findIndex((item) => {
    const [size, height] = [itemSize(item), line.y1 - baselineOf(item)];
    return item.str.trim() === ROOT && Math.abs(endOf(item) - line.x1) < 0.3 * size && Math.abs(height) < 1.2 * size;
  });
  const run = at < 0 ? undefined : runsUnder(items, line).find(({ to }) => to > at + 1);
  if (!run) return undefined;
  const texts = Array.from(items.keys()).filter((index) => index > at && index < run.to && items[index].str.trim());
  // What stands below the line of a fraction begins further to the left.
  const back = texts.findIndex((index, place) => {
    const last = items[texts[place - 1]];
    return last && startOf(items[index]) < endOf(last) - 0.5 * itemSize(last);
  });
  const inside = back < 0 ? texts : texts.slice(0, back);
  const held = inside.map((index) => items[index]);
  const base = held.find(({ str }) => !BRACKET.test(str));
  if (!base || held.some((item) => baselineOf(item) > line.y1)) return undefined;
  const str = ROOT + inBrackets(textInLine(held));
  const place = { left: startOf(items[at]), right: line.x2, base, baseline: baselineOf(base) };
  return replaceRun(items, { from: at, to: inside[inside.length - 1] + 1 }, { str, ...place });
}

/** Words, dates and amounts above each other are a fraction only beside a number or a sign of a formula. */
const EVERYDAY_TEXT = /\p{L}{3}|\d\.\d+\.|[€$£]/u;
const [ENDS_FORMULA, GOES_ON_AS_FORMULA] = [/[\d=+−·⋅×*/<>≤≥≈(]\s*$/u, /^\s*[=+−·⋅×*/<>≤≥≈)]/u];

/** The item beside a fraction that tells on which line its formula stands. */
function isBeside<Item extends MarkableItem>(item: Item | undefined, line: Box): item is Item {
  if (!item || BRACKET.test(item.str) || item.str.trim() === ROOT) return false;
  const [size, gap] = [itemSize(item), Math.max(startOf(item) - line.x2, line.x1 - endOf(item))];
  const axis = (line.y1 - baselineOf(item)) / size;
  return gap < FARTHEST_NEIGHBOUR * size && gap > -MARGIN * size && axis > LOWEST_AXIS && axis < HIGHEST_AXIS;
}

const AMOUNT = /^\d[\d.]*,\d\d$/;
const SIGN_OF_SUM = /^\s*[=+−–-]\s*$/;

/** Whether nothing but the sign of a sum stands beside two amounts, as no formula begins and ends there. */
function isSum<Item extends MarkableItem>(items: readonly Item[], held: readonly Item[], sign: Item, line: Box) {
  if (!SIGN_OF_SUM.test(sign.str) || startOf(sign) > line.x1 || !held.every(({ str }) => AMOUNT.test(str.trim())))
    return false;
  const reach = FARTHEST_NEIGHBOUR * itemSize(sign);
  return !items.some(
    (item) =>
      item !== sign &&
      !held.includes(item) &&
      item.str.trim() &&
      Math.abs(baselineOf(item) - baselineOf(sign)) < LARGEST_SHIFT * itemSize(sign) &&
      startOf(item) < line.x2 + reach &&
      endOf(item) > startOf(sign) - reach,
  );
}

const WHOLE_NUMBER = /^\d{1,4}$/;
/** In sizes of the text in its row. */
const LARGEST_ALONE = 0.85;

/** A fraction alone in the cell of a table is smaller than the text of its row, which stands between its two numbers. */
function textOfRow<Item extends MarkableItem>(items: readonly Item[], held: readonly Item[], line: Box) {
  if (held.length !== 2 || !held.every(({ str }) => WHOLE_NUMBER.test(str.trim()))) return undefined;
  return items.find((item) => {
    const size = itemSize(item);
    const axis = (line.y1 - baselineOf(item)) / size;
    const isLarger = held.every((part) => itemSize(part) < LARGEST_ALONE * size);
    return item.str.trim() && isLarger && axis > LOWEST_AXIS && axis < HIGHEST_AXIS;
  });
}

function isBracketAround<Item extends MarkableItem>(item: Item | undefined, line: Box): boolean {
  if (!item || !BRACKET.test(item.str)) return false;
  const gap = Math.max(startOf(item) - line.x2, line.x1 - endOf(item));
  return gap < 0.5 * itemSize(item) && Math.abs(baselineOf(item) - line.y1) < FARTHEST_ROW * itemSize(item);
}

/** Fractions inside the parts of another one have nothing beside them. */
const isInFraction = (line: Box, lines: readonly Box[], size: number) =>
  lines.some(
    (other) =>
      other !== line &&
      other.x1 < line.x1 &&
      other.x2 > line.x2 &&
      other.x2 - other.x1 < LONGEST_LINE &&
      Math.abs(other.y1 - line.y1) < 2 * size,
  );

function withFraction<Item extends MarkableItem>(items: readonly Item[], line: Box, lines: readonly Box[]) {
  for (const run of runsUnder(items, line)) {
    const held = items.slice(run.from, run.to).filter(({ str }) => str.trim());
    const below = held.findIndex((item) => baselineOf(item) < line.y1 && !BRACKET.test(item.str));
    const [over, under] = [held.slice(0, below), held.slice(below)];
    if (below < 1 || under.some((item) => baselineOf(item) > line.y1 && !BRACKET.test(item.str))) continue;
    const size = Math.max(...held.map(itemSize));
    const width = line.x2 - line.x1;
    const rows = [over, under].map((row) => [Math.min(...row.map(startOf)), Math.max(...row.map(endOf))]);
    const isFilled = Math.max(...rows.map(([left, right]) => right - left)) > width - WIDEST_OVERHANG * size;
    const isCentred = rows.every(
      ([left, right]) => Math.abs(left + right - line.x1 - line.x2) < 2 * LARGEST_SHIFT * size,
    );
    if (!isFilled || !isCentred) continue;
    const [before, after] = [textBefore(items, run.from), textFrom(items, run.to)];
    const beside = [before, after].find((item) => isBeside(item, line)) ?? textOfRow(items, held, line);
    if (beside && isSum(items, held, beside, line)) continue;
    const isPart = isBracketAround(before, line) || isBracketAround(after, line) || isInFraction(line, lines, size);
    if (!beside && !isPart) continue;
    const isInFormula = ENDS_FORMULA.test(before?.str ?? '') || GOES_ON_AS_FORMULA.test(after?.str ?? '');
    if (!isInFormula && held.some(({ str }) => EVERYDAY_TEXT.test(str))) continue;
    const base = beside ?? over[0];
    const baseline = beside ? baselineOf(beside) : line.y1 - AXIS * itemSize(base);
    const str = [over, under].map((row) => inBrackets(textInLine(row))).join('/');
    return replaceRun(items, run, { str, left: line.x1, right: line.x2, base, baseline });
  }
}

/** Letters that only formulas have, as they are typed. */
const FORMULA_LETTERS = /[\u{1d400}-\u{1d7ff}\u210e]/gu;

function withPlainLetters<Item extends MarkableItem>(items: Item[]): Item[] {
  if (!items.some(({ str }) => str.search(FORMULA_LETTERS) >= 0)) return items;
  return items.map((item) => {
    const str = item.str.replace(FORMULA_LETTERS, (letter) => letter.normalize('NFKC'));
    return str === item.str ? item : { ...item, str, letterStops: undefined, letterEnds: undefined };
  });
}

/** Both measured as the page is seen, the items in the order of the content. */
export function withFormulasInLine<Item extends MarkableItem>(all: Item[], strokes: readonly Box[]): Item[] {
  const items = withPlainLetters(all);
  const lines = joinedLines(strokes)
    .filter((line) => line.x2 - line.x1 < LONGEST_LINE && !meetsUpright(line, strokes))
    .sort((a, b) => a.x2 - a.x1 - (b.x2 - b.x1));
  let found = withLimitsInLine(items);
  for (const line of lines) found = withRoot(found, line) ?? withFraction(found, line, lines) ?? found;
  if (found === items) return items;
  const known = new Set(items);
  return withoutOuterBlanks(withoutLineEnds(withBracketsInLine(withBlanks(found, known))), known);
}
