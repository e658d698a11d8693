/*
 * Checks which rows and cells `flowPageOf` makes of texts set at given places on a page for which
 * no ruled lines are passed. Heights and left edges go through `lineOf`, `tablesOf` hands the
 * resulting items to `flowPageOf`, and the cells that come back are compared as plain strings.
 * Heights fall down the page. The distances between lines and texts are the real input here, so
 * moving one number of a fixture can change what its test asks. The tests share helpers but no
 * state.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../flow-page.ts';
import { type LineText, lineOf } from './text-line-fixture.ts';

/**
 * Parts without a `kind` are dropped, and of the others just the rows are kept. If no table is
 * found the list is empty, so a test that goes on from `[0]` fails by throwing instead of by a
 * comparison.
 */
const tablesOf = (items: ReturnType<typeof lineOf>) =>
  flowPageOf({ items, boldFonts: new Set() })
    .flat()
    .flatMap((part) => ('kind' in part ? [part.rows] : []));

/** Numbers at the right of their columns, as sheets set them. */
const amounts = (...texts: string[]): LineText[] =>
  texts.map((text, index) => [text, 330 + 80 * index - 5 * text.length]);

test('the first row of a sheet begins with the lines above its amounts, also where its writer broke them', () => {
  // The broken text stands at 684 and 674 without a number or amounts, which come with its last
  // line at 664. Steps are 10 inside this row and 13 between the rows.
  const items = [
    ...lineOf(700, ['Pos.', 50], ['Leistung', 90], ...amounts('Menge', 'Preis')),
    ...lineOf(684, ['Fensterbank liefern und', 90]),
    ...lineOf(674, ['einbauen', 90]),
    ...lineOf(664, ['01', 50], ['Tiefe 25 cm', 90], ...amounts('3', '21,03')),
    ...lineOf(651, ['02', 50], ['Innenputz herstellen', 90], ...amounts('48', '22,82')),
    ...lineOf(638, ['03', 50], ['Baustelle einrichten', 90], ...amounts('1', '46,31')),
  ];
  expect(tablesOf(items)).toEqual([
    [
      ['Pos.', 'Leistung', 'Menge', 'Preis'],
      ['01', 'Fensterbank liefern und einbauen Tiefe 25 cm', '3', '21,03'],
      ['02', 'Innenputz herstellen', '48', '22,82'],
      ['03', 'Baustelle einrichten', '1', '46,31'],
    ],
  ]);
});

test('the title of a sheet in the cell above the first name is no part of that', () => {
  // The title is 13 above the names, the same step as between the rows, and shares their left edge
  // of 50, so neither distance nor edge parts it from `Wert`.
  const items = [
    ...lineOf(700, ['Patient: Max Muster, geb. 1970', 50]),
    ...lineOf(687, ['Wert', 50], ...amounts('Ergebnis', 'Vorwert')),
    ...lineOf(674, ['Leukozyten', 50], ...amounts('47,5', '3,9')),
    ...lineOf(661, ['Kreatinin', 50], ...amounts('60,3', '1,2')),
    ...lineOf(648, ['Cholesterin', 50], ...amounts('169,3', '200')),
  ];
  expect(tablesOf(items)[0][0]).toEqual(['Wert', 'Ergebnis', 'Vorwert']);
});

test('lines that a typesetter stretched stay one text, also with numbers and the wider blank behind a comma', () => {
  const article = (y: number, number: string, words: LineText[], ...prices: string[]) =>
    lineOf(y, [number, 50], ...words, ...amounts(...prices));
  // Counted at 5 units a letter, as in `amounts`, the blanks are 8 wide, but 10 behind the comma:
  // `weiß,` runs from 128 to 153 and `310` starts at 163. None of them may open a new column.
  const glue: LineText[] = [
    ['Kleber', 90],
    ['weiß,', 128],
    ['310', 163],
    ['ml', 186],
    ['Kar-', 204],
  ];
  // All lines are 12 apart, so distance cannot show that `tusche` continues the line above; it
  // merely lacks a number and prices. Joining it also has to drop the hyphen of `Kar-`.
  const items = [
    ...article(700, 'Nr.', [['Bezeichnung', 90]], 'Netto', 'Brutto'),
    ...[688, 664, 640].flatMap((y) => [
      ...article(y, '4711', glue, '14,02', '16,69'),
      ...lineOf(y - 12, ['tusche', 90]),
    ]),
    ...article(616, '4712', [['Lochband aus Stahl', 90]], '37,59', '44,73'),
    ...article(604, '4713', [['Dübel aus Holz rund', 90]], '16,14', '19,21'),
  ];
  expect(tablesOf(items)[0][1]).toEqual(['4711', 'Kleber weiß, 310 ml Kartusche', '14,02', '16,69']);
});

