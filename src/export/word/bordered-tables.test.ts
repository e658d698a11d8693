/*
 * Builds small pages by hand, turns them into Word XML with `pageBodyXml` and checks the resulting
 * string with regular expressions. The tests share one grid, its lines and its texts, and change
 * only what a case is about: a ground, a paragraph below, missing grids or a disturbing area. What
 * they watch is whether painted lines become cell borders or stay in the page's picture, while the
 * texts keep their rows.
 */
import { expect, test } from 'vitest';
import type { DrawnGrid } from '../layout/drawn-grids.ts';
import type { PaintedArea } from '../layout/painted-areas.ts';
import type { LayoutParagraph } from '../layout/paragraphs/layout-paragraphs.ts';
import { pageBodyXml } from './page-xml.ts';

const LOOK = { font: 'Arial', bold: false, italic: false, color: '000000', size: 10 };

/**
 * Letters count as 5 points wide, so "Regal" at 55 ends at 80, well inside its column from 50 to
 * 150.
 */
const text = (words: string, x: number, baseline: number): LayoutParagraph => ({
  ...{ x, baseline, first: 0, width: 5 * words.length, slack: 0, leading: 12, lines: 1, size: 10, align: 'left' },
  ...{ runs: [{ ...LOOK, text: words }], tabs: [] },
});

/**
 * Half a point thick, which makes `w:sz` 4 in eighths of a point. The ends reach 0.25 further too,
 * so lines that meet overlap at the corner.
 */
const line = (x1: number, y1: number, x2: number, y2: number, color = '336699'): PaintedArea => ({
  ...{ x1: x1 - 0.25, y1: y1 - 0.25, x2: x2 + 0.25, y2: y2 + 0.25 },
  color,
});

const cell = (row: number, column: number, columns = 1) => ({ row, column, rows: 1, columns });

/** A heading over two columns, above two rows. */
const GRID: DrawnGrid = {
  xs: [50, 150, 250],
  ys: [100, 120, 140, 160],
  cells: [cell(0, 0, 2), cell(1, 0), cell(1, 1), cell(2, 0), cell(2, 1)],
};
/**
 * The middle upright starts at 120, because the heading's cell spans both columns.
 */
const LINES = [
  ...GRID.ys.map((y) => line(50, y, 250, y)),
  ...[line(50, 100, 50, 160), line(150, 120, 150, 160), line(250, 100, 250, 160)],
];
const paras = [
  text('Preise', 130, 114),
  ...[text('Regal', 55, 134), text('89,00', 200, 134), text('Stuhl', 55, 154), text('45,00', 200, 154)],
];

function xmlOf(areas: PaintedArea[], grids: DrawnGrid[]): string {
  // One point beyond the grid on both sides, more than the 0.85 that half a line and its blur take
  // up.
  const bands: [number, number][] = [[99, 161]];
  const page = { width: 600, height: 800, paras, areas, grids, bands, background: new Uint8Array(1) };
  return pageBodyXml(page, 1, true, () => 2);
}

/**
 * The texts of a row in order, joined by bars; a cell without text adds nothing.
 */
const rowsOf = (xml: string) =>
  xml.match(/<w:tr>.*?<\/w:tr>/g)?.map((row) => row.match(/(?<=preserve">).*?(?=<)/g)?.join(' | '));

test('Word draws the lines of a table, its heading over several columns included', () => {
  const xml = xmlOf([{ x1: 50, y1: 100, x2: 250, y2: 120, color: 'DDEEFF' }, ...LINES], [GRID]);
  expect(xml.match(/<w:tbl>/g)).toHaveLength(1);
  expect(rowsOf(xml)).toEqual(['Preise', 'Regal | 89,00', 'Stuhl | 45,00']);
  expect(xml.match(/gridSpan w:val="2"|w:fill="\w+"/g)).toEqual(['gridSpan w:val="2"', 'w:fill="DDEEFF"']);
  // One upper border for each of the five cells, the merged heading counting once.
  expect(xml.match(/<w:top w:val="single" w:sz="4" w:space="0" w:color="336699"\/>/g)).toHaveLength(5);
  expect(xml).not.toContain('<pic:pic>');
});

test('text with wide spacing right below a table keeps its place', () => {
  const below = { ...text('Alle Preise gelten bis Ende Mai.', 50, 174), leading: 24, lines: 2 };
  const page = { width: 600, height: 800, paras: [...paras, below], areas: LINES, grids: [GRID] };
  // The tempered pattern crosses no further paragraph start, so the height belongs to this text
  // and not to a cell's.
  const [, height] = /w:line="(\d+)"[^/]*\/>(?:(?!<w:p>).)*Alle Preise/.exec(pageBodyXml(page, 1, true, () => 2))!;
  // From the table's lower line to the end of the text, whose letters reach 2.12 points below their baseline.
  expect((2 * Number(height)) / 20).toBeCloseTo(174 + 24 + 2.12 - 160.25, 0);
});

test('lines only between rows become their borders', () => {
  const below = paras.slice(1);
  // No grids are given, and no upright lines, hence the `nil` left borders below.
  const page = { width: 600, height: 800, paras: below, areas: [line(50, 140, 250, 140), line(50, 160, 250, 160)] };
  const xml = pageBodyXml(page, 1, true, () => 2);
  expect(rowsOf(xml)).toEqual(['Regal | 89,00', 'Stuhl | 45,00']);
  expect(xml.match(/<w:bottom w:val="\w+"/g)).toEqual(Array(4).fill('<w:bottom w:val="single"'));
  expect(xml.match(/<w:left w:val="\w+"/g)).toEqual(Array(4).fill('<w:left w:val="nil"'));
});

test.each([
  ['a picture in a cell', { x1: 60, y1: 122, x2: 100, y2: 138 }],
  ['a dotted line', { x1: 90, y1: 131, x2: 91, y2: 132, color: '000000' }],
  ['a line that ends within a cell', line(155, 140, 190, 140)],
  ['a coloured half of a cell', { x1: 50, y1: 120, x2: 100, y2: 140, color: 'FF0000' }],
])('with %s, all lines stay in the picture behind the table', (_, area) => {
  // The short line needs the full one at 140 gone: spans on one place are joined, and the full one
  // would hide it. Alone it covers 35.5 of the column's 100 points, neither nothing nor a whole
  // side.
  const lines = LINES.filter((other) => area.x1 !== 154.75 || other.y1 !== 139.75);
  const xml = xmlOf([...lines, area], [GRID]);
  expect(rowsOf(xml)).toEqual(['Preise', 'Regal | 89,00', 'Stuhl | 45,00']);
  expect(xml).not.toContain('w:val="single"');
  expect(xml).toContain('<pic:pic>');
});
