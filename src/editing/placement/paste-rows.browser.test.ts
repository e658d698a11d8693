/*
 * Checks which cells pasted rows are given, and when lines count as one answer instead of a list.
 * Both tests use the table drawn by list() and call the functions directly with a start place, so
 * nothing is written into a document.
 */
import { beforeEach, expect, test } from 'vitest';
import { formPage, formText } from '../../forms/detection/form-fixture.ts';
import { wordBoxes } from '../../forms/detection/word-boxes.ts';
import { findSlots } from '../../forms/slots/find-slots.ts';
import type { PageSlots } from '../../forms/slots/page-slots.ts';
import { findRulings } from '../../pdf/text/tables/rulings.ts';
import { editToolStore } from '../edit-tool-store.ts';
import { isInNamedRow, placeRows } from './paste-rows.ts';
import { placementAt } from './text-placement.ts';

beforeEach(() => editToolStore.getState().set({ autoSize: true, size: 11 }));

/** Three columns from 100 and three rows from 560 down, 20 high; a word stands in the last cell of the second row. */
async function list(): Promise<PageSlots> {
  const lines = [100, 200, 300, 400].map((x) => `${x} 500 m ${x} 560 l S`);
  lines.push(...[500, 520, 540, 560].map((y) => `100 ${y} m 400 ${y} l S`));
  const { pdf, items } = await formPage(lines.join(' '), [formText('frei', 305, 526)]);
  return { rules: findRulings(pdf, 0), slots: findSlots(pdf, 0, items), words: wordBoxes(items), turn: 0 };
}

// The third case starts beside a free cell and ends at a written one: the empty value uses up the
// cell at 200 without being placed, so "c" goes to 300. Below it, "f" would meet the word "frei"
// and is left over instead of moving on to the next row.
test.each([
  {
    rows: [
      ['Ada', 'Köln'],
      ['Ayşe', 'Ulm'],
    ],
    placed: ['Ada 100 540', 'Köln 200 540', 'Ayşe 100 520', 'Ulm 200 520'],
  },
  {
    rows: [['Ada'], ['Ayşe'], ['Jörg'], ['Zoë']],
    placed: ['Ada 100 540', 'Ayşe 100 520', 'Jörg 100 500'],
    left: ['Zoë'],
  },
  {
    rows: [
      ['a', '', 'c'],
      ['d', 'e', 'f'],
    ],
    placed: ['a 100 540', 'c 300 540', 'd 100 520', 'e 200 520'],
    left: ['f'],
  },
])('$rows go into the cells of a list, and what has none is told', async ({ rows, placed, left = [] }) => {
  const slots = await list();
  // A scanned page must give the same places as one with drawn lines.
  for (const page of [slots, { ...slots, isScan: true as const }]) {
    const found = placeRows(page, placementAt('doc', page, 1, 150, 550), rows);
    expect(found.placed.map(({ text, place: { cell } }) => `${text} ${cell?.x1} ${cell?.y1}`)).toEqual(placed);
    expect(found.left).toEqual(left);
  }
});

test('lines pasted beside the name of a row belong to that row alone, beside a number they are a list', async () => {
  const slots = await list();
  const place = placementAt('doc', slots, 1, 250, 550);
  // The word is put into the first cell of the top row, left of the place at 250. Only a word with
  // a letter in it names a row, so "1." doesn't.
  const named = (word: string) => ({ ...slots, words: [...slots.words, ...wordBoxes([formText(word, 105, 546)])] });
  expect([named('Allergien'), named('1.'), slots].map((page) => isInNamedRow(page, place))).toEqual([
    true,
    false,
    false,
  ]);
});
