/*
 * Checks how letters in a row of boxes or underscores are read as one entry, and where writing in
 * such a row begins, ends or goes on. The tests draw a small form, let findSlots find its places
 * and pass these to the functions of letter-row.ts. Own texts are written into the PDF and read
 * back with their runs, because a letter is matched to its box by the middle of its run.
 */
import { expect, test } from 'vitest';
import { formPage, formText } from '../../forms/detection/form-fixture.ts';
import { findSlots } from '../../forms/slots/find-slots.ts';
import { nextEmptySlot } from '../../forms/slots/slot.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { addOwnText, readOwnTexts } from '../own-text/own-text.ts';
import { placeOwnTexts } from '../own-text/own-text-hits.ts';
import type { TextStyle } from '../rich-text/rich-runs.ts';
import { groupStart, letterEntryOf, nextGroup, upToNextEntry, withWholeEntries } from './letter-row.ts';

const STYLE: TextStyle = { font: { family: 'sans', bold: false, italic: false }, size: 11, color: [0, 0, 0] };

// In "  DE 12   " a free box ends the entry: D is in box 2 and the next entry begins in box 5,
// which leaves 5 - 2 = 3 places. Words may have one free box between them, so "ANNA MAX" stays
// whole.
test.each([
  { row: 'DE8937    ', pressed: '9', text: 'DE8937', places: 10 },
  { row: '  DE 12   ', pressed: 'E', text: 'DE', places: 3 },
  { row: 'ANNA MAX  ', pressed: 'X', text: 'ANNA MAX', places: 10 },
  { row: 'SEEWEG 5  ', pressed: 'G', text: 'SEEWEG 5', places: 10 },
])('pressing "$pressed" in the boxes "$row" means "$text"', async ({ row, pressed, text, places }) => {
  // The row at 460 stays empty. Its last box has the same x as that of the row at 500, so only the
  // height keeps the two apart.
  const boxes = [460, 500].flatMap((y) => Array.from(row, (_, box) => `${100 + 18 * box} ${y} 18 20 re S`));
  const { pdf, items } = await formPage(boxes.join(' '), []);
  for (const [index, letter] of Array.from(row).entries()) {
    if (letter.trim()) await addOwnText(pdf, 0, [105 + 18 * index, 506], letter, STYLE, 0, `${letter}${index}`);
  }
  const texts = placeOwnTexts(readOwnTexts(pdf, 0), readPageRuns(pdf, pdf.getPage(0)));
  const letter = texts.find((own) => own.text.text === pressed)!.text;
  const entry = letterEntryOf(letter, findSlots(pdf, 0, items), texts);
  expect(entry).toMatchObject({ text, slot: { letterPlaces: { length: places } } });
  expect(entry?.ids).toHaveLength(places);
  expect(entry?.ids).toContain(letter.id);
});

test.each(['geboren am __.__.____', 'am __.__.20__'])('a date at "%s" comes back with its points', async (line) => {
  const { pdf, items } = await formPage('', [formText(line, 50, 500)]);
  const slots = findSlots(pdf, 0, items);
  const places = slots[0].letterPlaces!;
  // Six places take "032026", which comes back as "03.20.26": the grouping decides about the
  // points, not whether such a date exists.
  const digits = '01032026'.slice(-places.length);
  for (const [index, digit] of Array.from(digits).entries())
    await addOwnText(pdf, 0, [places[index] - 3, 500], digit, STYLE, 0, `z${index}`);
  const texts = placeOwnTexts(readOwnTexts(pdf, 0), readPageRuns(pdf, pdf.getPage(0)));
  const entry = letterEntryOf(texts[0].text, slots, texts);
  expect(entry?.text).toBe(digits.replace(/^(..)(..)/, '$1.$2.'));
});

// In a free date, the first four underscores lead to its start with 8 places, those of the year to
// the year's own start with 4. A row of only four has no separate year.
test.each([
  ['am __.__.____', [8, 8, 8, 8, 4, 4, 4, 4]],
  ['um __:__', [4, 4, 4, 4]],
  ['Im Jahr 20__', [2, 2]],
])('a press on any underscore of "%s" begins with the first that can be meant', async (line, places) => {
  const { pdf, items } = await formPage('', [formText(line, 50, 500)]);
  const slots = findSlots(pdf, 0, items);
  expect(slots.map((slot) => groupStart(slot, slots).letterPlaces?.length)).toEqual(places);
});

test('new letters have the boxes up to those that are filled', async () => {
  const boxes = Array.from('ANNA MAX  ', (_, box) => `${100 + 18 * box} 500 18 20 re S`);
  const written = Array.from('ANNA MAX', (letter, box) => formText(letter, 105 + 18 * box, 506));
  const { pdf, items } = await formPage(
    boxes.join(' '),
    written.filter(({ str }) => str.trim()),
  );
  const slots = findSlots(pdf, 0, items);
  // Box 4 ends before the M in box 5, so it has 1 place; boxes 8 and 9 keep their 2 and 1.
  const free = slots.filter(({ filled }) => !filled).map((slot) => upToNextEntry(slot, slots).letterPlaces?.length);
  expect(free).toEqual([1, 2, 1]);
});

test.each([
  { row: 'MUSTER    ', isOwn: false, next: undefined },
  { row: '5         ', isOwn: true, next: undefined },
  { row: 'DE        ', isOwn: false, next: 8 },
])('what follows "$row" in a row of boxes (own: $isOwn)', async ({ row, isOwn, next }) => {
  const boxes = Array.from(row, (_, box) => `${100 + 18 * box} 500 18 20 re S`).join(' ');
  const words = Array.from(row.trim(), (letter, box) => formText(letter, 105 + 18 * box, 506));
  const { pdf, items } = await formPage(boxes, words);
  // One own letter is enough to take the whole row, while print needs more than three filled
  // boxes. It has to be a single letter, as longer texts don't count.
  if (isOwn) await addOwnText(pdf, 0, [105, 506], row.trim(), STYLE, 0, 'own');
  const texts = placeOwnTexts(readOwnTexts(pdf, 0), readPageRuns(pdf, pdf.getPage(0)));
  const slots = withWholeEntries(findSlots(pdf, 0, items), texts);
  expect(nextEmptySlot(slots, { x1: 100, x2: 110, y1: 700, y2: 710 })?.letterPlaces?.length).toBe(next);
});

test('a date typed part by part goes on in its next part, and any other entry leaves the row', async () => {
  const { pdf, items } = await formPage('', [formText('geboren am __.__.____', 50, 500)]);
  const slots = findSlots(pdf, 0, items);
  const month = nextGroup(slots[0], '31', slots);
  expect(month?.letterPlaces).toHaveLength(6);
  expect(nextGroup(month!, '12', slots)?.letterPlaces).toHaveLength(4);
  // "3" ends before the group does, and without a digit nothing goes on.
  for (const typed of ['', '3', '31.12.1990', 'ab']) expect(nextGroup(slots[0], typed, slots)).toBeNull();
});
