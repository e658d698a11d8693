/*
 * Places texts at chosen coordinates, lets flowPageOf find the tables and compares their cells
 * with the expected ones. The layouts are those where distance alone misleads: columns closer than
 * words, lines of one cell as far apart as rows, or names that stand off their columns. The
 * positions therefore carry the meaning of each test, and moving a text by a few units can remove
 * the very difficulty it checks. Heights grow upwards, so later rows have smaller ones.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { flowPageOf } from '../flow-page.ts';
import { lineOf } from './text-line-fixture.ts';

/**
 * Parts without a kind are dropped, so text that ends up outside the tables leaves no trace in the
 * result. A comparison with the whole list still shows when a table is split in two or missing.
 */
const tablesOf = (items: PageTextItem[], rulings?: Parameters<typeof flowPageOf>[0]['rulings']) =>
  flowPageOf({ items, rulings, boldFonts: new Set() })
    .flat()
    .flatMap((part) => ('kind' in part ? [part.rows] : []));

// Each case gives a title, the lines of a page and the first two rows expected. The hard spot is
// often a small gap: at five units a character "3.144" ends at 180 and its share starts at 182,
// yet they are two cells, whereas "Vereinsrecht" ends at 310 and "für" starts at 317, yet they are
// one. In the payslip, "Krankenversicherung" reaches 145 and so runs over the second column, which
// starts at 95 and must survive.
test.each([
  [
    'a place in front of a name, where only a blank is between them',
    [
      lineOf(700, ['Pl. Verein', 50], ['Sp.', 200], ['Tore', 250]),
      lineOf(688, ['1. TSV Nord', 55], ['22', 200], ['55:34', 250]),
      lineOf(676, ['2. Flensburg 08', 55], ['22', 200], ['29:37', 250]),
      lineOf(664, ['3. SV Adelby', 55], ['21', 200], ['44:10', 250]),
    ],
    [
      ['Pl.', 'Verein', 'Sp.', 'Tore'],
      ['1.', 'TSV Nord', '22', '55:34'],
    ],
  ],
  [
    'the numbers of a payslip, though the names of its totals run over them',
    [
      lineOf(700, ['Lohnart', 50], ['Bezeichnung', 95], ['Betrag', 260]),
      lineOf(688, ['1000', 50], ['Grundlohn', 95], ['3.120,00', 250]),
      lineOf(676, ['1210', 50], ['Überstunden', 95], ['124,80', 260]),
      lineOf(664, ['Gesamtbrutto', 50], ['3.244,80', 250]),
      lineOf(652, ['Krankenversicherung', 50], ['-265,80', 255]),
      lineOf(640, ['Rentenversicherung', 50], ['-304,24', 255]),
      lineOf(628, ['Auszahlungsbetrag', 50], ['2.674,76', 250]),
    ],
    [
      ['Lohnart', 'Bezeichnung', 'Betrag'],
      ['1000', 'Grundlohn', '3.120,00'],
    ],
  ],
  [
    'areas and volumes with their units',
    [
      lineOf(700, ['Kostenart', 50], ['Gesamt', 180], ['Kosten', 270]),
      lineOf(688, ['Grundsteuer', 50], ['612,40 m²', 165], ['388,28', 270]),
      lineOf(676, ['Wasser', 50], ['418 m³', 180], ['466,47', 270]),
      lineOf(664, ['Versicherung', 50], ['612,40 m²', 165], ['304,21', 270]),
      lineOf(652, ['Müllabfuhr', 50], ['17', 200], ['481,92', 270]),
    ],
    [
      ['Kostenart', 'Gesamt', 'Kosten'],
      ['Grundsteuer', '612,40 m²', '388,28'],
    ],
  ],
  [
    'the name of the first rows, in the middle below the names of the columns',
    [
      lineOf(700, ['Kennzahl', 50], ['2021', 200], ['2022', 260], ['2023', 320]),
      lineOf(688, ['Ertragslage', 167.5]),
      lineOf(676, ['Umsatz', 50], ['Mio. €', 130], ['3.224', 195], ['8.728', 255], ['9.239', 315]),
      lineOf(664, ['EBIT', 50], ['Mio. €', 130], ['562', 205], ['935', 265], ['476', 325]),
      lineOf(652, ['Bilanz', 180]),
      lineOf(640, ['Bilanzsumme', 50], ['Mio. €', 130], ['7.525', 195], ['7.141', 255], ['3.155', 315]),
    ],
    [
      ['Kennzahl', '', '2021', '2022', '2023'],
      ['Ertragslage', '', '', '', ''],
    ],
  ],
  [
    'a heading over numbers, beside a second name of the rows',
    [
      lineOf(712, ['Alter in Jahren', 210]),
      lineOf(
        700,
        ['Gebiet', 50],
        ['Geschlecht', 110],
        ['bis 17', 190],
        ['18 bis 64', 230],
        ['ab 65', 280],
        ['Summe', 360],
      ),
      lineOf(688, ['Stadt', 50], ['männlich', 110], ['5.671', 195], ['54.515', 245], ['5.561', 280], ['65.747', 355]),
      lineOf(676, ['Stadt', 50], ['weiblich', 110], ['6.393', 195], ['56.666', 245], ['9.329', 280], ['72.388', 355]),
      lineOf(664, ['Land', 50], ['männlich', 110], ['4.839', 195], ['41.311', 245], ['6.055', 280], ['52.205', 355]),
    ],
    [
      ['Gebiet', 'Geschlecht', 'Alter in Jahren', '', '', 'Summe'],
      ['', '', 'bis 17', '18 bis 64', 'ab 65', ''],
    ],
  ],
  [
    'a line whose blanks were stretched up to the edge of its cell',
    [
      lineOf(700, ['Zeit', 50], ['Raum 1', 120], ['Raum 2', 250]),
      lineOf(688, ['9:00', 50], ['Begrüßung', 120], ['Vereinsrecht', 250], ['für', 317]),
      lineOf(677, ['Einsteiger', 250]),
      lineOf(666, ['11:00', 50], ['Ehrenamt', 120], ['Wohnen', 250], ['im', 293.5], ['Al-', 317]),
      lineOf(655, ['ter', 250]),
      lineOf(644, ['13:00', 50], ['Fördermittel', 120], ['Begrüßung', 250]),
    ],
    [
      ['Zeit', 'Raum 1', 'Raum 2'],
      ['9:00', 'Begrüßung', 'Vereinsrecht für Einsteiger'],
    ],
  ],
  [
    'a line whose blanks were stretched up to its hyphen',
    [
      lineOf(700, ['Tag', 50], ['Menü', 120], ['Nachtisch', 250]),
      lineOf(688, ['Montag', 50], ['Eintopf', 120], ['mit', 166], ['Würst-', 192], ['Joghurt', 250]),
      lineOf(677, ['chen', 120]),
      lineOf(666, ['Dienstag', 50], ['Eintopf', 120], ['mit', 166], ['Würst-', 192], ['Joghurt', 250]),
      lineOf(655, ['chen', 120]),
      lineOf(644, ['Mittwoch', 50], ['Pfannkuchen', 120], ['Pudding', 250]),
    ],
    [
      ['Tag', 'Menü', 'Nachtisch'],
      ['Montag', 'Eintopf mit Würstchen', 'Joghurt'],
    ],
  ],
  [
    'amounts and shares that only the margins of their cells keep apart',
    [
      lineOf(712, ['nach Art der Energie und Jahr', 50]),
      lineOf(700, ['Energie', 50], ['PJ', 170], ['Anteil', 220]),
      lineOf(688, ['Erdgas', 50], ['3.144', 155], ['3,0', 182]),
      lineOf(676, ['Steinkohle', 50], ['2.541', 155], ['16,9', 182]),
      lineOf(664, ['Kernenergie', 50], ['129', 165], ['5,9', 182]),
    ],
    [
      ['Energie', 'PJ', 'Anteil'],
      ['Erdgas', '3.144', '3,0'],
    ],
  ],
])('keeps cells apart or whole: %s', (_, lines, expected) => {
  // The lists of items are flattened into one page first. The rows after the second aren't
  // compared, but they are needed as evidence for the columns, so they can't be cut from a case as
  // superfluous.
  expect(tablesOf(lines.flat())[0].slice(0, 2)).toEqual(expected);
});

