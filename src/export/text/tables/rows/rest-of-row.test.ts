/*
 * Checks what `joinPartedCells` does with a table at the end of one page and one at the top of the
 * next. A row cut by the page break has to be made whole on the first page and leave nothing on
 * the second, while a table of its own has to stay as it is. The pages are built from lines of
 * cells under the same column names.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../../flow-page.ts';
import type { FlowTable } from '../../flow-text.ts';
import { joinPartedCells } from '../parted-cells.ts';
import { type LineText, lineOf } from '../text-line-fixture.ts';

const NAMES: LineText[] = [
  ['Nr.', 50],
  ['Mitarbeiter', 80],
  ['Arbeit', 200],
  ['Betrag', 370],
];
/**
 * An empty string keeps its place in the row but sets no text, so a line can begin in a later
 * column.
 */
const cells = (...texts: string[]) =>
  texts.flatMap((text, column): LineText[] => (text ? [[text, NAMES[column][1]]] : []));

/** Row by row, without room between them, as word processors set them. */
const pageOf = (...lines: LineText[][]) => {
  const items = [NAMES, ...lines].flatMap((line, index) => lineOf(750 - 12 * index, ...line));
  return flowPageOf({ items, boldFonts: new Set(['f']) });
};

/**
 * Rows 6 and 7 take two lines each, the two wrapped rows that `partRestOfRow` asks for before it
 * parts lines from the row below them.
 */
const MORE = [
  cells('6', 'Emil Groß', 'Heizkörper', '12,10'),
  cells('', '', 'demontieren'),
  cells('7', 'Anna-Lena', 'Fahrtkosten', '89,35'),
  cells('', 'Schuster', 'pauschal'),
  cells('8', 'Emil Groß', 'Kleinmaterial', '54,90'),
];

test.each([
  ['one text', ['', '', 'schmieren'], ['5', 'Emil Groß', 'Tür richten und schmieren', '28,75']],
  ['two texts', ['', 'Maaß', 'schmieren'], ['5', 'Emil Groß Maaß', 'Tür richten und schmieren', '28,75']],
])('%s of a row that goes on below the repeated names of the next page stay in it', (_, rest, whole) => {
  const first = pageOf(...MORE, cells('5', 'Emil Groß', 'Tür richten und', '28,75'));
  // The rest has no number in the first column and stands right above row 9, without room between
  // them.
  const next = pageOf(cells(...rest), cells('9', 'Ida Haas', 'Bauschutt', '31,40'), ...MORE);
  const [above, below] = joinPartedCells([first, next]).map((page) => (page.flat()[0] as FlowTable).rows);
  expect(above.at(-1)).toEqual(whole);
  expect(below.slice(0, 2)).toEqual([NAMES.map(([name]) => name), ['9', 'Ida Haas', 'Bauschutt', '31,40']]);
});

// The names differ in the last column alone. "bei Auszug" must not be taken for text that belongs
// to the page before.
test('a further table on the next page keeps its longer names', () => {
  const page = (...names: string[]) => {
    const rows = [names, ['4', 'Stühle', 'gut'], ['1', 'Tisch', 'Kratzer'], ['2', 'Lampen', 'wie neu']];
    const items = rows.flatMap((row, index) =>
      lineOf(750 - 14 * index, ...row.map((text, column): LineText => [text, [50, 100, 250][column]])),
    );
    return flowPageOf({ items, boldFonts: new Set(['f']) });
  };
  const pages = [page('Anzahl', 'Gegenstand', 'Zustand'), page('Anzahl', 'Gegenstand', 'Zustand bei Auszug')];
  expect(joinPartedCells(pages)).toEqual(pages);
});
