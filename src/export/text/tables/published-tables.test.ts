/** Tables as offices print them: with units below the names, titles between them, and columns that touch. */

import { expect, test } from 'vitest';
import { flowPageOf } from '../flow-page.ts';
import { type LineText, lineOf } from './text-line-fixture.ts';

/**
 * Heights are given for each line rather than as steps. The tables come back whole, since some
 * tests also look at their `merged` cells.
 */
const tablesOf = (...lines: [y: number, ...texts: LineText[]][]) => {
  const items = lines.flatMap(([y, ...texts]) => lineOf(y, ...texts));
  return flowPageOf({ items, boldFonts: new Set() })
    .flat()
    .flatMap((part) => ('kind' in part ? [part] : []));
};

const rowsOf = (...lines: Parameters<typeof tablesOf>) => tablesOf(...lines).map(({ rows }) => rows);

test('a unit in the middle below the names of several columns belongs to all of them', () => {
  // "(%)" covers 350 to 365, and the names from "Men" to "Younger" cover 230 to 485, so both have
  // their middle at 357.5. It stands above none of the numbers itself, between "Women" and
  // "Older".
  const [table] = tablesOf(
    [700, ['Total', 150], ['Men', 230], ['Women', 300], ['Older', 380], ['Younger', 450]],
    [688, ['(1 000)', 145], ['(%)', 350]],
    [676, ['Spain', 50], ['31 444', 145], ['56.3', 230], ['70.8', 303], ['73.2', 382], ['67.3', 458]],
    [664, ['France', 50], ['56 780', 145], ['46.1', 230], ['75.3', 303], ['44.0', 382], ['70.8', 458]],
    [652, ['Cyprus', 50], ['55 497', 145], ['51.3', 230], ['75.1', 303], ['71.3', 382], ['41.8', 458]],
  );
  // A text that spans columns is kept in the first of them and leaves the others empty; `merged`
  // tells how far it reaches, counting rows and columns from 0.
  expect(table.rows[1]).toEqual(['', '(1 000)', '(%)', '', '', '']);
  expect(table.merged).toContainEqual({ row: 1, column: 2, rows: 1, columns: 4 });
});

test('names at the left of their columns stay with the numbers at the right, also where they stand nearer to others', () => {
  // The numbers end at 195, 260, 325 and so on, every 65 points, and the names begin every 65
  // points from 145. The "0" below "Gas" stands at 255, 30 behind the end of its own name but 20
  // before "Oil", so the nearest name would be the wrong one.
  const [rows] = rowsOf(
    [712, ['Plant', 50], ['MW', 115], ['2007', 225], ['2008', 420]],
    [700, ['Coal', 145], ['Gas', 210], ['Oil', 275], ['Coal', 340], ['Gas', 405], ['Oil', 470]],
    [
      688,
      ['Amber', 50],
      ['608', 115],
      ['1,608', 170],
      ['0', 255],
      ['5,884', 300],
      ['9,827', 365],
      ['1,586', 430],
      ['0', 515],
    ],
    [676, ['Big', 50], ['96', 120], ['0', 190], ['566', 245], ['0', 320], ['449', 375], ['374', 440], ['0', 515]],
    [664, ['Deep', 50], ['844', 115], ['566', 180], ['8,952', 235], ['244', 310], ['371', 375], ['0', 450], ['9', 515]],
  );
  // Each year goes to the first of its three columns, with empty cells for the other two.
  expect(rows.slice(0, 3)).toEqual([
    ['Plant', 'MW', '2007', '', '', '2008', '', ''],
    ['', '', 'Coal', 'Gas', 'Oil', 'Coal', 'Gas', 'Oil'],
    ['Amber', '608', '1,608', '0', '5,884', '9,827', '1,586', '0'],
  ]);
});

test('names in the middle stay with numbers at the right where others stand at their sides, also above limits', () => {
  // The middle and the right edge of each column.
  const inMiddle = (text: string, column: number): LineText => [text, 214 + 66 * column - 2.5 * text.length];
  // The numbers of the first column end at 265, 51 points right of the middle of their name at 214
  // and only 15 left of the next one at 280. Names and numbers therefore match by their order
  // across the row, not by nearness.
  const atEdge = (text: string, column: number): LineText => [text, 265 + 66 * column - 5 * text.length];
  const rowOf = (name: string, ...values: string[]): LineText[] => [[name, 50], ...values.map(atEdge)];
  // "< 0.5" and "n. b." stand where numbers would and must count as values of their columns.
  // "Dust" has its middle at 247, halfway between 214 and 280, so it heads both columns. "Remark"
  // is filled in two of the four rows.
  const [rows] = rowsOf(
    [712, ['Plant', 50], ['Dust', 237], ['SO2', 372], ['NOx', 504], ['Remark', 611]],
    [700, ...['Mean', 'Max.', 'Mean', 'Max.', 'Mean', 'Max.'].map(inMiddle)],
    [676, ...rowOf('Boiler 1', '146.5', '< 0.5', '206.4', 'n. b.', '< 0.5', '< 0.5'), ['March', 611]],
    [664, ...rowOf('Boiler 2 (gas and oil)', '57.3', '87.0', '10.5', '154.5', 'n. b.', 'n. b.')],
    [652, ...rowOf('Boiler 3', '77.4', '231.4', 'n. b.', 'n. b.', '< 0.5', '19.9')],
    [640, ...rowOf('Turbine', '68.2', 'n. b.', '124.9', '112.8', 'n. b.', '114.6'), ['March', 611]],
  );
  expect(rows.slice(0, 3)).toEqual([
    ['Plant', 'Dust', '', 'SO2', '', 'NOx', '', 'Remark'],
    ['', 'Mean', 'Max.', 'Mean', 'Max.', 'Mean', 'Max.', ''],
    ['Boiler 1', '146.5', '< 0.5', '206.4', 'n. b.', '< 0.5', '< 0.5', 'March'],
  ]);
});

