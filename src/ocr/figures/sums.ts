/**
 * Worn digits may be misread twice in the same way. Where a printed sum is not that of the amounts above it, or the
 * amount of an item not its quantity times its price, one of them is wrong: those that may be are offered for review.
 */

import { isBeside } from '../words/letter-rows.ts';
import { CERTAIN, DOUBTFUL, type RecognizedLine } from '../words/words.ts';

type Reading = RecognizedLine['words'][number];

interface Amount {
  word: Reading;
  /** With its sign. */
  cents: number;
  isSum: boolean;
}

const AMOUNT = /^([+−–-]?)(\d[\d.,]*)[.,](\d\d)([+−–-]?)(?:€|EUR|[A-Z*.:])?$/u;
/** Not the names of columns, which stand above, nor the parts of a sum below it. */
const NAME_OF_SUM =
  /^(?:(?:zwischen|end|gesamt)?summen?|(?:netto|brutto|rechnungs|gesamt|end|zahl)betrag|gesamt|total|subtotal)$/iu;
/** Of a figure's height: how far apart the right ends of a column are. */
const UNEVEN = 0.7;
/** Points of confidence, below which worn print is read. */
const WORN = 90;
/** Of the amounts: with fewer that are worn, only those are offered of which a single digit explains the difference. */
const WORN_SHARE = 0.2;

const add = (amounts: readonly Amount[]) => amounts.reduce((sum, { cents }) => sum + cents, 0);

function centsOf(text: string): number | undefined {
  const parts = AMOUNT.exec(text.trim());
  if (!parts) return undefined;
  const cents = Number(parts[2].replace(/\D/g, '') + parts[3]);
  return /^[−–-]$/u.test(parts[1] || parts[4]) ? -cents : cents;
}

/** The amounts below each other whose right ends are even, from top to bottom. */
function findColumns(words: readonly Reading[]): Amount[][] {
  const columns: Amount[][] = [];
  for (const word of [...words].sort((a, b) => a.bbox.y0 - b.bbox.y0)) {
    const cents = centsOf(word.text);
    if (cents === undefined) continue;
    const { x0, x1, y0, y1 } = word.bbox;
    const isSum = words.some(
      ({ text, bbox }) => bbox.x1 <= x0 && NAME_OF_SUM.test(text.replace(/[:.]+$/, '')) && isBeside(bbox, word.bbox),
    );
    const column = columns.find((other) => Math.abs(other[other.length - 1].word.bbox.x1 - x1) < UNEVEN * (y1 - y0));
    if (column) column.push({ word, cents, isSum });
    else columns.push([{ word, cents, isSum }]);
  }
  return columns;
}

/** Whether some of the amounts right above add up to it, or the two below, as the total of a receipt consists of them. */
function addsUp(column: readonly Amount[], at: number): boolean {
  const { cents } = column[at];
  const below = column.slice(at + 1, at + 3);
  if (below.length === 2 && add(below) === cents) return true;
  return column.slice(0, at).some((_, from) => add(column.slice(from, at)) === cents);
}

function isOneDigitApart(one: number, other: number): boolean {
  const [a, b] = [String(Math.abs(one)), String(Math.abs(other))];
  return one * other > 0 && a.length === b.length && [...a].filter((digit, index) => digit !== b[index]).length === 1;
}

/** Those of the parts and their sum that may be misread. */
function suspects(parts: readonly Amount[], sum: Amount): Amount[] {
  const missing = sum.cents - add(parts);
  // Its minus was lost, or a discount has none.
  const takenOff = parts.find(({ cents }) => cents > 0 && missing === -2 * cents);
  if (takenOff) return [takenOff];
  const all = [...parts, sum];
  const worn = all.filter(({ word }) => word.confidence < WORN);
  if (worn.length >= WORN_SHARE * all.length) return all;
  return all.filter((amount) =>
    isOneDigitApart(amount.cents, amount === sum ? sum.cents - missing : amount.cents + missing),
  );
}

function offer(words: readonly Reading[]): void {
  for (const word of words) if (word.confidence < CERTAIN) word.confidence = Math.min(word.confidence, DOUBTFUL);
}

const QUANTITY = /^\d{1,5}(?:,\d{1,3})?$/;
/** A table multiplies when at least so many of its rows do, and this share of them: the others may be misread. */
const [FEWEST_PRODUCTS, LEAST_SHARE] = [2, 0.3];

/** `prices` and `totals` stand beside each other. */
function checkProducts(words: readonly Reading[], prices: readonly Amount[], totals: readonly Amount[]): void {
  const rows = prices.flatMap(({ word, cents }) => {
    const total = totals.find((other) => isBeside(other.word.bbox, word.bbox));
    const quantities = words.filter(
      ({ text, bbox }) => QUANTITY.test(text.trim()) && bbox.x1 <= word.bbox.x0 && isBeside(bbox, word.bbox),
    );
    const isProduct = ({ text }: Reading) =>
      !!total && Math.abs(Number(text.trim().replace(',', '.')) * cents - total.cents) < 1;
    const row = [...quantities.slice(-1), word, ...(total ? [total.word] : [])];
    return quantities.length > 0 ? [{ row, isRight: quantities.some(isProduct) }] : [];
  });
  const right = rows.filter(({ isRight }) => isRight).length;
  if (right < FEWEST_PRODUCTS || right < LEAST_SHARE * rows.length) return;
  for (const { row, isRight } of rows) if (!isRight) offer(row);
}

/** Makes words doubtful, so that they are reviewed. */
export function checkSums(lines: readonly RecognizedLine[]): void {
  const words = lines.flatMap((line) => line.words);
  const columns = findColumns(words);
  for (const prices of columns) {
    for (const totals of columns)
      if (prices[0].word.bbox.x1 < totals[0].word.bbox.x0) checkProducts(words, prices, totals);
  }
  for (const column of columns) {
    let from = 0;
    for (const [at, sum] of column.entries()) {
      if (!sum.isSum || at - from < 2) continue;
      if (!addsUp(column, at)) offer(suspects(column.slice(from, at), sum).map(({ word }) => word));
      // The next one may count this one in, as the gross amount does with the net amount.
      from = at;
    }
  }
}
