/*
 * Checks which tables and cells flowPageOf makes out of bare positions: texts with a left edge and
 * a height, plus the lines drawn on the page. Heights fall down the page, so a test lists its rows
 * from the largest y to the smallest. Most tests go through one helper that places the texts, runs
 * flowPageOf and joins the cells of a row with a bar, so an empty cell shows as nothing between
 * two bars. The chart test calls flowPageOf itself because it needs a chart among the rulings. The
 * tests share no state, and the exact distances in them are what decides each case.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../flow-page.ts';
import { type LineText, lineOf } from './text-line-fixture.ts';

/**
 * For a horizontal line, at is a height and from and to are left and right; for a vertical one, at
 * is a position across the page and from and to are heights, the lower first.
 */
type Line = [at: number, from: number, to: number];

/**
 * Parts of the page without a kind are dropped, so text that ends up outside a table is missing
 * from the result rather than shown in it. The outer array has one entry for each table, which
 * lets a test also pin how many were found.
 */
const tablesOf = (rows: [y: number, ...LineText[]][], horizontal: Line[] = [], vertical: Line[] = []) => {
  const [across, down] = [horizontal, vertical].map((lines) => lines.map(([at, from, to]) => ({ at, from, to })));
  return flowPageOf({
    items: rows.flatMap(([y, ...texts]) => lineOf(y, ...texts)),
    boldFonts: new Set(),
    rulings: { horizontal: across, vertical: down, width: 595, height: 842 },
  })
    .flat()
    .flatMap((part) => ('kind' in part ? [part.rows.map((row) => row.join('|'))] : []));
};

test('rows without lines between their cells have the columns of the others, also around a text of two lines', () => {
  const rows: [number, ...LineText[]][] = [
    [700, ['Pos.', 55], ['Leistung', 105], ['Menge', 255], ['Preis', 325]],
    [680, ['1', 55], ['Anfahrt', 105], ['2,00', 255], ['45,00', 325]],
    [660, ['2', 55], ['Montage der Therme und', 105], ['8,38', 255], ['238,69', 325]],
    [648, ['Lastberechnung', 105]],
    [628, ['3', 55], ['Kleinmaterial', 105], ['1,00', 255], ['12,50', 325]],
  ];
  // The band from 672 to 640 holds two text lines, at 660 and 648, which is why they must become
  // one row.
  const edges = [712, 692, 672, 640, 620];
  // Dividers stand only in the bands of rows 1 and 3. The heading and row 2 have none and must
  // take their columns from those two. Each pair is written top first, hence the order to, from.
  const drawn = [
    [692, 672],
    [640, 620],
  ].flatMap(([to, from]) => [100, 250, 320].map((at): Line => [at, from, to]));
  const outer = [50, 400].map((at): Line => [at, 620, 712]);
  expect(
    tablesOf(
      rows,
      edges.map((at): Line => [at, 50, 400]),
      [...drawn, ...outer],
    ),
  ).toEqual([
    [
      'Pos.|Leistung|Menge|Preis',
      '1|Anfahrt|2,00|45,00',
      '2|Montage der Therme und Lastberechnung|8,38|238,69',
      '3|Kleinmaterial|1,00|12,50',
    ],
  ]);
});

// Each "Stand" is 11 above its date and starts a little further right (215 over 207, 375 over
// 362), yet both must join into one column name. "I. Sachanlagen" has no amounts and must stay a
// row of its own instead of joining the names above.
test('dates name the columns above amounts, also above the heading of the first rows', () => {
  const [table] = tablesOf([
    [711, ['Stand', 215], ['Stand', 375]],
    [700, ['Posten', 50], ['1.1.2022', 207], ['Zugänge', 290], ['31.12.2022', 362]],
    [680, ['I. Sachanlagen', 50]],
    [664, ['Anlagen im Bau', 50], ['3.623,54', 210], ['2.142,45', 290], ['5.751,34', 372]],
    [648, ['Fuhrpark', 50], ['133.085,37', 200], ['2.292,13', 290], ['135.377,50', 362]],
  ]);
  expect(table).toEqual([
    'Posten|Stand 1.1.2022|Zugänge|Stand 31.12.2022',
    'I. Sachanlagen|||',
    'Anlagen im Bau|3.623,54|2.142,45|5.751,34',
    'Fuhrpark|133.085,37|2.292,13|135.377,50',
  ]);
});

