/*
 * Checks how places to write in are found on small made-up pages, and what clicking, pressing Tab
 * and typing then do with them. Most tests give PDF drawing operators and text items to a page
 * fixture, pass its document and items to the finder, and compare the slots in the order they
 * come. That order is part of what is tested, as many tests pick slots by index. Coordinates are
 * in points and y grows upwards, so a larger y1 is higher on the page. The tests from the
 * hand-made slots on need no page and give clicks, text positions and names their input directly.
 */
import { describe, expect, it } from 'vitest';
import { REDACTED_POINT } from '../../pdf/content/redacted-point.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import type { PageTurn } from '../../pdf/text/page-turn.ts';
import { detectFields } from '../detection/detect-fields.ts';
import { formPage, formText } from '../detection/form-fixture.ts';
import { findSlots } from './find-slots.ts';
import { nextEmptySlot, openSlot, type Slot, slotAt } from './slot.ts';
import { slotTextPosition, typingPlaceAt } from './slot-position.ts';
import { describeSlot, formatMm } from './slot-texts.ts';

/**
 * The drawing and its texts come separately: `content` is only lines, boxes and pictures, while
 * `items` stand for the texts as if already read from the page. Tests that change the document
 * first, by a crop box or form fields, call formPage themselves and then findSlots.
 */
async function slotsOf(content: string, items: PageTextItem[], turn?: PageTurn): Promise<Slot[]> {
  const page = await formPage(content, items, turn);
  return findSlots(page.pdf, 0, page.items);
}

/**
 * One slot as one line of text, so that a whole page can be compared at a glance. A slot without a
 * label leaves two blanks in a row, as in "cell  voll left 100 300". "voll" is filled and "leer"
 * is free. A missing align counts as left, since cells leave "left" out.
 */
const summary = ({ kind, label, filled, align, x1, x2 }: Slot) =>
  [kind, label ?? '', filled ? 'voll' : 'leer', align ?? 'left', Math.round(x1), Math.round(x2)].join(' ');

/** Three columns with a header and two rows of 20; numbers on the right. */
const TABLE = '50 600 300 60 re S 150 600 m 150 660 l 250 600 m 250 660 l 50 620 m 350 620 l 50 640 m 350 640 l S';
/**
 * Baselines of 646 lie in the header row from 640 to 660, those of 626 in the row beneath; the
 * last row stays empty. The order matters: slice(0, 3) gives the headers alone, slice(0, 4) adds
 * the "1".
 */
const TABLE_TEXTS = [
  formText('Pos.', 54, 646),
  formText('Leistung', 154, 646),
  formText('Betrag', 316, 646),
  formText('1', 54, 626),
  formText('120,00', 316, 626),
];