test('a short text right behind a number fills the column that would be empty', () => {
  // "(X)" comes in one text with the number before it and covers 205 to 220, ahead of where "Rank"
  // begins at 230. It can only be told from the number because that row has nothing else for the
  // column.
  const [rows] = rowsOf(
    [700, ['Area', 50], ['2010', 180], ['Rank', 230], ['Change', 280]],
    [688, ['All states', 50], ['113,624 (X)', 165], ['757', 295]],
    [676, ['Alabama', 50], ['80,791', 170], ['49', 240], ['1,009', 285]],
    [664, ['Alaska', 50], ['7,359', 175], ['41', 240], ['698', 295]],
    [652, ['Arizona', 50], ['203,408', 165], ['48', 240], ['762', 295]],
  );
  expect(rows[1]).toEqual(['All states', '113,624', '(X)', '757']);
});

test('below a further title the repeated names of the columns begin another table', () => {
  // The names of the columns carry digits themselves, as in "Linie 12" and "1203", so they are not
  // told from the rows by being plain words. The lines of a day are 14 apart; the last of the
  // first day stands at 644 and the next title at 620.
  const day = (top: number, title: string): Parameters<typeof tablesOf> => [
    [top, [title, 50]],
    [top - 14, ['Linie 12', 50], ['1203', 150], ['1207', 200], ['1211', 250]],
    [top - 28, ['Bahnhof', 50], ['5.12', 150], ['6.02', 200], ['6.32', 250]],
    [top - 42, ['Rathaus', 50], ['5.16', 150], ['6.06', 200], ['6.36', 250]],
    [top - 56, ['Hafen', 50], ['5.40', 150], ['6.30', 200], ['7.00', 250]],
  ];
  const tables = rowsOf(...day(700, 'Werktags'), ...day(620, 'Samstag'));
  // Both days hold the same times, so two equal last rows prove that there are two tables and that
  // each is complete.
  expect(tables.map((rows) => rows.at(-1))).toEqual(Array(2).fill(['Hafen', '5.40', '6.30', '7.00']));
});

test('a number of two lines is in one row, and what the columns are counted in names them', () => {
  // The second half of a number follows at 11 and the next row at 18. The units stand 12 below the
  // years and are wider than these, beginning at 250 instead of 260.
  const [rows] = rowsOf(
    [700, ['Titel', 50], ['Zweck', 120], ['2023', 260], ['2022', 330]],
    [688, ['Funktion', 50], ['1 000 €', 250], ['1 000 €', 320]],
    [670, ['11118', 50], ['Gebühren', 120], ['2 383', 260], ['6 663', 330]],
    [659, ['-046', 50]],
    [641, ['15156', 50], ['Einnahmen', 120], ['1 007', 260], ['8 052', 330]],
    [630, ['-041', 50]],
    [612, ['19184', 50], ['Erlöse', 120], ['3 007', 260], ['5 752', 330]],
    [601, ['-020', 50]],
  );
  // The two halves are joined with a blank, as "11118 -046", although the second begins with a
  // hyphen; compare a number that breaks behind its hyphen, which closes up. The units join the
  // names in one row.
  expect(rows.slice(-4)).toEqual([
    ['Titel Funktion', 'Zweck', '2023 1 000 €', '2022 1 000 €'],
    ['11118 -046', 'Gebühren', '2 383', '6 663'],
    ['15156 -041', 'Einnahmen', '1 007', '8 052'],
    ['19184 -020', 'Erlöse', '3 007', '5 752'],
  ]);
});