// The title at 640 is 12 below the last row at 652, the same step as between the rows, so distance
// cannot part them. The line at 649 between the two has to.
test('a table ends at the line above the title of the next, however near that stands', () => {
  const tables = tablesOf(
    [
      [700, ['Land', 50], ['Satz', 200], ['Betrag', 260]],
      ...['Hessen', 'Bremen', 'Berlin', 'Bayern'].map((land, index): [number, ...LineText[]] => [
        688 - 12 * index,
        [land, 50],
        [`1${index} %`, 200],
        [`${index + 3} 388`, 265],
      ]),
      [640, ['Kennzahlen', 50]],
      [628, ['2020', 200], ['2021', 265]],
      [616, ['Zahl der Haushalte', 50], ['90', 210], ['610', 270]],
      [604, ['Zahl der Personen', 50], ['126', 205], ['780', 270]],
    ],
    [710, 697, 649, 637, 625, 600].map((at): Line => [at, 50, 290]),
  );
  expect(tables.map(([names, first]) => [names, first])).toEqual([
    ['Land|Satz|Betrag', 'Hessen|10 %|3 388'],
    ['|2020|2021', 'Zahl der Haushalte|90|610'],
  ]);
});

// All lines are 12 apart, so spacing does not tell a continued name from a new row. The two lines
// without amounts belong to item 2, and the hyphen at the line end goes when "Anlagever-" and
// "mögens" are joined.
test('the name of a numbered item goes on in lines that stand as far apart as the rows', () => {
  const [table] = tablesOf([
    [700, ['in T€', 50], ['2019', 260], ['2018', 320]],
    [688, ['1. Umsatzerlöse', 50], ['24 021', 250], ['32 561', 310]],
    [676, ['2. Abschreibungen auf immaterielle', 50], ['51 056', 250], ['77 960', 310]],
    [664, ['Vermögensgegenstände des Anlagever-', 50]],
    [652, ['mögens und Sachanlagen', 50]],
    [640, ['3. Materialaufwand', 50], ['2 011', 255], ['8 914', 315]],
    [628, ['Betriebsergebnis', 50], ['84 126', 250], ['11 804', 310]],
  ]);
  expect(table.slice(1)).toEqual([
    '1. Umsatzerlöse|24 021|32 561',
    '2. Abschreibungen auf immaterielle Vermögensgegenstände des Anlagevermögens und Sachanlagen|51 056|77 960',
    '3. Materialaufwand|2 011|8 914',
    'Betriebsergebnis|84 126|11 804',
  ]);
});

// "Characteristic" at 693 lies 7 below the group names and 7 above the repeated ones. It belongs
// to the first heading row, and "Urban" and "Rural" each fill the first of their three columns,
// leaving two cells empty.
test('a heading in the middle over names that repeat below the next one is no first line of the name below it', () => {
  // Each amount is its own left edge as text, so a value in a wrong column shows at once where it
  // came from.
  const values = (y: number, name: string): [number, ...LineText[]] => [
    y,
    ...[[name, 50] as LineText],
    ...[180, 220, 262, 360, 400, 442].map((left): LineText => [`${left}`, left]),
  ];
  expect(
    tablesOf([
      [700, ['Urban', 217], ['Rural', 397]],
      [693, ['Characteristic', 50]],
      [686, ['n', 190], ['%', 230], ['95% CI', 260], ['n', 370], ['%', 410], ['95% CI', 440]],
      ...['Primary', 'Secondary', 'Tertiary'].map((name, row) => values(668 - 14 * row, name)),
    ])[0].slice(0, 3),
  ).toEqual(['Characteristic|Urban|||Rural||', '|n|%|95% CI|n|%|95% CI', 'Primary|180|220|262|360|400|442']);
});

test('a note that begins with a number of posts is whole in its column, also close behind an amount', () => {
  // Amount and note are one text, as in "9,10 2 ku nach A 13". The left edge moves with the length
  // of the amount (205 for "18,61", 210 for "9,10"), so amounts end at 230 if a character is 5
  // wide. The first row has no note and must keep an empty last cell.
  const rows = ['18,61', '9,10', '35,79', '27,99'].map((posts, row): [number, ...LineText[]] => [
    686 - 14 * row,
    [`A ${row + 11}`, 50],
    ['44,71', 120],
    [row === 0 ? posts : `${posts} ${row % 2 ? '2 ku nach A 13' : '1 kw'}`, 230 - 5 * posts.length],
  ]);
  expect(tablesOf([[700, ['Gruppe', 50], ['Stellen', 115], ['Besetzt', 195], ['Vermerke', 240]], ...rows])).toEqual([
    [
      'Gruppe|Stellen|Besetzt|Vermerke',
      'A 11|44,71|18,61|',
      'A 12|44,71|9,10|2 ku nach A 13',
      'A 13|44,71|35,79|1 kw',
      'A 14|44,71|27,99|2 ku nach A 13',
    ],
  ]);
});

