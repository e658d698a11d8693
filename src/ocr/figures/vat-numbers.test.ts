/*
 * Runs `checkVatNumbers` on lines split at their blanks, and reads the mended text and the lowered
 * confidence from the same word objects.
 */
import { expect, test } from 'vitest';
import { DOUBTFUL } from '../words/words.ts';
import { checkVatNumbers } from './vat-numbers.ts';

// The first eight digits of 136695976 leave a product of 5, and (11 - 5) % 10 is its last digit,
// 6. Ending in 67 they leave 3, which asks for 8 and not 7.
test.each([
  ['USt-IdNr. DE136695976', 'USt-IdNr. DE136695976', false],
  ['USt-IdNr.: DE 136 695 976', 'USt-IdNr.: DE 136 695 976', false],
  ['USt-IdNr. DEI3669S976,', 'USt-IdNr. DE136695976,', false],
  ['USt-IdNr. DE136695967', 'USt-IdNr. DE136695967', true],
  ['USt-IdNr. DE 37', 'USt-IdNr. DE 37', true],
  ['IBAN DE02 1203 0000', 'IBAN DE02 1203 0000', false],
])('the VAT number in "%s" is mended, or offered for review', (read, text, isDoubtful) => {
  const bbox = { x0: 0, y0: 0, x1: 10, y1: 10 };
  const words = read.split(' ').map((word) => ({ text: word, confidence: 95, bbox }));
  checkVatNumbers([{ baseline: bbox, bbox, words }]);
  expect(words.map((word) => word.text).join(' ')).toBe(text);
  expect(words.some(({ confidence }) => confidence === DOUBTFUL)).toBe(isDoubtful);
});
