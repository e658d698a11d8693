/*
 * Builds lines of words with made-up boxes, runs `checkSums` on them, and reads the outcome from
 * the confidences, which it lowers in place. The first test checks printed sums against the
 * amounts above them, the second quantities times prices. The boxes matter as much as the texts,
 * since columns are found by even right ends and rows by height.
 */
import { expect, test } from 'vitest';
import { checkSums } from './sums.ts';

/** Rows of a name and an amount, with how sure the amounts are. Gives the amounts that are offered for review. */
function offered(rows: readonly string[], confidence = 93): string[] {
  const lines = rows.map((row, index) => {
    const bbox = { x0: 10, x1: 400, y0: 40 * index, y1: 40 * index + 30 };
    const [, name, amount] = /^(.+) (\S+)$/.exec(row)!;
    // The amounts share the right end 400 and so form one column; the name ends left of them,
    // where the name of a sum is looked for.
    const words = [
      { text: name, confidence: 95, bbox: { ...bbox, x1: 100 } },
      { text: amount, confidence, bbox: { ...bbox, x0: 300 } },
    ];
    return { baseline: bbox, bbox, words };
  });
  checkSums(lines);
  return lines.flatMap(({ words }) => words.filter((word) => word.confidence < 70).map(({ text }) => text));
}

// With "34,85" the parts make 60,92, which is 0,80 too much. Taking that off gives 34,05, one
// digit away, but turns 26,07 into 25,27, two digits away, so "26,07" isn't offered. At 80 all
// count as worn, and no such choice is made. The lost minus shows as a difference of -12,00, twice
// the 6,00.
test.each([
  ['a right sum', ['Leim 34,05', 'Band 26,07', 'Summe 60,12', 'MwSt 9,60', 'Gesamt 69,72'], 80, []],
  ['a total above its parts', ['Leim 34,05', 'Summe 34,05', 'Netto 28,61', 'MwSt 5,44'], 80, []],
  ['a discount that lost its minus', ['Leim 34,05', 'Band 26,07', 'Rabatt 6,00', 'Summe 54,12'], 80, ['6,00']],
  ['one wrong digit', ['Leim 34,85', 'Band 26,07', 'Summe: 60,12'], 93, ['34,85', '60,12']],
  ['worn print', ['Leim 34,85', 'Band 26,87', 'Summe 60,12'], 80, ['34,85', '26,87', '60,12']],
  ['a total with amounts from the page before', ['Leim 34,05', 'Band 26,07', 'Summe 1.873,55'], 93, []],
  ['no sum', ['Leim 34,05', 'Band 26,07', 'Farbe 70,12'], 80, []],
])('%s', (_, rows, confidence, expected) => expect(offered(rows, confidence)).toEqual(expected));

// 5 * 364,26 is 1.821,30, not 1.823,80. The other three rows multiply rightly, which is enough for
// the table to count as one of products.
test('an item whose amount is not its quantity times its price is offered', () => {
  const rows = ['4 75,00 300,00', '3 40,00 120,00', '2 19,95 39,90', '5 364,26 1.823,80'].map((row, index) => {
    const bbox = { x0: 10, x1: 400, y0: 40 * index, y1: 40 * index + 30 };
    const words = row.split(' ').map((text, column) => {
      // Right-aligned, as columns are matched by their right ends whatever the length of the text.
      const x1 = 150 + 120 * column;
      return { text, confidence: 93, bbox: { ...bbox, x0: x1 - 15 * text.length, x1 } };
    });
    return { baseline: bbox, bbox, words };
  });
  checkSums(rows);
  const doubtful = rows.flatMap(({ words }) => words.filter(({ confidence }) => confidence < 70));
  expect(doubtful.map(({ text }) => text)).toEqual(['5', '364,26', '1.823,80']);
});
