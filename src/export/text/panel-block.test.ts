/*
 * Places texts by coordinates, reads them with `flowPageOf` and checks what is kept together: a
 * coloured side column as a whole, or a label and its entry as a row. The shapes given to `read`
 * differ from case to case: a coloured area, the ruled boxes of a form, or none. Table rows come
 * back as arrays and lines of flowing text as strings, so the expected values also tell which of
 * the two a text became.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { flowPageOf } from './flow-page.ts';

const textAt = (x: number, y: number, str: string): PageTextItem => ({
  ...{ str, width: 5 * str.length, height: 10, fontName: 'f' },
  transform: [10, 0, 0, 10, x, y],
});
const columnAt = (x: number, top: number, texts: string[]) => texts.map((str, row) => textAt(x, top - 14 * row, str));

const read = (items: PageTextItem[], shapes: Pick<Parameters<typeof flowPageOf>[0], 'strokes' | 'rulings'>) =>
  flowPageOf({ items, boldFonts: new Set(), ...shapes })
    .flat()
    .flatMap((part): (string | string[])[] =>
      'kind' in part ? part.rows : [part.pieces.map(({ text }) => text).join(' ')],
    );

const AREA = { x1: 40, y1: 600, x2: 180, y2: 720 };

// The columns stand 6 apart in height, far more than a tenth of the text size of 10, so no row of
// the area is level with one beside it. The text beside comes first in `items`, so the expected
// order can't stem from the input.
test('what stands on a coloured area is read before the text beside it', () => {
  const aside = ['Kontakt', 'Ringstraße 8', '99084 Erfurt', 'Sprachen', 'Deutsch, Polnisch', 'Hobbys', 'Rudern'];
  const text = ['Lena Hartwig', 'Erzieherin', 'Gruppenleitung, Kita', '2020 – heute', 'Hort am Park', '2016 – 2020'];
  const items = [...columnAt(200, 706, text), ...columnAt(50, 700, aside)];
  expect(read(items, { strokes: [AREA] })).toEqual([...aside, ...text]);
});

// The same area, but all six names share a baseline with a number. That is more than the 70 % from
// which `findPanels` takes the rows for those of a table.
test('a coloured column of a table stays in its rows', () => {
  const names = ['Kassel', 'Fulda', 'Marburg', 'Gießen', 'Hanau', 'Korbach'];
  const items = [...columnAt(50, 700, names), ...columnAt(200, 700, ['120', '90', '85', '70', '65', '30'])];
  expect(read(items, { strokes: [AREA] })[1]).toEqual(['Fulda', '90']);
});

test('entries that stand a little above their labels make rows with them, and the boxes below make their own', () => {
  const entries = {
    Name: 'Emil Grünberg',
    Geburtsdatum: '04.09.2015',
    Straße: 'Am Bahndamm 12',
    Ort: '34212 Melsungen',
  };
  const rows = Object.entries(entries).map(([label, entry]) => [`${label}:`, entry]);
  const items = rows.flatMap(([label, entry], row) => [
    textAt(60, 740 - 28 * row, label),
    textAt(182, 742 - 28 * row, entry),
  ]);
  const ticks = ['☒ Schwimmer', '☐ Vegetarisch'];
  const below = ticks.map((tick, row) => textAt(60, 628 - 24 * row, tick));
  // Each entry has a box of its own, 18 high with a gap of 10 to the next: the first reaches from
  // 735 to 753 around the entry at 742. The ticks and the last label have no box.
  const places = rows.map((_, row) => ({ from: 735 - 28 * row, to: 753 - 28 * row }));
  const rulings = {
    ...{ width: 595, height: 842 },
    horizontal: places.flatMap(({ from, to }) => [to, from].map((at) => ({ at, from: 180, to: 430 }))),
    vertical: places.flatMap((place) => [180, 430].map((at) => ({ at, ...place }))),
  };
  const group = [textAt(60, 580, 'Gruppe:'), textAt(182, 582, 'Wölfe')];
  expect(read([...items, ...below, ...group], { rulings })).toEqual([
    ...rows,
    ...ticks.map((tick) => [tick, '']),
    ['Gruppe:', 'Wölfe'],
  ]);
});

test('so do entries above labels without a colon, where rows stand further apart than lines of text', () => {
  const rows = [
    ['Name, Vorname', 'Köhler, Lina'],
    ['PLZ Ort', '04229 Leipzig'],
    ['Telefon', '0341 5550177'],
  ];
  // Here neither rulings nor colons help. An entry stands 2.6 above its label, about a quarter of
  // the text size, while the rows are 26 apart.
  const items = rows.flatMap(([label, entry], row) => [
    textAt(60, 740 - 26 * row, label),
    textAt(200, 742.6 - 26 * row, entry),
  ]);
  expect(read(items, {})).toEqual(rows);
});