test('numbers and the texts of the next column are two cells, though a spreadsheet leaves hardly room between them', () => {
  // "316" covers 202 to 217 and the text beside it begins at 219, a gap of less than half a
  // letter. The names help little: "Staff" begins at 180, and "Kind of the office" begins 11
  // points right of the texts below it.
  const [rows] = rowsOf(
    [700, ['Office', 50], ['Staff', 180], ['Kind of the office', 230]],
    [688, ['Athens', 50], ['316', 202], ['National office in town', 219]],
    [676, ['Berlin', 50], ['139', 202], ['Branch', 219]],
    [664, ['Madrid', 50], ['396', 202], ['Regional office', 219]],
    [652, ['Dublin', 50], ['331', 202], ['Regional office of the north', 219]],
  );
  // The first column is left out because only the split between number and text is in question.
  expect(rows.map((row) => row.slice(1))).toEqual([
    ['Staff', 'Kind of the office'],
    ['316', 'National office in town'],
    ['139', 'Branch'],
    ['396', 'Regional office'],
    ['331', 'Regional office of the north'],
  ]);
});

test('a header in boxes stays with the rows below it where it says what their numbers are counted in', () => {
  const xs = [45, 145, 245, 345];
  // The lines draw two rows of three boxes, from 715 down to 675, around the names at 702 and the
  // units at 682. The rows from 662 down have no lines, so going by the boxes alone would cut the
  // table in two.
  const rulings = {
    horizontal: [715, 695, 675].map((at) => ({ at, from: xs[0], to: xs[3] })),
    vertical: xs.map((at) => ({ at, from: 675, to: 715 })),
    width: 595,
    height: 842,
  };
  const items = [
    ...lineOf(702, ['Land', 50], ['Betriebe', 160], ['Umsatz', 270]),
    ...lineOf(682, ['Region', 50], ['Anzahl', 165], ['1 000 EUR', 265]),
    ...lineOf(662, ['Bayern', 50], ['8 971', 200], ['74 513', 290]),
    ...lineOf(650, ['Hessen', 50], ['464', 210], ['71 923', 290]),
    ...lineOf(638, ['Berlin', 50], ['6 784', 200], ['2 839', 295]),
  ];
  const parts = flowPageOf({ items, rulings, boldFonts: new Set() }).flat();
  // One part with five rows, two of the header and three below. A line left outside the table
  // would add `false` to the list.
  expect(parts.map((part) => 'kind' in part && part.rows.length)).toEqual([5]);
});

test('two lines that name all columns are two rows where they are as far apart as the rows below', () => {
  // All lines are 15 apart. Were the second one nearer to the first than the rows are to each
  // other, it could be read as a second line of the same names.
  const [rows] = rowsOf(
    [700, ['Zug', 50], ['RE 7', 150], ['RB 21', 210], ['RE 7', 270]],
    [685, ['Verkehr', 50], ['täglich', 143], ['Mo–Fr', 210], ['täglich', 263]],
    [670, ['Kiel', 50], ['6:03', 150], ['7:03', 212], ['8:03', 270]],
    [655, ['Preetz', 50], ['6:10', 150], ['7:10', 212], ['8:10', 270]],
    [640, ['Plön', 50], ['6:17', 150], ['7:17', 212], ['8:17', 270]],
  );
  expect(rows.slice(0, 2)).toEqual([
    ['Zug', 'RE 7', 'RB 21', 'RE 7'],
    ['Verkehr', 'täglich', 'Mo–Fr', 'täglich'],
  ]);
});

test('texts right behind numbers are a column of their own where a name stands above nothing else', () => {
  // "22.0" covers 145 to 165 and its text begins at 170, well left of "Source" at 215. "Eurostat"
  // even ends at 210, before that name begins, so the split rests on a name that would otherwise
  // have an empty column. The sentence at 712 must stay out of the names.
  const [rows] = rowsOf(
    [712, ['read the annex of a new report.', 50]],
    [700, ['Share', 50], ['Target', 135], ['Source', 215]],
    [688, ['Women', 50], ['22.0 National office', 145]],
    [676, ['Leavers', 50], ['60.4 Eurostat', 145]],
    [664, ['Access', 50], ['16.6 Managing authority', 145]],
    [652, ['Homes', 50], ['23.0 Eurostat', 145]],
  );
  expect(rows.slice(0, 2)).toEqual([
    ['Share', 'Target', 'Source'],
    ['Women', '22.0', 'National office'],
  ]);
});

test('a date is one text, though its days end where those of the others do', () => {
  // The days end at 150 in all four rows: "11" begins at 140 and "1" at 145. Such a common right
  // edge is what a column of numbers looks like, and the month follows right behind it.
  const [rows] = rowsOf(
    [700, ['Issue', 50], ['Maturity', 155], ['Price', 240]],
    [688, ['Gilt', 50], ['11 Oct 2041', 140], ['103.37', 235]],
    [676, ['Index', 50], ['17 Jan 2030', 140], ['90.31', 240]],
    [664, ['Green', 50], ['1 Oct 2037', 145], ['87.67', 240]],
    [652, ['Long', 50], ['16 Jul 2033', 140], ['105.37', 235]],
  );
  expect(rows.map((row) => row[1])).toEqual(['Maturity', '11 Oct 2041', '17 Jan 2030', '1 Oct 2037', '16 Jul 2033']);
});

