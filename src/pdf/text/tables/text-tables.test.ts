/*
 * Places texts at chosen points, without any ruling lines, and checks which tables are read from
 * their positions alone. The items pass through `groupChunkLines` for the cases about chunks, and
 * through `detectTables` for those about columns, rows and shared cells. `findTableCell` then
 * leads from the origin of a run back to its cell in the tables found. The distances decide the
 * results, so small changes to a coordinate can turn one case into another.
 */
import { expect, test } from 'vitest';
import { groupChunkLines } from '../chunk-lines.ts';
import type { PageTextItem } from '../page-text-items.ts';
import { detectTables, findTableCell, hasHeaderRow } from './text-tables.ts';

/**
 * `axes` are the first four numbers of the matrix. A text is 40 wide by default whatever its
 * length, so one at 10 ends at 50 and gaps follow from x alone.
 */
function item(str: string, x: number, y: number, width = 40, axes = [10, 0, 0, 10]): PageTextItem {
  return { str, transform: [...axes, x, y], width, height: 10, fontName: 'f' };
}

const row = (y: number, left: string, right: string) => [item(left, 10, y), item(right, 100, y)];

test.each([
  [1, ['ab']],
  [5, ['a b']],
  [9, ['a', 'b']],
])('a gap of %d points gives %j', (gap, texts) => {
  // The texts come in reverse order and a point apart in height, and still make one line from left
  // to right.
  const [line] = groupChunkLines([item('b', 50 + gap, 101), item('a', 10, 100)]);
  expect(line.chunks.map(({ text }) => text)).toEqual(texts);
});

test('turned and mirrored text is left out', () => {
  const items = [item('a', 10, 100, 40, [0, 10, -10, 0]), item('b', 10, 50, 40, [-10, 0, 0, 10])];
  expect(groupChunkLines(items)).toEqual([]);
});

test('lines of several chunks that follow closely are a table', () => {
  // The title has one chunk, and the last row stands 40 below the one before, where the others are
  // 12 apart, so both stay outside.
  const items = [item('Preise', 10, 200), ...row(180, 'A', '1'), ...row(168, 'B', '2'), ...row(128, 'C', '3')];
  expect(detectTables(items).map(({ cells }) => cells)).toEqual([
    [
      ['A', '1'],
      ['B', '2'],
    ],
  ]);
});

test('a table is found right below a list whose lines are as wide', () => {
  // The text of the list runs from 26 to 156, across both columns of the table, at 10 to 50 and
  // 100 to 140.
  const list = [212, 200].flatMap((y) => [item('•', 12, y, 4), item('Eingänge im Halbjahr', 26, y, 130)]);
  const rows = [...row(180, 'Kammer', 'Erledigt'), ...row(168, '1. Kammer', '398'), ...row(156, '2. Kammer', '401')];
  expect(detectTables([...list, ...rows]).at(-1)?.cells).toEqual([
    ['Kammer', 'Erledigt'],
    ['1. Kammer', '398'],
    ['2. Kammer', '401'],
  ]);
});

// Neither chunk overlaps the one above it: a gap of 0.8 still leaves both in one column, while 2
// opens another.
test.each([
  [50.8, 2],
  [52, 3],
])('a chunk that begins at %d under one that ends at 50 gives %d columns', (x, count) => {
  const [table] = detectTables([...row(100, 'A', '1'), item('B', x, 88, 20), item('2', 100, 88)]);
  expect(table.columns).toHaveLength(count);
});

test('the name of a column stands at its left, the numbers at its right', () => {
  const line = (y: number, ...places: [string, number][]) => places.map(([text, x]) => item(text, x, y, 20));
  // No name overlaps its numbers: "Strom" ends at 80 and they begin at 120. With three texts in
  // each row, they still share a column.
  const head = line(100, ['Monat', 10], ['Strom', 60], ['Gas', 160]);
  const body = [line(88, ['Jan', 10], ['310', 120], ['52', 220]), line(76, ['Feb', 10], ['290', 120], ['48', 220])];
  const cellsOf = (items: PageTextItem[]) => detectTables(items).map(({ cells }) => cells);
  expect(cellsOf([...head, ...body.flat()])).toEqual([
    [
      ['Monat', 'Strom', 'Gas'],
      ['Jan', '310', '52'],
      ['Feb', '290', '48'],
    ],
  ]);
  // With a word in place of the numbers and no third text in the row, nothing ties "hoch" to
  // "Strom", so it gets a column between the two names.
  expect(cellsOf([...head, ...line(88, ['Jan', 10], ['hoch', 120])])).toEqual([
    [
      ['Monat', 'Strom', '', 'Gas'],
      ['Jan', '', 'hoch', ''],
    ],
  ]);
});