/** Texts in columns of one width; an empty one leaves its cell free. */
const row = (y: number, width: number, ...texts: string[]) =>
  lineOf(y, ...texts.flatMap((text, index): LineText[] => (text ? [[text, 50 + width * index]] : [])));

test('what is left out again in the next row is no further line of the row above', () => {
  // The text at 652 continues `Beratung` in its last column alone. `Ersatzteile` fills all four
  // columns and so does the row below it, at the same step of 12, yet the two must not be joined.
  const items = [
    ...row(700, 130, 'Leistung', 'Basis', 'Plus', 'Komplett'),
    ...row(688, 130, 'Reparatur', 'inklusive', 'inklusive', 'nicht enthalten'),
    ...row(676, 130, 'Ersatzteile', 'nicht enthalten', 'nicht enthalten', 'nicht enthalten'),
    ...row(664, 130, 'Beratung', 'nicht enthalten', 'nicht enthalten', 'Der Betrieb wartet die'),
    ...row(652, 130, '', '', '', 'Anlage einmal im Jahr.'),
    ...row(640, 130, 'Unterlagen der', 'telefonisch von 8 bis', 'telefonisch von 8 bis', 'nicht enthalten'),
    ...row(628, 130, 'Arbeiten', '18 Uhr', '18 Uhr'),
    ...row(616, 130, 'Preis', '19,90 €', '34,50 €', '59,00 €'),
  ];
  expect(tablesOf(items)[0].slice(2, 4)).toEqual([
    ['Ersatzteile', 'nicht enthalten', 'nicht enthalten', 'nicht enthalten'],
    ['Beratung', 'nicht enthalten', 'nicht enthalten', 'Der Betrieb wartet die Anlage einmal im Jahr.'],
  ]);
});

test('the first row of a rota keeps its name and its free days', () => {
  // `Becker` fills five of nine cells. The four free ones have to come back as empty strings, or
  // his later days would move to the left.
  const items = [
    ...row(700, 45, 'Name', 'Mo 1.', 'Di 2.', 'Mi 3.', 'Do 4.', 'Fr 5.', 'Sa 6.', 'So 7.', 'Std.'),
    ...row(688, 45, 'Becker', '', 'F', '', 'frei', '', '', 'F', '57,8'),
    ...row(676, 45, 'Groß', 'S', 'S', '', 'U', 'F', 'frei', 'N', '43,1'),
    ...row(664, 45, 'Hübner', 'N', 'S', 'N', 'U', 'N', 'F', 'N', '31,3'),
    ...row(652, 45, 'Kern', 'N', '', 'N', 'N', 'F', 'F', 'S', '68,2'),
  ];
  expect(tablesOf(items)[0].slice(0, 2)).toEqual([
    ['Name', 'Mo 1.', 'Di 2.', 'Mi 3.', 'Do 4.', 'Fr 5.', 'Sa 6.', 'So 7.', 'Std.'],
    ['Becker', '', 'F', '', 'frei', '', '', 'F', '57,8'],
  ]);
});

