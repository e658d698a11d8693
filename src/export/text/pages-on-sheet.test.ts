/*
 * Sets texts on a landscape sheet as `[y, ...texts]` rows, reads them with `flowPageOf` and
 * compares the order in which they come out. One case wants the left page whole before the right
 * one, the other wants rows that cross the middle kept in one piece.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from './flow-page.ts';
import { type LineText, lineOf } from './tables/text-line-fixture.ts';

/** Two tall pages on a wide sheet; the texts of the first, then those of the second. */
const read = (first: [y: number, ...texts: LineText[]][], second: [y: number, ...texts: LineText[]][]) => {
  const items = [...first, ...second].flatMap(([y, ...texts]) => lineOf(y, ...texts));
  const rulings = { horizontal: [], vertical: [], width: 842, height: 595 };
  const parts = flowPageOf({ items, rulings, boldFonts: new Set() }).flat();
  return parts.flatMap((part) => ('kind' in part ? part.rows : [part.pieces.map(({ text }) => text)]));
};

/**
 * The second page starts at 471, which is 50 behind the middle of 421, just as the first starts at
 * 50. Its four heights all occur on the first page too, so reading by height would mix the two.
 */
const [letter, enclosure]: [y: number, ...texts: LineText[]][][] = [
  [
    [540, ['Muster GmbH', 50]],
    [528, ['Lange Gasse 4', 50]],
    [490, ['Artikel', 50], ['Menge', 200], ['Preis', 300]],
    [478, ['Schraube', 50], ['40', 200], ['3,20', 300]],
    [466, ['Mutter', 50], ['25', 200], ['1,75', 300]],
    [430, ['Viele Grüße', 50]],
  ],
  [
    [528, ['Anlage', 471]],
    [490, ['Bitte prüfen', 471]],
    [478, ['Danke', 471]],
    [466, ['Seite 2', 471]],
  ],
];

test('the pages on a sheet are read one after the other', () => {
  const texts = ([, ...line]: (typeof letter)[number]) => line.map(([text]) => text);
  expect(read(letter, enclosure)).toEqual([...letter, ...enclosure].map(texts));
});

test('a table written row by row over the whole sheet stays one', () => {
  // Columns at 50 and 471 have equal margins and leave the middle free, as two pages would. Only
  // the order tells them apart: ten items are on the left, but the third one written is already on
  // the right.
  const rows = ['Nord', 'Süd', 'West', 'Ost', 'Mitte'].map((name, row): (typeof letter)[number] => [
    500 - 14 * row,
    [name, 50],
    ['12,5', 200],
    ['13,5', 471],
    ['14,5', 621],
  ]);
  expect(read(rows, [])).toEqual(rows.map(([, ...line]) => line.map(([text]) => text)));
});
