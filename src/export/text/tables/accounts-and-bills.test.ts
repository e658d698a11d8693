/*
 * Pages of bills, statements and offers are built from texts at fixed places, sent through the
 * whole page flow, and compared as rows of cells. Most tests pass no rulings, so there the rows
 * and columns must be found from the positions alone. Places are reckoned at 5 points a letter,
 * which is how right-aligned numbers get their left edge. Baselines fall as a page goes down, and
 * their distances decide what a test is about: equal steps give no hint where a row ends, a wider
 * step looks like the end of a table.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { flowPageOf } from '../flow-page.ts';
import { type LineText, lineOf } from './text-line-fixture.ts';

type Line = [at: number, from: number, to: number];

/**
 * Parts without a kind are dropped and the rows of the others kept, so a result with one entry
 * means that the page gave exactly one table. Vertical lines cannot be passed here.
 */
const tablesOf = (items: PageTextItem[], lines: Line[] = []) =>
  flowPageOf({
    items,
    boldFonts: new Set(),
    rulings: { horizontal: lines.map(([at, from, to]) => ({ at, from, to })), vertical: [], width: 595, height: 842 },
  })
    .flat()
    .flatMap((part) => ('kind' in part ? [part.rows] : []));

/** Texts that end at the given places, but the first, which begins there. */
const rowOf = (y: number, texts: readonly string[], places: readonly number[]) =>
  lineOf(
    y,
    ...texts.flatMap((text, column): LineText[] =>
      text ? [[text, column === 0 ? places[0] : places[column] - 5 * text.length]] : [],
    ),
  );

test('an energy bill keeps its periods, though more rows below them hold only a sum', () => {
  const places = [50, 250, 310, 380, 450, 530];
  const periods = [
    ['01.01. – 31.03.', '48.112 A', '49.203 S', '1.091', '31,42', '342,79'],
    ['01.04. – 30.09.', '49.203 S', '50.870 S', '1.667', '29,87', '497,93'],
    ['01.10. – 31.12.', '50.870 S', '51.998 A', '1.128', '29,87', '336,93'],
  ];
  const sums = ['Grundpreis', 'Umsatzsteuer', 'Rechnungsbetrag', 'Abschläge', 'Guthaben', 'Neuer Abschlag'];
  const names = ['Zeitraum', 'Stand alt', 'Stand neu', 'kWh', 'ct/kWh', 'Betrag'];
  const items = [names, ...periods].flatMap((texts, row) => rowOf(700 - 18 * row, texts, places));
  // The sums go on at 628, the same 18 points below the last period at 646, so no gap separates
  // them. Six of the ten rows fill only the first and last column, and these must not decide how
  // many columns there are.
  const below = sums.flatMap((name, row) => rowOf(628 - 18 * row, [name, '', '', '', '', `${row + 1}43,99`], places));
  const [table] = tablesOf([...items, ...below]);
  expect(table.slice(1, 5)).toEqual([...periods, ['Grundpreis', '', '', '', '', '143,99']]);
  expect(table).toHaveLength(10);
});

test('the further page of a plan of payments is a table without the names of its columns', () => {
  // The first row already holds data. All four rows must come back as they are, none taken for
  // headings or lost.
  const rows = [46, 47, 48, 49].map((month, row) => [`${month}`, `01.${row + 1}0.2029`, '890,00', `41${row},68`]);
  expect(tablesOf(rows.flatMap((texts, row) => rowOf(700 - 15 * row, texts, [50, 150, 250, 350])))).toEqual([rows]);
});

test('lines below the headings of columns, and below their units, part no table', () => {
  const places = [50, 200, 260, 340, 400];
  const states = ['Bayern', 'Berlin', 'Bremen', 'Hessen'].map((state) => [
    state,
    '13 176',
    '13 248',
    '70 542',
    '24 737',
  ]);
  // "Einwohner" and "in 1000" stand between two columns that end at 200 and 260. The unit is
  // expected in the first of them, with an empty cell for the second.
  const items = [
    ...lineOf(700, ['Land', 50], ['Einwohner', 192], ['Fläche', 340]),
    ...rowOf(686, ['', '2023', '2024', 'ganz', 'Wald'], places),
    ...lineOf(672, ['in 1000', 197], ['in km²', 340]),
    ...states.flatMap((texts, row) => rowOf(654 - 14 * row, texts, places)),
  ];
  // Each line comes in two pieces, one for each pair of columns: 697 lies between the group names
  // and the years, 669 just below the units. With the full line at 667 they cut the header into
  // strips, which must still stay with the states in one table.
  const groups = [697, 669].flatMap((at): Line[] => [
    [at, 168, 262],
    [at, 308, 402],
  ]);
  const across = [712, 667, 606].map((at): Line => [at, 48, 402]);
  const [table, ...others] = tablesOf(items, [...across, ...groups]);
  expect(others).toEqual([]);
  // The last five rows are the units and the four states, which shows that the header was not cut
  // off above them.
  expect(table.slice(-5)).toEqual([['', 'in 1000', '', 'in km²', ''], ...states]);
});

