/**
 * The numbers of German pension and health insurance have one letter among their digits, which is read as a digit without
 * a doubt: "S" as 5, "B" as 8. A check digit tells which letter it was.
 */

import { isBeside } from '../words/letter-rows.ts';
import { DOUBTFUL, type RecognizedLine } from '../words/words.ts';

/** What letters are read as. */
const LETTERS: Readonly<Record<string, string>> = { 0: 'OQD', 1: 'IJ', 2: 'Z', 4: 'A', 5: 'S', 6: 'G', 7: 'T', 8: 'B' };
/** The office, a birthday, the letter, and three digits. */
const PENSION = /^(\d\d(?:0[1-9]|[12]\d|3[01])(?:0[1-9]|1[0-2])\d\d)(\d)(\d{3})$/;
const HEALTH = /^()(\d)(\d{9})$/;
const PENSION_WEIGHTS = [2, 1, 2, 5, 7, 1, 2, 1, 2, 1, 2, 1];
const HEALTH_WEIGHTS = [1, 2, 1, 2, 1, 2, 1, 2, 1, 2];
/** Other numbers have as many digits: only what stands before them tells. */
const HEALTH_LABEL = /^(?:krankenvers|versicherten|kv-?n)/i;
const PENSION_LABEL = /^(?:[sr]v-?n|sozialvers|rentenvers|versicherungsn|vers\.)/i;
/** As in "SV-Nr. des Arbeitnehmers:". */
const WORDS_OF_NAME = 3;

function hasRightCheckDigit(number: string, weights: readonly number[]): boolean {
  const digits = number.replace(/[A-Z]/, (letter) => String(letter.charCodeAt(0) - 64).padStart(2, '0'));
  const sum = weights.reduce((total, weight, index) => {
    const product = weight * Number(digits[index]);
    return total + Math.floor(product / 10) + (product % 10);
  }, 0);
  return sum % 10 === Number(digits.at(-1));
}

/** Mends the words in place, and makes them doubtful, so that they are reviewed. */
export function checkInsuranceNumbers(lines: readonly RecognizedLine[]): void {
  const words = lines.flatMap((line) => line.words);
  for (const word of words) {
    const text = word.text.trim();
    const [parts, weights, label] = PENSION.test(text)
      ? [PENSION.exec(text), PENSION_WEIGHTS, PENSION_LABEL]
      : [HEALTH.exec(text), HEALTH_WEIGHTS, HEALTH_LABEL];
    if (!parts) continue;
    // In a table, its name is a line of its own.
    const before = words.filter(({ bbox }) => bbox.x1 <= word.bbox.x0 && isBeside(bbox, word.bbox));
    const nearest = before.sort((a, b) => b.bbox.x1 - a.bbox.x1).slice(0, WORDS_OF_NAME);
    if (!nearest.some((other) => label.test(other.text.trim()))) continue;
    const [, start, digit, end] = parts;
    const numbers = [...(LETTERS[digit] ?? '')].map((letter) => start + letter + end);
    const right = numbers.filter((number) => hasRightCheckDigit(number, weights));
    const mended = right.length === 1 ? right[0] : text;
    Object.assign(word, { text: mended, confidence: Math.min(word.confidence, DOUBTFUL) });
  }
}
