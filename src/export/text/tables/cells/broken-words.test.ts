/*
 * Checks where the two lines of a cell are joined with a blank and where without one. Two tests
 * draw a ruled table through `read`, which gives back the first column; the other two have no
 * rulings, so that only the texts show how wide a column is. Letters are 5 points wide, which
 * makes the room left in a line easy to count.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../../../../pdf/text/page-text-items.ts';
import { flowPageOf } from '../../flow-page.ts';
import { type LineText, lineOf } from '../text-line-fixture.ts';

/** In each row, a cell with room for nine letters (of 5 points) and a bit, beside a wide one. */
const [TOP, ROW, PITCH] = [700, 40, 12];

const read = (cells: readonly (readonly string[])[], endBlank?: number) => {
  const items = cells.flatMap((lines, row): PageTextItem[] =>
    lines.flatMap((line, index) => {
      const y = TOP - row * ROW - 12 - index * PITCH;
      const texts: LineText[] =
        index === 0
          ? [
              [line, 53],
              ['Pantoprazol am Abend', 108],
            ]
          : [[line, 53]];
      // A blank at the end of a string marks a line whose blank the program draws; its width goes
      // into `endBlank` and not into the text.
      return lineOf(y, ...texts).map((item) => (item.str.endsWith(' ') ? withBlank(item, endBlank) : item));
    }),
  );
  const [bottom, xs] = [TOP - cells.length * ROW, [50, 105, 300]];
  // The extra `null` gives the line below the last row.
  const rulings = {
    horizontal: [...cells, null].map((_, row) => ({ at: TOP - row * ROW, from: 50, to: 300 })),
    vertical: xs.map((at) => ({ at, from: bottom, to: TOP })),
    ...{ width: 595, height: 842 },
  };
  const [table] = flowPageOf({ items, rulings, boldFonts: new Set() }).flat();
  return 'kind' in table ? table.rows.map(([text]) => text) : [];
};

/** As the engine gives the line: without the blank at its end. */
function withBlank(item: PageTextItem, endBlank: number | undefined): PageTextItem {
  // Measured anew without the blank, since the right edge of the item must meet that of its line
  // for `endBlank` to be found.
  const [{ letterStops, width, str }] = lineOf(0, [item.str.trimEnd(), 0]);
  return { ...item, str, width, letterStops, endBlank };
}

test('words and amounts that a cell breaks become whole, and those that just fit into it keep their blank', () => {
  // Nine letters end at 98 in a cell that ends at 105; less a margin of 3, 4 points are free, too
  // few for another letter. "Rechnung" has eight and leaves 9, so "en" could have begun there and
  // stays apart. "Pantoprazol" is whole because the wide cell holds that word, and "Buchstabe"
  // keeps its blank because two different letters follow it.
  const cases: [string[], string][] = [
    [['nachgezog', 'en'], 'nachgezogen'],
    [['Abrechnun', 'gszeit'], 'Abrechnungszeit'],
    [['Pantopraz', 'ol früh'], 'Pantoprazol früh'],
    [['12.345,67', '0'], '12.345,67 0'],
    [['123.456,5', '0'], '123.456,50'],
    [['Verbrauch', 'kWh'], 'Verbrauch kWh'],
    [['Rechnung', 'en'], 'Rechnung en'],
    [['Schwärzen', 'vormerken'], 'Schwärzen vormerken'],
    [['Zahlungen', 'an'], 'Zahlungen an'],
    [['Auflösung', 'dpi'], 'Auflösung dpi'],
    [['Datenrate', 'kbit/s'], 'Datenrate kbit/s'],
    [['Stückzahl', 'n'], 'Stückzahl n'],
    [['Teilmenge', 'n'], 'Teilmenge n'],
    [['Zielgröße', 'e'], 'Zielgröße e'],
    [['gestriche', 'n'], 'gestrichen'],
    [['Leistunge', 'n'], 'Leistungen'],
    [['Baustelle', 'n'], 'Baustellen'],
    [['Buchstabe', 'd'], 'Buchstabe d'],
    [['Buchstabe', 'e'], 'Buchstabe e'],
    [['Haftpflic', 'ht'], 'Haftpflicht'],
    [['Betriebsp', 'flicht'], 'Betriebspflicht'],
    [['Hausversi', 'cherung'], 'Hausversicherung'],
    [['Sanierung', 'gelungen'], 'Sanierung gelungen'],
    [['Firmenlkw', 'grau'], 'Firmenlkw grau'],
  ];
  expect(read(cases.map(([lines]) => lines))).toEqual(cases.map(([, text]) => text));
});