test('both sides of a balance sheet begin with a heading of their own below the names', () => {
  const rows = [
    ['AKTIVA', 'EUR', 'Vorjahr', 'PASSIVA', 'EUR', 'Vorjahr'],
    ['A. Anlagevermögen', '', '', 'A. Eigenkapital', '', ''],
    ['I. Sachanlagen', '384.120', '402', 'I. Kapital', '25.000', '25'],
    ['II. Finanzanlagen', '5.000', '5', 'II. Rücklage', '50.000', '50'],
    ['B. Vorräte', '96.300', '88', 'B. Schulden', '410.420', '420'],
  ];
  // Columns 0 and 3 hold names and begin at their places; the others hold amounts and end there.
  // The right side's names begin at 290, only 30 points after the left side's last amounts end,
  // and both sides must stay in one table of six columns.
  const places = [50, 210, 260, 290, 430, 480];
  const items = rows.flatMap((texts, row) =>
    lineOf(
      700 - 15 * row,
      ...texts.flatMap((text, column): LineText[] =>
        text ? [[text, places[column] - (column % 3 === 0 ? 0 : 5 * text.length)]] : [],
      ),
    ),
  );
  expect(tablesOf(items)).toEqual([rows]);
});

test('a share belongs to the number before it, and to the name that had no room for it', () => {
  const items = [
    ...lineOf(700, ['Nährwerte', 50], ['je 100 g', 200], ['% RM* je', 280]),
    ...lineOf(689, ['Portion', 285]),
    ...['Fett', 'Zucker', 'Salz'].flatMap((name, row) =>
      lineOf(670 - 14 * row, [name, 50], [`${row + 1},4 g`, 215], [`${row + 3} %`, 305]),
    ),
  ];
  expect(tablesOf(items)[0].slice(-2)).toEqual([
    ['Zucker', '2,4 g', '4 %'],
    ['Salz', '3,4 g', '5 %'],
  ]);
  // "70 %" stands at 664, 12 points from the row above and 12 from the row below, so distance
  // cannot tell where it belongs. It has no amounts of its own and must complete the name above,
  // not become a row or join "Kaltwasser".
  const costs = [
    ...rowOf(700, ['Kostenart', 'Einheiten', 'Betrag'], [50, 280, 360]),
    ...rowOf(688, ['Grundkosten Heizung 30 %', '812,40', '384,75'], [50, 280, 360]),
    ...rowOf(676, ['Verbrauch des Warmwassers', '286,12', '263,01'], [50, 280, 360]),
    ...lineOf(664, ['70 %', 50]),
    ...rowOf(652, ['Kaltwasser', '611,90', '261,07'], [50, 280, 360]),
  ];
  expect(tablesOf(costs)[0][2]).toEqual(['Verbrauch des Warmwassers 70 %', '286,12', '263,01']);
});

