/*
 * Passes single words through `mendSharpS`: a mended one drops from a confidence of 96 to 60, and
 * one left alone keeps both text and confidence.
 */
import { expect, test } from 'vitest';
import { mendSharpS } from './sharp-s.ts';

test.each([
  ['HäuBler', 'Häußler', 60],
  ['StrauB,', 'Strauß,', 60],
  ['eBay', 'eBay', 96],
  ['GmbH', 'GmbH', 96],
  ['B2B', 'B2B', 96],
])('%s is read as %s', (text, expected, confidence) => {
  const bbox = { x0: 0, y0: 0, x1: 50, y1: 10 };
  const word = { text, confidence: 96, bbox };
  mendSharpS([{ baseline: bbox, bbox, words: [word] }]);
  expect([word.text, word.confidence]).toEqual([expected, confidence]);
});
