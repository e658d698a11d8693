/*
 * Checks which texts of a page are put together as tables and which stay running text. Each test
 * places texts with `lineOf`, by a height and the left edge of each text, passes them to
 * `flowPageOf`, mostly through `read`, and compares the parts that come back. Heights grow upwards
 * as in PDF, so the line with the largest one is the topmost. The coordinates are the real input:
 * moving one by a few points can turn a case into a different one. The tests keep no state between
 * them.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { flowPageOf } from '../flow-page.ts';
import { type LineText, lineOf } from './text-line-fixture.ts';

/**
 * A portrait A4 page in points without a single ruling. Tests spread it and replace `horizontal`,
 * so the shared object itself stays as it is.
 */
const NO_LINES = { horizontal: [], vertical: [], width: 595, height: 842 };

/**
 * Flattens the columns of the page into one list of parts, in reading order. A table becomes its
 * rows of cells, any other part one string of its pieces joined by spaces, so `typeof part` tells
 * them apart. Each of `heights` draws a horizontal line from 45 to 305, whatever the width of the
 * items. Column borders and `headerRows` are lost here; tests that need them call `flowPageOf`
 * directly.
 */
const read = (items: PageTextItem[], heights: number[] = []) =>
  flowPageOf({
    items,
    rulings: { ...NO_LINES, horizontal: heights.map((at) => ({ at, from: 45, to: 305 })) },
    boldFonts: new Set(),
  })
    .flat()
    .map((part) => ('kind' in part ? part.rows : part.pieces.map(({ text }) => text).join(' ')));

// All lines are 12 apart, so spacing cannot show where a row ends. The first column does: 676 has
// no text at 50 and goes on with the row of 688, which gives "Steigt in den beiden ersten Jahren".
test('short names beside long texts make rows, without room between these and where two texts nearly touch', () => {
  const items = [
    ...lineOf(700, ['Merkmal der Wahl', 50], ['Erster Weg', 160], ['Zweiter Weg', 300]),
    ...lineOf(688, ['Aufwand der Ämter', 50], ['Steigt in den beiden', 160], ['Bleibt in allen', 300]),
    ...lineOf(676, ['ersten Jahren', 160], ['Ländern gleich', 300]),
    ...lineOf(664, ['Wirkung am Markt', 50], ['Zeigt sich erst nach', 160], ['Gering', 300]),
    ...lineOf(652, ['einigen Monaten', 160]),
    ...lineOf(640, ['Kosten des Betriebs', 50], ['Sinken für alle', 160], ['Steigen für kleine', 300]),
    ...lineOf(628, ['großen Betriebe', 160], ['Betriebe deutlich', 300]),
    ...lineOf(616, ['Folgen für Kunden', 50], ['Gering', 160], ['Keine oder geringe', 300]),
  ];
  const [table] = read(items);
  expect(table.slice(0, 4)).toEqual([
    ['Merkmal der Wahl', 'Erster Weg', 'Zweiter Weg'],
    ['Aufwand der Ämter', 'Steigt in den beiden ersten Jahren', 'Bleibt in allen Ländern gleich'],
    ['Wirkung am Markt', 'Zeigt sich erst nach einigen Monaten', 'Gering'],
    ['Kosten des Betriebs', 'Sinken für alle großen Betriebe', 'Steigen für kleine Betriebe deutlich'],
  ]);
});

// The header stands over the number columns only, so its first cell must come out empty, and the
// row names A and B are the same letters as the column names.
test('a table whose rows are named by letters is one', () => {
  const rows = ['A', 'B'].map((name, index) => lineOf(700 - 12 * index, [name, 50], ['12', 100], ['7', 150]));
  expect(read([...lineOf(712, ['A', 100], ['B', 150]), ...rows.flat()])).toEqual([
    [
      ['', 'A', 'B'],
      ['A', '12', '7'],
      ['B', '12', '7'],
    ],
  ]);
});