test('a bill of quantities begins with the title of its first section, and a comparison of texts with its first row', () => {
  const places = [50, 90, 330, 420];
  const at = (y: number, texts: readonly string[], lefts = places) =>
    lineOf(y, ...texts.flatMap((text, column): LineText[] => (text ? [[text, lefts[column]]] : [])));
  // Two lines here lack amounts but differ: "01 Erdarbeiten" has a number of its own and stays a
  // row, filled up to four cells, while "Dicke 20 bis 30 cm" has an empty first cell and goes on
  // with the text above. All lines are 12 points apart.
  const works = [
    ['OZ', 'Leistung', 'Menge', 'GP in €'],
    ['01', 'Erdarbeiten'],
    ['01.0010', 'Oberboden abtragen, seitlich lagern,', '320,000', '912,00'],
    ['', 'Dicke 20 bis 30 cm'],
    ['01.0020', 'Baugrube ausheben', '185,500', '4.563,30'],
  ];
  const [table] = tablesOf(works.flatMap((texts, row) => at(700 - 12 * row, texts)));
  expect(table.slice(0, 3)).toEqual([
    works[0],
    ['01', 'Erdarbeiten', '', ''],
    ['01.0010', 'Oberboden abtragen, seitlich lagern, Dicke 20 bis 30 cm', '320,000', '912,00'],
  ]);
  // Seven lines must become five rows. The two without a first cell continue their neighbours
  // above, and "Zahnersatz", right below the headings, must not be drawn into them. "Beitrag"
  // stays a row though its last cell is missing.
  const cover = [
    ['Baustein', 'Was ist versichert?', 'Grenze', 'Wartezeit'],
    ['Zahnersatz', '90 % der Kosten für Kronen und Prothesen', '2.000 €', '8 Monate'],
    ['', 'einschließlich der Vorleistung der Kasse'],
    ['Prophylaxe', 'Zahnreinigung, zweimal im Jahr', '180 €', 'keine'],
    ['Spange', 'für Kinder bis 18 Jahre, wenn die Kasse', '3.000 €', '8 Monate'],
    ['', 'nicht leistet'],
    ['Beitrag', 'bei Eintritt mit 35 Jahren', '24,90 €'],
  ];
  const [texts] = tablesOf(cover.flatMap((row, index) => at(700 - 12 * index, row, [50, 120, 350, 420])));
  expect(texts.map(([first]) => first)).toEqual(['Baustein', 'Zahnersatz', 'Prophylaxe', 'Spange', 'Beitrag']);
});

test('a sum that its cell was too narrow for keeps its last digits', () => {
  const places = [50, 280, 360];
  // The "2" ends at 360 like the sums and stands 12 points below the last one, while rows are 15
  // apart. It is joined without a blank, unlike a wrapped word: 1.384,75 and 261,07 make 1.645,82.
  const items = [
    ...rowOf(700, ['Kostenart', 'Einheiten', 'Betrag'], places),
    ...rowOf(685, ['Heizung', '812,40', '1.384,75'], places),
    ...rowOf(670, ['Kaltwasser', '611,90', '261,07'], places),
    ...rowOf(655, ['Summe', '', '1.645,8'], places),
    ...lineOf(643, ['2', 355]),
  ];
  expect(tablesOf(items)[0].at(-1)).toEqual(['Summe', '', '1.645,82']);
});

test('prices and rates close beside each other stay apart where the names of many sums run over both', () => {
  const rows = [
    ['Pos', 'Leistung', 'Menge', 'Preis', 'USt', 'Gesamt'],
    ['', '', '', 'Übertrag', '', '1.674,72'],
    ['7', 'Estrich', '250 m', '7,95', '7 %', '1.987,50'],
    ['8', 'Abbruch', '12 Std', '64,90', '19 %', '778,80'],
    ['', '', '', 'Summe netto', '', '4.441,02'],
    ['', '', '', 'zzgl. MwSt.', '', '605,29'],
    ['', '', '', 'Rechnungsbetrag', '', '5.046,31'],
  ];
  // The names of the sums end with the rates.
  const ends = [65, 120, 330, 400, 427.5, 500];
  // Rows without a position number move their fourth text from the end at 400 to 427.5; the total
  // stays at 500. "Rechnungsbetrag" then runs from 352.5 to 427.5, across both prices and rates,
  // while "64,90" ends at 400 and "19 %" begins at 407.5. Those 7.5 points must still part two
  // columns, with the name in the first of them.
  const items = rows.flatMap((texts, row) =>
    lineOf(
      700 - 15 * row,
      ...texts.flatMap((text, column): LineText[] =>
        text
          ? [[text, column < 2 ? [50, 80][column] : ends[texts[0] ? column : Math.max(column, 4)] - 5 * text.length]]
          : [],
      ),
    ),
  );
  expect(tablesOf(items)).toEqual([rows]);
});