test('a number with blanks between its thousands is one, though a blank of the names stands above the first of them', () => {
  // "Persons" ends at 220 + 35 = 255, and so does the first digit of "1 372 989", which begins at
  // 250. The blank from 255 to 260 thus runs through the name and all the numbers below it, like
  // the gap between two columns.
  const [rows] = rowsOf(
    [712, ['Firms', 165], ['Persons employed', 220]],
    [700, ['Belgium', 50], ['933 716', 160], ['1 372 989', 250]],
    [688, ['Bulgaria', 50], ['415 299', 160], ['1 014 405', 250]],
    [676, ['Denmark', 50], ['328 550', 160], ['2 615 993', 250]],
    [664, ['Germany', 50], ['754 944', 160], ['3 957 616', 250]],
  );
  expect(rows.slice(0, 2)).toEqual([
    ['', 'Firms', 'Persons employed'],
    ['Belgium', '933 716', '1 372 989'],
  ]);
});

test('a name that breaks off at a comma goes on beside its numbers, though its line had room', () => {
  // "Science, space," ends at 125, while the longest name above reaches 205, so the line did not
  // break for want of room. All lines are 12 apart, which leaves the comma and the missing numbers
  // as signs that the next line belongs to it.
  const [rows] = rowsOf(
    [700, ['Function', 50], ['2009', 270], ['2010', 320]],
    [688, ['International affairs and trade', 50], ['284', 275], ['285', 325]],
    [676, ['Science, space,', 50]],
    [664, ['and technology', 50], ['138', 275], ['151', 325]],
    [652, ['Energy', 50], ['784', 275], ['949', 325]],
  );
  expect(rows[2]).toEqual(['Science, space, and technology', '138', '151']);
});

test('a table of texts is one, though the names of its columns end on one height rather than begin there', () => {
  // The two lines of the last name stand 6 above and 6 below the others, so the header takes up
  // three heights. Lines of a cell are 12 apart and rows 14, a difference of only two points.
  const items: Parameters<typeof tablesOf> = [
    [706, ['Source of', 400]],
    [700, ['Objective', 50], ['Indicator', 220]],
    [694, ['verification', 400]],
    [676, ['Improve access to drinking', 50], ['Share of households connected', 220], ['Annual reports of the', 400]],
    [664, ['water in rural areas', 50], ['to the network', 220], ['water utilities', 400]],
    [650, ['Reduce losses in all parts', 50], ['Litres lost per connection', 220], ['Metering programme', 400]],
    [636, ['Strengthen all of the local', 50], ['Number of staff who completed', 220], ['Lists of participants', 400]],
    [624, ['administration', 50], ['training and the examination', 220], ['and certificates', 400]],
    [610, ['Raise awareness of it', 50], ['Visits to the centre', 220], ['Visitor counts', 400]],
  ];
  const [rows] = rowsOf(...items);
  // The names and four rows, two of which take two lines.
  expect(rows).toHaveLength(5);
  expect(rows[1][2]).toBe('Annual reports of the water utilities');
});

test('units in the middle below several names belong to all of them, also beside "1 000 EUR"', () => {
  // "Number" has its middle at 212, and the columns from "Firms" to "women" run from 130 to 295
  // with theirs at 212.5. "1 000 EUR" lies at 419.5 between "all" and "abroad", whose middle is
  // 420. It begins with digits but must be read as a unit, not as a value.
  const [table] = tablesOf(
    [712, ['Staff', 230], ['Turnover', 400]],
    [700, ['Branch', 50], ['Firms', 130], ['all', 218], ['women', 270], ['all', 360], ['abroad', 450]],
    [688, ['Number', 197], ['1 000 EUR', 397]],
    [676, ['Mining', 50], ['78', 145], ['59 645', 200], ['7 889', 270], ['3 082 173', 340], ['82 173', 450]],
    [664, ['Food', 50], ['887', 140], ['47 678', 200], ['9 154', 270], ['6 607 312', 340], ['42 263', 450]],
    [652, ['Textiles', 50], ['748', 140], ['26 957', 200], ['4 411', 270], ['1 052 897', 340], ['76 585', 450]],
  );
  // The unit is put below "Firms", the first of its three columns, though it stands nearest to the
  // second one.
  expect(table.rows[2]).toEqual(['', 'Number', '', '', '1 000 EUR', '']);
  expect(table.merged).toContainEqual({ row: 2, column: 1, rows: 1, columns: 3 });
});

