/*
 * Lays out tables whose columns stand so close that blanks alone mislead, and compares what
 * flowPageOf makes of them. Each test places texts by baseline and left end, at 5 points a letter,
 * so the gaps can be worked out from the numbers. No rulings are passed: columns, names of several
 * lines and headings have to be told apart by position and content.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { flowPageOf } from '../flow-page.ts';
import { lineOf } from './text-line-fixture.ts';

/**
 * Tables become their rows of cells and other parts a plain string, so text that falls out of a
 * table shows up in the comparison.
 */
const read = (items: PageTextItem[]) =>
  flowPageOf({ items, boldFonts: new Set() })
    .flat()
    .map((part) => ('kind' in part ? part.rows : part.pieces.map(({ text }) => text).join(' ')));

/**
 * The first cell of each row of the first part. If that part were text and no table, this would
 * give a single letter, and the comparison would fail.
 */
const namesOf = (items: PageTextItem[]) => [read(items)[0]].flat().map((row) => row[0]);

test('the sign of a currency stays with the number behind it, though the one before is nearer', () => {
  // The second $ stands 8 points behind 6,113, which ends at 175, but 32 points before 3,603.
  // Joining by the nearest neighbour would give it to the wrong year.
  const items = [
    ...lineOf(700, ['2007', 155], ['2008', 225]),
    ...lineOf(688, ['General fund', 50], ['$', 130], ['6,113', 150], ['$', 183], ['3,603', 220]),
    ...lineOf(676, ['Grants', 50], ['7,685', 150], ['7,148', 220]),
  ];
  expect(read(items)).toEqual([
    [
      ['', '2007', '2008'],
      ['General fund', '$ 6,113', '$ 3,603'],
      ['Grants', '7,685', '7,148'],
    ],
  ]);
});

test('numbers with a flag keep their column beside others that nearly touch', () => {
  // Belgien has its three numbers in one text: they begin at 115, 145 and 175, near the years at
  // 120, 150 and 180. Each has to be cut off at its blank and keep its flag.
  const items = [
    ...lineOf(700, ['Land', 50], ['2007', 120], ['2008', 150], ['2009', 180]),
    ...lineOf(688, ['Belgien', 50], ['46.1b 34.1p 41.8', 115]),
    ...lineOf(676, ['Estland', 50], ['39.1', 120], ['84.3b 52.2', 145]),
    ...lineOf(664, ['Irland', 50], ['12.4', 120], ['97.8', 150], ['23.6', 180]),
  ];
  expect(read(items)).toEqual([
    [
      ['Land', '2007', '2008', '2009'],
      ['Belgien', '46.1b', '34.1p', '41.8'],
      ['Estland', '39.1', '84.3b', '52.2'],
      ['Irland', '12.4', '97.8', '23.6'],
    ],
  ]);
});

test('units and the numbers of the columns are rows of their own below the names', () => {
  // "% of area" reaches from 188 to 233 and so lies below both Softwood and Hardwood. It is
  // expected once, below Softwood, and the cell beside it stays empty.
  const items = [
    ...lineOf(700, ['State', 50], ['Area', 120], ['Softwood', 160], ['Hardwood', 220], ['Growth', 280]),
    ...lineOf(688, ['ha', 125], ['% of area', 188], ['%', 292]),
    ...lineOf(676, ['(1)', 122], ['(2)', 172], ['(3)', 232], ['(4)', 287]),
    ...lineOf(664, ['Alabama', 50], ['6,013', 115], ['37.1', 170], ['12.1', 230], ['8.47', 285]),
    ...lineOf(652, ['Alaska', 50], ['4,735', 115], ['10.6', 170], ['22.8', 230], ['7.40', 285]),
  ];
  expect(read(items)[0].slice(0, 4)).toEqual([
    ['State', 'Area', 'Softwood', 'Hardwood', 'Growth'],
    ['', 'ha', '% of area', '', '%'],
    ['', '(1)', '(2)', '(3)', '(4)'],
    ['Alabama', '6,013', '37.1', '12.1', '8.47'],
  ]);
});

