/*
 * Draws small forms into PDF pages and checks which place Tab and Enter reach from a given one,
 * and at what size a text fits there. Rulings and slots are read back from the drawn page and
 * gathered as page slots. A click or a slot then gives the starting place, from which the next
 * place or the fitted size is computed without opening anything.
 */
import { beforeEach, expect, test } from 'vitest';
import { formPage, formText } from '../../forms/detection/form-fixture.ts';
import { wordBoxes } from '../../forms/detection/word-boxes.ts';
import { findSlots } from '../../forms/slots/find-slots.ts';
import type { PageSlots } from '../../forms/slots/page-slots.ts';
import { pageTurn, turnItem } from '../../pdf/text/page-turn.ts';
import { findRulings } from '../../pdf/text/tables/rulings.ts';
import { editToolStore } from '../edit-tool-store.ts';
import { fittedTextSize, measureDraftWidth } from './draft-measure.ts';
import { type NextPlace, nextPlace } from './finish-placement.ts';
import { draftFor, placementAsRead, placementAt, placementForSlot, type TextPlacement } from './text-placement.ts';

// The store outlives a test, and one below switches autoSize off; without this, later tests would
// get the draft's size back unfitted.
beforeEach(() => editToolStore.getState().set({ autoSize: true, size: 11 }));

/** Two columns and three rows; the left column and the upper row hold words. Below it a line to write on. */
async function form(degrees: 0 | 90 | 180 | 270): Promise<PageSlots> {
  // The table spans x 100 to 400 and y 500 to 590, so its cells are 150 wide and 30 high; the
  // corners expected below are lower left ones in this grid.
  const lines = [100, 250, 400].map((x) => `${x} 500 m ${x} 590 l S`);
  lines.push(...[500, 530, 560, 590].map((y) => `100 ${y} m 400 ${y} l S`), '150 400 m 400 400 l S');
  const words = [formText('Art', 105, 570), formText('Wert', 255, 570), formText('Ort:', 100, 402)];
  const turn = pageTurn(degrees);
  // Only the words go through turnItem; rulings and slots stay in the coordinates of the page, and
  // nextPlace turns them itself.
  const { pdf, items } = await formPage(lines.join(' '), words, turn);
  return {
    rules: findRulings(pdf, 0),
    slots: findSlots(pdf, 0, items),
    words: wordBoxes(items.map((item) => turnItem(item, turn))),
    turn,
  };
}

/** Where the text of a place begins, as the page is read. */
const column = (place: TextPlacement | null) => place && placementAsRead(place).cell;

test.each([0, 90, 180, 270] as const)(
  'Tab and Enter lead through a form that is turned by %s degrees',
  async (turn) => {
    const slots = await form(turn);
    // Clicking the centre of a slot that was found gives the same start for every turn, with no
    // coordinates to turn by hand.
    const [first] = slots.slots.filter(({ kind, filled }) => kind === 'cell' && !filled);
    const start = placementAt('doc', slots, 1, (first.x1 + first.x2) / 2, (first.y1 + first.y2) / 2);
    expect(column(start)).toMatchObject({ x1: 100, y1: 530 });
    // Each step starts from the place the one before returned; null passes through, so a walk that
    // ends early fails at its expectation.
    const walk = (from: TextPlacement, ...ways: NextPlace[]) =>
      ways.reduce<TextPlacement | null>((place, way) => place && nextPlace(slots, place, way), from);

    expect(column(walk(start, 'right'))).toMatchObject({ x1: 250, y1: 530 });
    expect(column(walk(start, 'right', 'right'))).toMatchObject({ x1: 100, y1: 500 });
    expect(column(walk(start, 'down'))).toMatchObject({ x1: 100, y1: 500 });
    // At the end of a column the next empty place in reading order follows.
    expect(column(walk(start, 'down', 'down'))).toMatchObject({ x1: 250, y1: 500 });
    // No cell is left below y 500, so the search falls back on the slots and takes the writing
    // line at y 400.
    expect(walk(start, 'down', 'down', 'down')?.slot).toMatchObject({ kind: 'line' });
    expect(column(walk(start, 'right', 'left'))).toMatchObject({ x1: 100, y1: 530 });
  },
);

