/*
 * Checks that a line up the page is dropped when the ink inside it stands in rows well apart, and
 * kept when the rows nearly touch. With one turned line among four, the page still counts as
 * upright.
 */
import { expect, test } from 'vitest';
import { withoutTurnedColumns } from './single-digits.ts';

const lineOf = (text: string, x0: number, y0: number, x1: number, y1: number, isUpright = true) => {
  const bbox = { x0, y0, x1, y1 };
  // A baseline without width, up the right edge: `runsUp` goes by this, not by the shape of the
  // box.
  const baseline = isUpright ? { ...bbox, y0: y1 } : { ...bbox, x0: x1, y0: y1, y1: y0 };
  return { baseline, bbox, words: [{ text, confidence: 40, bbox }] };
};

test.each([
  ['a column of digits that was read as a line up the page goes', 80, ['Bezeichnung', 'Montage', 'Anfahrt']],
  ['a note up the margin stays', 32, ['Bezeichnung', 'Montage', 'Anfahrt', 'up']],
])('%s', (_, pitch, kept) => {
  // Pieces are 30 high, so the least room is 0.4 * 30 = 12: a pitch of 80 leaves 50, one of 32
  // only 2.
  const pieces = Array.from({ length: 6 }, (_, row) => {
    const y = 100 + row * pitch;
    return { x1: 50, y1: y, x2: 76, y2: y + 30, count: 300 };
  });
  const up = lineOf('up', 50, 100, 76, 100 + 6 * pitch, false);
  const rows = ['Bezeichnung', 'Montage', 'Anfahrt'].map((text, row) => lineOf(text, 150, 20 + 80 * row, 400, 50));
  const lines = withoutTurnedColumns([...rows, up], pieces);
  expect(lines.flatMap(({ words }) => words.map(({ text }) => text))).toEqual(kept);
});