test('a row goes on below where one of its texts does; the name of the next rows is a row of its own', () => {
  const cells = (y: number, ...texts: string[]) => texts.map((text, column) => item(text, 10 + 90 * column, y));
  const rows = (x: number, y: number) =>
    detectTables([...cells(100, '1', 'Stuhl', '9'), item('blau', x, y), ...cells(76, '2', 'Tisch', '8')]);
  const wrapped = rows(100, 88);
  expect(wrapped.map((table) => table.cells)).toEqual([
    [
      ['1', 'Stuhl blau', '9'],
      ['2', 'Tisch', '8'],
    ],
  ]);
  expect(findTableCell({ origin: [100, 88], userSize: 10 }, wrapped)).toMatchObject({ row: 0, col: 1 });
  // 10 below the first row and 14 above the next, the text belongs to the upper one even in the
  // first column.
  expect(rows(10, 90)[0].cells[0]).toEqual(['1 blau', 'Stuhl', '9']);
  // Now it is 12 from both rows, as in the wrapped case; that it stands in the first column makes
  // it a name, which covers all three columns.
  const named = rows(10, 88);
  expect(named[0].cells).toEqual([
    ['1', 'Stuhl', '9'],
    ['blau', '', ''],
    ['2', 'Tisch', '8'],
  ]);
  expect(named[0].placed).toContainEqual({ row: 1, col: 0, rows: 1, cols: 3 });
  expect(findTableCell({ origin: [10, 88], userSize: 10 }, named)).toMatchObject({ row: 1, col: 0 });
});

// The rows stand 14 apart in every case, so the words and the places of the texts decide, not the
// distance. "Mai" and "Juni" begin at 193 and 254, right of the first three columns, which end at
// 172.
test.each([
  ['names rows with empty cells', ['Kräuter'], ['Salbei', '', '3,80'], 1],
  ['parts two tables with the same names', ['Kräuter'], ['Ware', 'Topf', 'Preis'], 2],
  ['parts two tables whose columns stand elsewhere', ['Kräuter'], ['', '', '', 'Mai', 'Juni'], 2],
  ['parts two tables as a sentence', ['Nur im Mai.'], ['Salbei', '11 cm', '3,80'], 2],
])('a text between rows %s', (_, name, below, count) => {
  const lines = [['Ware', 'Topf', 'Preis'], ['Rose', '13 cm', '6,50'], name, below, ['Minze', '11 cm', '3,90']];
  const items = lines.flatMap((texts, line) =>
    texts.flatMap((text, column) => (text ? item(text, 10 + 61 * column, 200 - 14 * line) : [])),
  );
  expect(detectTables(items)).toHaveLength(count);
});

test('names at the right of the columns that they share cover these', () => {
  const cells = (y: number, ...places: [text: string, end: number][]) =>
    places.map(([text, end]) => item(text, end - 5 * text.length, y, 5 * text.length));
  // "2023" and the "Männer" below both end at 150 but begin at 130 and 120, which shows names set
  // at the right of their group. So "2023" covers the columns that end at 100 and 150, and its
  // text goes into the first of them.
  const [table] = detectTables([
    ...cells(200, ['Amt', 25], ['2023', 150], ['2024', 250]),
    ...cells(186, ['Frauen', 100], ['Männer', 150], ['Frauen', 200], ['Männer', 250]),
    ...[172, 158].flatMap((y) => cells(y, ['Bad', 25], ['1310', 100], ['1290', 150], ['1520', 200], ['1480', 250])),
  ]);
  expect(table.cells[0]).toEqual(['Amt', '2023', '', '2024', '']);
});

test('the name above the last columns may stand at their left, beside one at the right of its own', () => {
  const line = (y: number, ...texts: [text: string, x: number, width: number][]) =>
    texts.map(([text, x, width]) => item(text, x, y, width));
  // "Insgesamt" ends at 150 like the amounts below it and keeps that one column. "Anteil" begins
  // at 170 like "nach Fläche" but ends at 200 instead of 225, so it reaches on over the last
  // column.
  const [table] = detectTables([
    ...line(200, ['Kosten', 10, 30], ['Insgesamt', 90, 60], ['Anteil', 170, 30]),
    ...line(186, ['Art', 170, 20], ['Betrag', 270, 30]),
    ...[172, 158].flatMap((y) =>
      line(y, ['Müll', 10, 20], ['1840,00', 115, 35], ['nach Fläche', 170, 55], ['219,61', 270, 30]),
    ),
  ]);
  expect(table.cells[0]).toEqual(['Kosten', 'Insgesamt', 'Anteil', '']);
  expect(table.placed).toContainEqual({ row: 0, col: 2, rows: 1, cols: 2 });
});