test('a larger name over the last columns belongs to the table', () => {
  // Size, position and width are all replaced: the text now covers 196 to 274 in size 13. Against
  // names of size 10 that is more than the tenth isHeaderPart tolerates, so there the text has to
  // pass isOverGroup, which is asked before the sizes are compared. Its middle, 235, is close to
  // 237.5, the middle of the three columns from 180 to 295.
  const title = lineOf(705, ['Schwelle für', 160]).map((item) => ({
    ...item,
    transform: [13, 0, 0, 13, 196, 705],
    width: 78,
  }));
  const items = [
    ...title,
    ...lineOf(690, ['Luft', 180], ['Wasser', 220], ['Boden', 270]),
    ...lineOf(678, ['Methan', 50], ['100', 180], ['20', 230], ['10', 280]),
    ...lineOf(666, ['Ammoniak', 50], ['120', 180], ['30', 230], ['15', 280]),
  ];
  expect(tablesOf(items)[0][0]).toEqual(['', 'Schwelle für', '', '']);
});

test('texts without room in a grid run on over its end, or end at the number of the next cell', () => {
  // Borders of two columns and three rows. The second column is 59 wide, too narrow for the long
  // text in the last row.
  const [xs, ys] = [
    [50, 101, 160],
    [664, 676, 688, 700],
  ];
  const rulings = {
    horizontal: ys.map((at) => ({ at, from: 50, to: 160 })),
    vertical: xs.map((at) => ({ at, from: 664, to: 700 })),
    width: 595,
    height: 842,
  };
  // "Beteiligun49%" is one item that crosses the border at 101. Its ten letters take 50 units from
  // 52, so the number starts at 102, just inside the next cell, and the text is cut there. The
  // text of 38 characters runs from 102 to about 292, far beyond the end of the grid at 160, and
  // must stay whole.
  const items = [
    ...lineOf(691, ['Name', 52], ['Wert', 102]),
    ...lineOf(679, ['Beteiligun49%', 52]),
    ...lineOf(667, ['Träger', 52], ['Agentur für die Entwicklung der Region', 102]),
  ];
  expect(tablesOf(items, rulings)).toEqual([
    [
      ['Name', 'Wert'],
      ['Beteiligun', '49%'],
      ['Träger', 'Agentur für die Entwicklung der Region'],
    ],
  ]);
});

