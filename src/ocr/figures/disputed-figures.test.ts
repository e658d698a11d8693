/*
 * Checks which words lose confidence when a second reading of the same line differs, paired by
 * where they stand.
 */
import { expect, test } from 'vitest';
import { offerDisputedFigures } from './disputed-figures.ts';

function lineOf(texts: readonly string[]) {
  const bbox = { x0: 10, y0: 10, x1: 390, y1: 40 };
  const words = texts.map((text, at) => {
    return { text, confidence: 85, bbox: { ...bbox, x0: 10 + 100 * at, x1: 80 + 100 * at } };
  });
  return { baseline: bbox, bbox, words };
}

test('figures that two readings take for others are offered, and single signs that one lacks', () => {
  const line = lineOf(['Summe', '361,01', '19,00', 'A']);
  offerDisputedFigures([line], [lineOf(['Sume', '861,01', '19,00.'])]);
  // "Sume" has no digit and the final point is trimmed, so neither counts; "A" has no counterpart.
  expect(line.words.flatMap(({ text, confidence }) => (confidence < 70 ? [text] : []))).toEqual(['361,01', 'A']);
});