test('a unit below the middle of six names and one of its own below the last share all columns between them', () => {
  const numbers = (y: number, name: string): Parameters<typeof rowsOf>[0] => [
    y,
    [name, 50],
    ...[140, 190, 240, 290, 340, 400].map((left, index): [string, number] => [`${index + 2}1,${index}`, left]),
  ];
  // "1 000" has its middle at 250.5 and the names from "2020" to "mehr" have theirs at 250, so it
  // is taken for those five columns. "%" lies below the middle of "Anteil" and ends that span.
  const [table] = tablesOf(
    [
      700,
      ['Land', 50],
      ...[2020, 2021, 2022, 2023].map((year, at): [string, number] => [`${year}`, 140 + 50 * at]),
      ['mehr', 340],
      ['Anteil', 397],
    ],
    [688, ['1 000', 238], ['%', 410]],
    numbers(676, 'Bayern'),
    numbers(664, 'Berlin'),
    numbers(652, 'Bremen'),
  );
  expect(table.rows.slice(0, 2)).toEqual([
    ['Land', '2020', '2021', '2022', '2023', 'mehr', 'Anteil'],
    ['', '1 000', '', '', '', '', '%'],
  ]);
  // Columns 1 to 5 are shared; column 6 keeps its own unit.
  expect(table.merged).toContainEqual({ row: 1, column: 1, rows: 1, columns: 5 });
});

test('a name in the middle above years is that of all, and not only of the middle one', () => {
  // "Wintersemester" has its middle at 240 and the second year at 239.5, which is the middle of
  // all three years as well. Position fits both readings; but the name is 70 wide and a year only
  // 35.
  const [table] = tablesOf(
    [700, ['Wintersemester', 205]],
    [688, ['2018/19', 150], ['2019/20', 222], ['2020/21', 294]],
    [676, ['Insgesamt', 50], ['736 093', 150], ['563 698', 222], ['132 870', 294]],
    [664, ['weiblich', 50], ['279 889', 150], ['370 300', 222], ['28 441', 299]],
    [652, ['im Ausland', 50], ['31 924', 155], ['219 956', 222], ['148 056', 294]],
  );
  // The name stands in column 1, the first of the years. Read as the name of the middle year
  // alone, it would be in column 2.
  expect(table.rows.slice(0, 2)).toEqual([
    ['', 'Wintersemester', '', ''],
    ['', '2018/19', '2019/20', '2020/21'],
  ]);
});

test('years in the middle of a table name the rows below them', () => {
  // A year covers 168 to 188, between the columns that begin at 140 and 200. All lines are 12
  // apart, so no extra room marks where a new group begins.
  const rowsOfYear = (top: number, year: string): Parameters<typeof rowsOf> => [
    [top, [year, 168]],
    [top - 12, ['small', 50], ['6 923', 140], ['9 940', 200], ['5 699', 280]],
    [top - 24, ['large', 50], ['2 772', 140], ['4 030', 200], ['4 124', 280]],
  ];
  const names: Parameters<typeof rowsOf>[0] = [712, ['Size', 50], ['Firms', 140], ['Staff', 200], ['Sales', 280]];
  const [rows] = rowsOf(names, ...rowsOfYear(700, '2006'), ...rowsOfYear(664, '2007'));
  // Row 0 holds the names and each year is followed by two rows, which puts the years at 1 and 4.
  // They move to the first column, with the other cells empty.
  expect([rows[1], rows[4]]).toEqual([
    ['2006', '', '', ''],
    ['2007', '', '', ''],
  ]);
});

test('dashes before the items of a cell are no column', () => {
  // The dashes stand below each other at 120 in all rows with a blank behind them, which could
  // pass for a narrow column of its own. The dash has to stay at the front of its text.
  const [rows] = rowsOf(
    [700, ['Article', 50], ['Duty', 120], ['Until', 330]],
    [680, ['4', 50], ['– register the site', 120], ['March', 330]],
    [660, ['7', 50], ['– measure emissions yearly', 120], ['June', 330]],
    [640, ['9', 50], ['– report all accidents', 120], ['July', 330]],
    [620, ['12', 50], ['– pay the fee', 120], ['August', 330]],
  );
  expect(rows[1]).toEqual(['4', '– register the site', 'March']);
});

test('a title across the columns, further up than their names, is none of these', () => {
  // The title is 17 above the names, while their two lines are 11 apart. It reaches from 125 to
  // 315, above three of the columns, so it would fit as a name that spans them if distance did not
  // count.
  const [rows] = rowsOf(
    [720, ['Governmental Funds, at the end of June', 125]],
    [703, ['General', 150], ['Special', 230], ['Capital', 310]],
    [692, ['Fund', 165], ['Revenue', 230], ['Projects', 305], ['Total', 400]],
    [678, ['Cash', 50], ['6,630', 160], ['6,646', 240], ['2,053', 320], ['8,579', 400]],
    [664, ['Taxes', 50], ['1,027', 160], ['4,313', 240], ['5,549', 320], ['3,202', 400]],
    [650, ['Stocks', 50], ['5,972', 160], ['8,604', 240], ['4,211', 320], ['7,978', 400]],
  );
  // "Total" has only the lower line and "General" stands further left than "Fund", yet each name
  // comes out whole in one row.
  expect(rows[0]).toEqual(['', 'General Fund', 'Special Revenue', 'Capital Projects', 'Total']);
});