describe('findSlots', () => {
  // With texts of size 10, the first line may stand less than 14 below the top of the row and
  // needs more than 14.5 beneath it. From 640, a baseline of 628 is 12 down and has 38 left in a
  // row of 50; 616 is 24 down, which is too far; in a row of 20 only 8 are left.
  it.each([
    ['the height of the short texts at the top of its row', 50, 628, 628],
    ['no height of its own where the row has its texts in the middle', 50, 616, undefined],
    ['none where the row has no room for a second line', 20, 628, undefined],
  ])('text in an emptied cell gets %s', async (_, height, y, baseline) => {
    // The top edge stays at 640 and only the lower one moves, so the distance from the top depends
    // on y alone. The middle one of the three cells has no text and is the one looked at.
    const [top, bottom] = [640, 640 - height];
    const table = `50 ${bottom} 300 ${height} re S 150 ${bottom} m 150 ${top} l 250 ${bottom} m 250 ${top} l S`;
    const texts = [formText('4', 54, y), formText('38,00', 316, y)];
    const cell = (await slotsOf(table, texts)).find(({ filled }) => !filled)!;
    expect(cell.baseline).toBe(baseline);
    // The x of 154 is the left edge of the cell, 150, and an inset of 4. Without a baseline of its
    // own the height is left to other tests.
    if (baseline) expect(slotTextPosition(cell, 10)).toEqual({ x: 154, y: baseline, size: 10 });
  });

  // The same list for each turn proves that the slots come in reading order as the page is seen:
  // three rows of the table, then the tick box, the line and the gap. The header cells have no
  // label because nothing stands above them, and a drawn tick box gets none though "Ja" is beside
  // it.
  it.each<PageTurn>([0, 90, 180, 270])('reads the same from a page turned by %i degrees', async (turn) => {
    const content = `${TABLE} 50 500 10 10 re S 120 450 m 300 450 l S`;
    const texts = [...TABLE_TEXTS, formText('Ja', 64, 501), formText('Name:', 90, 452), formText('Ort:', 50, 400)];
    const page = await formPage(content, texts, turn);
    const slots = findSlots(page.pdf, 0, page.items);
    expect(slots.map(({ kind, label }) => [kind, label])).toEqual([
      ['cell', undefined],
      ['cell', undefined],
      ['cell', undefined],
      ['cell', 'Pos.'],
      ['cell', 'Leistung'],
      ['cell', 'Betrag'],
      ['cell', 'Pos.'],
      ['cell', 'Leistung'],
      ['cell', 'Betrag'],
      ['check', undefined],
      ['line', 'Name'],
      ['gap', 'Ort'],
    ]);
    // The second and third row: "1" and "120,00" fill two cells of the second, the third is empty.
    expect(slots.map((slot) => slot.filled).slice(3, 9)).toEqual([true, false, true, false, false, false]);
    // slots[5] holds the amount, so Tab skips it and goes on in the next row.
    expect(nextEmptySlot(slots, slots[4])).toBe(slots[6]);
    expect(nextEmptySlot(slots, slots[6], true)).toBe(slots[4]);
    // Backwards from there, only the "1" and the three headers come, which are filled, so there is
    // no place to go to.
    expect(nextEmptySlot(slots, slots[4], true)).toBeNull();
  });

  // The last four numbers of a case aside, a matrix tells the direction: the first runs up from
  // (205, 622) for 16 points to 638, the second runs left from 220 to 204. Both stay in the middle
  // cell of the second row, 150 to 250 and 620 to 640. The third lies at 45 degrees and must not
  // block the cell it crosses.
  it.each([
    ['a name that runs up', [0, 10, -10, 0, 205, 622], true],
    ['text upside down', [-10, 0, 0, -10, 220, 632], true],
    ['a stamp across the page', [7, 7, -7, 7, 195, 625], false],
  ])('a cell is filled by text in another direction: %s', async (_, transform, filled) => {
    // The matrix replaces the one formText made, so the position 0, 0 has no effect; 10 is the
    // size and 16 the length of the text.
    const text = { ...formText('Bem.', 0, 0, 10, 16), transform };
    // Asking slotAt about one slot at a time keeps those which the point hits, here the middle
    // cell of the second row.
    const cells = (await slotsOf(TABLE, [text])).filter((slot) => slotAt([slot], 203, 630));
    expect(cells.map((cell) => cell.filled)).toEqual([filled]);
  });

  // The crop box runs from 40 to 40 + 215 = 255. The third column begins at 250 but lies nearly
  // all outside, so it must vanish, as must the line from 400 on.
  it('what was cropped off is no place to write on: its texts are not known', async () => {
    const page = await formPage(`${TABLE} 400 500 m 550 500 l S`, TABLE_TEXTS.slice(0, 4));
    page.pdf.getPage(0).setCropBox(40, 0, 215, 800);
    const fields = detectFields(page.pdf, 0, page.items, new Set());
    expect(findSlots(page.pdf, 0, page.items).map(({ x1 }) => x1)).toEqual([50, 150, 50, 150, 50, 150]);
    // Six cells are left; two headers and the "1" fill three of them, so three fields remain.
    // Field detection has to respect the crop box just as the slots do.
    expect(fields.map(({ rect }) => rect[0] < 255)).toEqual([true, true, true]);
  });

  // The first case draws each line twice, the lower one also from right to left, and expects one
  // slot for each height. The other two both have small text of size 7 that begins with a number
  // right beneath a line, so neither the size nor the number alone may decide what is a footnote.
  it.each([
    [
      'lines that an office program has drawn twice',
      '50 500 m 545 500 l S 50 500 m 545 500 l S 50 480 m 545 480 l S 545 480 m 50 480 l S',
      [formText('Ich vertrete ihn in folgender Sache', 50, 530)],
      [500, 480],
    ],
    [
      'lines beside each other with numbered names',
      '50 500 m 200 500 l S 250 500 m 400 500 l S',
      [formText('17 Datum', 50, 491, 7), formText('18 Unterschrift', 250, 491, 7), formText('Angaben', 50, 600)],
      [500, 500],
    ],
    ['the line above a footnote, which is none', '50 100 m 200 100 l S', [formText('1 Siehe dort', 50, 91, 7)], []],
  ])('finds places to write on: %s', async (_, content, texts, lines) => {
    const slots = await slotsOf(content, texts);
    // A place on a line begins 1 point above it, hence y1 - 1 gives the height of the line that
    // was drawn.
    expect(slots.map(({ kind, y1 }) => [kind, y1 - 1])).toEqual(lines.map((y) => ['line', y]));
  });

  // The colon decides. With it, the slot ends at the lower edge of the question, 588 - 2 = 586,
  // and is free; without it, the text counts as content, and the slot keeps the full frame up to
  // 600 and is filled.
  it.each([
    ['Nachricht:', false],
    ['Nachricht', true],
  ])('a frame that holds only "%s" at its top is free beneath it: %s', async (text, filled) => {
    const slots = await slotsOf('50 500 400 100 re S', [formText(text, 54, 588)]);
    expect(slots.map((slot) => [slot.filled, slot.y2 < 590])).toEqual([[filled, !filled]]);
  });

  // Read from the top, the empty corner at (50, 640) comes first, then the cell around the tick
  // box and the box itself. Tab has to pass by these and stop in the column "seit" beside
  // "Husten".
  it('Tab passes by cells around tick boxes and the corner of a table', async () => {
    const texts = [formText('ja', 154, 646), formText('seit', 254, 646), formText('Husten', 54, 626)];
    const slots = await slotsOf(`${TABLE} 160 625 9 9 re S`, [...texts, formText('Fieber', 54, 606)]);
    // Tab starts from a place that is no slot of the page: a box above and to the left of the
    // table is enough to tell what comes next.
    const first = nextEmptySlot(slots, { x1: 0, x2: 40, y1: 700, y2: 710 });
    expect([first?.x1, first?.y1]).toEqual([250, 620]);
  });

  // The box is itself a text item here, not a drawing, so it has to become a slot of its own
  // inside the cell.
  it('a tick box that is a letter is ticked in its cell, alone and before words', async () => {
    const texts = [...TABLE_TEXTS.slice(0, 4), formText('☐', 154, 626), formText('☐ ja', 254, 606)];
    const slots = await slotsOf(TABLE, texts);
    expect([slotAt(slots, 159, 630)?.kind, slotAt(slots, 259, 610)?.kind]).toEqual(['check', 'check']);
    // The first point is beside the box in the same cell, which counts as filled by it. The second
    // is in the empty cell before the one with "☐ ja" and shows that this text fills nothing but
    // its own.
    expect([slotAt(slots, 200, 630)?.filled, slotAt(slots, 200, 610)?.filled]).toEqual([true, false]);
  });

  // Two rows of two boxes. In the upper one each box has its caption at the top. In the lower one
  // "Holz" stands in the middle of its cell, which makes that cell full of text, and "Lieferant"
  // in the same row is then no caption although it is as small and as high as the others.
  it('takes the boxes of a waybill, whose text is all small print, but no row of a table', async () => {
    const boxes = '50 600 300 60 re S 200 600 m 200 660 l S 50 500 300 60 re S 200 500 m 200 560 l S';
    const small = (text: string, x: number, y: number) => formText(text, x, y, 6, 40);
    const texts = [small('1 Absender', 54, 651), small('2 Frachtführer', 204, 651), small('Lieferant', 54, 551)];
    texts.push(formText('Müller GmbH', 54, 625, 9, 50));
    const slots = await slotsOf(boxes, [...texts, small('Holz', 204, 525)]);
    const [sender, rest, carrier, ...table] = slots;
    expect([sender.filled, ...table.map(({ filled }) => filled)]).toEqual([true, true, true]);
    // The print is of size 6, but an entry gets at least 9 where small print is most of the text.
    expect(carrier).toMatchObject({ filled: false, size: 9 });
    // Another line of the address: by a click, but not as the next place.
    expect(slotAt(slots, 60, 610)).toBe(rest);
    // The room beneath the entry begins 4 to the left of its text, at 54 - 4 = 50, and ends at the
    // lower edge of the entry, 625 - 0.2 * 9 = 623.2.
    expect(rest).toMatchObject({ x1: 50, y2: 623.2, size: 9, filled: false, label: '1 Absender' });
    // After this box only the two filled cells of the lower row follow, and the free room in the
    // first box is a rest, which Tab leaves out.
    expect(nextEmptySlot(slots, carrier)).toBeNull();
  });

  // One tall frame with two upright lines and no lines across. Its three names in small print at
  // the top make the columns into boxes to fill in; the first has an entry, so what is open there
  // is the rest beneath it.
  it('parts a list of goods without lines between its rows into its columns, but no layout', async () => {
    const columns = '50 200 300 200 re S 150 200 m 150 400 l S 250 200 m 250 400 l S';
    const names = ['6 Kennzeichen', '7 Anzahl', '8 Art'].map((name, column) =>
      formText(name, 54 + 100 * column, 391, 6),
    );
    const entry = formText('PL-1', 54, 378, 9);
    const open = (await slotsOf(columns, [...names, entry])).filter(({ filled }) => !filled);
    expect(open.map(({ x1, label, isRest = false }) => [x1, label, isRest])).toEqual([
      [50, '6 Kennzeichen', true],
      [150, '7 Anzahl', false],
      [250, '8 Art', false],
    ]);
    // The same lines without any text could be mere layout, so the middle column must give no
    // slot.
    expect((await slotsOf(columns, [])).filter(({ x1 }) => x1 === 150)).toEqual([]);
  });

  // The signature reaches up to 576 and the date only to 558, but both stand on 542. Going by the
  // upper edges would lead to the signature first.
  it('goes on from left to right on one line, also where a place is higher than the one before', () => {
    const place = { kind: 'line', filled: false } as const;
    const date = { ...place, x1: 124, y1: 542, x2: 257, y2: 558 };
    const signature = { ...place, x1: 332, y1: 542, x2: 465, y2: 576 };
    expect(nextEmptySlot([date, signature], { x1: 105, y1: 680, x2: 305, y2: 696 })).toBe(date);
    expect(nextEmptySlot([date, signature], date)).toBe(signature);
  });

  // The text crosses the border at 250. The first reaches 44 points into the last cell, more than
  // 1.5 times its size, and so fills it as a whole. "85 m" runs from 237 to 262 and has only 13
  // and 12 in the two cells, so its words count one by one: at 6.25 a letter, "85" has its middle
  // at about 243 and "m" at about 259, one on either side.
  it.each([
    ['a text and an amount', formText('Beratung vor Ort 120,00 EUR', 154, 626, 10, 140)],
    ['a number and its unit', formText('12 Stk', 237, 626, 10, 32)],
    ['a number and a short unit', formText('85 m', 237, 626, 10, 25)],
  ])('takes two cells for filled whose texts come as one: %s', async (_, text) => {
    // The row from 620 to 640; its first cell has no text and must stay free.
    const row = (await slotsOf(TABLE, [text])).filter(({ y1 }) => Math.abs(y1 - 620) < 1);
    expect(row.map(({ filled }) => filled)).toEqual([false, true, true]);
  });

  // The same text gives one slot on a plain page. Without that first check, the empty list for the
  // redacted page would prove nothing.
  it('offers no place in the black of a redacted page', async () => {
    const texts = [formText('IBAN:', 50, 400)];
    expect(await slotsOf('', texts)).toHaveLength(1);
    expect(await slotsOf(`${REDACTED_POINT} `, texts)).toEqual([]);
  });

  // The empty last cell of "Betrag" is right-aligned because the number above it votes for its
  // column. "Leistung" has no entry beneath it, so there the header itself decides.
  it('lets numbers stand on the right, as the column does', async () => {
    const slots = await slotsOf(TABLE, TABLE_TEXTS);
    expect(slots.map((slot) => slot.align ?? 'left').slice(3)).toEqual([
      'left',
      'left',
      'right',
      'left',
      'left',
      'right',
    ]);
  });

  // Ten underscores in three groups make ten places. The "34" is a second text lying over the
  // first two, so these are filled. The first slot lists the places from itself to the end of the
  // row, hence ten, and the strokes between the groups take none.
  it('gives each letter of an account number its own place beside the strokes between the groups', async () => {
    const line = 'IBAN: DE _ _ | _ _ _ _ | _ _ _ _';
    const [free, ...others] = await slotsOf('', [formText(line, 50, 500), formText('34', 95, 501, 10, 22)]);
    expect(free.letterPlaces).toHaveLength(10);
    expect([free, ...others].map(({ filled }) => filled)).toEqual([true, true, ...Array(8).fill(false)]);
  });

  // The number is that of the free digits, not of the underscores: in the second case sixteen
  // underscores stand for eight digits. A printed "20" takes no place and is handed on as the
  // century. The last case is no date or time and stays one line without letter places.
  it.each([
    ['geboren am __.__.____', 8],
    ['am ____.____.________', 8],
    ['am __.__.20__', 6],
    ['am __.__.__', 6],
    ['Uhrzeit: __:__', 4],
    ['Im Jahr 20__', 2],
    ['Klasse: ___', undefined],
  ])('gives each digit of a date or time its free place: %s', async (line, digits) => {
    const [day, ...others] = await slotsOf('', [formText(line, 50, 500)]);
    // One slot for each digit, so the others are one fewer than the digits; without digits there
    // is a single slot and no others.
    expect([day.letterPlaces?.length, others.length]).toEqual([digits, (digits ?? 1) - 1]);
    expect([day, ...others].some(({ filled }) => filled)).toBe(false);
    expect(day.century).toBe(line.includes('20') ? '20' : undefined);
  });

  // In the first row "20" stands in the fifth and sixth box, where a date of eight digits has it,
  // so six free places remain and count down to 1. In the second row it is one box further on. The
  // fifth and sixth box then hold just a "2", nothing is left out, and the two free boxes count 4
  // and 1 places up to the end of all eight.
  it.each([
    ['    20  ', [6, 5, 4, 3, 2, 1], '20'],
    ['ANNA 20 ', [4, 1], undefined],
  ])('leaves out the printed half of a year in a row of boxes: "%s"', async (row, places, century) => {
    const boxes = Array.from(row, (_, box) => `${100 + 18 * box} 500 18 20 re S`).join(' ');
    // A blank gives no text item at all, so its box is really empty.
    const print = Array.from(row, (letter, box) => formText(letter, 105 + 18 * box, 506)).filter(({ str }) =>
      str.trim(),
    );
    const free = (await slotsOf(boxes, print)).filter(({ filled }) => !filled);
    expect(free.map(({ letterPlaces }) => letterPlaces?.length)).toEqual(places);
    expect(free[0].century).toBe(century);
    expect(free.some(({ kind }) => kind === 'check')).toBe(false);
  });

  // The fifth and sixth digit of 24122026 are "20" as well, so position alone can't tell print
  // from entry. If another box has a digit in the same font, the "20" was typed along with it, and
  // the row keeps all eight places.
  it('finds the whole row again for a date that was written into all of its boxes', async () => {
    const boxes = Array.from({ length: 8 }, (_, box) => `${100 + 18 * box} 500 18 20 re S`).join(' ');
    const digits = Array.from('24122026', (digit, box) => formText(digit, 105 + 18 * box, 506));
    expect((await slotsOf(boxes, digits))[0].letterPlaces).toHaveLength(8);
    // Now the six digits around the "20" have another font, which marks the "20" as printed, and
    // six places are left.
    const around = digits.map((digit, box) => (box === 4 || box === 5 ? digit : { ...digit, fontName: 'entry' }));
    expect((await slotsOf(boxes, around))[0].letterPlaces).toHaveLength(6);
  });

  // The text is 92 wide in a column of 100, above the limit of 80 for a text that tells how others
  // stand. It has 4 free on both sides, so if it had a vote, the cells beneath would be centred.
  it('keeps entries on the left below one that fills its cell', async () => {
    const slots = await slotsOf(TABLE, [formText('Musikverein Süßen', 154, 646, 10, 92)]);
    expect(slots.map(({ align }) => align)).not.toContain('center');
  });

  // The expected lines are those of `summary`. A gap runs 220 points on, as from 81 to 301, unless
  // the edge of the page or a text comes first: 431 to 564, or 86 to 194 before "EUR". A cell with
  // a unit ends where the unit begins, so 200 to 300 becomes 200 to 275. With a cell of the same
  // width beneath it that is empty or holds numbers, the "€" is a heading instead and its own cell
  // is filled.
  it.each([
    ['a writing line', '100 500 m 300 500 l S', [formText('Datum', 60, 502)], ['line Datum leer left 100 300']],
    ['text that is underlined', '100 500 m 300 500 l S', [formText('Mietvertrag', 120, 503)], []],
    [
      'a picture in its cell',
      '100 500 200 90 re S q 180 0 0 60 110 510 cm BI /W 1 /H 1 /BPC 8 /CS /G ID x EI Q',
      [],
      ['cell  voll left 100 300'],
    ],
    [
      'a box to tick that is a picture itself',
      'q 9 0 0 9 50 499 cm BI /W 1 /H 1 /BPC 8 /CS /G ID x EI Q',
      [formText('☐ Ja', 50, 500)],
      ['check Ja leer left 48 57'],
    ],
    ['the edge of a cell', '100 500 200 20 re S 100 500 m 300 500 l S', [], ['cell  leer left 100 300']],
    [
      'the room before a unit',
      '100 500 100 20 re S 200 500 100 20 re S',
      [formText('Betrag', 105, 506, 10, 32), formText('€', 275, 506, 10, 6)],
      ['cell  voll left 100 200', 'cell  leer right 200 275'],
    ],
    [
      'a unit that names the column below it',
      '100 500 100 20 re S 100 480 100 20 re S',
      [formText('€', 190, 506, 10, 6)],
      ['cell  voll right 100 200', 'cell € leer right 100 200'],
    ],
    [
      'a unit that names the column of numbers below it',
      '100 500 100 20 re S 100 480 100 20 re S',
      [formText('€', 190, 506, 10, 6), formText('120,50', 160, 486, 10, 36)],
      ['cell  voll right 100 200', 'cell € voll right 100 200'],
    ],
    [
      'one line under a name, as long as the lines of the next answer',
      '60 600 m 500 600 l 60 540 m 500 540 l 60 520 m 500 520 l S',
      [formText('Name des Kindes', 60, 620, 10, 80), formText('Anschrift', 60, 560, 10, 45)],
      ['line Name des Kindes leer left 60 500', ...Array(2).fill('line Anschrift leer left 60 500')],
    ],
    [
      'one line under a name that was recognised word by word',
      '60 600 m 500 600 l 60 540 m 500 540 l 60 520 m 500 520 l S',
      [
        formText('Name', 60, 620, 10, 26),
        formText('des', 89, 620, 10, 16),
        formText('Kindes', 108, 620, 10, 32),
        formText('Anschrift', 60, 560, 10, 45),
      ],
      ['line Name des Kindes leer left 60 500', ...Array(2).fill('line Anschrift leer left 60 500')],
    ],
    [
      'no lines of a chart that are drawn as thin bars',
      '50 520 250 .7 re f 50 540 250 .7 re f 50 560 250 .7 re f 50 500 .7 80 re f 300 500 .7 80 re f '.concat(
        [45, 75, 62].map((height, bar) => `${80 + 60 * bar} 500 30 ${height} re f`).join(' '),
      ),
      [formText('Umsatz', 50, 600)],
      [],
    ],
    [
      'underscores with blanks between them',
      '',
      [formText('BIC: _ _ _ _ _ _ _ _', 50, 500)],
      ['line BIC leer left 76 150'],
    ],
    [
      'underscores',
      '',
      [formText('Name: __________ Ort: ________', 50, 500)],
      ['line Name leer left 81 135', 'line Ort leer left 157 200'],
    ],
    [
      'underscores with an entry',
      '',
      [formText('Name: __________ Ort: ________', 50, 500), formText('Ute', 83, 501)],
      ['line Name voll left 81 135', 'line Ort leer left 157 200'],
    ],
    ['a colon with nothing behind it', '', [formText('Name:', 50, 500)], ['gap Name leer left 81 301']],
    [
      'a column of answers, as on a finished invoice',
      '',
      [
        ...[formText('Rechnungsnummer:', 50, 500), formText('2026-17', 200, 500)],
        ...[formText('Ort:', 50, 480), formText('Ulm', 200, 480)],
      ],
      [],
    ],
    [
      'a column of units',
      '',
      [
        ...[formText('Miete:', 50, 500), formText('EUR', 200, 500)],
        ...[formText('Strom:', 50, 480), formText('EUR', 200, 480)],
      ],
      ['gap Miete leer left 86 194', 'gap Strom leer left 86 194'],
    ],
    [
      'a colon with a short line behind it',
      '96 498 m 150 498 l S',
      [formText('Einzug:', 50, 500, 10, 38)],
      ['line Einzug leer left 96 150'],
    ],
    [
      'a colon above a list',
      '',
      [formText('Es fehlen:', 50, 500), formText('•', 64, 484), formText('Pass', 74, 484)],
      [],
    ],
    [
      'a colon above a list with drawn signs',
      '',
      [formText('Es fehlt Folgendes:', 50, 500), formText('Pass', 74, 484)],
      [],
    ],
    [
      'sentences that end with a colon, one of them in two pieces, and a question above running text',
      '',
      [
        ...[
          formText('Es wird vereinbart:', 50, 500),
          formText('Der Mieter zahlt die Miete am ersten Werktag.', 50, 485),
        ],
        ...[formText('Ina Weiß, Ulm, und der Verein zur', 50, 460), formText('Pflege vereinbaren:', 218, 460)],
        ...[formText('Geboren am:', 50, 430), formText('Diese Angaben löschen wir nach dem Ende der Reise.', 50, 415)],
      ],
      ['gap Geboren am leer left 111 331'],
    ],
    [
      'the second line of a sentence that announces a table',
      '',
      [formText('Wir danken Ihnen und stellen Ihnen heute folgende', 50, 500), formText('Waren in Rechnung:', 50, 486)],
      [],
    ],
    [
      'a word in a small frame in a table',
      '50 500 100 18 re S 150 500 100 18 re S 58 503 18 0.4 re f 58 515 18 0.4 re f 58 503 0.4 12 re f 76 503 0.4 12 re f',
      [formText('F2', 62, 506), formText('speichert', 156, 506)],
      ['cell  voll left 50 150', 'cell  voll left 150 250'],
    ],
    [
      'the beginning of a sentence that each box ends',
      '50 475 12 12 re S',
      [formText('Mein Kind darf:', 50, 500), formText('schwimmen', 70, 477)],
      ['check  leer left 50 62'],
    ],
    ['a colon near the edge', '', [formText('Name:', 400, 500)], ['gap Name leer left 431 564']],
    ['a colon with an entry a little lower behind', '', [formText('Name:', 50, 500), formText('Ute', 90, 495)], []],
    ['a colon with a word close behind', '', [formText('Name:', 50, 500), formText('Ute', 125, 500)], []],
    [
      'small print in a frame',
      '50 400 300 100 re S',
      [formText('Bemerkungen', 54, 490, 6), ...TABLE_TEXTS],
      ['cell Bemerkungen leer left 50 350'],
    ],
    ['plain text', '', [formText('Sehr geehrte Damen und Herren,', 50, 500)], []],
  ])('%s', async (_, content, items, expected) => {
    // The full list is compared, so a slot too many fails as much as a missing one, and an empty
    // list means that nothing may be offered.
    expect((await slotsOf(content, items)).map(summary)).toEqual(expected);
  });

  // Both rows have squares of 14. In the first they touch, but for a gap of 4 after the fourth,
  // and the six places run on across that gap. In the second there are 36 points between them.
  it.each([
    ['square boxes in groups are for letters', [0, 14, 28, 42, 60, 74], 'cell', 6],
    ['boxes with room for a label between them are for ticks', [0, 50, 100, 150], 'check', undefined],
  ])('%s', async (_, places, kind, letters) => {
    const slots = await slotsOf(places.map((x) => `${50 + x} 500 14 14 re S`).join(' '), []);
    expect(slots.map((slot) => slot.kind)).toEqual(places.map(() => kind));
    expect(slots[0].letterPlaces?.length).toBe(letters);
  });

  // Cells 18 wide could pass for letter boxes. The heads above them make them columns of a table,
  // so the 16 cells below the heads must have no letterPlaces.
  it.each([
    ['the days of a month', ['1', '2', '3', '4', '5', '6', '7', '8']],
    ['names', ['Mo', 'Di', 'Mi', 'Do', 'Fr', 'Sa', 'So', 'Mo']],
  ])('narrow cells under %s take a text each', async (_, heads) => {
    const row = (y: number) => heads.map((_, column) => `${100 + 18 * column} ${y} 18 16 re S`).join(' ');
    const texts = heads.map((head, column) => formText(head, 103 + 18 * column, 537, 8));
    const slots = await slotsOf([532, 516, 500].map(row).join(' '), texts);
    expect(slots.slice(8).map(({ kind, filled, letterPlaces }) => [kind, filled, letterPlaces])).toEqual(
      Array(16).fill(['cell', false, undefined]),
    );
  });

  // Twelve upright lines give 11 columns, and there are 31 rows. Without texts nothing is offered.
  // With a number in the first cell of each row, the other 10 * 31 = 310 cells are places to fill
  // in.
  it('takes many squares for places to fill in where their rows have names, and else for squared paper', async () => {
    const rows = Array.from({ length: 31 }, (_, row) => 740 - 18 * row);
    const lines = [758, ...rows].map((y) => `60 ${y} m 258 ${y} l S`);
    const sides = Array.from({ length: 12 }, (_, column) => `${60 + 18 * column} 200 m ${60 + 18 * column} 758 l S`);
    const paper = [...lines, ...sides].join(' ');
    const days = rows.map((y, row) => formText(`${row + 1}.`, 63, y + 5, 8));
    const cellsBeside = async (texts: PageTextItem[]) =>
      (await slotsOf(paper, texts)).filter(({ kind, filled }) => kind === 'cell' && !filled);
    expect(await cellsBeside([])).toEqual([]);
    expect(await cellsBeside(days)).toHaveLength(310);
  });

  // Both rows have eight boxes at the same x, so the upper row lies right above the lower one. A
  // search upwards for a name would lead from "IBAN" to the wrong row.
  it('names rows of letter boxes after the words in front of them, not after the row above', async () => {
    const row = (y: number) => [0, 14, 28, 42, 56, 70, 84, 98].map((x) => `${120 + x} ${y} 14 16 re S`).join(' ');
    const words = [formText('Geburtsdatum', 50, 534), formText('IBAN', 50, 504)];
    const slots = await slotsOf(`${row(530)} ${row(500)}`, words);
    expect(slots.map(({ label }) => label)).toEqual([...Array(8).fill('Geburtsdatum'), ...Array(8).fill('IBAN')]);
  });

  // Size 8 is close to the 9 of the other text. Both upper boxes hold a caption and nothing else.
  // In the lower row "Konto" stands just as high, but the two cells beside it are full of text, so
  // it is taken for a heading and its cell stays filled.
  it('takes captions for small print also where they are nearly as large as the rest, but no headings of a table', async () => {
    const boxes =
      '50 600 300 30 re S 200 600 m 200 630 l S 50 500 300 30 re S 150 500 m 150 530 l S 250 500 m 250 530 l S';
    const captions = [formText('Telefon', 53, 621, 8, 30), formText('E-Mail', 203, 621, 8, 25)];
    const headings = [formText('Konto', 53, 520, 8, 25), formText('Anfangsbestand in', 153, 513, 8, 70)];
    const rest = [formText('31.12.', 253, 513, 8, 30), formText('Ich bestätige die Angaben.', 50, 400, 9, 150)];
    const slots = await slotsOf(boxes, [...captions, ...headings, ...rest, formText('Ort', 50, 380, 9)]);
    expect(slots.map(({ label, filled }) => (filled ? 'voll' : label))).toEqual([
      'Telefon',
      'E-Mail',
      'voll',
      'voll',
      'voll',
    ]);
  });

  const RULED = '50 600 200 32 re S 250 600 200 32 re S';
  // The first cell ends at 248 and the next begins at 250. Cells up to 4 points apart count as
  // neighbours, so the answer is still found across the gap.
  const COLOURED = '0.9 g 50 600 198 32 re f 250 600 200 32 re f 0 g';
  // The expected labels leave out rests. Two questions side by side are both open, as neither
  // answers the other. Beside an empty cell the question gives no room of its own, and what is
  // left is that cell, without a label.
  it.each<[string, string[], (string | undefined)[], string?]>([
    ['two questions in a row', ['Name:', 'Ort:'], ['Name', 'Ort']],
    ['a question beside an empty cell', ['Name:', ''], [undefined]],
    ['a question beside its answer', ['Name:', 'Anna Groß'], []],
    ['a question in a coloured cell, its answer behind a white line', ['Name:', 'Anna Groß'], [], COLOURED],
  ])('finds the room that is left in a cell which asks for something: %s', async (_, texts, expected, cells) => {
    // An empty string gives no text item, so that its cell is really empty.
    const words = texts.flatMap((text, column) => (text ? [formText(text, 54 + 200 * column, 620)] : []));
    const open = (await slotsOf(cells ?? RULED, words)).filter(({ filled }) => !filled);
    expect(open.filter(({ isRest }) => !isRest).map(({ label }) => label)).toEqual(expected);
    const [beneath, behind] = [slotAt(open, 60, 605), slotAt(open, 120, 622)];
    // A question at 620 gives two rooms: one beneath it, ending at 618, and one behind it that
    // keeps the baseline of 620 so that the answer stands on the same line. Where no question is
    // open, both points hit nothing.
    expect([beneath?.y2, behind?.baseline]).toEqual(expected[0] ? [618, 620] : [undefined, undefined]);
  });

  // Both rooms belong to one cell, beneath the question and behind it. From either of them Tab
  // must go to the next frame, at 500, not to the other room.
  it('goes on behind the last cell that asks for something, not in it again', async () => {
    const slots = await slotsOf('50 600 200 32 re S 50 500 200 20 re S', [formText('Name:', 54, 620)]);
    const rooms = slots.filter(({ label }) => label === 'Name');
    expect(rooms.map((room) => nextEmptySlot(slots, room)?.y1)).toEqual([500, 500]);
  });

  // Six strokes, 16 apart, leave five places with their middles at 58, 74 and so on. The "7" fills
  // the first, and its slot stays in the list as a filled one.
  it('a line with short strokes on it takes a letter between two of them, also behind those already written', async () => {
    const strokes = [50, 66, 82, 98, 114, 130].map((x) => `${x} 500 m ${x} 505 l S`).join(' ');
    const slots = await slotsOf(`50 500 m 130 500 l S ${strokes}`, [formText('7', 55, 501.5)]);
    expect(slots.map(({ filled, letterPlaces }) => [filled, letterPlaces?.[0]])).toEqual([
      [true, 58],
      [false, 74],
      [false, 90],
      [false, 106],
      [false, 122],
    ]);
  });

  // The frame right beneath "Bemerkungen:" and the tick boxes behind "Anrede:" are the answers, so
  // the list has the frame and the two boxes and no slot of the kind "gap".
  it('finds no gap behind a question with a frame below it or choices behind it', async () => {
    const drawn = '50 440 300 50 re S 130 400 9 9 re S 170 400 9 9 re S';
    const words = [formText('Bemerkungen:', 50, 495), formText('Anrede:', 50, 400)];
    const slots = await slotsOf(drawn, [...words, formText('Frau', 142, 400), formText('Herr', 182, 400)]);
    expect(slots.map(({ kind }) => kind)).toEqual(['cell', 'check', 'check']);
  });

  // The two lines from 160 to 210 are equally short. The upper one counts because a longer line
  // goes on beside it at the same height; the one at 300 stands alone.
  it('finds the short line for the postcode beside the one for the town, none in a drawing', async () => {
    const short = '160 500 m 210 500 l S 220 500 m 520 500 l S 160 300 m 210 300 l S';
    const slots = await slotsOf(short, [formText('PLZ / Ort', 60, 503, 10, 42), formText('Text', 60, 200)]);
    expect(slots.map(summary)).toEqual(['line PLZ / Ort leer left 160 210', 'line PLZ / Ort leer left 220 520']);
  });

  // The line with the entry gives no slot before the second one, so the first slot is already that
  // of the signature, named after the text beneath it and not after the entry to its left. Without
  // an entry both lines are free, and their size is 9 although the captions have 7.
  it('names a line after its own caption, not after the entry beside it, and asks for legible entries', async () => {
    const lines = '50 500 m 230 500 l S 300 500 m 530 500 l S';
    const captions = [formText('Ort, Datum', 50, 491, 7, 35), formText('Unterschrift', 300, 491, 7, 40)];
    const [signature] = await slotsOf(lines, [...captions, formText('Köln, 3.5.', 52, 501.5, 9, 45)]);
    expect(signature.label).toBe('Unterschrift');
    expect((await slotsOf(lines, captions)).map(({ size }) => size)).toEqual([9, 9]);
  });

  // The lower line is drawn first, yet "Name" has to come first. The third line ends at 400 and a
  // price begins at 404, so it leads the eye and is no place to write on.
  it('finds every one of close lines, in whatever order they are drawn, and none that leads to a price', async () => {
    const lines = '100 485 m 400 485 l S 100 500 m 400 500 l S 100 300 m 400 300 l S';
    const price = [formText('Anfahrt', 60, 301, 10, 36), formText('75,72 €', 404, 301, 10, 36)];
    const slots = await slotsOf(lines, [formText('Name:', 60, 502), formText('Ort:', 70, 487), ...price]);
    expect(slots.map(({ label }) => label)).toEqual(['Name', 'Ort']);
  });

  // A covered cell stays in the list but counts as filled, so nothing is offered there twice; a
  // covered tick box drops out altogether. The last frame has no field and stays free.
  it('leaves to form fields what they cover', async () => {
    const { pdf, items } = await formPage('50 500 200 20 re S 50 450 10 10 re S 50 400 200 20 re S', []);
    const place = { x: 52, y: 502, width: 190, height: 16 };
    pdf.getForm().createTextField('Name').addToPage(pdf.getPage(0), place);
    pdf.getForm().createCheckBox('Ja').addToPage(pdf.getPage(0), { x: 50, y: 450, width: 10, height: 10 });
    expect(findSlots(pdf, 0, items).map(summary)).toEqual(['cell  voll left 50 250', 'cell  leer left 50 250']);
  });

  // The text stands just above the table, whose top is at 660. `rows` counts the rows with text
  // including the header: with 1 the rest is empty, with 3 both lower rows are full. In the first
  // two cases the table is the same, so there the words alone make the difference.
  it.each([
    ['Wir liefern folgende Artikel:', 1, false],
    ['Kundennummer:', 1, true],
    ['Übersicht der Kosten:', 3, false],
  ])('tells what announces a table from what asks for an entry: "%s"', async (text, rows, isPlace) => {
    const entries = [620, 600]
      .slice(0, rows - 1)
      .flatMap((y) => [54, 154, 254].map((x) => formText('12,50', x, y + 6)));
    const slots = await slotsOf(TABLE, [...TABLE_TEXTS.slice(0, 3), ...entries, formText(text, 50, 666)]);
    expect(slots.some(({ kind }) => kind === 'gap')).toBe(isPlace);
  });

  // The heading comes in two pieces, and only the second ends with a colon. The lines behind
  // "Name:" and "Ort:" are the places of this form, so the colon above the table must not add a
  // gap to them.
  it('finds no gap behind the heading of a table on a form that has a line for each entry', async () => {
    const lines = '120 750 m 350 750 l S 120 720 m 350 720 l S';
    const labels = [formText('Name:', 50, 752), formText('Ort:', 50, 722)];
    const heading = [formText('Zähler', 50, 672), formText('stände:', 81, 672)];
    const slots = await slotsOf(`${TABLE} ${lines}`, [...TABLE_TEXTS, ...labels, ...heading]);
    expect(slots.filter(({ kind }) => kind !== 'cell').map(({ label }) => label)).toEqual(['Name', 'Ort']);
  });

  // The fields have to be added before findSlots reads the document. One stands behind "Name:"
  // from 95 on, one beneath "Grund:" from 380 to 396; "Ort:" has none and keeps its gap.
  it('finds no gap behind a label whose field stands there or right beneath', async () => {
    const labels = ['Name:', 'Ort:', 'Grund:'].map((label, row) => formText(label, 50, 500 - 50 * row));
    const { pdf, items } = await formPage('', labels);
    const add = (name: string, x: number, y: number, width: number) =>
      pdf.getForm().createTextField(name).addToPage(pdf.getPage(0), { x, y, width, height: 16 });
    add('Name', 95, 497, 40);
    add('Grund', 50, 380, 200);
    expect(findSlots(pdf, 0, items).map(({ label }) => label)).toEqual(['Ort']);
  });

  // Measures as they come from rounding: the boxes overlap or miss each other by about 0.1, and
  // the last is 0.4 narrower. Such differences must not break up the row.
  it('takes a row of letter boxes for cells, not for tick boxes', async () => {
    const boxes = [0, 13.3, 26.7, 40].map((x) => `${50 + x} 500 ${x === 40 ? 13 : 13.4} 15.85 re S`).join(' ');
    expect((await slotsOf(boxes, [])).map((slot) => slot.kind)).toEqual(['cell', 'cell', 'cell', 'cell']);
  });
});