test('Tab and Enter leave a row of boxes for letters', async () => {
  const rows = [500, 460].flatMap((y) => [0, 1, 2, 3, 4, 5].map((box) => `${100 + 18 * box} ${y} 18 20 re S`));
  const { pdf, items } = await formPage(rows.join(' '), []);
  const slots: PageSlots = { rules: findRulings(pdf, 0), slots: findSlots(pdf, 0, items), words: [], turn: 0 };
  // The boxes are 18 wide from x 100, so x 127 is the middle of the second (118 to 136), and five
  // of six remain.
  const start = placementAt('doc', slots, 1, 127, 510);
  expect(start.slot?.letterPlaces).toHaveLength(5);
  const below = nextPlace(slots, start, 'down');
  expect(column(below)).toMatchObject({ x1: 100, y1: 460 });
  // The slot is cut to two boxes, as if another entry stood further along. The end of the row must
  // then come from the slots, or the remaining boxes of the same row could follow.
  const beforeAnother = { ...start, slot: { ...start.slot!, letterPlaces: start.slot!.letterPlaces!.slice(0, 2) } };
  expect(column(nextPlace(slots, beforeAnother, 'down'))).toMatchObject({ x1: 100, y1: 460 });
  expect(column(nextPlace(slots, below!, 'left'))).toMatchObject({ x1: 100, y1: 500 });
  expect(column(nextPlace(slots, start, 'right'))).toMatchObject({ x1: 100, y1: 460 });
});

test('rows of boxes in a table begin with their first box, also below one that was begun further on', async () => {
  const rows = [500, 480].flatMap((y) => Array.from({ length: 9 }, (_, box) => `${100 + 18 * box} ${y} 18 20 re S`));
  const { pdf, items } = await formPage(rows.join(' '), []);
  const slots: PageSlots = { rules: findRulings(pdf, 0), slots: findSlots(pdf, 0, items), words: [], turn: 0 };
  // x 145 is the middle of the third of nine boxes. Straight below lies another third box, but
  // rowStart goes back to x 100 because no box before it is filled.
  const third = placementAt('doc', slots, 1, 145, 510);
  expect(third.slot?.letterPlaces).toHaveLength(7);
  for (const way of ['right', 'down'] as const)
    expect(column(nextPlace(slots, third, way))).toMatchObject({ x1: 100, y1: 480 });
});

test('Tab leads to the room behind a long question, and from box to box in a frame', async () => {
  const boxes = '50 600 200 18 re S 250 600 200 18 re S 50 400 400 60 re S 60 420 150 20 re S 230 420 150 20 re S';
  // The long question covers the middle of its cell, x 350, where no place is found. The room left
  // behind the words is sought instead, so writing begins at 390.
  const words = [
    formText('Eltern', 54, 448),
    formText('Ort:', 54, 605),
    formText('Name und Vorname des Kindes:', 254, 605, 10, 130),
  ];
  const { pdf, items } = await formPage(boxes, words);
  const slots: PageSlots = { rules: findRulings(pdf, 0), slots: findSlots(pdf, 0, items), words: [], turn: 0 };
  const first = placementAt('doc', slots, 1, 150, 608);
  const places = [first];
  for (let i = 0; i < 3; i++) places.push(nextPlace(slots, places[i], 'right')!);
  expect(places.map((place) => Math.round(place.x))).toEqual([80, 390, 64, 234]);
});

test('Tab leads through all boxes in a frame, also past its middle', async () => {
  const box = (x: number) =>
    `${x + 5} 440 m ${x + 115} 440 l ${x + 120} 440 ${x + 120} 445 v ${x + 120} 455 l ${x + 120} 460 ${x + 115} 460 v ${x + 5} 460 l ${x} 460 ${x} 455 v ${x} 445 l ${x} 440 ${x + 5} 440 v s`;
  const words = [formText('Angaben zum Kind', 54, 485), formText('Bitte leserlich schreiben', 54, 410)];
  // The box from 190 to 310 has its centre at 250, 450, which is also the centre of the frame.
  // From there the frame can't count as the next cell, and the way goes on through the slots.
  const { pdf, items } = await formPage(`50 400 400 100 re S ${[60, 190, 320].map(box).join(' ')}`, words);
  const slots: PageSlots = { rules: findRulings(pdf, 0), slots: findSlots(pdf, 0, items), words: [], turn: 0 };
  const places = [placementAt('doc', slots, 1, 100, 450)];
  for (let i = 0; i < 2; i++) places.push(nextPlace(slots, places[i], 'right')!);
  expect(places.map((place) => Math.round(place?.cell?.x1 ?? 0))).toEqual([60, 190, 320]);
});