test('questions of one and two lines stay with their answers, which are centred beside them', () => {
  // Places the answers of one question from 300 on, each 50 further right.
  const answers = (y: number, ...texts: string[]): Parameters<typeof rowsOf>[0] => [
    y,
    ...texts.map((text, index): LineText => [text, 300 + 50 * index]),
  ];
  // The first question stands at 668 and 656 with its answers at 662, exactly between. Where a
  // question has a single line, the answers are 0.1 lower, so equal heights cannot be relied on.
  // From the end of one question to the next it is 17, within one it is 12.
  const [rows] = rowsOf(
    [696, ['Agree', 295], ['Neither', 340], ['No', 405]],
    [668, ['The information that I received before', 50]],
    answers(662, '56%', '7%', '37%'),
    [656, ['my visit was easy to understand', 50]],
    [639, ['Staff treated me with much respect', 50]],
    answers(638.9, '27%', '32%', '41%'),
    [622, ['I was able to choose a day that suited', 50]],
    answers(616, '11%', '55%', '34%'),
    [610, ['me and my family', 50]],
    [593, ['I would recommend the service to all', 50]],
    answers(592.9, '24%', '37%', '39%'),
    [576, ['The building was easy to reach by bus', 50]],
    answers(570, '49%', '51%', '0%'),
    [564, ['and by bicycle', 50]],
  );
  expect(rows[2]).toEqual(['Staff treated me with much respect', '27%', '32%', '41%']);
  // The names and five questions; a line of a question that stood by itself would raise the count.
  expect(rows).toHaveLength(6);
});

test('a table as wide as both columns of the text above it stays whole, and these are read one after the other', () => {
  // Eleven lines in two columns of text. The left one ends at 295 and the right one begins at 310,
  // and this gap goes on downwards between "2008" and "2009" of the table, so a cut along it would
  // halve the table.
  const prose = Array.from({ length: 11 }, (_, line) =>
    lineOf(
      828 - 12 * line,
      ['the agency will report all of these figures again', 50],
      ['and the others were taken from the last full census', 310],
    ),
  );
  const rows: LineText[][] = [
    [
      ['Vehicles', 50],
      ['2007', 180],
      ['2008', 250],
      ['2009', 330],
      ['2010', 420],
    ],
    [
      ['Cars', 50],
      ['4 395', 175],
      ['3 022', 245],
      ['6 288', 325],
      ['9 103', 415],
    ],
    [
      ['Vans', 50],
      ['4 795', 175],
      ['4 351', 245],
      ['2 832', 325],
      ['1 189', 415],
    ],
    [
      ['Lorries', 50],
      ['8 417', 175],
      ['9 278', 245],
      ['4 476', 325],
      ['1 099', 415],
    ],
    [
      ['Buses', 50],
      ['8 256', 175],
      ['1 876', 245],
      ['9 100', 325],
      ['3 907', 415],
    ],
  ];
  const items = [...prose, ...rows.map((row, index) => lineOf(682 - 12 * index, ...row))].flat();
  const parts = flowPageOf({ items, boldFonts: new Set() }).flat();
  // Eleven lines of each column make 22 rows with a single piece; lines read across both columns
  // would have two pieces each. The five at the end are the rows of the table.
  expect(parts.map((part) => ('kind' in part ? part.rows.length : part.pieces.length))).toEqual([
    ...Array(22).fill(1),
    5,
  ]);
});

test('years above a number and its share belong to both, however narrow the share is', () => {
  // Values alternate between numbers and shares. Numbers end at 250, 357 and 464, and the shares
  // 42 further right at 292, 399 and 506.
  const row = (y: number, name: string, ...values: string[]): [number, ...LineText[]] => [
    y,
    [name, 50],
    ...values.map(
      (text, index): LineText => [text, (index % 2 ? 292 : 250) + 107 * Math.floor(index / 2) - 5 * text.length],
    ),
  ];
  // "1999/2000" covers 195 to 240 and does not reach the share, whose widest text begins at 272.
  // The year stands above the numbers alone and still has to head both columns.
  const [table] = tablesOf(
    [712, ['1999/2000', 195], ['2004/05', 307], ['2009/10', 414]],
    row(700, 'Field', 'Number', '%', 'Number', '%', 'Number', '%'),
    row(688, 'Humanities', '620 647', '16.8', '198 618', '3.1', '417 039', '11.0'),
    row(676, 'Medicine', '377 617', '47.4', '675 758', '45.7', '382 613', '7.2'),
    row(664, 'Engineering', '421 806', '38.5', '927 790', '40.8', '570 348', '36.1'),
  );
  // "Field" is printed in the second line but expected in the first row, since nothing stands
  // above it there.
  expect(table.rows[0]).toEqual(['Field', '1999/2000', '', '2004/05', '', '2009/10', '']);
});

