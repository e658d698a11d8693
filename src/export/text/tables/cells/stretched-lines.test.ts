import { expect, test } from 'vitest';
import { flowPageOf } from '../../flow-page.ts';
import { type LineText, lineOf } from '../text-line-fixture.ts';

test('a justified line stays one text where its last blank is a little wider than the others', () => {
  const words = ['Wer', 'übersetzt,', 'verdient', 'es,', 'gelesen', 'und', 'genannt'];
  let left = 50;
  const line = words.map((word): LineText => {
    left += word === 'genannt' ? 0.8 : 0;
    const placed: LineText = [word, left];
    left += 5 * word.length + 4.7;
    return placed;
  });
  const items = [...lineOf(700, ...line), ...lineOf(688, ['zu werden. Die Öffentlichkeit weiß wenig', 50])];
  const parts = flowPageOf({ items, boldFonts: new Set() }).flat();
  expect(parts.map((part) => ('kind' in part ? part.rows : part.pieces.length))).toEqual([1, 1]);
});
