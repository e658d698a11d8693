/*
 * Feeds small hand-made sheets through sheetsToFlow and looks at the tables or errors that come
 * out; squareRows is also called directly. Cells are built by two helpers that differ only in the
 * numeric flag, which decides header and alignment. The expected counts follow from the gap, width
 * and letter limits in sheets-to-flow.ts, so changing those can break tests here.
 */
import { expect, test } from 'vitest';
import type { FlowTable } from '../flow-document.ts';
import { joinRunText } from '../flow-runs.ts';
import { sheetsToFlow, squareRows } from './sheets-to-flow.ts';
import type { SourceCell } from './source-sheet.ts';

const text = (value: string): SourceCell => ({ text: value, numeric: false });
const number = (value: string): SourceCell => ({ text: value, numeric: true });

const tables = (rows: SourceCell[][]) =>
  sheetsToFlow([{ name: 'Eins', pictures: [], rows }], 'Mappe').blocks.filter(
    (block): block is FlowTable => block.kind === 'table',
  );

test('a row of names above numbers is the header; numbers stand on the right', () => {
  const [{ rows, size }] = tables([
    [text('Name'), text('Betrag')],
    [text('Anna'), number('5')],
  ]);
  expect(size).toBe(9.5);
  expect(rows[0].map(({ header }) => header)).toEqual([true, true]);
  expect(rows[1]).toEqual([{ runs: [{ text: 'Anna' }] }, { runs: [{ text: '5' }], align: 'right' }]);
});

// Rows 0 and 1,000,000 stay, with two empty ones between them: four rows. Columns 0 and 16,000
// keep one between: three.
test('a cell far away from the others brings no empty pages and columns', () => {
  const far: SourceCell[] = [];
  far[16_000] = text('fern');
  const rows: SourceCell[][] = [];
  rows[0] = [text('nah')];
  rows[1_000_000] = Array.from(far, (cell) => cell ?? text(''));
  const [{ rows: shown }] = tables(rows);
  expect(shown.length).toBeLessThan(6);
  expect(shown.at(-1)!.map(({ runs }) => joinRunText(runs))).toEqual(['', '', 'fern']);
});

// At about 24 points for the first column and 53 to 56 for the others, 700 points hold twelve
// names, so the forty make four tables.
test('sheets wider than a page become several tables that begin with the first column', () => {
  const row = (start: string) => [text(start), ...Array.from({ length: 40 }, (_, at) => text(`Spaltenname${at}`))];
  const parts = tables([row('Anna'), row('Jörg')]);
  expect(parts.length).toBeGreaterThan(2);
  for (const { rows } of parts) expect(rows.map(([first]) => joinRunText(first.runs))).toEqual(['Anna', 'Jörg']);
  const shown = parts.flatMap(({ rows }) => rows[0].slice(1)).map(({ runs }) => joinRunText(runs));
  expect(shown).toEqual(
    row('')
      .slice(1)
      .map((cell) => cell.text),
  );
});

test('a long list beside a few wide rows takes only the pages that it fills', () => {
  const notes = Array.from({ length: 30 }, (_, at) => text(`Bemerkung${at}`));
  const list = Array.from({ length: 1000 }, (_, at) => number(String(at)));
  // The notes end at row index 1 and the numbers at 999, which is more than 4 * 1 + 60, so the
  // numbers start a table of their own behind the repeated first column.
  const parts = tables(list.map((entry, at) => [...(at < 2 ? notes : notes.map(() => text(''))), entry, entry]));
  expect(parts.map(({ rows }) => rows.length)).toEqual([...parts.slice(1).map(() => 2), 1000]);
  expect(parts.at(-1)!.rows[0]).toHaveLength(3);
});

test('what can’t be a document says so', () => {
  expect(() => sheetsToFlow([{ name: 'Leer', pictures: [], rows: [[text(' ')]] }], '')).toThrow(
    'Die Tabelle ist leer.',
  );
  const long = text('x'.repeat(1_000_000));
  // One shared string counts once per cell, so the limit of 20 million letters is passed at the
  // 21st row.
  const bomb = Array.from({ length: 50 }, () => [long]);
  expect(() => sheetsToFlow([{ name: '', pictures: [], rows: bomb }], '')).toThrow('zu viel Text');
  expect(squareRows([[text('a')], [text('b'), text('c')], [text(' ')]])).toEqual([
    [text('a'), text('')],
    [text('b'), text('c')],
  ]);
});