test('texts that all go on in a line with capital letters are one row where there is room between the rows', () => {
  // Lines of a row are 11 apart and rows 18. "Member States." begins with a capital as a new
  // sentence would, so only the distance shows that it goes on. In the second and third items just
  // one of the two cells has a second line.
  const [rows] = rowsOf(
    [700, ['Recommendation', 50], ['Reply', 300]],
    [682, ['1. Improve the monitoring of all the', 50], ['The agency accepts it. Guidance was', 300]],
    [671, ['Member States.', 50], ['issued in 2009.', 300]],
    [653, ['2. Link payments to the results.', 50], ['The agency partly accepts it and', 300]],
    [642, ['refers to the next period.', 300]],
    [624, ['3. Define the indicators before the', 50], ['The agency agrees.', 300]],
    [613, ['programme begins.', 50]],
    [595, ['4. Cover all regions.', 50], ['This is the case since 2008.', 300]],
  );
  expect(rows).toHaveLength(5);
  expect(rows[1]).toEqual([
    '1. Improve the monitoring of all the Member States.',
    'The agency accepts it. Guidance was issued in 2009.',
  ]);
});

test('the last name of a table goes on below it as one further up did, and a remark there does not', () => {
  // Rows are 14 apart, and "Rehabilitation" follows its first line at 11. That pair is the pattern
  // for the last row.
  const body: Parameters<typeof rowsOf> = [
    [700, ['Facility', 50], ['City', 240], ['Beds', 320]],
    [686, ['Bayview Manor', 50], ['Lima', 240], ['111', 325]],
    [672, ['Cedar Grove Nursing and', 50], ['Akron', 240], ['99', 330]],
    [661, ['Rehabilitation', 50]],
    [647, ['Dogwood Terrace', 50], ['Dayton', 240], ['191', 325]],
    [633, ['Franklin Plaza Extended', 50], ['Toledo', 240], ['158', 325]],
  ];
  // "Care" stands 633 - 622 = 11 below, the same step as the wrapped name further up, and is
  // joined.
  expect(rowsOf(...body, [622, ['Care', 50]])[0].at(-1)![0]).toBe('Franklin Plaza Extended Care');
  // At 610 the remark is 23 below the last row, more than the step between two rows, and must
  // leave the name as it was.
  expect(rowsOf(...body, [610, ['Surveyed in May', 50]])[0].at(-1)![0]).toBe('Franklin Plaza Extended');
});

test('below bold names, the first plain row is none, though the next one has an empty cell', () => {
  // The names are centred above their columns: "Lead" begins at 302, its texts at 277. Besides
  // their words, the font is what sets them apart.
  const bold = lineOf(726, ['Measure', 53], ['Lead', 302], ['Partners', 404], ['By', 515]);
  // "Building" and "authority" stand 5.2 above and below the line of their row, so the first line
  // under the names holds a single text, like one more line of a header. The row after it has no
  // partner.
  const items = [
    ...bold.map((item) => ({ ...item, fontName: 'bold' })),
    ...lineOf(712.6, ['Building', 277]),
    ...lineOf(707.4, ['Draw up a register of buildings', 53], ['Owners, registry', 354], ['12/2011', 500]),
    ...lineOf(702.2, ['authority', 277]),
    ...lineOf(688.8, ['Appoint a mobility manager', 53], ['Mayor’s office', 277], ['3/2011', 500]),
    ...lineOf(675.4, ['Extend the district heating', 53], ['Utilities', 277], ['Energy agency', 354], ['2014', 500]),
    ...lineOf(662, ['Advise all of the households', 53], ['Agency', 277], ['Consumer centre', 354], ['ongoing', 500]),
  ];
  // The first part has to be the table. If it were a plain row, the check below would compare
  // `false` and fail.
  const [table] = flowPageOf({ items, boldFonts: new Set(['bold']) }).flat();
  expect('kind' in table && table.rows[0]).toEqual(['Measure', 'Lead', 'Partners', 'By']);
});

test('the name of the first column keeps its last line, which stands below all other names', () => {
  // All lines are 12 apart, so distance does not show whether "institution" ends the names or
  // begins the first row. It has no numbers beside it, and the row below starts with a name of its
  // own.
  const [rows] = rowsOf(
    [700, ['Sex and control of', 50], ['Full-time', 200], ['Total', 270]],
    [688, ['institution', 50]],
    [676, ['Men, public', 50], ['1,313', 220], ['2,604', 270]],
    [664, ['Women, public', 50], ['1,671', 220], ['3,087', 270]],
    [652, ['Men, private', 50], ['6,045', 220], ['7,160', 270]],
  );
  expect(rows[0]).toEqual(['Sex and control of institution', 'Full-time', 'Total']);
});