test('a list of goods without lines between its rows is filled row by row', async () => {
  const columns = '50 200 300 200 re S 150 200 m 150 400 l S 250 200 m 250 400 l S';
  const names = ['Zeichen', 'Anzahl', 'Art'].map((name, column) => formText(name, 54 + 100 * column, 391, 6));
  // Nothing stands in the second column of the first row.
  const { pdf, items } = await formPage(columns, [...names, formText('A', 54, 378, 9), formText('Holz', 254, 378, 9)]);
  const slots: PageSlots = { rules: findRulings(pdf, 0), slots: findSlots(pdf, 0, items), words: [], turn: 0 };
  const second = placementAt('doc', slots, 1, 100, 300);
  const places = [
    second,
    nextPlace(slots, second, 'right'),
    nextPlace(slots, nextPlace(slots, second, 'right')!, 'right'),
  ];
  // The second column is free further up, yet all three begin at one height: nextInRow caps the
  // top of the next column at that of the current one.
  expect(places.map((place) => [place?.cell?.x1, place?.y])).toEqual([50, 150, 250].map((x) => [x, second.y]));
});

test('new text in a cell with words begins where the person clicked, not on the words', async () => {
  const slots = await form(0);
  expect(placementAt('doc', slots, 1, 180, 570)).toMatchObject({ x: 180, cell: null });
  // Without slots, the rulings and words alone must give the same answer.
  expect(placementAt('doc', { ...slots, slots: [] }, 1, 180, 570)).toMatchObject({ x: 180, cell: null });
  expect(placementAt('doc', { ...slots, slots: [] }, 1, 300, 545)).toMatchObject({ x: 254, cell: { x1: 250 } });
});

test('text that would leave its cell gets smaller, unless the size is fixed', async () => {
  const slots = await form(0);
  const place = placementAt('doc', slots, 1, 300, 545);
  const draft = {
    ...draftFor(place),
    text: 'Eine Angabe, die so niemals in die Zelle passt',
    size: 10,
    width: undefined,
  };
  const fitted = fittedTextSize(draft, place);
  expect(fitted).toBeLessThan(10);
  expect(fitted % 0.5).toBe(0);
  expect(fittedTextSize({ ...draft, text: 'kurz' }, place)).toBe(10);
  expect(fittedTextSize(draft, { ...place, cell: null })).toBe(10);
  editToolStore.getState().set({ autoSize: false });
  expect(fittedTextSize(draft, place)).toBe(10);
});

test('in a tall box text wraps, and gets smaller only when its lines would leave the box', async () => {
  const place = placementAt('doc', await form(0), 1, 300, 545);
  const draft = { ...draftFor(place), text: 'Eine Angabe, die so niemals in eine Zeile passt', size: 10 };
  // The cell is 150 wide, with 4 kept free on either side.
  expect(draft.width).toBe(142);
  expect(fittedTextSize(draft, place)).toBe(10);
  // The size falls by half points until the last line ends within the cell, so below 9 means at
  // least three steps from 10.
  expect(fittedTextSize({ ...draft, text: draft.text.repeat(2) }, place)).toBeLessThan(9);
});

test('in a low cell centred text gets smaller instead of wrapping into the row below', async () => {
  const [slot] = (await form(0)).slots.filter(({ kind }) => kind === 'cell');
  // A cell 15 high has no room for a second line at size 9, so the width decides the size although
  // the draft has one to wrap in.
  const low = { ...slot, x1: 250, x2: 300, y1: 540, y2: 555, size: 9, align: 'center' as const };
  const place = placementForSlot('doc', 1, low);
  const draft = { ...draftFor(place), text: 'Jörg Weiß, Müller' };
  const size = fittedTextSize(draft, place);
  expect(size).toBeLessThan(7);
  expect(measureDraftWidth(draft, size)).toBeLessThan(draft.width!);
  expect(fittedTextSize({ ...draft, text: 'Jörg' }, place)).toBe(9);
});
