/**
 * The marks within an amount or a date, where the engine took a speck for a point or a colon, a comma for a point or a slash, or a
 * point for a quotation mark.
 */

import { DOUBTFUL, type RecognizedLine } from '../words/words.ts';

/** Its sign, the digits with their marks, the cents, and what stands behind. */
const AMOUNT = /^([+−-]?)(\d[\d.,:‚„]*)([,/])(\d\d)(?!\d)(\D*)$/u;
/** The same where specks beside its marks make two of one. Which of them is the comma only the place tells. */
const SPECKLED = /^([+−-]?)(?=[\d.,:]*(?:[.,:]{2}|\.\d+:\d+\.))(\d[\d.,:]*\d)([.,:]{1,2})(\d\d)(?!\d)(\D*)$/u;
const [GROUPED, IN_THREES] = [/^\d{1,3}(?:\.\d{3})+$/, /^\d{1,3}(?:[.,‚„]\d{3})+$/];
/** "01,12,26" may also be a day. */
const DAY = /^(?:0?[1-9]|[12]\d|3[01])[.,:](?:0?[1-9]|1[0-2])$/;

/** `isSure` when all digits stand where they belong. `undefined` when nothing is wrong with it. */
export function withMendedMarks(text: string): { text: string; isSure: boolean } | undefined {
  const parts = AMOUNT.exec(text) ?? SPECKLED.exec(text);
  if (!parts) return undefined;
  const [, sign, front, mark, cents, end] = parts;
  if (/^\d+$/.test(front) || (GROUPED.test(front) && mark === ',')) return undefined;
  const isSure = IN_THREES.test(front);
  if ((!isSure && mark === '/') || DAY.test(front)) return undefined;
  const digits = front.replace(/\D/g, '').replace(/\B(?=(?:\d{3})+$)/g, '.');
  return { text: `${sign}${digits},${cents}${end}`, isSure };
}

/** A year behind two such marks is that of a day. */
const FULL_DATE = /(?<![\d.,:])(\d\d?)[.,:](\d\d?)[.,:]((?:19|20)\d\d)(?!\d)/;

/** A zero with a dot or a stroke in it, as typefaces with letters of one width have it, is read as "@". */
const WITH_DOTTED_ZERO = /^[+−-]?\d[\d.,]*@[\d.,@–-]*\D?$/u;

/** A long one, as typeset tables have it, is read as a dash, which nobody types to find an amount. */
const WIDE_MINUS = /^—(?=\d[\d.]*,\d\d(?!\d))/;

/** Mends the words in place. */
export function mendAmountMarks(lines: readonly RecognizedLine[]): void {
  for (const word of lines.flatMap(({ words }) => words)) {
    if (WITH_DOTTED_ZERO.test(word.text.trim()))
      Object.assign(word, { text: word.text.replaceAll('@', '0'), confidence: Math.min(word.confidence, DOUBTFUL) });
    word.text = word.text.replace(FULL_DATE, '$1.$2.$3').replace(WIDE_MINUS, '-');
    const mended = withMendedMarks(word.text.trim());
    if (!mended) continue;
    Object.assign(word, { text: mended.text, confidence: mended.isSure ? word.confidence : DOUBTFUL });
  }
}
