/*
 * Draws dark boxes on light paper and builds the recognized lines by hand, so no engine is needed.
 * The first table checks hasCoveredCells on two columns of amounts, with or without a gap. The
 * other two hand offerCutFigures a single figure and check both its result and the confidence it
 * changes in place.
 */
import { expect, test } from 'vitest';
import type { PixelBox, RecognizedLine } from '../words/words.ts';
import { hasCoveredCells } from './covered-cells.ts';
import { offerCutFigures } from './cut-figures.ts';

const [WIDTH, HEIGHT, SIZE] = [400, 300, 20];

function pictureOf(...dark: PixelBox[]) {
  const data = new Uint8Array(WIDTH * HEIGHT).fill(250);
  for (const { x0, x1, y0, y1 } of dark) for (let y = y0; y < y1; y++) data.fill(40, y * WIDTH + x0, y * WIDTH + x1);
  return { data, width: WIDTH, height: HEIGHT };
}

const cellOf = (column: number, row: number): PixelBox => {
  const [x0, y0] = [50 + 200 * column, 10 + 40 * row];
  return { x0, x1: x0 + 80, y0, y1: y0 + SIZE };
};

/** Two columns of amounts, without those whose rows are listed. */
function tableWithout(...rows: number[]): RecognizedLine[] {
  return [0, 1].flatMap((column) =>
    [0, 1, 2, 3, 4, 5].flatMap((row) => {
      const bbox = cellOf(column, row);
      const words = [{ text: `1.${row}04,50`, confidence: 95, bbox }];
      // Without row 2, the right column still has five amounts, enough to count as a column, and
      // the left one still shows that the row exists.
      return column === 1 && rows.includes(row) ? [] : [{ baseline: bbox, bbox, words }];
    }),
  );
}

const stamp = { x0: 230, x1: 350, y0: 85, y1: 115 };
/**
 * One pixel row of the ten that are examined in the cell, 95 to 105, is a share of 0.1, which
 * isn't above the limit.
 */
const ruling = { x0: 0, x1: WIDTH, y0: 99, y1: 100 };

test.each([
  ['an amount under a stamp is missed', [2], [stamp], true],
  ['an empty cell isn’t', [2], [ruling], false],
  ['nor is one of a whole table', [], [ruling], false],
])('%s', (_, missing, dark, isMissed) => {
  expect(hasCoveredCells(pictureOf(...dark), tableWithout(...missing))).toBe(isMissed);
});

// The figure spans 250 to 330 and is 20 high, so ink beside it must begin within 6 pixels and run
// on for 10: the line is only 3 wide, and the last stamp ends 25 away.
test.each([
  ['runs under a stamp', { x0: 100, x1: 250, y0: 80, y1: 130 }, true],
  ['lies with its head under one', { x0: 200, x1: 400, y0: 60, y1: 90 }, true],
  ['stands beside the line of its cell', { x0: 244, x1: 247, y0: 0, y1: HEIGHT }, false],
  ['stands away from a stamp', { x0: 100, x1: 225, y0: 80, y1: 130 }, false],
])('a figure that %s: %j', (_, dark, isOffered) => {
  const bbox = cellOf(1, 2);
  const word = { text: '610,22', confidence: 96, bbox };
  // Ink of its own, with room between the digits.
  const digits = [0, 1, 2, 3].map((digit) => ({ ...bbox, x0: bbox.x0 + 20 * digit, x1: bbox.x0 + 20 * digit + 4 }));
  expect(offerCutFigures(pictureOf(dark, ...digits), [{ baseline: bbox, bbox, words: [word] }])).toBe(isOffered);
  expect(word.confidence < 70).toBe(isOffered);
});

test.each([
  ['a pale letter of a stamp', { x0: 333, x1: 341, y0: 86, y1: 112 }, true],
  ['the line of its cell', { x0: 334, x1: 337, y0: 0, y1: HEIGHT }, false],
])('a figure right beside %s is offered: %j', (_, dark, isOffered) => {
  const bbox = cellOf(1, 2);
  const word = { text: '610', confidence: 96, bbox };
  const digits = [0, 1, 2, 3].map((digit) => ({ ...bbox, x0: bbox.x0 + 20 * digit, x1: bbox.x0 + 20 * digit + 4 }));
  // The letter is 8 pixels wide, less than the 10 of a solid edge, so the result stays false and
  // only the confidence drops.
  expect(offerCutFigures(pictureOf(dark, ...digits), [{ baseline: bbox, bbox, words: [word] }])).toBe(false);
  expect(word.confidence < 70).toBe(isOffered);
});
