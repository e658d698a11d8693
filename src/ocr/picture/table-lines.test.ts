/*
 * Draws a table with known grays, so that counting the pixels of one gray tells what
 * clearTableLines took away and what it left. The tables it finds in such a picture then put
 * made-up lines of text in order. Too few rows, or rows too high, must give no table.
 */
import { expect, test } from 'vitest';
import type { RecognizedLine } from '../words/words.ts';
import { findLetters } from './pale-ink.ts';
import { clearTableLines, inOrderOfTables } from './table-lines.ts';

const [width, height, scale] = [1200, 800, 600 / 72];
const [PAPER, LINE, LETTER] = [240, 120, 30];

/** Three columns of cells as large as 300 by 100 pixels, with a letter right beside the line at the right of the first. */
function table(rows: number, slant = 0) {
  const data = new Uint8Array(width * height).fill(PAPER);
  const fill = (x1: number, y1: number, x2: number, y2: number, gray: number) => {
    for (let y = y1; y < y2; y++) data.fill(gray, y * width + x1, y * width + x2);
  };
  for (let row = 0; row <= rows; row++) fill(100, 100 + 100 * row, 1003, 103 + 100 * row, LINE);
  const lineAt = (column: number, y: number) => 100 + 300 * column + Math.round(slant * (y - 100));
  for (let y = 100; y < 103 + 100 * rows; y++)
    for (let column = 0; column <= 3; column++) fill(lineAt(column, y), y, lineAt(column, y) + 3, y + 1, LINE);
  for (let row = 0; row < rows; row++) {
    // Four pixels of paper stay between letter and line, as one pixel on either side of a line is
    // cleared with it.
    const right = lineAt(1, 150 + 100 * row) - 4;
    fill(right - 6, 130 + 100 * row, right, 170 + 100 * row, LETTER);
  }
  return { data, width, height };
}

const countOf = (data: Uint8Array, gray: number) => data.filter((one) => one === gray).length;

// At 0.005 a line moves 3 pixels sideways over its 603 rows, so no column of pixels holds all of
// it and it is cleared in pieces.
test.each([0, 0.005])('the lines of a table go, and the letters beside them stay, at a slant of %d', (slant) => {
  const image = table(6, slant);
  const { data } = clearTableLines(image, scale).image;
  expect(countOf(data, LINE)).toBeLessThan(0.01 * countOf(image.data, LINE));
  expect(countOf(data, LETTER)).toBe(countOf(image.data, LETTER));
});

test('a frame to write in keeps its lines, and the paper found for it serves the letters', () => {
  // One row has two lines across, and a table needs three.
  const image = table(1);
  const { paper, ...rest } = clearTableLines(image, scale);
  expect(rest).toEqual({ image, tables: [] });
  expect(findLetters(image, scale, paper?.ground, paper?.noise)).toEqual(findLetters(image, scale));
  expect(paper?.ground.data).toHaveLength((width * height) / 4);
});

const line = (text: string, x0: number, y0: number, block: number): RecognizedLine => {
  const bbox = { x0, y0, x1: x0 + 100, y1: y0 + 30 };
  return { baseline: bbox, bbox, words: [{ text, confidence: 90, bbox }], block };
};

test('what was read column by column stands in its rows again, and a cell with two lines stays whole', () => {
  const { tables } = clearTableLines(table(3), scale);
  const names = [
    line('Preise', 120, 40, 0),
    line('Öl', 120, 130, 1),
    line('Ventil', 120, 215, 1),
    line('lang', 120, 255, 1),
  ];
  const prices = [line('45,00', 720, 132, 2), line('51,60', 720, 235, 2), line('Ende', 120, 700, 3)];
  const ordered = inOrderOfTables([...names, ...prices], tables);
  const texts = ordered.map(({ words }) => words.map(({ text }) => text).join(' '));
  // The middles of the first row's texts, 145 and 147, are level, so they are joined. "lang"
  // starts left of where "Ventil" ends, which keeps the second row's lines apart.
  expect(texts).toEqual(['Preise', 'Öl 45,00', 'Ventil', 'lang', '51,60', 'Ende']);
});

test('a table with room around its text keeps its lines, which lead to single digits', () => {
  // At a third of the scale, rows of 100 pixels are 36 points high instead of 12, above the limit
  // of 25.
  expect(clearTableLines(table(6), scale / 3).tables).toEqual([]);
});