test('names beside the first of three lines each are not in the middle of several rows', () => {
  // The lines of a row are 11 apart, and the next row follows 33 below, thus again 11 after the
  // last line. The spacing doesn't tell where a row begins; the name and the date beside the first
  // line do.
  const rowOf = (y: number, name: string) => [
    ...lineOf(y, [name, 50], ['Agentur für sichere', 130], ['Verordnung zum Schutz', 250], ['13.7.2005', 380]),
    ...lineOf(y - 11, ['Lebensmittel und', 130], ['der Gesundheit, in der', 250]),
    ...lineOf(y - 22, ['Verbraucherschutz', 130], ['Fassung von 2008', 250]),
  ];
  // In the header "Land" does stand in the middle, 5.5 below one line and 5.5 above the other. The
  // rows below must not be read in the same way.
  const items = [
    ...lineOf(705.5, ['Zuständige', 130], ['Nationales', 250], ['In Kraft', 380]),
    ...lineOf(700, ['Land', 50]),
    ...lineOf(694.5, ['Behörde', 130], ['Gesetz', 250], ['seit', 390]),
    ...['Belgien', 'Dänemark', 'Estland', 'Irland'].flatMap((name, index) => rowOf(680 - 33 * index, name)),
  ];
  const names = tablesOf(items)[0].map(([name]) => name);
  // A further line taken for a row of its own would put an empty name among these, and a name
  // moved to other lines would change their order. How many rows the header has is left open.
  expect(names.slice(-4)).toEqual(['Belgien', 'Dänemark', 'Estland', 'Irland']);
});