test('an offer is one table where quantities stand beside the first line of a text, and amounts beside the last', () => {
  const offer = [
    ['Pos', 'Menge', 'Einheit', ['Leistung'], 'EP', 'GP'],
    ['1', '8,00', 'Stück', ['Fenster ausbauen'], '45,00', '360,00'],
    ['2', '4,00', 'm²', ['Wände grundieren und', 'zweimal streichen'], '12,30', '49,20'],
    ['3', '2,50', 'm²', ['Fliesen im Dünnbett', 'verlegen, Verfugung', 'zementgrau'], '62,90', '157,25'],
    ['4', '6,00', 'Std', ['Stunden nach Aufwand', 'des Gesellen'], '58,50', '351,00'],
  ] as const;
  // The top of the next row, lowered by each pass, so the rows must be laid out in order. A text
  // of three lines takes 44 points; its amounts at y + 20 are then 24 below its top, beside the
  // last line. Lines of a text are 12 apart, rows 20.
  let y = 700;
  const items = offer.flatMap(([item, quantity, unit, text, price, amount]) => {
    const top = y;
    y -= 12 * text.length + 8;
    return [
      ...lineOf(top, [item, 50], [quantity, 120 - 5 * quantity.length], [unit, 135]),
      ...text.flatMap((line, index) => lineOf(top - 12 * index, [line, 190])),
      ...lineOf(y + 20, [price, 370 - 5 * price.length], [amount, 440 - 5 * amount.length]),
    ];
  });
  // The lines of each text are joined with blanks, so quantities and amounts from different
  // baselines must meet in one row.
  expect(tablesOf(items)).toEqual([offer.map((row) => row.map((cell) => [cell].flat().join(' ')))]);
});

test.each([
  ['two deductions', 'Kantine', '61,50-', 4],
  ['a text of two lines beside one number', 'und Zulage', '', 3],
])('a pay slip with lines only around its columns holds %s', (_, name, amount, count) => {
  const items = [
    ...lineOf(706, ['Abzüge', 55], ['Betrag', 255]),
    ...lineOf(688, ['Überweisung', 55], ['40,00-', 255]),
    ...lineOf(676, ...[name, amount].flatMap((text, column): LineText[] => (text ? [[text, 55 + 200 * column]] : []))),
    ...lineOf(656, ['Auszahlung', 55], ['2.577,98', 255]),
  ];
  // The lines make only three strips, and the one from 700 to 670 holds both baselines, 688 and
  // 676. Whether it is one row or two must follow from the second number: with "61,50-" the table
  // has four rows, without it the text is joined and three remain.
  const horizontal = [720, 700, 670, 650].map((at) => ({ at, from: 50, to: 350 }));
  const vertical = [50, 250, 350].map((at) => ({ at, from: 650, to: 720 }));
  // Called directly, since the vertical lines at the edges of the columns are needed too.
  const parts = flowPageOf({ items, boldFonts: new Set(), rulings: { horizontal, vertical, width: 595, height: 842 } });
  const [table] = parts.flat().flatMap((part) => ('kind' in part ? [part.rows] : []));
  expect(table).toHaveLength(count);
  expect(table.slice(1, -1).flat()).toEqual(
    amount ? ['Überweisung', '40,00-', name, amount] : [`Überweisung ${name}`, '40,00-'],
  );
});

test('a statement keeps its closing balance below a gap, though a blank parts the sign from the amount', () => {
  const places = [50, 130, 460, 540];
  const rows = [
    ['Buchung', 'Vorgang', 'Soll', 'Haben'],
    ['02.01.', 'Dauerauftrag Heimkosten', '- 1.120,00', ''],
    ['03.01.', 'Rente', '', '+ 1.284,33'],
    ['06.01.', 'Lastschrift Zuzahlung', '- 10,00', ''],
    ['31.01.', 'Abschluss', '- 4,95', ''],
    ['', 'Kontostand 31.01.', '', '+ 2.374,93'],
  ];
  // The closing balance stands at 600, 40 points below the row before it, where the others are 15
  // apart. It must neither be left out nor begin a table of its own.
  const items = rows.flatMap((texts, row) =>
    lineOf(
      row === 5 ? 600 : 700 - 15 * row,
      ...texts.flatMap((text, column): LineText[] =>
        text ? [[text, column < 2 ? places[column] : places[column] - 5 * text.length]] : [],
      ),
    ),
  );
  expect(tablesOf(items)).toEqual([rows]);
});
