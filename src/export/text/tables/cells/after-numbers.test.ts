import { expect, test } from 'vitest';
import type { FlowRow } from '../../flow-rows.ts';
import { partAtRightEdges } from './after-numbers.ts';

/** Of a justified text: a number is followed by a narrower blank than any word. */
function row(baseline: number, ...texts: string[]): FlowRow {
  let right = 50;
  const words = texts.map((text, index) => {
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