test('the weeks of a calendar are rows of a table', () => {
  // Week 0 gives 1 to 7 and week 3 gives 22 to 28, so each row below the names of the days
  // consists of numbers alone, with no text to name it.
  const weeks = [0, 1, 2, 3].map((week) => [1, 2, 3, 4, 5, 6, 7].map((day) => String(7 * week + day)));
  const rows = [['Mo', 'Di', 'Mi', 'Do', 'Fr', 'Sa', 'So'], ...weeks];
  const items = rows.flatMap((row, y) => lineOf(700 - 12 * y, ...row.map((text, x): LineText => [text, 50 + 30 * x])));
  expect(read(items)).toEqual([rows]);
});

// Number, title and page line up at 50, 100 and 500 like three columns, yet each line has to come
// back as one string.
test('numbered chapters with their pages are no table', () => {
  const chapters = [
    ['1', 'Einleitung', '3'],
    ['1.1', 'Ziele', '3'],
    ['1.2', 'Vorgehen', '5'],
    ['2', 'Ergebnisse', '8'],
  ];
  const items = chapters.flatMap(([number, title, page], index) =>
    lineOf(700 - 12 * index, [number, 50], [title, 100], [page, 500]),
  );
  expect(read(items)[0]).toBe('1 Einleitung 3');
});

// "Ofen" has one number among three values, so a count of numbers alone would take it for a second
// line of names. It must stay a row of its own, not be merged into the one above.
test('a first row in which most numbers are missing is none of names', () => {
  const items = [
    ...lineOf(700, ['Quelle', 50], ['Blei', 150], ['Zink', 200], ['Ruß', 250]),
    ...lineOf(688, ['Ofen', 50], ['12', 150], ['ND', 200], ['ND', 250]),
    ...lineOf(676, ['Kessel', 50], ['2.6E-06', 150], ['ND', 200], ['ND', 250]),
  ];
  expect(read(items)).toEqual([
    [
      ['Quelle', 'Blei', 'Zink', 'Ruß'],
      ['Ofen', '12', 'ND', 'ND'],
      ['Kessel', '2.6E-06', 'ND', 'ND'],
    ],
  ]);
});

test('a heading over the whole table is a part of it below its upper line, and above that its title', () => {
  const items = [
    ...lineOf(700, ['Betriebe im Jahr 2023', 123]),
    ...lineOf(688, ['Land', 50], ['Anzahl', 150], ['Umsatz', 270]),
    ...lineOf(676, ['Bayern', 50], ['120', 165], ['4.500', 275]),
    ...lineOf(664, ['Sachsen', 50], ['80', 170], ['3.100', 275]),
  ];
  // The line at 712 runs above the title at 700 and takes it into the table; 684 runs below the
  // column names and 660 below the last row. Without 712 the topmost line is below the title,
  // which then comes first as a string.
  const [first] = read(items, [712, 684, 660]);
  expect(first[0]).toEqual(['Betriebe im Jahr 2023', '', '']);
  expect(read(items, [684, 660])[0]).toBe('Betriebe im Jahr 2023');
});

test('tables with other columns that stand beside each other are two', () => {
  const rows = [
    ['Alter', '2022', '2023', 'Grund', 'Anteil'],
    ['15–24', '12,5', '13,1', 'Keine Zeit', '41,0'],
    ['25–44', '22,5', '23,1', 'Zu teuer', '29,5'],
    ['45–64', '32,5', '33,1', 'Zu weit weg', '12,5'],
  ];
  // The columns start at 50, 90, 125, 220 and 285. The wide step from 125 to 220 parts the two
  // tables, though their rows share the same four heights.
  const items = rows.flatMap((row, y) =>
    lineOf(700 - 12 * y, ...row.map((text, x): LineText => [text, [50, 90, 125, 220, 285][x]])),
  );
  expect(read(items)).toEqual([rows.map((row) => row.slice(0, 3)), rows.map((row) => row.slice(3))]);
});