test('a heading reaches over a column whose name begins beside it', () => {
  // "Hours worked" begins at 207, behind the end of "1 to 34" at 205, and still heads that column.
  // A heading over several columns fills the first cell and leaves the others empty, here two.
  const items = [
    ...lineOf(712, ['Total,', 122], ['Average', 320]),
    ...lineOf(700, ['Industry', 50], ['all', 130], ['Hours worked', 207], ['hours', 325]),
    ...lineOf(688, ['41 and', 270]),
    ...lineOf(676, ['1 to 34', 170], ['35 to 40', 220], ['over', 275]),
    ...lineOf(664, ['Mining', 50], ['6,600', 125], ['9,868', 175], ['6,153', 228], ['6,371', 275], ['40.2', 327]),
    ...lineOf(652, ['Trade', 50], ['7,365', 125], ['3,738', 175], ['3,047', 228], ['2,370', 275], ['38.7', 327]),
  ];
  expect(read(items)[0].slice(0, 2)).toEqual([
    ['Industry', 'Total, all', 'Hours worked', '', '', 'Average hours'],
    ['', '', '1 to 34', '35 to 40', '41 and over', ''],
  ]);
});

test('the lines of a small name are one, though they stand on whole pixels', () => {
  // Scaled by 0.6, the two lines of the long name stand 6.75 points apart, but Andere follows
  // after only 6. The nearer line is thus the next row, and distance alone would join the wrong
  // ones. Width is scaled too, as it is kept apart from the transform.
  const items = [
    ...lineOf(700, ['Land', 50], ['2008', 190], ['2009', 240]),
    ...lineOf(688.75, ['Personen in Haushalten,', 50]),
    ...lineOf(677.5, ['die Hilfe erhalten', 50], ['1.200', 185], ['1.310', 235]),
    ...lineOf(667.5, ['Andere', 50], ['3.400', 185], ['2.980', 235]),
    ...lineOf(656.25, ['Kinder', 50], ['1.100', 185], ['1.050', 235]),
  ].map((item) => ({ ...item, transform: item.transform.map((value) => 0.6 * value), width: 0.6 * item.width }));
  expect(namesOf(items)).toEqual(['Land', 'Personen in Haushalten, die Hilfe erhalten', 'Andere', 'Kinder']);
});

test('a remark that runs on below the numbers of a row is none of its name', () => {
  // The remark is 10.5 points below Estland and 12 above Irland, so it is nearest to a row that it
  // must not join. At 42 letters it reaches to 260, below both columns of numbers.
  const items = [
    ...lineOf(700, ['Land', 50], ['2008', 150], ['2009', 200]),
    ...lineOf(688, ['Belgien', 50], ['1.200', 145], ['1.310', 195]),
    ...lineOf(676, ['Estland', 50], ['3.400', 145], ['2.980', 195]),
    ...lineOf(665.5, ['Ab hier nur die Werte für das Kalenderjahr', 50]),
    ...lineOf(653.5, ['Irland', 50], ['1.100', 145], ['1.050', 195]),
    ...lineOf(641.5, ['Italien', 50], ['2.100', 145], ['2.050', 195]),
  ];
  const names = ['Land', 'Belgien', 'Estland', 'Ab hier nur die Werte für das Kalenderjahr', 'Irland', 'Italien'];
  expect(namesOf(items)).toEqual(names);
});

test('numbers of close columns stay two, below classes of ages that name them', () => {
  // In the first two rows, the last two numbers are 8 points apart, the others 15. The classes
  // above begin a column at 203, which keeps 860 and 160 from becoming one cell.
  const items = [
    ...lineOf(700, ['Age group', 148]),
    ...lineOf(688, ['Country', 50], ['0–4', 120], ['5–14', 145], ['15–24', 170], ['25+', 203]),
    ...lineOf(676, ['Albania', 50], ['764', 120], ['622', 150], ['860', 180], ['160', 203]),
    ...lineOf(664, ['Armenia', 50], ['793', 120], ['851', 150], ['200', 180], ['590', 203]),
    ...lineOf(652, ['Belarus', 50], ['416', 120], ['606', 150], ['925', 180], ['60', 208]),
  ];
  expect(read(items)).toEqual([
    [
      ['Country', 'Age group', '', '', ''],
      ['', '0–4', '5–14', '15–24', '25+'],
      ['Albania', '764', '622', '860', '160'],
      ['Armenia', '793', '851', '200', '590'],
      ['Belarus', '416', '606', '925', '60'],
    ],
  ]);
});