test('a cell of two lines stands around the rest of its row, whose texts are all words', () => {
  // The long cell has its lines at 700 and 688, and the rest of the row stands between them at
  // 694. Without numbers in the body, only the positions show that the three heights are one row;
  // "Dienstag" at 672 is a plain row between two such ones.
  const items = [
    ...lineOf(716, ['Menü 1', 120], ['Menü 2', 280], ['Nachtisch', 450]),
    ...lineOf(700, ['Nudeln mit Tomatensoße und', 280]),
    ...lineOf(694, ['Montag', 50], ['Linseneintopf', 120], ['Pudding', 450]),
    ...lineOf(688, ['Käse', 280]),
    ...lineOf(672, ['Dienstag', 50], ['Pfannkuchen', 120], ['Lasagne', 280], ['Joghurt', 450]),
    ...lineOf(656, ['Nudeln mit Tomatensoße und', 280]),
    ...lineOf(650, ['Mittwoch', 50], ['Pfannkuchen', 120], ['Joghurt', 450]),
    ...lineOf(644, ['Käse', 280]),
  ];
  expect(tablesOf(items)[0]).toEqual([
    ['', 'Menü 1', 'Menü 2', 'Nachtisch'],
    ['Montag', 'Linseneintopf', 'Nudeln mit Tomatensoße und Käse', 'Pudding'],
    ['Dienstag', 'Pfannkuchen', 'Lasagne', 'Joghurt'],
    ['Mittwoch', 'Pfannkuchen', 'Nudeln mit Tomatensoße und Käse', 'Joghurt'],
  ]);
});

test('a name that stands nearer to the next column hides none of the names beside it', () => {
  // "No." covers 66 to 81, while its numbers end at 58 and the species start at 70: it lies over
  // the second column, not its own. It still has to become the name of the first, and "Species"
  // that of the second.
  const items = [
    ...lineOf(700, ['No.', 66], ['Species', 93], ['Status', 135], ['Plots', 172]),
    ...[1, 2, 3, 4].flatMap((number) =>
      lineOf(700 - 12 * number, [`${number}`, 53], ['Salix nigra', 70], ['NT', 152], [`${90 + number}`, 199]),
    ),
  ];
  const [table] = flowPageOf({ items, boldFonts: new Set() }).flat();
  // The key 0 picks out the first row alone. The empty list of merged cells matters as much: no
  // name may be spread over its neighbour's column.
  expect(table).toMatchObject({ rows: { 0: ['No.', 'Species', 'Status', 'Plots'] }, merged: [] });
});

test('a table of texts is one though a row has two long ones', () => {
  // The second row holds a text of nine words and one of ten, which look like running text. The
  // short cells around them must outweigh that, so that all five rows come back as one table.
  const rows = [
    ['Offence', 'First offence', 'Repeated offence'],
    ['Fishing with no licence or with one that is', 'Fine', 'Fine of up to $2,000 and loss of the gear'],
    ['Landing undersized fish', 'Warning', 'Fine of $50 for each fish'],
    ['Failure to report the catch', '$100', '$250'],
    ['Obstructing an inspector', '$1,000', 'Imprisonment'],
  ];
  const items = rows.flatMap(([name, first, next], index) =>
    lineOf(700 - 20 * index, [name, 50], [first, 290], [next, 370]),
  );
  expect(tablesOf(items)).toEqual([rows]);
});

test('below bold names, the first plain row is no name, though its values are texts', () => {
  // Only the font name changes; it counts as bold because the same name is passed in boldFonts
  // below.
  const names = lineOf(700, ['Model 200', 200], ['Model 300 S', 300]).map((item) => ({ ...item, fontName: 'bold' }));
  // Values such as "1,5 kW" or "IP 54" are texts rather than bare numbers, and the header has
  // nothing above the first column. The change from bold to plain is what sets "Power" apart from
  // the names.
  const items = [
    ...names,
    ...lineOf(685, ['Power', 50], ['1,5 kW', 207], ['2,2 kW', 312]),
    ...lineOf(670, ['Protection', 50], ['IP 54', 210], ['IP 55', 315]),
    ...lineOf(655, ['Weight', 50], ['18,4 kg', 205], ['23,0 kg', 310]),
  ];
  const [table] = flowPageOf({ items, boldFonts: new Set(['bold']) }).flat();
  // Row 1 must be the first plain one, so the header has taken the bold line and nothing more.
  expect(table).toMatchObject({ rows: { 1: ['Power', '1,5 kW', '2,2 kW'] }, merged: [] });
});

