/*
 * Lays out a table of six number columns under grouped years and compares its header rows, as
 * flowPageOf returns them, cell by cell.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../../flow-page.ts';
import { type LineText, lineOf } from '../text-line-fixture.ts';

const ENDS = [190, 240, 290, 350, 400, 450];
const centred = (middle: number, text: string): LineText => [text, middle - 2.5 * text.length];
/**
 * Texts end at their column's right edge, at five units a character: "12,600" is 30 wide and
 * starts at 160 to end at 190.
 */
const numbers = (y: number, name: string, ...texts: string[]): [number, ...LineText[]] => [
  y,
  [name, 50],
  ...texts.map((text, index): LineText => [text, ENDS[index] - 5 * text.length]),
];
const BODY = [
  numbers(660, 'Illinois', '12,600', '12,500', '12,800', '157.0', '157.0', '105.0'),
  numbers(648, 'Indiana', '5,900', '5,950', '6,250', '157.0', '146.0', '199.0'),
  numbers(636, 'Iowa', '13,400', '14,100', '14,200', '165.0', '172.0', '137.0'),
];
const headerOf = (...lines: [number, ...LineText[]][]) => {
  const [table] = flowPageOf({
    items: [...lines, ...BODY].flatMap(([y, ...texts]) => lineOf(y, ...texts)),
    boldFonts: new Set(),
  }).flat();
  return 'kind' in table ? table.rows.slice(0, lines.length).map((row) => row.join('|')) : [];
};

test('what several years are counted in stands below them, and not in the name of the one in the middle', () => {
  const years = numbers(686, 'State', '2010', '2011', '2012', '2010', '2011', '2012');
  // "Hundreds" spans 210 to 250, so its middle, 230, is exactly that of the "2011" above it; it
  // must still go to the first column of its group.
  const header = headerOf([700, centred(230, 'Area planted'), centred(390, 'Yield')], years, [
    674,
    centred(230, 'Hundreds'),
    centred(390, 'Per field'),
  ]);
  expect(header).toEqual(['State|Area planted|||Yield||', '|2010|2011|2012|2010|2011|2012', '|Hundreds|||Per field||']);
});
