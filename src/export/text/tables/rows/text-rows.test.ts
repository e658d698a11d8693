/*
 * Lays out pieces of text at chosen positions, has flowPageOf turn them into the parts of a page,
 * and compares the rows of the table found there. Baselines count upwards, so a line further down
 * has a smaller y. The cases share nothing but a page without borders, which leaves position, size
 * and wording to tell a new row from the next line of a cell.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../../flow-page.ts';
import { lineOf } from '../text-line-fixture.ts';

/**
 * With no horizontal borders isDivided covers 0 of the width and is false for every pair of lines,
 * so no row here is begun or held together by a border.
 */
const RULINGS = { horizontal: [], vertical: [], width: 595, height: 842 };

test('a table of texts without lines keeps all its columns, and its rows begin where all texts do', () => {
  // All baselines are 12 apart, so distance can't part the rows: the further lines differ by
  // having nothing at x 50.
  const items = [
    ...lineOf(700, ['No', 50], ['Foodstuff', 80], ['Limit', 240], ['Comment', 290]),
    ...lineOf(688, ['1', 50], ['Cereals, excluding those', 80], ['0.5', 240], ['Applies from the', 290]),
    ...lineOf(676, ['that are kept for sowing', 80], ['harvest of 2007', 290]),
    ...lineOf(664, ['2', 50], ['Leaf vegetables and other', 80], ['2.25', 240], ['None', 290]),
    ...lineOf(652, ['fresh herbs', 80]),
    ...lineOf(640, ['3', 50], ['Milk', 80], ['0.02', 240], ['Measured in the raw', 290]),
    ...lineOf(628, ['milk before it is', 290]),
    ...lineOf(616, ['heated', 290]),
    ...lineOf(604, ['4', 50], ['Muscle meat of fish, with', 80], ['0.1', 240], ['See the list of all', 290]),
    ...lineOf(592, ['the skin', 80], ['species below', 290]),
  ];
  const parts = flowPageOf({ items, rulings: RULINGS, boldFonts: new Set() }).flat();
  // A part without a kind maps to false, so text left over beside the table fails the comparison
  // too.
  expect(parts.map((part) => 'kind' in part && part.rows)).toEqual([
    [
      ['No', 'Foodstuff', 'Limit', 'Comment'],
      ['1', 'Cereals, excluding those that are kept for sowing', '0.5', 'Applies from the harvest of 2007'],
      ['2', 'Leaf vegetables and other fresh herbs', '2.25', 'None'],
      ['3', 'Milk', '0.02', 'Measured in the raw milk before it is heated'],
      ['4', 'Muscle meat of fish, with the skin', '0.1', 'See the list of all species below'],
    ],
  ]);
});

test('the lines of a small entry beside a larger label stay in one cell', () => {
  // Size has to change in the transform and the width alike: at 8, the 12 characters of "Kommt
  // später" are 48 wide.
  const textAt = (size: number, y: number, str: string, x: number) =>
    lineOf(y, [str, x]).map((item) => ({
      ...item,
      transform: [size, 0, 0, size, x, y],
      width: (str.length * size) / 2,
    }));
  // "Bitte anrufen" is 9.2 below its upper line, 0.77 of the label's 12 and so under
  // NARROWEST_PITCH; it goes on as small print, since 8 is less than 0.9 × 12. "Abteilung" follows
  // after 18.8, or 1.57, still within WIDEST_PITCH.
  const items = [
    ...[...textAt(12, 636, 'Ort', 57), ...textAt(8, 636, 'Köln', 230)],
    ...[...textAt(12, 608, 'Bemerkung', 57), ...textAt(8, 608, 'Kommt später', 230)],
    ...textAt(8, 598.8, 'Bitte anrufen', 230),
    ...[...textAt(12, 580, 'Abteilung', 57), ...textAt(8, 580, 'Schwimmen', 230)],
  ];
  const parts = flowPageOf({ items, rulings: RULINGS, boldFonts: new Set() }).flat();
  expect(parts.map((part) => 'kind' in part && part.rows)).toEqual([
    [
      ['Ort', 'Köln'],
      ['Bemerkung', 'Kommt später Bitte anrufen'],
      ['Abteilung', 'Schwimmen'],
    ],
  ]);
});

test('a table of texts is found where some of them begin with a small letter, and sizes and open texts go on', () => {
  // "35 x" matches OPEN_END, so "45 mm" belongs to it despite its digit.
  const items = [
    ...lineOf(700, ['Application', 50], ['What you need', 170], ['Deadline', 400]),
    ...lineOf(
      688,
      ['Housing benefit', 50],
      ['Tenancy agreement, proof of income for all', 170],
      ['none, paid from the', 400],
    ),
    ...lineOf(676, ['of the last months and a certificate with', 170], ['month of application', 400]),
    ...lineOf(664, ['Heating costs', 170]),
    ...lineOf(652, ['Parental benefit', 50], ['Birth certificate', 170], ['three months', 400]),
    ...lineOf(640, ['Disability card', 50], ['Medical reports, photograph of 35 x', 170], ['none', 400]),
    ...lineOf(628, ['45 mm', 170]),
    ...lineOf(616, ['Child benefit', 50], ['Tax numbers', 170], ['six months', 400]),
  ];
  const parts = flowPageOf({ items, rulings: RULINGS, boldFonts: new Set() }).flat();
  // The middle column is left out; that "Heating costs" and "45 mm" form no rows shows in the
  // number of names.
  expect(parts.map((part) => 'kind' in part && part.rows.map(([name, , end]) => `${name}: ${end}`))).toEqual([
    [
      'Application: Deadline',
      'Housing benefit: none, paid from the month of application',
      'Parental benefit: three months',
      'Disability card: none',
      'Child benefit: six months',
    ],
  ]);
});

test('a row with an empty cell stays a row below one whose texts are as wide as their columns', () => {
  const rows = [
    ['Tag', 'vormittags', 'nachmittags'],
    ['Montag', '8–12 Uhr', '14–18 Uhr'],
    ['Dienstag', '8–12 Uhr', 'geschlossen'],
    ['Mittwoch', '8–13 Uhr', ''],
    ['Freitag', '8–12 Uhr', 'nach Vereinbarung'],
  ];
  // An empty text yields no item at all, so "Mittwoch" has two pieces at y 655.
  const items = rows.flatMap((texts, row) =>
    texts.flatMap((text, column) => (text ? lineOf(700 - 15 * row, [text, [50, 110, 180][column]]) : [])),
  );
  const parts = flowPageOf({ items, rulings: RULINGS, boldFonts: new Set() }).flat();
  // The input is also the expected result: a merged row or a dropped empty cell would break it.
  expect(parts.map((part) => 'kind' in part && part.rows)).toEqual([rows]);
});