test('a header that is read as columns of the page stays with its table', () => {
  const full = (at: number) => ({ at, from: 57, to: 421 });
  // The lines at 773 and 748 enclose the header, and the one at 760 parts its two rows. The title
  // at 777 stands above the upper line and must not become a row. There are no vertical borders,
  // so the columns follow from the texts alone.
  const rulings = { horizontal: [773, 760, 748, 702].map(full), vertical: [], width: 595, height: 842 };
  // Widths are given here text by text, since the size is 7.5 and five units a character would be
  // too wide.
  const rows: [y: number, ...texts: [text: string, left: number, width: number][]][] = [
    [777, ['Table 1. Victimizations, by type of crime', 57, 154]],
    [765, ['Offense type', 61, 38], ['Number of victimizations', 160, 77], ['Rate per 1,000', 273, 44]],
    [
      753,
      ['Percent change, 2001–2010', 334, 83],
      ['2001', 149, 15],
      ['2009', 191, 15],
      ['2010', 233, 15],
      ['2001', 265, 15],
      ['2009', 288, 15],
      ['2010', 311, 15],
    ],
    [
      740,
      ['All crime', 61, 29],
      ['5,469,170', 143, 30],
      ['2,140,768*', 181, 34],
      ['2,130,237', 227, 30],
      ['73.0', 267, 13],
      ['1.4', 294, 9],
      ['49.4', 313, 13],
      ['35%', 403, 14],
    ],
    [
      729,
      ['Violent crime', 61, 41],
      ['7,676,953*', 140, 34],
      ['8,797,598', 185, 30],
      ['3,196,629', 227, 30],
      ['16.0', 267, 13],
      ['60.2', 290, 13],
      ['29.8', 313, 13],
      ['-33%', 401, 16],
    ],
    [
      717,
      ['Serious violent crime', 66, 64],
      ['7,585,686', 143, 30],
      ['8,365,394', 185, 30],
      ['8,605,502', 227, 30],
      ['75.9', 267, 13],
      ['55.5', 290, 13],
      ['18.9', 313, 13],
      ['-28%', 401, 16],
    ],
    [
      706,
      ['Rape/sexual assault', 73, 59],
      ['1,339,024', 143, 30],
      ['3,086,796', 185, 30],
      ['8,955,954', 227, 30],
      ['44.0', 267, 13],
      ['81.3', 290, 13],
      ['63.6', 313, 13],
      ['1%', 407, 10],
    ],
  ];
  const items = rows.flatMap(([y, ...texts]) =>
    texts.map(([str, x, width]) => ({ str, width, transform: [7.5, 0, 0, 7.5, x, y], height: 7.5, fontName: 'f' })),
  );
  // "Percent change, 2001–2010" stands at 753 beside the years, yet belongs to the first row, as
  // it names a column without any year. "Number of victimizations" has its middle at 198.5, right
  // above "2009", but goes to the first of its three columns.
  expect(tablesOf(items, rulings)[0].slice(0, 2)).toEqual([
    ['Offense type', 'Number of victimizations', '', '', 'Rate per 1,000', '', '', 'Percent change, 2001–2010'],
    ['', '2001', '2009', '2010', '2001', '2009', '2010', ''],
  ]);
});

test('a number that its cell was too narrow for is whole again', () => {
  // The lone digit at 180 is the last one of the amount above: "60,262." and "2" make "60,262.2".
  // All lines are 12 apart, so the spacing doesn't show that the second and fourth are no rows.
  const items = [
    ...lineOf(700, ['Loans', 50], ['60,262.', 150], ['618.2', 220]),
    ...lineOf(688, ['2', 180]),
    ...lineOf(676, ['Deposits', 50], ['13,272.', 150], ['61,044.5', 205]),
    ...lineOf(664, ['4', 180]),
  ];
  expect(tablesOf(items)).toEqual([
    [
      ['Loans', '60,262.2', '618.2'],
      ['Deposits', '13,272.4', '61,044.5'],
    ],
  ]);
});

