/*
 * Lays out rows by hand, with known edges of words, to check when a number and the text behind it
 * stay in one cell. One test calls `partAtRightEdges` directly, the other reads a whole page
 * through `flowPageOf`.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../../flow-page.ts';
import type { FlowRow } from '../../flow-rows.ts';
import { lineOf } from '../text-line-fixture.ts';
import { partAtRightEdges } from './after-numbers.ts';

/** Of a justified text: a number is followed by a narrower blank than any word. */
function row(baseline: number, ...texts: string[]): FlowRow {
  let right = 50;
  const words = texts.map((text, index) => {
    // Gaps are 3 points behind the first text and 9 between later words: "(1)" ends at 65 and
    // "Die" begins at 68 in each row, a shared seam that only the brackets of an item rule out.
    const left = right + (index > 1 ? 9 : index * 3);
    right = left + 5 * text.length;
    return { text, left, right };
  });
  const piece = { text: texts.join(' '), words, left: 50, right, size: 10, bold: false };
  return { pieces: [piece], baseline, left: 50, right, size: 10 };
}

test('the numbers of paragraphs in a contract are no column', () => {
  const rows = [
    row(700, '(1)', 'Die', 'Miete', 'ist', 'im', 'Voraus', 'zu', 'zahlen.'),
    row(680, '(2)', 'Wer', 'zu', 'spät', 'zahlt,', 'bekommt', 'eine', 'Mahnung.'),
    row(660, '(3)', 'Für', 'jede', 'Mahnung', 'fallen', 'Kosten', 'an.'),
  ];
  expect(partAtRightEdges(rows)).toEqual(rows);
});

test('the sign of a currency at the end of a name makes no column of the letters behind the amounts', () => {
  const page = [
    ...lineOf(700, ['Datum', 50], ['Erläuterung', 150], ['Betrag in €', 445]),
    ...['3.167,40 S', '136,88 S', '353,22 S', '2.916,61 S', '51,72 S'].flatMap((amount, index) =>
      lineOf(685 - 15 * index, [`0${index + 1}.03.2025`, 50], ['Miete', 150], [amount, 500 - 5 * amount.length]),
    ),
  ];
  const rulings = { horizontal: [], vertical: [], width: 595, height: 842 };
  const [table] = flowPageOf({ items: page, strokes: [], rulings, boldFonts: new Set() }).flat();
  // "S" begins at 495, just below "€", which has no letter and so names no column.
  expect(table).toMatchObject({ rows: { 0: ['Datum', 'Erläuterung', 'Betrag in €'], 2: { 2: '136,88 S' } } });
});
