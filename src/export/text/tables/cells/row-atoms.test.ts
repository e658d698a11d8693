/*
 * Checks which gaps, measured in text sizes, still tie a unit to its number.
 */
import { expect, test } from 'vitest';
import type { FlowRow } from '../../flow-rows.ts';
import { rowAtoms } from './row-atoms.ts';

test.each([
  ['€', 7.5, ['86,50 €']],
  ['m²', 3, ['86,50 m²']],
  ['m²', 7.5, ['86,50', 'm²']],
])(
  'a currency belongs to the amount before it, another unit only with a blank between them: %s, %s',
  (unit, gap, texts) => {
    // At size 10 a gap of 7.5 is 0.75 text sizes: under the 0.9 for currencies, over the 0.6 for
    // "m²".
    const words = [
      { text: '86,50', left: 0, right: 25 },
      { text: unit, left: 25 + gap, right: 35 + gap },
    ];
    const piece = { words, size: 10, bold: false, left: 0, right: 35 + gap };
    expect(rowAtoms({ pieces: [piece] } as unknown as FlowRow, 0.28).map(({ text }) => text)).toEqual(texts);
  },
);