test('a short number keeps its column like the longer ones, where the next text follows closely', () => {
  // The numbers end at 145 and the articles start at 147, a gap smaller than a blank. "99" is
  // shorter but ends at the same edge, and must not be drawn into "Stahl 3 mm". The last row has
  // no number at all, so its cell has to stay empty instead of taking the article.
  const items = [
    ...lineOf(700, ['Auftrag', 50], ['Stück', 110], ['Artikel', 150], ['Preis', 220]),
    ...lineOf(688, ['4250', 50], ['863', 130], ['Stahl 3 mm', 147], ['5,39', 220]),
    ...lineOf(676, ['4251', 50], ['507', 130], ['Stahl 3 mm', 147], ['2,64', 220]),
    ...lineOf(664, ['4252', 50], ['99', 135], ['Stahl 3 mm', 147], ['5,93', 220]),
    ...lineOf(652, ['4253', 50], ['731', 130], ['Band', 147], ['1,45', 220]),
    ...lineOf(640, ['4254', 50], ['Winkel', 147], ['1,45', 220]),
  ];
  expect(tablesOf(items)[0].map((row) => row.slice(1, 3))).toEqual([
    ['Stück', 'Artikel'],
    ['863', 'Stahl 3 mm'],
    ['507', 'Stahl 3 mm'],
    ['99', 'Stahl 3 mm'],
    ['731', 'Band'],
    ['', 'Winkel'],
  ]);
});

test('the last row stays in its table, though one of its texts fills several columns', () => {
  // The last text covers 155 to 315: it starts left of the fees and runs through the column of
  // "online". It is put into the first column it fills, and the other cell stays empty, so the row
  // keeps its four cells.
  const items = [
    ...lineOf(700, ['über', 60], ['bis', 120], ['Gebühr', 180], ['online', 260]),
    ...lineOf(688, ['500', 65], ['1.000', 110], ['70', 200], ['60', 280]),
    ...lineOf(676, ['1.000', 55], ['5.000', 110], ['205', 195], ['185', 275]),
    ...lineOf(664, ['5.000', 55], ['offen', 110], ['205 zuzüglich ein halbes Prozent', 155]),
  ];
  expect(tablesOf(items)[0].at(-1)).toEqual(['5.000', 'offen', '205 zuzüglich ein halbes Prozent', '']);
});

test('the rows of a rota, which hold letters above the number of shifts, are none of its header', () => {
  // The columns of the days hold letters, with numbers only in the last row, so the rows above
  // that one could look like names over numbers. The sums count the shifts: Monday has "F" and
  // "S", thus 2, and the hours 38,5, 39 and 40 make 117,5.
  const items = [
    ...lineOf(700, ['Name', 50], ['Mo 23.11.', 100], ['Di 24.11.', 160], ['Mi 25.11.', 220], ['Std.', 290]),
    ...lineOf(687, ['Aylin', 50], ['F', 120], ['F', 180], ['38,5', 290]),
    ...lineOf(674, ['Bernd', 50], ['S', 120], ['N', 240], ['39', 300]),
    ...lineOf(661, ['Carla', 50], ['N', 180], ['S', 240], ['40', 300]),
    ...lineOf(648, ['Summe', 50], ['2', 120], ['2', 180], ['2', 240], ['117,5', 285]),
  ];
  expect(tablesOf(items)).toEqual([
    [
      ['Name', 'Mo 23.11.', 'Di 24.11.', 'Mi 25.11.', 'Std.'],
      ['Aylin', 'F', 'F', '', '38,5'],
      ['Bernd', 'S', '', 'N', '39'],
      ['Carla', '', 'N', 'S', '40'],
      ['Summe', '2', '2', '2', '117,5'],
    ],
  ]);
});

/**
 * Sets the type size to 7.5 and keeps the position, the last two values of the transform. The
 * widths stay as they were.
 */
const small = (items: PageTextItem[]) =>
  items.map((item) => ({ ...item, transform: [7.5, 0, 0, 7.5, ...item.transform.slice(4)] }));