// The text begins at 684, while its date and amount stand at 674 beside its second line. Lines of
// one entry are 10 apart and entries 16, so 684 belongs to the row below it, not to the header
// above. The second line is itself a date, and still must not count as the start of something new.
test('a row beside the last line of its text goes on with it, though that line is a date', () => {
  const items = [
    ...lineOf(700, ['Tag', 50], ['Vorgang', 100], ['Betrag', 300]),
    ...lineOf(684, ['Kartenzahlung Markt Ulm', 100]),
    ...lineOf(674, ['04.03.', 50], ['04.03.2024', 100], ['12,50', 305]),
    ...lineOf(658, ['06.03.', 50], ['Miete', 100], ['800,00', 300]),
    ...lineOf(642, ['Kartenzahlung Markt Ulm', 100]),
    ...lineOf(632, ['08.03.', 50], ['08.03.2024', 100], ['7,10', 310]),
    ...lineOf(616, ['09.03.', 50], ['Strom', 100], ['64,00', 305]),
  ];
  const [table] = read(items);
  expect(table[1]).toEqual(['04.03.', 'Kartenzahlung Markt Ulm 04.03.2024', '12,50']);
});

// Neither line holds times, and both stand above the first station, so they could pass for one
// header of two lines. Each has its own name at 50, which keeps "4711" and "Mo-Fr" in separate
// cells.
test('the numbers of trains and their days are two rows', () => {
  const items = [
    ...lineOf(700, ['Zug', 50], ['4711', 202], ['4713', 252], ['4715', 302]),
    ...lineOf(688, ['Tage', 50], ['Mo-Fr', 200], ['Sa', 257], ['Mo-Fr', 300]),
    ...lineOf(676, ['Ravensburg', 50], ['6:03', 202], ['7:03', 252], ['8:03', 302]),
    ...lineOf(664, ['Meckenbeuren', 50], ['6:15', 202], ['7:15', 252], ['8:15', 302]),
    ...lineOf(652, ['Ulm', 50], ['7:03', 202], ['8:03', 252], ['9:03', 302]),
  ];
  const [table] = read(items);
  expect(table.slice(0, 2)).toEqual([
    ['Zug', '4711', '4713', '4715'],
    ['Tage', 'Mo-Fr', 'Sa', 'Mo-Fr'],
  ]);
});

test('counted items keep the column of their numbers where both columns have a name', () => {
  // Builds the same three rows under different headings, so that only the names and their left
  // edges decide whether "1 Rohr" is split.
  const rowsOf = (...names: LineText[]) =>
    [
      names,
      [
        ['1 Rohr', 65],
        ['12', 200],
      ],
      [
        ['2 Bogen', 65],
        ['30', 200],
      ],
      [
        ['3 Ventil', 65],
        ['7', 205],
      ],
    ].flatMap((texts, y) => lineOf(700 - 12 * y, ...(texts as LineText[])));
  // "Pos Artikel" holds a name for the number and one for the item, so "1" and "Rohr" become two
  // cells. With "Artikel" alone, starting at 65 just like the items, there is no name for a column
  // of numbers and "1 Rohr" stays whole.
  expect(read(rowsOf(['Pos Artikel', 55], ['Menge', 185]))[0][1]).toEqual(['1', 'Rohr', '12']);
  expect(read(rowsOf(['Artikel', 65], ['Menge', 185]))[0][1]).toEqual(['1 Rohr', '12']);
});

test('a side column of short texts, whose rows stand between those of the text beside it, is read by itself', () => {
  const side = Array.from({ length: 14 }, (_, index) => `Kenntnis ${'ABCDEFGHIJKLMN'[index]}`);
  const jobs = Array.from({ length: 7 }, (_, index) => [`0${index + 1}/2020`, `Stelle ${index} im Werk`]);
  // The side lines are 13 apart and the jobs 27.7, slightly more than two of them, so the two
  // sides drift against each other: 696 is 4 below a side line, 668.3 already 5.7. All 14 side
  // texts must come before the first job.
  const items = [
    ...side.flatMap((text, index) => lineOf(700 - 13 * index, [text, 50])),
    ...jobs.flatMap(([date, text], index) => [
      ...lineOf(696 - 27.7 * index, [date, 200], [text, 280]),
      ...lineOf(682 - 27.7 * index, ['Aufgaben im Einkauf', 280]),
    ]),
  ];
  expect(read(items).slice(0, side.length)).toEqual(side);
});