test('names over a number and its price stand above both, however close the rows are', () => {
  const months = ['Januar', 'Februar', 'März'].flatMap((month, index) =>
    lineOf(674 - 13 * index, [month, 50], ...amounts('383', '44,25', '604')),
  );
  // `Strom` begins at 342, between `kWh` at 315 and `€` at 405, so it stands squarely over
  // neither. The last prices come from calls of their own at the heights of the months; 540 is
  // where `amounts` would put them: 330 + 240 − 30.
  const items = [
    ...lineOf(700, ['Monat', 50], ['Strom', 342], ['Gas', 507]),
    ...lineOf(687, ...amounts('kWh', '€', 'kWh', '€')),
    ...months,
    ...[674, 661, 648].flatMap((y) => lineOf(y, ['233,12', 540])),
  ];
  expect(tablesOf(items)[0].slice(0, 2)).toEqual([
    ['Monat', 'Strom', '', 'Gas', ''],
    ['', 'kWh', '€', 'kWh', '€'],
  ]);
});

test.each([
  ['begin', 0, 0],
  ['end', 5, 75],
])('names over units that differ stand above their own, also where they %s with one of them', (_, letter, shift) => {
  // Three names lie 150 apart and six units 75 apart. With `letter` 0 texts begin at these places,
  // so `Strom` and the first `kWh` share 130. With `letter` 5 they end there, and the shift of 75
  // makes `Strom` end at 205, together with the first `€`.
  const cells = (...texts: string[]): LineText[] =>
    texts.map((text, index) => [text, 130 + (450 / texts.length) * index - letter * text.length]);
  const items = [
    ...lineOf(700, ['Jahr', 50], ...cells('Strom', 'Wärme', 'Wasser').map(([text, x]): LineText => [text, x + shift])),
    ...lineOf(686, ...cells('kWh', '€', 'kWh', '€', 'm³', '€')),
    ...[2023, 2024, 2025, 2026].flatMap((year, index) =>
      lineOf(672 - 14 * index, [`${year}`, 50], ...cells('214,17', '501,37', '376,85', '301,58', '377,32', '225,07')),
    ),
  ];
  // Both cases expect the same cells: a name goes to the left column of its pair even where it
  // stands above the right one.
  expect(tablesOf(items)[0].slice(0, 2)).toEqual([
    ['Jahr', 'Strom', '', 'Wärme', '', 'Wasser', ''],
    ['', 'kWh', '€', 'kWh', '€', 'm³', '€'],
  ]);
});

test('numbers go on below where their cells were too narrow for them', () => {
  // Rows are 16 apart, the continuation just 12 below its row. Its parts are joined without a
  // blank, so `12.75` and `9` give `12.759`.
  const items = [
    ...row(700, 90, 'Alter', 'Anzahl', 'Wandel', 'Betrag'),
    ...row(684, 90, 'Kinder', '14.719', '– 5,1', '4,30'),
    ...row(668, 90, 'Jugend', '13.682', '0,7', '6,10'),
    ...row(652, 90, 'Eltern', '12.75', '–', '2,30'),
    ...row(640, 90, '', '9', '11,0'),
    ...row(624, 90, 'Ältere', '4.827', '2,4', '1,70'),
  ];
  expect(tablesOf(items)[0][3]).toEqual(['Eltern', '12.759', '–11,0', '2,30']);
});

test('the only date on a further page of a list keeps its column', () => {
  // Without a date the line starts with the room at 94. At 5 units a letter the date would end at
  // 90, just 4 before the room, and still needs its own column, empty in the other rows.
  const event = (y: number, room: string, time: string, course: string, date?: string) =>
    lineOf(y, ...(date ? [[date, 50] as LineText] : []), [room, 94], [time, 150], [course, 200]);
  const items = [
    ...event(700, 'B 385', '14.15', 'Yoga am Morgen'),
    ...event(688, 'C 482', '08.15', 'Erste Hilfe'),
    ...event(676, 'A 842', '12.15', 'Gitarre', '09.11.26'),
    ...event(664, 'B 658', '16.15', 'Englisch'),
    ...event(652, 'C 117', '09.15', 'Gitarre'),
    ...event(640, 'A 230', '10.15', 'Englisch'),
  ];
  expect(tablesOf(items)[0].slice(1, 3)).toEqual([
    ['', 'C 482', '08.15', 'Erste Hilfe'],
    ['09.11.26', 'A 842', '12.15', 'Gitarre'],
  ]);
});