test('long texts beside each other make rows where all begin together behind some room, also in the last one', () => {
  const [left, right] = ['they go on in a line of so many words', 'as do these in a line of many more words'];
  const names = ['Zugang', 'Qualität', 'Kosten', 'Personal'];
  // Lines within a row are 12 apart, and 20 lie between the last line of one row and the next
  // name. The left text has three lines and the right one two, so the third line stands alone in
  // its column.
  const rows = names.flatMap((name, index): [number, ...LineText[]][] => {
    const y = 680 - 44 * index;
    return [
      [
        y,
        [name, 50],
        ['Texts of many words begin here and then', 120],
        ['Others begin on their height as well and', 340],
      ],
      [y - 12, [left, 120], [right, 340]],
      [y - 24, [left, 120]],
    ];
  });
  // Comparing first words is enough: a continuation line taken for a row would add a row whose
  // cell starts with "they" or "as".
  const [table] = tablesOf([[700, ['Thema', 50], ['Befund', 120], ['Vorschlag', 340]], ...rows]);
  expect(table.map((row) => row.split('|').map((cell) => cell.split(' ')[0]))).toEqual([
    ['Thema', 'Befund', 'Vorschlag'],
    ...names.map((name) => [name, 'Texts', 'Others']),
  ]);
});

// The axis numbers at 656, 636 and 616 stand at heights the table rows also cover, so only their
// place across the page tells them apart. The rows at 585 and 570 lie below the foot of the bars
// at 600.
test('a table beside a chart holds none of the texts of its axes and goes on below it', () => {
  const bars = [30, 50, 20, 40].map((height, index) => ({
    x1: 80 + 30 * index,
    x2: 95 + 30 * index,
    y1: 600,
    y2: 600 + height,
  }));
  const months = ['Jan', 'Feb', 'Mrz', 'Apr'];
  const rows: [number, ...LineText[]][] = [660, 645, 630, 615, 600, 585, 570].map((y, index) => [
    y,
    [`Monat ${'ABCDEFG'[index]}`, 250],
    [`${index + 1}.310`, 320],
  ]);
  const items = [
    ...[60, 40, 20].flatMap((number) => lineOf(596 + number, [`${number}`, 50])),
    ...lineOf(582, ...months.map((month, index): LineText => [month, 80 + 30 * index])),
    ...rows.flatMap(([y, ...texts]) => lineOf(y, ...texts)),
  ];
  const rulings = { horizontal: [], vertical: [], width: 595, height: 842, charts: [bars] };
  const tables = flowPageOf({ items, boldFonts: new Set(), rulings })
    .flat()
    .flatMap((part) => ('kind' in part ? [part.rows] : []));
  expect(tables).toEqual([rows.map(([, ...texts]) => texts.map(([text]) => text))]);
});

// "Aufwand", "Gehälter und Löhne" and "Mieten" share the band between the lines at 696 and 654.
// Sharing it must not merge them into one row.
test('a heading above the first of several amounts is a row, though lines part the sums below them', () => {
  const rows: [number, ...LineText[]][] = [
    [700, ['Erträge', 50], ['99.100', 250], ['98.200', 350]],
    [686, ['Aufwand', 50]],
    [672, ['Gehälter und Löhne', 50], ['41.300', 250], ['40.400', 350]],
    [658, ['Mieten', 50], ['21.500', 250], ['20.600', 350]],
    [644, ['Summe Aufwand', 50], ['62.800', 250], ['61.000', 350]],
    [630, ['Ergebnis', 50], ['36.300', 250], ['37.200', 350]],
  ];
  const lines = [710, 696, 654, 640, 626].map((at): Line => [at, 200, 400]);
  expect(tablesOf(rows, lines)).toEqual([
    [
      'Erträge|99.100|98.200',
      'Aufwand||',
      'Gehälter und Löhne|41.300|40.400',
      'Mieten|21.500|20.600',
      'Summe Aufwand|62.800|61.000',
      'Ergebnis|36.300|37.200',
    ],
  ]);
});

// "Alter" has dots but no amounts after them. One table in the result means the page was not split
// at that heading.
test('dots that lead from a heading to no number leave it in its table', () => {
  const dots = ' .'.repeat(20);
  const rows: [number, ...LineText[]][] = [
    [728, [`Männer${dots}`, 50], ['4.500', 320], ['4.100', 400]],
    [714, [`Frauen${dots}`, 50], ['4.600', 320], ['4.100', 400]],
    [700, [`Insgesamt${dots}`, 50], ['9.100', 320], ['8.200', 400]],
    [686, [`Alter${dots}`, 50]],
    [672, [`Unter 20 Jahren${dots}`, 50], ['1.300', 320], ['1.400', 400]],
    [658, [`20 bis 40 Jahre${dots}`, 50], ['2.500', 320], ['2.600', 400]],
  ];
  expect(tablesOf(rows)).toHaveLength(1);
});