test('lines below the headings of one column say nothing about the texts beside them', () => {
  const side = [783, 759, 724, 702, 689, 675, 660, 627, 605, 591, 577, 543, 522, 507, 494, 480, 446, 424, 410];
  const main = [772, 747, 732, 699, 677, 663, 646, 632, 618, 601, 588, 570, 557, 522, 499, 481, 464, 428, 405, 387];
  const items = [
    ...side.flatMap((y) => lineOf(y, [`Angabe ${y}`, 23])),
    ...main.flatMap((y) => lineOf(y, [`Aufgaben und Stationen im Werk seit dem Jahr ${y}`, 215])),
  ];
  const below = (heights: number[], from: number, to: number) => heights.map((at) => ({ at: at - 6, from, to }));
  const horizontal = [...below([724, 627, 543, 446], 23, 163), ...below([772, 699, 522, 428], 215, 560)];
  const parts = flowPageOf({ items, rulings: { ...NO_LINES, horizontal }, boldFonts: new Set() });
  // The columns are kept apart here instead of flattened: two of them, with one part for each
  // line. The height 522 occurs on both sides, and even that pair must not be joined into a row.
  expect(parts.map((column) => column.length)).toEqual([side.length, main.length]);
});

test('columns of text whose paragraphs end beside each other by chance are no table', () => {
  // As a brochure was set, in tenths of a point.
  const left = [7339, 7099, 6964, 6822, 6679, 6544, 6304, 6162, 6019, 5757, 5592, 5427, 5262, 4999, 4767, 4624];
  const right = [7444, 7302, 6979, 6837, 6702, 6364, 6132, 5989, 5854, 5712, 5569, 5307, 5074, 4932, 4797];
  // Heights are divided by ten, so 6964 and 6979 stand 1.5 points apart, the closest that lines of
  // the two sides come. Such near pairs must not be read as rows.
  const column = (heights: number[], x: number) =>
    heights.flatMap((y) => lineOf(y / 10, [`Text von der Höhe ${y}`, x]));
  const parts = read([...column(left, 50), ...column(right, 310)]);
  expect(parts.every((part) => typeof part === 'string')).toBe(true);
});

test('the name of a sheet above a table is none of a column, and those keep theirs beside nearer numbers', () => {
  const rows = [
    ['Kabelkanal w', '12', '4,95', '59,4'],
    ['Dose', '100', '0,85', '85'],
    ['Schalter Wec', '25', '6,4', '160'],
  ];
  const items = [
    ...lineOf(730, ['Lager', 225]),
    ...lineOf(712, ['Artikel', 50], ['Bestand', 107], ['Preis', 164], ['Summe', 221]),
    ...rows.flatMap((row, y) =>
      lineOf(700 - 12 * y, ...row.map((text, x): LineText => [text, x ? 105 + 57 * x - 5 * text.length : 50])),
    ),
  ];
  expect(read(items)).toEqual(['Lager', [['Artikel', 'Bestand', 'Preis', 'Summe'], ...rows]]);
});

test('a title over the middle one of three columns is read before them', () => {
  const column = (x: number) =>
    Array.from({ length: 8 }, (_, index) => lineOf(680 - 12 * index, [`Zeile ${index} mit Text`, x])).flat();
  // `lineOf` gives the item its shape, then size and place are replaced: 20 high, from 230 to 300,
  // which lies over the middle column only.
  const title = { ...lineOf(705, ['Wandern', 0])[0], transform: [20, 0, 0, 20, 230, 705], width: 70, height: 20 };
  // Its first line is as wide as the column, and so stands below the middle of the title too.
  const middle = lineOf(692, ['Zeile am Anfang', 227.5]);
  const [first, second] = read([title, ...column(50), ...middle, ...column(227.5), ...column(390)]);
  // The middle column begins with "Zeile am Anfang", so "Zeile 0 mit Text" in second place shows
  // that the title did not pull its own column forward.
  expect([first, second]).toEqual(['Wandern', 'Zeile 0 mit Text']);
});