test('small print below the name of a service stays in its cell, also below the last one', () => {
  // Small lines follow 11 below their service and 9 below each other, while the next service is 20
  // further down. After "Dauerwelle" no further row follows, so its small print must be recognised
  // without one below it.
  const items = [
    ...lineOf(700, ['Leistung', 50], ['Dauer', 250], ['Preis', 350]),
    ...lineOf(680, ['Schneiden', 50], ['45 min', 250], ['39,00', 350]),
    ...small(lineOf(669, ['kurzes Haar', 50])),
    ...lineOf(649, ['Färben', 50], ['90 min', 250], ['ab 58,00', 335]),
    ...small(lineOf(638, ['Ansatz bis 3 cm;', 50])),
    ...small(lineOf(629, ['sonst nach Aufwand', 50])),
    ...lineOf(609, ['Bartpflege', 50], ['20 min', 250], ['15,00', 350]),
    ...lineOf(589, ['Dauerwelle', 50], ['120 min', 250], ['89,00', 350]),
    ...small(lineOf(578, ['inklusive Schnitt', 50])),
  ];
  expect(tablesOf(items)).toEqual([
    [
      ['Leistung', 'Dauer', 'Preis'],
      ['Schneiden kurzes Haar', '45 min', '39,00'],
      ['Färben Ansatz bis 3 cm; sonst nach Aufwand', '90 min', 'ab 58,00'],
      ['Bartpflege', '20 min', '15,00'],
      ['Dauerwelle inklusive Schnitt', '120 min', '89,00'],
    ],
  ]);
});

test('rows with empty cells are no further lines of the full ones above them', () => {
  // "Bernd" fills just two cells, which could pass for the second line of the row above. The words
  // of each row are its own, and the rows are all 13.6 apart.
  const rows = [
    ['Name', 'Zusage', 'Essen', 'Bemerkung'],
    ['Annemarie Wolkens', 'ja', 'vegetarisch', 'kommt später'],
    ['Bernd', 'nein', '', ''],
    ['Christiane und Uwe', 'ja', 'alles', 'bringen Kuchen'],
    ['Doğan', 'ja', 'kein Schwein', ''],
    ['Familie Eberhardt', 'unsicher', '2 Kinder', 'Hochstuhl'],
  ];
  const lefts = [50, 150, 205, 285];
  // An empty text yields no item, so the page holds a real gap there and the expected empty cell
  // has to come from the columns.
  const items = rows.flatMap((texts, row) =>
    texts.flatMap((text, column) => (text ? lineOf(700 - 13.6 * row, [text, lefts[column]]) : [])),
  );
  expect(tablesOf(items)).toEqual([rows]);
});

test('texts that wrap beside each other keep their columns, also with little room between these', () => {
  // The first article ends at 185 and its colour starts at 192, a gap of 7. Both wrap at 680 and
  // 668, while the number and the price stand between these lines at 674; all three heights make
  // one row.
  const items = [
    ...lineOf(700, ['Artikel', 50], ['Farbe', 192], ['Stk.', 260], ['Preis', 300]),
    ...lineOf(680, ['Damen Regenjacke mit Kapuze', 50], ['Dunkelblau', 192]),
    ...lineOf(674, ['1', 275], ['79,95', 300]),
    ...lineOf(668, ['und Reißverschluss', 50], ['meliert', 192]),
    ...lineOf(648, ['Gummistiefel', 50], ['Gelb', 192], ['1', 275], ['34,95', 300]),
    ...lineOf(628, ['Wollmütze', 50], ['Grau', 192], ['2', 275], ['39,90', 300]),
  ];
  const [[, jacket]] = tablesOf(items);
  expect(jacket).toEqual(['Damen Regenjacke mit Kapuze und Reißverschluss', 'Dunkelblau meliert', '1', '79,95']);
});

test('two rows in a frame whose columns only the first row parts keep their amounts apart', () => {
  const rows = [
    ['Kürbissuppe', '15,86 €'],
    ['Feldsalat mit Speck', '28,78 €'],
    ['Bruschetta', '20,29 €'],
  ];
  const items = rows.flatMap(([name, price], index) => lineOf(685 - 15 * index, [name, 55], [price, 360]));
  // The middle border runs from 681 to 697 and so passes the first row alone, whose baseline is
  // 685. The rows at 670 and 655 share one frame with neither a border between their columns nor a
  // line between them, so the column has to be carried down from the row above and the two must
  // stay separate rows.
  const vertical = [
    { at: 50, from: 650, to: 697 },
    { at: 225, from: 681, to: 697 },
    { at: 400, from: 650, to: 697 },
  ];
  const horizontal = [697, 681, 650].map((at) => ({ at, from: 50, to: 400 }));
  expect(tablesOf(items, { horizontal, vertical, width: 595, height: 842 })).toEqual([rows]);
});