test('texts right behind numbers are a column of their own where others stand alone in it', () => {
  // Eurostat begins at 245 inside the text that starts with 31.6, just where "Statistical" and
  // "office" stand alone. Those two lines lie 5 points above and below 59.1 and make one cell of
  // its row.
  const items = [
    ...lineOf(700, ['Indicator', 50], ['Unit', 160], ['2008', 220], ['Source', 270]),
    ...lineOf(680, ['Statistical', 245]),
    ...lineOf(675, ['Employment rate', 50], ['%', 165], ['59.1', 220]),
    ...lineOf(670, ['office', 245]),
    ...lineOf(655, ['Early leavers', 50], ['%', 165], ['31.6 Eurostat', 220]),
    ...lineOf(640, ['Gross expenditure', 50], ['%', 165], ['13.4 Eurostat', 220]),
    ...lineOf(625, ['Households', 50], ['%', 165], ['80.8 Eurostat', 220]),
  ];
  expect(read(items)).toEqual([
    [
      ['Indicator', 'Unit', '2008', 'Source'],
      ['Employment rate', '%', '59.1', 'Statistical office'],
      ['Early leavers', '%', '31.6', 'Eurostat'],
      ['Gross expenditure', '%', '13.4', 'Eurostat'],
      ['Households', '%', '80.8', 'Eurostat'],
    ],
  ]);
});

test('the names of rows stay with their numbers, though most are several words', () => {
  const row = (y: number, name: string, unit: string, value: string, source: string) =>
    lineOf(y, [name, 50], [unit, 240], [value, 300], [source, 330]);
  // The last row spreads over three baselines, its name above and below its numbers. The single
  // part shows that it doesn't break off, and the two rows checked show that names and values stay
  // in one row.
  const items = [
    ...lineOf(706, ['Baseline', 290], ['Sources of data', 330]),
    ...lineOf(700, ['Indicator of the programme', 50], ['Unit', 240]),
    ...lineOf(694, ['2004', 300]),
    ...row(680, 'Employment rate of women', '% of all', '11.1', 'National office'),
    ...row(666, 'Gross expenditure on research', '% of GDP', '56.1', 'Managing authority'),
    ...row(652, 'Households with broadband access', '% of all', '87.2', 'National office'),
    ...row(638, 'Greenhouse gas emissions', '% of 1990', '28.4', 'Managing authority'),
    ...lineOf(624, ['Length of paths built with support', 50]),
    ...lineOf(618, ['km in all', 240], ['39.4', 300], ['National office', 330]),
    ...lineOf(612, ['of the programme', 50]),
  ];
  expect(read(items)).toHaveLength(1);
  expect(read(items)[0].slice(1, 3)).toEqual([
    ['Employment rate of women', '% of all', '11.1', 'National office'],
    ['Gross expenditure on research', '% of GDP', '56.1', 'Managing authority'],
  ]);
});

test('prices and the article numbers right behind them are two columns, though no names part them', () => {
  // Both gaps are 2.5 points: "Lasur" ends at 75 and "außen" begins at 77.5, the price ends at 200
  // and the code begins at 202.5. Only the second may part columns, so the kind of text has to
  // decide.
  const row = (y: number, [kind, use]: string[], price: string, code: string) => {
    const end = 50 + 5 * kind.length;
    return lineOf(y, [kind, 50], [use, end + 2.5], [price, 200 - 5 * price.length], [code, 202.5]);
  };
  const items = [
    ...row(700, ['Lasur', 'außen'], '1.729,01', '4070216303088'),
    ...row(688, ['Grund', 'innen'], '650,13', '4037659276122'),
    ...row(676, ['Lack', 'weiß'], '12,50', '4021625608312'),
  ];
  expect(read(items)[0][0]).toEqual(['Lasur außen', '1.729,01', '4070216303088']);
});

test('years with a number each are a table beside another, with the names that hardly a blank parts', () => {
  const places = ['Zittau', 'Niesky', 'Löbau', 'Kamenz', 'Ostritz'];
  // Both lists share their baselines, but 85 points lie between 165, where the inhabitants end,
  // and 250. "Jahr Anzahl" is one text that has to be cut above the years and their numbers.
  const items = [
    ...lineOf(700, ['Ort', 50], ['Einwohner', 120]),
    ...places.flatMap((place, row) => lineOf(685 - 15 * row, [place, 50], ['9385', 145])),
    ...lineOf(700, ['Jahr Anzahl', 250]),
    ...places.flatMap((_, row) => lineOf(685 - 15 * row, [`${2015 + row}`, 250], ['3836', 285])),
  ];
  expect(read(items)).toEqual([
    [['Ort', 'Einwohner'], ...places.map((place) => [place, '9385'])],
    [['Jahr', 'Anzahl'], ...places.map((_, row) => [`${2015 + row}`, '3836'])],
  ]);
});