test('where the names of the columns were left out as a header, the first row is none', () => {
  // Three vertical and four horizontal lines make two columns and three rows. The texts at 656 and
  // 636 fill the lower two; the row from 670 to 690 is empty, and "Ordner" must not become the
  // header in its place.
  const [xs, ys] = [
    [45, 120, 200],
    [630, 650, 670, 690],
  ];
  const rulings = {
    horizontal: ys.map((at) => ({ at, from: 45, to: 200 })),
    vertical: xs.map((at) => ({ at, from: 630, to: 690 })),
    width: 595,
    height: 842,
  };
  const items = [...lineOf(656, ['Ordner', 50], ['2,50 €', 130]), ...lineOf(636, ['Mappe', 50], ['1,20 €', 130])];
  expect(flowPageOf({ items, rulings, boldFonts: new Set() }).flat()).toMatchObject([{ kind: 'table', headerRows: 0 }]);
});

test('years above a table whose rows are named on both sides belong to it, also above a line', () => {
  const row = (y: number, name: string) =>
    lineOf(y, [name, 50], ['81.0', 100], ['1.2', 155], ['58.4', 200], ['15.2', 250], [name, 300]);
  const years = lineOf(712, ['2001', 100], ['2002', 150], ['2003', 200], ['2004', 250]);
  // The line at 705 runs between the years at 712 and the first row at 695. The years have nothing
  // above either column of names, so their row starts and ends with an empty cell.
  const [table] = read([...years, ...row(695, 'ALA'), ...row(683, 'ARI'), ...row(671, 'CAL')], [705]);
  expect(table.slice(0, 2)).toEqual([
    ['', '2001', '2002', '2003', '2004', ''],
    ['ALA', '81.0', '1.2', '58.4', '15.2', 'ALA'],
  ]);
});

test('"Grade 4" above two columns is one name, whatever stands below its number', () => {
  const rows = [688, 676, 664].flatMap((y) =>
    lineOf(y, ['Region', 50], ['4,688', 110], ['(2.27)', 140], ['980', 190], ['(7.64)', 210]),
  );
  const [table] = read([...lineOf(705, ['Grade 4', 122], ['Grade 8', 192]), ...rows]);
  // Each name covers a value and the bracketed number beside it. It goes into the first of the two
  // columns and leaves the second empty, without "4" being split off.
  expect(table[0]).toEqual(['', 'Grade 4', '', 'Grade 8', '']);
});

// Row numbers stand halfway between the lines of their text: 688.8 between 694.6 and 683.1.
// Reading by height alone would therefore put the first line of a text before its own number. The
// last entry matters most, as its second line at 617.2 is below everything else and could fall out
// of the table.
test('the number of a row that is centred beside the lines of its text belongs to the table above', () => {
  const lines: [y: number, ...texts: [text: string, left: number, right: number][]][] = [
    [723, ['TOP', 52, 73], ['Beschluss', 79, 129], ['Verantwortlich', 402, 472], ['bis', 490, 505]],
    [709, ['1', 52, 58], ['Die Tagesordnung wird genehmigt.', 79, 234]],
    [694.6, ['Die Abrechnung 2025 wird mit 812,5 von 1.000 Anteilen', 79, 355]],
    [688.8, ['2', 52, 58], ['Verwaltung Krüger', 402, 485], ['31.12.2026', 490, 540]],
    [683.1, ['angenommen, der Verwalter entlastet.', 79, 271]],
    [668.8, ['Das Dach wird im Frühjahr saniert. Drei Angebote sind einzuholen; der', 79, 391]],
    [668.8, ['Frau Tietz, Herr', 402, 472]],
    [663, ['3', 52, 58], ['15.01.2027', 490, 540]],
    [657.3, ['Höchstbetrag ist 48.000 €.', 79, 195], ['Omar', 402, 427]],
    [
      643,
      ['4', 52, 58],
      ['Der Keller erhält ein Schloss.', 79, 338],
      ['Hausmeister', 402, 458],
      ['30.11.2026', 490, 540],
    ],
    [628.7, ['Verschiedenes: Das Treppenhaus soll heller gestrichen werden; darüber', 79, 399]],
    [622.9, ['5', 52, 58]],
    [617.2, ['wird in der nächsten Versammlung abgestimmt.', 79, 290]],
  ];
  // Replaces the width from `lineOf` by the distance between the given edges, since the gaps
  // between columns depend on where texts end.
  const items = lines.flatMap(([y, ...texts]) =>
    texts.flatMap(([text, left, right]) => lineOf(y, [text, left]).map((item) => ({ ...item, width: right - left }))),
  );
  const [table, ...rest] = read(items);
  expect(rest).toEqual([]);
  // Compares the last two columns only. Rows 1 and 5 are empty there, and "Frau Tietz, Herr Omar"
  // is joined from 668.8 and 657.3, around its number at 663.
  expect([table].flat().map((row) => row.slice(2))).toEqual([
    ['Verantwortlich', 'bis'],
    ['', ''],
    ['Verwaltung Krüger', '31.12.2026'],
    ['Frau Tietz, Herr Omar', '15.01.2027'],
    ['Hausmeister', '30.11.2026'],
    ['', ''],
  ]);
});