test.each([
  ['closer than the rows go on with it', 88, ['Eis', 'rot'], ['Suppe Eis', 'Brot rot']],
  ['as far apart as the rows are one', 82, ['Eis', 'rot'], ['Suppe', 'Brot']],
  ['with an amount below another are one', 88, ['Eis', '2,50'], ['Suppe', '9,80']],
])('several texts below those of a row that stand %s', (_, y, [left, right], [first, second]) => {
  const cells = (at: number, ...texts: string[]) => texts.map((text, column) => item(text, 10 + 90 * column, at));
  const below = [item(left, 100, y), item(right, 190, y)];
  const rows = [...cells(118, 'Tag', 'Mittags', 'Abends'), ...cells(100, 'Mo', 'Suppe', second.split(' ')[0])];
  // The next row follows 18 below, the same step as between the rows above; only the distance of
  // the middle texts, 12 or 18, changes.
  const [table] = detectTables([...rows, ...below, ...cells(y - 18, 'Di', 'Fisch', 'Wurst')]);
  expect(table.cells[1]).toEqual(['Mo', first, second]);
});

// A run may begin 1.5 left of its cell's text but not 3. One at 90 goes to the column that begins
// at 100, not to the one that ends at 50, and 18 below the last row is outside.
test.each([
  [8.5, 100, { row: 0, col: 0 }],
  [7, 100, null],
  [90, 89, { row: 1, col: 1 }],
  [20, 70, null],
])('the cell of a run at %d, %d', (x, y, cell) => {
  const tables = detectTables([...row(100, 'A', '1'), ...row(88, 'B', '2')]);
  expect(findTableCell({ origin: [x, y], userSize: 10 }, tables)).toEqual(cell && { kind: 'cell', table: 0, ...cell });
});

test.each([
  ['Betrag', true],
  ['12', false],
  ['', false],
])('"%s" above numbers makes a header: %s', (first, isHeader) => {
  // The first column holds the same word throughout, so the second decides. Amounts with a
  // currency or unit and the minus sign U+2212 have to count as numbers there.
  expect(hasHeaderRow([first, '1.234,50 €', '3 Stk.', '\u22124'].map((text) => ['Wort', text]))).toBe(isHeader);
});

test('names above several columns, names beside several rows and a sum below columns keep these apart', () => {
  const cells = (y: number, ...places: [string, number, number?][]) =>
    places.map(([text, x, width = 30]) => item(text, x, y, width));
  // "Amt" stands 7 below the years and 7 above the next names, closer than 0.95 of the text size
  // of 10, so joinTallCells puts it into the upper line as a cell of two rows. "2025" has its
  // middle at 140, as do the columns from 100 to 180 that it covers.
  const head = [...cells(200, ['2025', 125], ['2026', 225]), ...cells(193, ['Amt', 10])];
  const names = cells(186, ['Plan', 100], ['Ist', 150], ['Plan', 200], ['Ist', 250]);
  const body = [170, 156].flatMap((y) => cells(y, ['Kita', 10], ['310', 100], ['290', 150], ['52', 200], ['48', 250]));
  // The text runs from 10 to 230 and so overlaps the first four columns; the amount keeps the
  // fifth to itself.
  const sum = cells(142, ['Summe beider Jahre', 10, 220], ['1.400', 250]);
  const tables = detectTables([...head, ...names, ...body, ...sum]);
  expect(tables.map(({ cells: texts }) => texts)).toEqual([
    [
      ['Amt', '2025', '', '2026', ''],
      ['', 'Plan', 'Ist', 'Plan', 'Ist'],
      ['Kita', '310', '290', '52', '48'],
      ['Kita', '310', '290', '52', '48'],
      ['Summe beider Jahre', '', '', '', '1.400'],
    ],
  ]);
  expect(tables[0].placed?.filter(({ rows, cols }) => rows * cols > 1)).toEqual([
    { row: 0, col: 0, rows: 2, cols: 1 },
    { row: 0, col: 1, rows: 1, cols: 2 },
    { row: 0, col: 3, rows: 1, cols: 2 },
    { row: 4, col: 0, rows: 1, cols: 4 },
  ]);
  const cellAt = (x: number, y: number) => findTableCell({ origin: [x, y], userSize: 10 }, tables);
  // The run at 193 lies between two rows and belongs to the upper one, where its line was put.
  expect([cellAt(10, 193), cellAt(225, 200), cellAt(250, 142)]).toMatchObject([
    { row: 0, col: 0 },
    { row: 0, col: 3 },
    { row: 4, col: 4 },
  ]);
});