test('numbers that count the columns are a row of their own above their names too, and a range is one text', () => {
  // Without the counting numbers the names would be the first line. A range breaks behind "to",
  // with its second amount 11 below and the next range 14 below; the second amount looks like a
  // value but belongs to the first column.
  const [rows] = rowsOf(
    [712, ['(1)', 160], ['(2)', 230], ['(3)', 300]],
    [700, ['Income', 50], ['Hours', 155], ['Wages', 225], ['Jobs', 298]],
    [688, ['$10,000 to', 50], ['1,200', 155], ['3,100', 225], ['4.1', 300]],
    [677, ['$14,999', 50]],
    [663, ['$15,000 to', 50], ['2,300', 155], ['4,400', 225], ['5.2', 300]],
    [652, ['$24,999', 50]],
    [638, ['$25,000 or', 50], ['3,400', 155], ['5,600', 225], ['6.3', 300]],
    [627, ['more', 50]],
  );
  // "Income" moves up beside the counting numbers and leaves an empty cell in the row of the
  // names. Both lines stay separate rows rather than joining to "(1) Hours".
  expect(rows).toEqual([
    ['Income', '(1)', '(2)', '(3)'],
    ['', 'Hours', 'Wages', 'Jobs'],
    ['$10,000 to $14,999', '1,200', '3,100', '4.1'],
    ['$15,000 to $24,999', '2,300', '4,400', '5.2'],
    ['$25,000 or more', '3,400', '5,600', '6.3'],
  ]);
});

test('numbers at the foot of their cells stay with the names that hang from the top', () => {
  const names = ['1981', '1982', '1983', '1984'];
  // The numbers stand 5 below the name of their row and 13 above the next name, as 680, 675 and
  // 662 show. No name shares a height with its numbers, so each pair has to be found by nearness.
  const [rows] = rowsOf(
    [700, ['Cases', 200], ['Women', 280], ['Amount', 360]],
    ...names.flatMap(
      (name, index): Parameters<typeof tablesOf> => [
        [680 - 18 * index, [name, 50]],
        [675 - 18 * index, [`1${index}`, 210], [`2${index}.5`, 285], [`3${index}`, 370]],
      ],
    ),
  );
  expect(rows.slice(1)).toEqual(names.map((name, index) => [name, `1${index}`, `2${index}.5`, `3${index}`]));
});

test('dots that stand for unknown numbers stay in their columns, those that lead to a number go', () => {
  // "…" ends at the right edge of its column, as at 265 + 5 = 270, where "102" and "12" end too,
  // and so takes the place of a number. The dots behind "Vessels" belong to the text of the first
  // column and only fill the way to the number.
  const [rows] = rowsOf(
    [700, ['Item', 50], ['2004', 250], ['2005', 310], ['2006', 370]],
    [688, ['We met all goals. ......', 50], ['102', 255], ['219', 315], ['35', 380]],
    [676, ['Other income', 50], ['…', 265], ['…', 325], ['35', 380]],
    [664, ['Deaths', 50], ['12', 260], ['…', 325], ['…', 385]],
    [652, ['Vessels . . . . . .', 50], ['12', 260], ['14', 320], ['16', 380]],
  );
  // The full stop that ends "We met all goals." stays while the six dots behind it go, so
  // stripping all dots at the end of a name would break the first row.
  expect(rows.slice(1)).toEqual([
    ['We met all goals.', '102', '219', '35'],
    ['Other income', '…', '…', '35'],
    ['Deaths', '12', '…', '…'],
    ['Vessels', '12', '14', '16'],
  ]);
});

test('names in the middle of the table head the rows below them, also near to these and above a missing number', () => {
  // "Age at interview" and "Sector" stand 15 below the row before them and 11 above the next,
  // nearer than rows are to each other. "†" fills the place of a missing number and keeps its row
  // from looking incomplete. The remark at 712 stands above the names and must not become a row.
  const [table] = tablesOf(
    [712, ['[In thousands]', 200]],
    [700, ['Group', 50], ['Private', 230], ['Public', 300]],
    [685, ['Total', 50], ['†', 245], ['16', 310]],
    [670, ['Age at interview', 150]],
    [659, ['White, non-Hispanic', 50], ['10', 240], ['14', 310]],
    [644, ['Other', 50], ['83', 240], ['61', 310]],
    [629, ['Sector', 175]],
    [618, ['White, non-Hispanic', 50], ['34', 240], ['37', 310]],
    [603, ['Other', 50], ['45', 240], ['†', 315]],
  );
  expect(table.rows.map((row) => row.join('|'))).toEqual([
    'Group|Private|Public',
    'Total|†|16',
    'Age at interview||',
    'White, non-Hispanic|10|14',
    'Other|83|61',
    'Sector||',
    'White, non-Hispanic|34|37',
    'Other|45|†',
  ]);
  // Both headings, rows 2 and 5, are merged across all three columns, and nothing else in the
  // table is.
  expect(table.merged?.map(({ row, columns }) => [row, columns])).toEqual([
    [2, 3],
    [5, 3],
  ]);
});