test('where the program draws the blanks at line ends, a full line without one ends within a word', () => {
  // Three drawn blanks are the fewest from which `drawnBlank` takes a width.
  const wrapped = [
    ['Konto ', 'des'],
    ['Datum ', 'der'],
    ['Summe ', 'aller'],
  ];
  const lines = [...wrapped, ['Kostenvor', 'anschlag']];
  const texts = ['Konto des', 'Datum der', 'Summe aller'];
  // The 4 free points are 0.4 of a text size of 10: a blank of 0.25 would have fitted, so its
  // absence shows a broken word. Without known blanks, nothing in "anschlag" tells that it is a
  // rest.
  expect(read(lines, 0.25)).toEqual([...texts, 'Kostenvoranschlag']);
  expect(read(lines)).toEqual([...texts, 'Kostenvor anschlag']);
  // Here the blank would not have fitted into the line either.
  expect(read(lines, 0.5)).toEqual([...texts, 'Kostenvor anschlag']);
});

test('a word broken in the first column of a table without lines is whole', () => {
  const amounts = (y: number, ...texts: string[]): PageTextItem[] =>
    texts.flatMap((text, index) => lineOf(y, [text, 160 + 60 * index - 5 * text.length]));
  // Lines are 12 points apart throughout, so the distance doesn't show which belong together.
  // "Segmenterge" and "Abschreibun" are as long as "Eigenmittel" and fill the column; "Umsatz"
  // leaves 25 points free and keeps its blank.
  const items = [
    ...lineOf(700, ['Mio. €', 50]),
    ...amounts(700, '2025', '2024'),
    ...[
      ['Segmenterge', 'bnis'],
      ['Abschreibun', 'gen'],
      ['Umsatz', 'netto'],
    ].flatMap(([name, rest], index) => [
      ...lineOf(686 - 24 * index, [name, 50]),
      ...amounts(686 - 24 * index, '533,7', '836,2'),
      ...lineOf(674 - 24 * index, [rest, 50]),
    ]),
    ...lineOf(614, ['Eigenmittel', 50]),
    ...amounts(614, '97,4', '2,9'),
  ];
  const [table] = flowPageOf({ items, boldFonts: new Set() }).flat();
  expect('kind' in table && table.rows.map(([name]) => name)).toEqual([
    'Mio. €',
    'Segmentergebnis',
    'Abschreibungen',
    'Umsatz netto',
    'Eigenmittel',
  ]);
});

test('where columns are too narrow for their words, these are whole also in the names of columns', () => {
  // Columns of nine letters.
  const lines = [
    ['Leistung', 'Einzelpre', 'Bemerkung'],
    ['', 'is', ''],
    ['Malerarbe', '120,00', 'Treppenha'],
    ['iten', '', 'us'],
    ['Grundrein', '80,00', 'Keller'],
    ['igung', '', ''],
    ['Bodenbelä', '19,50', 'Wohnung'],
    ['ge', '', ''],
    ['Reparatur', '45,00', 'Werkstatt'],
    ['innen', '', 'und Büro'],
  ];
  const items = lines.flatMap((texts, index) =>
    lineOf(700 - 12 * index, ...texts.flatMap((text, column): LineText[] => (text ? [[text, 50 + 60 * column]] : []))),
  );
  const [table] = flowPageOf({ items, boldFonts: new Set() }).flat();
  expect('kind' in table && table.rows).toEqual([
    ['Leistung', 'Einzelpreis', 'Bemerkung'],
    ['Malerarbeiten', '120,00', 'Treppenhaus'],
    ['Grundreinigung', '80,00', 'Keller'],
    ['Bodenbeläge', '19,50', 'Wohnung'],
    ['Reparatur innen', '45,00', 'Werkstatt und Büro'],
  ]);
});