// The outer names at 706 lie midway between the heading at 712 and the names at 700. The heading
// starts near "Diebstahl" (212 against 217) but must go to the column of "Gewalt", the first of
// the three it covers.
test('a heading above the middle one of three names stands over all, where the other names are centred beside both lines', () => {
  const rows: [number, ...LineText[]][] = [
    [712, ['Art der Tat', 212]],
    [706, ['Land', 50], ['Alle', 120], ['Wandel', 370]],
    [700, ['Gewalt', 180], ['Diebstahl', 217], ['Drogen', 290]],
    ...['Bayern', 'Hessen', 'Sachsen', 'Berlin'].map((name, index): [number, ...LineText[]] => [
      680 - 14 * index,
      ...[name, '9.10', '4.20', '3.30', '1.60', '2.1'].map(
        (text, column): LineText => [column > 0 ? `${text}${index}` : text, [50, 120, 185, 230, 295, 375][column]],
      ),
    ]),
  ];
  const [table] = tablesOf(rows);
  expect(table.slice(0, 2)).toEqual(['Land|Alle|Art der Tat|||Wandel', '||Gewalt|Diebstahl|Drogen|']);
});

// All lines are 23 apart, and both the top line and "Kostenarten:" are single texts at 50. The top
// one has to stay out, so the table's first row is the column names.
test('a line above the names of the columns is no heading of rows, though such stand between them as far apart', () => {
  const items: [number, ...LineText[]][] = [
    [723, ['Mandant: Müller & Söhne GmbH, Berater: Kanzlei Özdemir', 50]],
    [700, ['Bezeichnung', 50], ['November', 200], ['Anteil', 270], ['Jahr bisher', 330]],
    [677, ['Umsatz', 50], ['71.204,55', 195], ['100,00', 270], ['788.119,02', 335]],
    [654, ['Kostenarten:', 50]],
    [631, ['Personal', 50], ['26.880,00', 195], ['37,75', 275], ['295.680,00', 335]],
    [608, ['Miete', 50], ['2.400,00', 200], ['3,37', 280], ['26.400,00', 340]],
  ];
  expect(tablesOf(items)[0][0]).toBe('Bezeichnung|November|Anteil|Jahr bisher');
});

/** Words with narrow blanks between them, and more room behind a full stop or colon. */
const spaced = (text: string, left: number): LineText[] => {
  // For the heading below, starting at 220, the words begin at 220, 268, 281 and 301: the gap is 3
  // between words but 5 after "31.".
  let x = left;
  return text.split(' ').map((word): LineText => {
    const start = x;
    x += 5 * word.length + (/[.:]$/.test(word) ? 5 : 3);
    return [word, start];
  });
};

// "Dezember" begins at 301, almost exactly on the column at 300, so a split at the wider gap would
// put it above 2022.
test('the room behind a full stop or colon parts no name of several columns', () => {
  // An empty name must give no text at all, since splitting an empty string yields one empty word.
  const land = (y: number, name: string, ...values: string[]): [number, ...LineText[]] => [
    y,
    ...(name ? spaced(name, 50) : []),
    ...values.map((value, column): LineText => [value, 200 + 50 * column]),
  ];
  const [table] = tablesOf([
    [700, ['Land', 50], ...spaced('Einwohner am 31. Dezember', 220)],
    land(688, '', '2020', '2021', '2022', '2023'),
    land(670, 'Freie Stadt Bremen', '20,1', '21,5', '22,7', '23,9'),
    land(658, 'Freie Stadt Hamburg', '30,1', '31,5', '32,7', '33,9'),
    land(646, 'Land Hessen gesamt', '40,1', '41,5', '42,7', '43,9'),
  ]);
  expect(table.slice(0, 2)).toEqual(['Land|Einwohner am 31. Dezember|||', '|2020|2021|2022|2023']);
});

// A group name is 13.4 below the row above but 15.6 above its own first member, so the nearest
// line is the wrong one to join. Members are indented by 10.
test('the name of a group is no second line of the row above, where rows stand as near', () => {
  const [table] = tablesOf([
    [700, ['Characteristic', 50], ['Placebo', 215], ['Treatment', 335]],
    [686.6, ['Age, years', 50], ['25.0', 215], ['20.1', 335]],
    [673.2, ['Sex, n', 50]],
    [657.6, ['Female', 60], ['32', 215], ['67', 335]],
    [644.2, ['Male', 60], ['46', 215], ['16', 335]],
    [628.6, ['Body mass index', 50], ['28.0', 215], ['49.8', 335]],
    [615.2, ['Smoking, n', 50]],
    [599.6, ['Never', 60], ['12', 215], ['87', 335]],
    [586.2, ['Former', 60], ['99', 215], ['73', 335]],
    [570.6, ['Current', 60], ['70', 215], ['66', 335]],
  ]);
  expect(table.slice(1, 4)).toEqual(['Age, years|25.0|20.1', 'Sex, n||', 'Female|32|67']);
});