/**
 * A free cell of 100 by 20 with its corner at the origin; a test names just what differs from
 * that.
 */
const slot = (change: Partial<Slot>): Slot => ({
  x1: 0,
  y1: 0,
  x2: 100,
  y2: 20,
  kind: 'cell',
  filled: false,
  ...change,
});

it('hits lines a little beside them, and the smaller of two slots', () => {
  const line = slot({ kind: 'line', y1: 100, y2: 115 });
  const check = slot({ kind: 'check', x1: 5, x2: 15, y1: 5, y2: 15 });
  const slots = [slot({}), check, line];
  expect(slotAt(slots, 10, 10)).toBe(check);
  // 3 points to the right of the line's end and 3 beneath it still count as a hit.
  expect(slotAt(slots, 103, 97)).toBe(line);
  const below = slot({ kind: 'line', y1: 84, y2: 98 });
  // The point is inside the upper line's slot and 3 above the lower one, so being inside wins over
  // being near.
  expect(slotAt([below, line], 50, 101)).toBe(line);
  // Cells have no such margin: 3 points to the right of one hit nothing.
  expect(slotAt(slots, 103, 10)).toBeNull();
  expect(openSlot(slot({ filled: true }))).toBeNull();
  // A filled cell can't be opened, but a ticked box can.
  expect(openSlot({ ...check, filled: true })).not.toBeNull();
});

