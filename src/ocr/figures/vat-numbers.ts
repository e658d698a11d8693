/**
 * A German VAT number has nine digits, of which the last checks the others. "DE538…" is read as "DES38…", or breaks off
 * behind its first digits.
 */

import { DOUBTFUL, type RecognizedLine } from '../words/words.ts';

/** What digits are taken for. */
const AS_LETTERS: Readonly<Record<string, string>> = { O: '0', o: '0', D: '0', I: '1', l: '1', S: '5', B: '8' };
const LABEL = /^(?:USt|UID|Umsatzsteuer|VAT)/i;
/** As one word, and with the blank behind the country. */
const [WHOLE, COUNTRY] = [/^DE([\dOoDIlSB]{9})([.,;:)]*)$/, /^DE\S*$/];
/** Its words behind the label: "-IdNr.:" may be one, too. */
const REACH = 3;

function checkDigitFits(digits: string): boolean {
  let product = 10;
  for (const digit of digits.slice(0, -1)) {
    const sum = (Number(digit) + product) % 10 || 10;
    product = (2 * sum) % 11;
  }
  return (11 - product) % 10 === Number(digits.at(-1));
}

/** Mends the words in place, or makes them doubtful, so that they are reviewed. */
export function checkVatNumbers(lines: readonly RecognizedLine[]): void {
  for (const { words } of lines) {
    for (const [index, word] of words.entries()) {
      const [, signs, end] = WHOLE.exec(word.text.trim()) ?? [];
      const digits = signs?.replace(/\D/g, (sign) => AS_LETTERS[sign]);
      const isLabelled = words.slice(Math.max(0, index - REACH), index).some(({ text }) => LABEL.test(text.trim()));
      if (digits && checkDigitFits(digits)) word.text = `DE${digits}${end}`;
      else if (digits && (isLabelled || /\D/.test(signs))) word.confidence = Math.min(word.confidence, DOUBTFUL);
      else if (isLabelled && COUNTRY.test(word.text.trim())) {
        const parts = words.slice(index, index + REACH + 1);
        const all = /^DE(\d{9})(?!\d)/.exec(parts.map(({ text }) => text.trim()).join(''));
        if (!all || !checkDigitFits(all[1])) word.confidence = Math.min(word.confidence, DOUBTFUL);
      }
    }
  }
}
