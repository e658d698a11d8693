/** Finds text or lines that were set so close to a signed number that people read both as one: three zeros behind a price. */

import { invertMatrix, type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, growRect, type Rect } from '../../pdf/geometry/rect.ts';
import type { PlacedGlyph } from './annotation-glyphs.ts';
import { gapBetween } from './signed-letters.ts';

/** As shares of the text size. */
const FARTHEST = 0.7;
const DEEPEST = 0.3;
/** Of the other's size; with more difference nobody takes them for one number. */
const SMALLEST = 0.6;

/** The same for lines of a pen: a tick beside a number stands farther off. */
const FARTHEST_LINE = 0.4;
const DIGIT_HEIGHTS = [0.35, 1.1] as const;
const HIGHEST_DIGIT = 0.85;
/** How far a stroke within a digit may reach beyond it, and how long it is at the least. */
const INSIDE = 0.1;

const PART_OF_NUMBER = /^[\p{N}.,'’]$/u;

const heightOf = ({ matrix }: PlacedGlyph) => Math.hypot(matrix[2], matrix[3]);

/** Whether `next` goes on where `glyph` ends. */
function follows(glyph: PlacedGlyph, next: PlacedGlyph): boolean {
  const [small, large] = [heightOf(glyph), heightOf(next)].sort((a, b) => a - b);
  if (small === 0 || small < SMALLEST * large) return false;
  const [x, y] = transformPoint(invertMatrix(glyph.matrix), [next.matrix[4], next.matrix[5]]);
  return x > glyph.width - DEEPEST && x < glyph.width + FARTHEST && Math.abs(y) < DEEPEST;
}

/** Behind the number. */
const CURRENCY = /^(€|eur|,[-–—])/i;
const CURRENCY_BEFORE = /(€|eur|euro)$/i;
/** "31.12.", as the start of a date, and "1." before an entry of a list. */
const ORDINALS = /^(\d{1,2}\.){1,2}$/;
const YEAR = /^(19|20)\d\d$/;

interface Beside {
  kind: 'before' | 'behind';
  /** The entry, and the signed number that it stands at. */
  text: string;
  signedText: string;
  /** Both read as one amount of money, and another one than was signed. */
  misleads?: boolean;
}

/** Between the digits of one number, as in "125 000". */
const WITHIN_NUMBER = 0.35;
/** Of the text size, between an entry in its field and the digits beside that. In tables, columns stand further apart. */
const AS_ONE_NUMBER = 0.45;
/** With thousands or cents. One that begins with zeros, or ends with a comma, waits for the rest. */
const AMOUNT = /^[1-9](\d{0,2}([.'’]\d{3})+(,\d\d)?|\d*,\d\d)$/;
const WHOLE_NUMBER = /^[1-9][\d.'’]*(,\d\d)?$/;
/** What an entry and the amount behind it read as; "30.12.26" and "49,90" remain two. */
const ONE_AMOUNT = /^\d+([.'’]\d{3})*(,\d\d)?$/;
/** No amount of its own begins like this. Any other may stand behind the number of its line, as in "81 | 500 EUR". */
const REST_OF_NUMBER = /^(00|[.,'’]\d)/;

const isPart = (glyph?: PlacedGlyph) => !!glyph && PART_OF_NUMBER.test(glyph.text);
const textOf = (glyphs: readonly PlacedGlyph[]) => glyphs.map(({ text }) => text).join('');

const startOf = ({ matrix }: PlacedGlyph): Point => [matrix[4], matrix[5]];

/** In points: no letter that starts farther off is read as one with this, or lies over it. */
const reachOf = ({ matrix: [a, b, c, d], width }: PlacedGlyph) =>
  (width + FARTHEST) * Math.hypot(a, b) + DEEPEST * Math.hypot(c, d);

/** The index of the letter nearest to `entry` on one side, or -1. */
function nearest(signed: readonly PlacedGlyph[], entry: PlacedGlyph, gapTo: (glyph: PlacedGlyph) => number): number {
  const [x, y] = startOf(entry);
  const reach = reachOf(entry);
  let [found, least] = [-1, FARTHEST];
  // A page can have thousands, and as many entries: most letters must be passed over at once, without new objects.
  for (let index = 0; index < signed.length; index++) {
    const { matrix, width } = signed[index];
    const distance = Math.max(Math.abs(matrix[4] - x), Math.abs(matrix[5] - y)) - reach;
    const size = Math.abs(matrix[0]) + Math.abs(matrix[1]) + Math.abs(matrix[2]) + Math.abs(matrix[3]);
    if (distance > (width + 1) * size || distance > reachOf(signed[index])) continue;
    const gap = gapTo(signed[index]);
    if (gap < least || (found < 0 && gap === least)) [found, least] = [index, gap];
  }
  return found;
}

/** Forms ask for "20__" and "____,00 Euro". With any other number, an entry may well become a new one. */
export function numberBeside(signed: readonly PlacedGlyph[], entry: readonly PlacedGlyph[]): Beside | undefined {
  const [first, last] = [entry[0], entry.at(-1)];
  if (!first || !last) return undefined;
  const goesOn = (index: number) =>
    isPart(signed[index]) && isPart(signed[index + 1]) && gapBetween(signed[index], signed[index + 1]) <= WITHIN_NUMBER;
  const isMoneyAt = (index: number) => index >= 0 && CURRENCY.test(textOf(signed.slice(index, index + 3)));
  const text = textOf(entry);

  const next = nearest(signed, last, (glyph) => gapBetween(last, glyph));
  if (isPart(last) && /\p{N}/u.test(signed[next]?.text ?? '')) {
    let end = next;
    while (goesOn(end)) end++;
    const signedText = textOf(signed.slice(next, end + 1));
    const isMoney = isMoneyAt(end + 1);
    if (!YEAR.test(signedText) || isMoney) {
      const isAmount = AMOUNT.test(signedText) || (isMoney && WHOLE_NUMBER.test(signedText));
      const misleads =
        isAmount && ONE_AMOUNT.test(text + signedText) && gapBetween(last, signed[next]) <= AS_ONE_NUMBER;
      return { kind: 'before', text, signedText, misleads };
    }
  }
  const before = nearest(signed, first, (glyph) => gapBetween(glyph, first));
  if (isPart(first) && isPart(signed[before])) {
    let start = before;
    while (goesOn(start - 1)) start--;
    // Where a form's fields are placed carelessly, an entry begins over the last digit.
    let end = before;
    while (goesOn(end)) end++;
    const signedText = textOf(signed.slice(start, end + 1)).replace(/^\D+/, '');
    const isUsual = ORDINALS.test(signedText) || YEAR.test(`${signedText.replace(/.*\./, '')}${text}`);
    if (signedText && (!isUsual || isMoneyAt(next))) {
      const isCurrencyBefore =
        start > 0 &&
        gapBetween(signed[start - 1], signed[start]) <= FARTHEST &&
        CURRENCY_BEFORE.test(textOf(signed.slice(Math.max(0, start - 4), start)));
      const isWhole = WHOLE_NUMBER.test(signedText) && !/\D$/.test(signedText);
      const misleads =
        (isMoneyAt(next) || isCurrencyBefore) &&
        isWhole &&
        REST_OF_NUMBER.test(text) &&
        gapBetween(signed[end], first) <= AS_ONE_NUMBER;
      return { kind: 'behind', text, signedText, misleads };
    }
  }
  return undefined;
}

/** The signed digits that may be read with these letters. A page can have thousands, and each comment on it many letters. */
function digitsAround(letters: readonly PlacedGlyph[], signed: readonly PlacedGlyph[]): PlacedGlyph[] {
  const farthest = letters.reduce((most, letter) => Math.max(most, reachOf(letter)), 0);
  const around = growRect(boundingRect(letters.map(startOf)), farthest);
  return signed.filter((glyph) => {
    if (!/\p{N}/u.test(glyph.text)) return false;
    const [x1, y1, x2, y2] = growRect(around, reachOf(glyph));
    const [x, y] = startOf(glyph);
    return x >= x1 && x <= x2 && y >= y1 && y <= y2;
  });
}

export function extendsNumber(signed: readonly PlacedGlyph[], added: readonly PlacedGlyph[]): boolean {
  const numbers = added.filter(({ text }) => PART_OF_NUMBER.test(text));
  return digitsAround(numbers, signed).some((digit) =>
    numbers.some((other) => follows(digit, other) || follows(other, digit)),
  );
}

/** How near, as a share of the size, a letter lies over another when both look like one: an "8" over a "3". */
const SAME_PLACE = 0.13;

/** Whether text was set over signed digits so exactly that it seems to be other ones. */
export function replacesDigit(signed: readonly PlacedGlyph[], added: readonly PlacedGlyph[]): boolean {
  const letters = added.filter(({ text }) => /[\p{L}\p{N}]/u.test(text));
  const digits = digitsAround(letters, signed).filter(({ matrix: [a, b, c, d] }) => a * d !== b * c);
  const beneath = letters.map((letter) =>
    digits.find((digit) => {
      const [x, y] = transformPoint(invertMatrix(digit.matrix), [letter.matrix[4], letter.matrix[5]]);
      const share = heightOf(letter) / heightOf(digit);
      return Math.abs(x) < SAME_PLACE && Math.abs(y) < SAME_PLACE && share > 0.75 && share < 1.33;
    }),
  );
  return beneath.every(Boolean) && beneath.some((digit, index) => digit?.text !== letters[index].text);
}

/** Whether one of the boxes stands beside a signed digit and is as high as one, or lies within one. */
export function drawsDigits(signed: readonly PlacedGlyph[], boxes: readonly Rect[]): boolean {
  if (boxes.length === 0) return false;
  const [lowest, highest] = DIGIT_HEIGHTS;
  return signed
    .filter(({ text, matrix: [a, b, c, d] }) => /\p{N}/u.test(text) && a * d !== b * c)
    .some((digit) => {
      const { matrix, width } = digit;
      const inverse = invertMatrix(matrix);
      const [x, y] = startOf(digit);
      const reach = reachOf(digit) + DIGIT_HEIGHTS[1] * heightOf(digit);
      return boxes.some((box) => {
        if (box[0] > x + reach || box[2] < x - reach || box[1] > y + reach || box[3] < y - reach) return false;
        const [x1, y1, x2, y2] = boundingRect(cornersOf(box).map((corner) => transformPoint(inverse, corner)));
        // A stroke within a digit makes a "7" of a "1".
        const isWithin = x1 > -INSIDE && x2 < width + INSIDE && y1 > INSIDE && y2 < HIGHEST_DIGIT;
        if (isWithin && Math.max(x2 - x1, y2 - y1) > INSIDE) return true;
        if (y2 - y1 < lowest || y2 - y1 > highest || Math.abs(y1) > DEEPEST) return false;
        return (x1 > width - DEEPEST && x1 < width + FARTHEST_LINE) || (x2 < DEEPEST && x2 > -FARTHEST_LINE);
      });
    });
}