test('the sums of an invoice with a single position leave its quantity and its price apart', () => {
  // The labels of the sums start at 125 and run on below both "Menge" and "Preis". Only one
  // position shows that these are two columns, against three sums that seem to bridge them.
  const items = [
    ...lineOf(700, ['Pos.', 50], ['Ware', 80], ['Menge', 135], ['Preis', 190], ['Betrag', 260]),
    ...lineOf(680, ['1', 50], ['Estrich', 80], ['12 m²', 135], ['20,00 €', 190], ['240,00 €', 250]),
    ...lineOf(655, ['Nettobetrag ohne Steuer', 125], ['240,00 €', 250]),
    ...lineOf(640, ['Umsatzsteuer mit 0 %', 125], ['0,00 €', 260]),
    ...lineOf(625, ['Gesamtbetrag Rechnung', 125], ['240,00 €', 250]),
  ];
  expect(read(items, [694, 668])).toEqual([
    [
      ['Pos.', 'Ware', 'Menge', 'Preis', 'Betrag'],
      ['1', 'Estrich', '12 m²', '20,00 €', '240,00 €'],
      ['', '', 'Nettobetrag ohne Steuer', '', '240,00 €'],
      ['', '', 'Umsatzsteuer mit 0 %', '', '0,00 €'],
      ['', '', 'Gesamtbetrag Rechnung', '', '240,00 €'],
    ],
  ]);
});

test('a sum wider than the amounts above it stays in their column, though it reaches into the one before', () => {
  const items = [
    ...lineOf(700, ['Ware', 50], ['Menge', 170], ['USt.', 232], ['Betrag', 270]),
    ...[680, 665, 650].flatMap((y) => lineOf(y, ['Mutter', 50], ['59 Stk', 165], ['19 %', 232], ['233,64 €', 260])),
    ...lineOf(635, ['Summe netto', 50], ['13.353,10 €', 245]),
  ];
  // The sum starts at 245, left of the amounts at 260 and close to "19 %" at 232, but belongs with
  // the amounts. `flat(2)` removes the list of parts and the table around the rows, so `at(-1)` is
  // the last row.
  expect([read(items)].flat(2).at(-1)).toEqual(['Summe netto', '', '', '13.353,10 €']);
});

test('the last word of a stretched line that goes on below is no column of its own', () => {
  const parties = ['Soziale Mitte', 'Bürgerliste', 'Grüne Liste', 'Freie Wähler'];
  // "Stadt" at 150 and "und" at 185 are spread out like cells, but no other row has anything
  // there. "Land" stands alone at 676, without numbers, and completes the name. `rulings` is left
  // out altogether here.
  const items = [
    ...lineOf(700, ['Liste', 50], ['Stimmen', 220], ['Sitze', 290]),
    ...lineOf(688, ['Wählergemeinschaft', 50], ['Stadt', 150], ['und', 185], ['7.472', 230], ['5', 310]),
    ...lineOf(676, ['Land', 50]),
    ...parties.flatMap((name, row) => lineOf(664 - 12 * row, [name, 50], ['2.916', 230], ['3', 310])),
  ];
  const [table] = flowPageOf({ items, boldFonts: new Set() }).flat();
  expect(table).toMatchObject({
    rows: [
      ['Liste', 'Stimmen', 'Sitze'],
      ['Wählergemeinschaft Stadt und Land', '7.472', '5'],
      ...parties.map((name) => [name, '2.916', '3']),
    ],
  });
});
