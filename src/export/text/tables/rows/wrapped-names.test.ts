import { expect, test } from 'vitest';
import type { FlowPiece, FlowRow } from '../../flow-rows.ts';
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
  const rows = [
    rowAt(700, pieceAt(50, 'Kristiansand 7 719 7 721')),
    rowAt(686, pieceAt(50, 'Arendal'), pieceAt(73, '2 300 1 083')),
  ];
  expect(joinWrappedNames(rows)).toEqual(rows);
});
