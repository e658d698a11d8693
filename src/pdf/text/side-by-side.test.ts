/*
 * Checks the three judgements on whether text on both sides of a gap is columns or a table, with
 * lines placed by hand. Each test asks twice about nearly the same layout, so that a single
 * difference turns the answer: the rows of items, the words in a column, or the order of writing.
 * Only text, size, position and item numbers are filled in, the latter standing for the order in
 * which the lines were written.
 */
import { expect, test } from 'vitest';
import type { PlacedLine } from './placed-lines.ts';
import { areColumns, areUneven, areWrittenApart } from './side-by-side.ts';
import type { TextLine } from './text-lines.ts';

const placed = (baseline: number, ...texts: [text: string, left: number][]): PlacedLine[] =>
  texts.map(([text, left]) => {
    // All lines share item 0, which is enough for `areUneven`, as it never asks for the order of
    // writing. Other tests must set numbers of their own.
    const line = { text, size: 10, items: [0] } as unknown as TextLine;
    return { line, left, right: left + 5 * text.length, baseline };
  });

test('an invoice whose dates and totals stand on heights of their own is one table and no two columns', () => {
  const remarks = [557, 544, 531, 482, 469, 456, 443].flatMap((y) => placed(y, ['Farbe: blau wie bestellt', 80]));
  const names = [570, 513, 495].flatMap((y) => placed(y, ['Kabel', 80]));
  const address = [750, 735, 720, 705].flatMap((y) => placed(y, ['Stadt Kiel', 52]));
  const left = [...address, ...names, ...remarks];
  const facts = [753, 738, 723, 708, 681, 666].flatMap((y) => placed(y, ['Lieferschein', 340], ['A 17', 500]));
  const totals = [426, 411, 396, 381, 365].flatMap((y) => placed(y, ['Gesamtbetrag', 340], ['9,00', 510]));
  // Three cells with digits beside a name make an item, and two such rows are enough for
  // `holdsItems`.
  const amounts = (y: number) => placed(y, ['3', 360], ['5,00', 412], ['15,00', 511]);
  const right = [...facts, ...[570, 513, 495].flatMap(amounts), ...totals];
  expect(areUneven(left, right)).toBe(false);
  // Without the items, they would be two columns.
  expect(areUneven(left, [...facts, ...facts.map((line) => ({ ...line, baseline: line.baseline - 133 }))])).toBe(true);
});

test('prices that text recognition reads after all names of their table are no column of their own', () => {
  const heights = [740, 700, 660, 620, 580];
  let written = 0;
  // The counter numbers cells in the order of the calls, so the order of the calls below is the
  // order of writing.
  const cell = (row: number, left: number, text: string): PlacedLine => {
    const line = { text, size: 10, items: [written++] } as unknown as TextLine;
    return { line, left, right: left + 5 * text.length, baseline: heights[row] };
  };
  const column = (left: number, ...texts: string[]) => texts.map((text, row) => cell(row, left, text));
  const names = [
    ...column(160, 'Bezeichnung', 'Ziegel', 'Rinne', 'Gaube', 'Summe'),
    ...[0, 1, 2, 3].flatMap((row) => [cell(row, 270, row ? '8' : 'Menge'), cell(row, 310, row ? 'm²' : 'Einh.')]),
  ];
  // Made anew at each call, so that these numbers follow those of the column at 390 written just
  // before.
  const prices = () => column(450, 'Gesamt', '317,50 €', '-150,00 €', '(368,00 €)', '747,75 €');
  expect(areWrittenApart(names, [...column(390, 'EP', '31,00 €', '150,00 €', '46,00 €'), ...prices()])).toBe(false);
  // With names of their own, they are another table.
  expect(areWrittenApart(names, [...column(390, 'Raum', 'Bad', 'Küche', 'Flur', 'Keller'), ...prices()])).toBe(true);
});

test('the names and entries of a form stay in their rows, also without lines around them', () => {
  const rows = [
    ['Name des Mieters:', 'Miriam Vogt aus Bremen'],
    ['Lage der Wohnung:', 'Zweiter Stock links'],
    ['Art des Schadens:', 'Wasser unter der Spüle'],
    ['Tag der Entdeckung:', 'Montag, 9. März 2026'],
  ];
  const column = (side: 0 | 1, place: (row: number) => number) =>
    rows.map((row, index): PlacedLine => {
      const [cell] = placed(700 - 20 * index, [row[side], 50 + 200 * side]);
      // With 2 * row and 2 * row + 1, each entry comes one step after its name. With row and 4 +
      // row, it comes four steps after, more than `NEXT_ITEMS` allows.
      return { ...cell, line: { ...cell.line, items: [place(index)] } };
    });
  expect(
    areColumns(
      column(0, (row) => 2 * row),
      column(1, (row) => 2 * row + 1),
    ),
  ).toBe(false);
  // Written one after the other, they are two texts.
  expect(
    areColumns(
      column(0, (row) => row),
      column(1, (row) => rows.length + row),
    ),
  ).toBe(true);
});