it('puts text where it belongs in each kind of slot', () => {
  // The wanted size of 11 is cut to 8 for a box of 10, and the sign stands in its middle: (10 -
  // 0.7 * 8) / 2 = 2.2.
  expect(slotTextPosition(slot({ kind: 'check', x2: 10, y2: 10 }), 11)).toMatchObject({ size: 8, y: 2.2 });
  expect(slotTextPosition(slot({ kind: 'line', baseline: 3 }), 11)).toEqual({ x: 2, y: 3, size: 11 });
  // In a tall slot the text begins at the top, 1.2 times its size beneath the edge: 100 - 12 = 88.
  // In the low one of the next check it is centred: (20 - 7) / 2 = 6.5.
  expect(slotTextPosition(slot({ y2: 100 }), 10)).toEqual({ x: 4, y: 88, size: 10 });
  expect(slotTextPosition(slot({}), 10)).toEqual({ x: 4, y: 6.5, size: 10 });
  // Shown turned by 90 degrees, the left edge of the slot is its lower edge on the page.
  expect(slotTextPosition(slot({ x2: 20, y2: 100, turn: 90 }), 10)).toEqual({ x: 13.5, y: 4, size: 10 });
});

// The baseline goes 9 points beneath the click, three quarters of the size of 12, so the text
// appears around the height of the pointer and not above it.
it('types at the clicked point where no slot is', () => {
  expect(typingPlaceAt(null, 50, 100, 12)).toEqual({ x: 50, y: 91, size: 12, cell: null });
});

// The colon after the name of a gap is added here, as labels come without it. A label of 40
// letters is cut to 27 and an ellipsis. 72 points are one inch, 25.4 mm, shown without decimals.
it('names slots in German and cuts long labels', () => {
  expect(describeSlot({ kind: 'gap', label: 'Name' })).toBe('Hinter „Name:“');
  expect(describeSlot({ kind: 'line' })).toBe('Auf der Linie');
  expect(describeSlot({ kind: 'cell', label: 'x'.repeat(40) })).toBe(`In der Zelle „${'x'.repeat(27)}…“`);
  expect(formatMm(72)).toBe('25 mm');
});
