/*
 * Checks that `sortLetters` measures each letter at its own rise, not along a straight baseline.
 */
import { expect, test } from 'vitest';
import { sortLetters } from './invisible-text.ts';

test('on a scan that lies askew, a mark at the end of a line takes the word that was recognised there', () => {
  const str = 'Herr Wolf';
  // The line falls by a whole letter's height.
  const letterRises = Array.from(str, (_, at) => -1.5 * at);
  const item = {
    str,
    letterRises,
    wordReach: Array(str.length + 1).fill(undefined),
    transform: [10, 0, 0, 10, 20, 100],
    width: 90,
    height: 10,
    fontName: 'a',
  };
  // The mark's top, 97, lies under the starting baseline of 100; the last letter sinks by 12.
  const [{ fates }] = sortLetters([item], [[68, 84, 112, 97]]);
  expect(fates.map((fate) => fate === 'kept')).toEqual([...str].map((_, at) => at < 5));
});
