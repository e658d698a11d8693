/*
 * Checks that a last column of long, wrapped texts stays part of its table instead of becoming
 * running text beside it. The register is given as lines with their heights and left edges, turned
 * into page items by the shared fixture and read with `flowPageOf`. The cases differ in the order
 * of the items and in one first letter, as both can hint at which row a text belongs to.
 */
import { expect, test } from 'vitest';
import { hasLooseRows } from '../../sheets/sheet-rows.ts';
import { flowPageOf } from '../flow-page.ts';
import { type LineText, lineOf } from './text-line-fixture.ts';

/** A register of risks in the letters of a typewriter, as it was written: cell by cell. */
const REGISTER: [number, ...LineText[]][] = [
  [700, ['Risk', 50], ['Assessment', 196], ['Mitigation', 300]],
  [688, ['Likelihood', 165], ['Impact', 244]],
  [676, ['Delay in', 50]],
  [664, ['procurement', 50]],
  [676, ['Medium', 177], ['High', 250], ['Early market consultation and framework', 300]],
  [664, ['contracts with at least two suppliers.', 300]],
  [652, ['Loss of key', 50]],
  [640, ['staff', 50]],
  [652, ['Low', 186], ['Medium', 244], ['Deputy arrangements; documentation of all', 300]],
  [640, ['processes and each of their single steps', 300]],
  [628, ['Data breach', 50], ['Low', 186], ['High', 250], ['Annual penetration test, encryption of all', 300]],
  [616, ['mobile devices, mandatory training.', 300]],
  [604, ['Exchange rate', 50]],
  [592, ['changes', 50]],
  [604, ['High', 183], ['Low', 253], ['None required.', 300]],
];

/**
 * The fixture makes letters 5 wide at a size of 10, and here they become 6 wide, so "Risk" takes
 * 24 instead of 20. The letter stops are shares of the width and still fit.
 */
const ITEMS = REGISTER.flatMap(([y, ...line]) => lineOf(y, ...line)).map((item) => ({
  ...item,
  width: 1.2 * item.width,
}));
/**
 * A small first letter makes this text look like the rest of the sentence that ends 12 above it,
 * in the row before.
 */
const beginsSmall = ITEMS.map((item) => ({ ...item, str: item.str.replace(/^Annual/, 'annual') }));
/**
 * From top to bottom, then from left to right, so the order of writing is lost: "Medium" at 676
 * now comes before "procurement" at 664.
 */
const byHeight = (items: typeof ITEMS) =>
  items.toSorted(({ transform: [, , , , x, y] }, { transform: [, , , , left, top] }) => top - y || x - left);

const read = (items: typeof ITEMS) => flowPageOf({ items, boldFonts: new Set() });

test.each([
  ['where others share a name above their own', byHeight(ITEMS)],
  ['where a text begins as if it went on with that above, but was written with its row', beginsSmall],
])('a column of long texts stays in its table %s', (_, items) => {
  const [table, ...others] = read(items).flat();
  expect(others).toEqual([]);
  // Small letters throughout let both cases share one expectation, whether the text began with
  // "Annual" or "annual".
  expect('kind' in table && table.rows.map((row) => row.join('|').toLowerCase())).toEqual([
    'risk|assessment||mitigation',
    '|likelihood|impact|',
    'delay in procurement|medium|high|early market consultation and framework contracts with at least two suppliers.',
    'loss of key staff|low|medium|deputy arrangements; documentation of all processes and each of their single steps',
    'data breach|low|high|annual penetration test, encryption of all mobile devices, mandatory training.',
    'exchange rate changes|high|low|none required.',
  ]);
});

// With the small letter and without the order of writing, no hint is left that ties the text to
// its row.
test('a column that may be text beside the table, but was written among its rows, counts as left out', () => {
  const page = read(byHeight(beginsSmall));
  expect(page.flat().filter((part) => !('kind' in part)).length).toBeGreaterThan(0);
  expect(hasLooseRows(page)).toBe(true);
});
