/*
 * Checks how the texts of a table are grouped and ordered for reading. Each case places texts on a
 * page, lets analyzePageBlocks form blocks and compares what inCells makes of them, one string per
 * cell, so a change in either function can alter the result.
 */
import { expect, test } from 'vitest';
import { analyzePageBlocks } from './page-blocks.ts';
import type { PageTextItem } from './page-text-items.ts';
import { inCells } from './wrapped-cells.ts';

type Text = [str: string, x: number, y: number];

function readCells(...texts: Text[]): string[] {
  // At size 10, baselines less than 8.5 apart can share a row, and a cell can go on less than 15
  // below.
  const items = texts.map(
    ([str, x, y]): PageTextItem => ({
      str,
      transform: [10, 0, 0, 10, x, y],
      width: 5 * str.length,
      height: 10,
      fontName: 'f',
    }),
  );
  return inCells(analyzePageBlocks(items).blocks).map((cell) => cell.map(({ text }) => text).join(' '));
}

const row = (y: number, ...texts: string[]) => texts.map((text, column): Text => [text, 50 + 150 * column, y]);

// 'Blut TSH' arrives as one block, since inCells would not join the two; its second line is level
// with '1,2', which keeps it off 'Zucker im'. 'erreichte Punkte' stays apart because it is 12
// below its neighbour, not under 0.85 * 12 = 10.2, the rows above being 12 apart.
test.each<[what: string, texts: Text[], cells: string[]]>([
  [
    'texts of several lines are read cell by cell',
    [
      ...row(700, 'Feuer,', 'Schäden durch', '65.000,00'),
      ...row(688, 'Explosion', 'Blitzschlag'),
      ...row(670, 'Fahrrad', 'rund um die Uhr', '1.200,00'),
    ],
    ['Feuer, Explosion', 'Schäden durch Blitzschlag', '65.000,00', 'Fahrrad', 'rund um die Uhr', '1.200,00'],
  ],
  [
    'a text of two lines may stand around the height of the others',
    [
      ['Repevax', 200, 706],
      ['12.05.2016', 50, 700],
      ['Dr. Höß', 350, 700],
      ['Charge M4312', 200, 694],
    ],
    ['12.05.2016', 'Repevax Charge M4312', 'Dr. Höß'],
  ],
  [
    'a name below a text of several lines stays with its value',
    [
      ...row(730, 'Eisen', '14', 'g/dl'),
      ...row(714, 'Zucker im', '98', 'mg/dl'),
      ...row(702, 'Blut'),
      ...row(688, 'TSH', '1,2', 'mU/l'),
      ...row(672, 'Kalium', '4,1', 'mmol/l'),
    ],
    ['Eisen', '14', 'g/dl', 'Zucker im', '98', 'mg/dl', 'Blut TSH', '1,2', 'mU/l', 'Kalium', '4,1', 'mmol/l'],
  ],
  [
    'a row with few entries stays one',
    [
      ...row(712, 'Aufgabe', 'eins', 'zwei'),
      ...row(700, 'mögliche Punkte', '4', '3'),
      ...row(688, 'erreichte Punkte'),
      ...row(650, 'Note'),
    ],
    ['Aufgabe', 'eins', 'zwei', 'mögliche Punkte', '4', '3', 'erreichte Punkte', 'Note'],
  ],
])('%s', (_, texts, cells) => {
  expect(readCells(...texts)).toEqual(cells);
});
