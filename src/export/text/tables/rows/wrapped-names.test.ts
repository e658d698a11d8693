/*
 * Checks when a line that holds only text is joined with the row of numbers below it. The first
 * test hands rows straight to joinWrappedNames, so that their edges are exact; the second goes
 * through flowPageOf and compares the finished table.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../../flow-page.ts';
import type { FlowPiece, FlowRow } from '../../flow-rows.ts';
import { type LineText, lineOf } from '../text-line-fixture.ts';
import { joinWrappedNames } from './wrapped-names.ts';

/** Words that stand near to each other, all as wide as two text sizes. */
const pieceAt = (left: number, text: string): FlowPiece => {
  const words = text
    .split(' ')
    .map((word, index) => ({ text: word, left: left + 23 * index, right: left + 23 * index + 20 }));
  return { text, words, left, right: words[words.length - 1].right, size: 10, bold: false };
};

const rowAt = (baseline: number, ...pieces: FlowPiece[]): FlowRow => ({
  ...{ pieces, baseline, size: 10 },
  left: pieces[0].left,
  right: pieces[pieces.length - 1].right,
});

test('a name that stands as near to several numbers as words do is a row, and no part of the next name', () => {
  // Both rows end at 162 points. Four words of numbers are more than MOST_WORDS_OF_PRICE, so
  // goesOn takes "721" for a value, not for the end of a broken name.
  const rows = [
    rowAt(700, pieceAt(50, 'Kristiansand 7 719 7 721')),
    rowAt(686, pieceAt(50, 'Arendal'), pieceAt(73, '2 300 1 083')),
  ];
  expect(joinWrappedNames(rows)).toEqual(rows);
});

test('a name whose second line hangs below the first keeps its numbers, and the name of a group its rows', () => {
  // "Fund of the Treasury" stands 8 points further in and the next row is back at 50, so it hangs
  // below its first line. "Benefit payments" stands at 58 too, but so does "Administration" after
  // it, which makes them rows of a group.
  const lines: [number, ...LineText[]][] = [
    [700, ['Trust fund', 50], ['2010', 250], ['2011', 310]],
    [688, ['Net payroll tax contributions', 50], ['544.8', 245], ['564.2', 305]],
    [676, ['Reimbursements from the General', 50]],
    [664, ['Fund of the Treasury', 58], ['102.7', 245], ['114.3', 305]],
    [652, ['Taxation of benefits', 50], ['22.2', 250], ['23.8', 310]],
    [640, ['Expenditures for all programmes', 50]],
    [628, ['Benefit payments', 58], ['596.2', 245], ['603.8', 305]],
    [616, ['Administration', 58], ['3.5', 255], ['3.6', 315]],
  ];
  const items = lines.flatMap(([y, ...texts]) => lineOf(y, ...texts));
  const [table] = flowPageOf({ items, boldFonts: new Set() }).flat();
  expect('kind' in table && table.rows.slice(2).map((row) => row.join('|'))).toEqual([
    'Reimbursements from the General Fund of the Treasury|102.7|114.3',
    'Taxation of benefits|22.2|23.8',
    'Expenditures for all programmes||',
    'Benefit payments|596.2|603.8',
    'Administration|3.5|3.6',
  ]);
});
