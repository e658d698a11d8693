/*
 * Checks that a digit is turned back into a letter only behind a fitting label and where the check
 * digit agrees.
 */
import { expect, test } from 'vitest';
import { DOUBTFUL } from '../words/words.ts';
import { checkInsuranceNumbers } from './insurance-numbers.ts';

const boxAt = (x0: number) => ({ x0, y0: 0, x1: x0 + 90, y1: 20 });

// In the first row "S" counts as 19, and the weighted sum of 48 ends in the check digit 8.
test.each([
  ['SV-Nummer 151208495108', 'SV-Nummer 15120849S108', DOUBTFUL],
  ['Krankenversichertennummer 8123456782', 'Krankenversichertennummer B123456782', DOUBTFUL],
  // Which letter it was, no check digit tells.
  ['SV-Nummer 151208495107', 'SV-Nummer 151208495107', DOUBTFUL],
  ['SV-Nummer 15070649C103', 'SV-Nummer 15070649C103', 95],
  ['Rechnungsnummer 151208495108', 'Rechnungsnummer 151208495108', 95],
])('%s', (read, mended, confidence) => {
  // Each word becomes its own line, so the label must be found across lines.
  const words = read.split(' ').map((text, index) => ({ text, confidence: 95, bbox: boxAt(100 * index) }));
  checkInsuranceNumbers(words.map((word) => ({ baseline: word.bbox, bbox: word.bbox, words: [word] })));
  expect(words.map(({ text }) => text).join(' ')).toBe(mended);
  expect(words[1].confidence).toBe(confidence);
});
