/*
 * Builds rows by hand and checks the order in which liftCentredNames reads them. A name goes to
 * the first of the lines that it is centred beside, unless another name stands close above those
 * lines.
 */
import { expect, test } from 'vitest';
import type { FlowRow } from '../flow-rows.ts';
import { liftCentredNames } from './centred-names.ts';

/** Texts with their left ends. */
function row(baseline: number, ...texts: [string, number][]): FlowRow {
  const pieces = texts.map(([text, left]) => {
    const right = left + 5 * text.length;
    return { text, left, right, words: [{ text, left, right }], size: 10, bold: false };
  });
  return { pieces, baseline, left: pieces[0].left, right: pieces[pieces.length - 1].right, size: 10 };
}

const shown = (rows: readonly FlowRow[]) =>
  liftCentredNames(rows).map((part) => ('pieces' in part ? part.pieces.map(({ text }) => text).join(' | ') : ''));

// At 674, 2.4 is exactly halfway between 687 and 661. It stays because 2.3 stands only 13 points
// above "Uhr.", which makes that line the rest of the text of 2.3.
test('the numbers of clauses stay with their first lines, which stand halfway between two others', () => {
  const clauses = [
    row(700, ['2.3', 50], ['Die Ware wird geliefert, und zwar bis 12', 90]),
    row(687, ['Uhr.', 90]),
    row(674, ['2.4', 50], ['Der Preis gilt bis Ende März und wird', 90]),
    row(661, ['danach angepasst.', 90]),
  ];
  expect(shown(clauses)).toEqual([
    '2.3 | Die Ware wird geliefert, und zwar bis 12',
    'Uhr.',
    '2.4 | Der Preis gilt bis Ende März und wird',
    'danach angepasst.',
  ]);
});

test('years that are centred beside a station of three lines are read before it', () => {
  // 700 + 674 - 2 * 687 is 0, below the 2 points that size 10 allows, so 2019 goes up to the row
  // at 700.
  const station = [row(700, ['Leitung', 90]), row(687, ['2019', 50], ['eines Teams', 90]), row(674, ['in Kiel', 90])];
  expect(shown(station)).toEqual(['2019 | Leitung', 'eines Teams', 'in Kiel']);
});
