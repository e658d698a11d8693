/*
 * Checks that `partAfterYears` goes by where the rows below begin, and not by their texts.
 */
import { expect, test } from 'vitest';
import type { FlowRow } from '../../flow-rows.ts';
import { partAfterYears } from './after-years.ts';

/** Words with letters as wide as 5 points, and values further right. */
function rowOf(left: number, text: string, baseline: number): FlowRow {
  const pieceOf = (at: number, all: string) => {
    const words = all.split(' ').map((word, index, before) => {
      const start = at + 5 * before.slice(0, index).join(' ').length + (index > 0 ? 5 : 0);
      return { text: word, left: start, right: start + 5 * word.length };
    });
    return { text: all, words, left: at, right: at + 5 * all.length, size: 10, bold: false };
  };
  // The value at 200 is needed: a row with a single piece counts as no row of a table and would
  // end the run below the year.
  return { pieces: [pieceOf(left, text), pieceOf(200, '91,5')], baseline, left, right: 220, size: 10 };
}

test('a year is parted from the first quarter where the others begin below that', () => {
  const textsOf = (left: number) => {
    const rows = [rowOf(50, '2023 I', 700), rowOf(left, 'II', 688), rowOf(left, 'III', 676), rowOf(left, 'IV', 664)];
    return partAfterYears(rows).flatMap((part) => ('pieces' in part ? part.pieces[0].text : []));
  };
  // "2023" spans 50 to 70, so "I" begins at 75. Rows at 75 stand below it; those at 60 are 15
  // points off, with 1 allowed.
  expect(textsOf(75)).toEqual(['2023', 'II', 'III', 'IV']);
  expect(textsOf(60)).toEqual(['2023 I', 'II', 'III', 'IV']);
});
