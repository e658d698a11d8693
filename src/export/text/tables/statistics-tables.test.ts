/*
 * Checks how tables of statistics, plans and budgets come out of `flowPageOf`, with and without
 * ruled lines. Each test lists lines of text with their places, `tableOf` turns them into one page
 * and gives back the first table found, its rows written as strings with `|` between the cells and
 * its merged cells beside them. Several lines may end up in one row, and one line may spread over
 * header rows, so the order of the input is not that of the result. Heights fall down the page,
 * and the tests depend on exact distances.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../flow-page.ts';
import { type LineText, lineOf } from './text-line-fixture.ts';

/**
 * For a horizontal line `at` is its height and `from` and `to` are its ends across the page; for a
 * vertical line `at` is the place across, and the ends are heights.
 */
type Line = [at: number, from: number, to: number];
/**
 * One line of text at one height, not yet a row of the table: a row can be made of several of
 * these, as with names that take two lines.
 */
type Row = [y: number, ...LineText[]];

/**
 * Without lines the page still gets rulings, with both lists empty. Bars at the end of a row
 * string stand for empty last cells, so they count in every comparison.
 */
const tableOf = (rows: Row[], horizontal: Line[] = [], vertical: Line[] = []) => {
  const [across, down] = [horizontal, vertical].map((lines) => lines.map(([at, from, to]) => ({ at, from, to })));
  // Later tables are dropped here. A test where a second table follows therefore shows that the
  // first one ends in time, but says nothing about the cells of the second.
  const [table] = flowPageOf({
    items: rows.flatMap(([y, ...texts]) => lineOf(y, ...texts)),
    boldFonts: new Set(),
    rulings: { horizontal: across, vertical: down, width: 595, height: 842 },
  })
    .flat()
    .flatMap((part) => ('kind' in part ? [part] : []));
  // Both values are undefined if no table was found, so such a test fails at its comparison or
  // where it uses `rows` directly.
  return { rows: table?.rows.map((row) => row.join('|')), merged: table?.merged };
};

/** The name of each group stands beside the middle of its two rows. */
const GROUPS: Row[] = [
  [660, ['männlich', 120], ['62.706', 200], ['48.797', 260]],
  [653, ['Stadt', 50]],
  [646, ['weiblich', 120], ['40.878', 200], ['61.629', 260]],
  [632, ['männlich', 120], ['63.614', 200], ['84.988', 260]],
  [625, ['Umland', 50]],
  [618, ['weiblich', 120], ['16.875', 200], ['49.720', 260]],
];
const NAMES: Row = [680, ['Gebiet', 50], ['Geschlecht', 120], ['Jung', 200], ['Alt', 260]];
/**
 * The name of a group goes to the upper of its two rows and leaves the cell below empty, although
 * it was set between both: `Stadt` at 653 is 7 away from 660 and from 646.
 */
const OF_GROUPS = [
  'Stadt|männlich|62.706|48.797',
  '|weiblich|40.878|61.629',
  'Umland|männlich|63.614|84.988',
  '|weiblich|16.875|49.720',
];

test('a name beside two rows names both, also where borders part only the groups', () => {
  // No lines are given here, so the text places alone must show that `Stadt` covers two rows.
  // `row` and `column` count from 0, with the header as row 0.
  const plain = tableOf([NAMES, ...GROUPS]);
  expect(plain.rows.slice(1)).toEqual(OF_GROUPS);
  expect(plain.merged).toContainEqual({ row: 1, column: 0, rows: 2, columns: 1 });

  // The lines at 673, 642 and 611 box two rows together: 660 and 646 share the box from 673 to 642
  // with nothing drawn between them. One box must still give two rows.
  const across = [694, 673, 642, 611].map((at): Line => [at, 45, 310]);
  const down = [45, 115, 195, 255, 310].map((at): Line => [at, 611, 694]);
  expect(tableOf([NAMES, ...GROUPS], across, down).rows.slice(1)).toEqual(OF_GROUPS);
});

test('names at the left of wide cells belong to the numbers at their right, with a row that counts the columns', () => {
  // Numbers end at 240, 340 and 440, while the names begin at 150, 250 and 350. `7 043` starts at
  // 215, which is 25 behind the end of `Betriebe` but ends just 10 before `Personen`, so the
  // nearest name is the wrong one.
  const numbers = (y: number, name: string, ...texts: string[]): Row => [
    y,
    [name, 50],
    ...texts.map((text, index): LineText => [text, 240 + 100 * index - 5 * text.length]),
  ];
  const { rows } = tableOf([
    [700, ['Land', 50], ['Betriebe', 150], ['Personen', 250], ['Umsatz', 350]],
    [688, ['1', 150], ['2', 250], ['3', 350]],
    numbers(672, 'Bayern', '7 043', '449 751', '74 187'),
    numbers(660, 'Berlin', '2 901', '770 864', '20 503'),
    numbers(648, 'Bremen', '482', '241 185', '34 669'),
    numbers(636, 'Hessen', '6 972', '768 810', '95 373'),
  ]);
  // The counting row is set at the left like the names, not at the right like the numbers, and has
  // to stay a row of its own.
  expect(rows.slice(0, 3)).toEqual(['Land|Betriebe|Personen|Umsatz', '|1|2|3', 'Bayern|7 043|449 751|74 187']);
});

test('a numbered name in the middle names the rows below it', () => {
  const row = (y: number, name: string, ...hours: string[]): Row => [
    y,
    [name, 50],
    ...hours.map((text, index): LineText => [text, 162 + 40 * index]),
  ];
  // `1. Semester` starts at 137 and reaches over the column of `V` at 162. It has no values beside
  // it, so it moves to the first cell and is merged over all four columns instead of being read as
  // an entry below `V`.
  const { rows, merged } = tableOf([
    [700, ['Modul', 50], ['V', 162], ['Ü', 202], ['LP', 242]],
    [688, ['1. Semester', 137]],
    row(676, 'Analysis I', '2', '1', '8'),
    row(664, 'Werkstoffe', '4', '1', '6'),
    [652, ['2. Semester', 137]],
    row(640, 'Analysis II', '2', '2', '5'),
    row(628, 'Mechanik', '2', '2', '5'),
  ]);
  expect(rows.slice(0, 3)).toEqual(['Modul|V|Ü|LP', '1. Semester|||', 'Analysis I|2|1|8']);
  expect(merged).toContainEqual({ row: 1, column: 0, rows: 1, columns: 4 });
});

test('the first coefficient of a model with stars and its name are no header', () => {
  // Texts are centred on 200, 270, 340 and 410. An empty name is left out altogether, so the lines
  // in brackets start with their first number.
  const row = (y: number, name: string, ...texts: string[]): Row => [
    y,
    ...(name ? [[name, 50] as LineText] : []),
    ...texts.map((text, index): LineText => [text, 200 + 70 * index - 2.5 * text.length]),
  ];
  // `Employment` runs from 210 to 260, with its middle at 235, halfway between the first two
  // columns; `Wages` is placed likewise over the last two. The row of `Age` follows the column
  // numbers at the same step of 12 but must begin the body.
  const { rows } = tableOf([
    [712, ['Employment', 210], ['Wages', 362]],
    row(700, '', '(1)', '(2)', '(3)', '(4)'),
    row(688, 'Age', '−0.308∗', '1.608∗', '−0.609∗', '1.234'),
    row(676, '', '(0.135)', '(0.253)', '(0.186)', '(0.014)'),
    row(664, 'Female', '1.418∗∗∗', '1.234∗', '0.916', '1.381∗∗'),
    row(652, '', '(0.113)', '(0.078)', '(0.210)', '(0.270)'),
  ]);
  expect(rows.slice(0, 3)).toEqual(['|Employment||Wages|', '|(1)|(2)|(3)|(4)', 'Age|−0.308∗|1.608∗|−0.609∗|1.234']);
});

test('the number of a polling district stays with its name below a heading over both', () => {
  const names = ['Rathaus', 'Schule', 'Feuerwehr', 'Kita', 'Turnhalle'];
  // Number and name are one text at 50, right below `Wahlbezirk`. Were `01` given a column of its
  // own, the row would have four cells instead of three.
  const { rows } = tableOf([
    [700, ['Wahlbezirk', 50], ['Stimmen', 200], ['Anteil', 280]],
    ...names.map(
      (name, index): Row => [
        688 - 12 * index,
        [`0${index + 1} ${name}`, 50],
        [`${index + 2}11`, 220],
        [`${index + 4},2`, 295],
      ],
    ),
  ]);
  expect(rows[1]).toBe('01 Rathaus|211|4,2');
});

test('years at the left of wide columns stay with their numbers where the column of units has no name', () => {
  // Values end at 290, 360 and 430, years begin at 225, 295 and 365. `2.293` covers 265 to 290: it
  // starts 20 behind the end of `2021` and stops 5 before `2022`, yet belongs to `2021`.
  const row = (y: number, name: string, unit: string, ...values: string[]): Row => [
    y,
    [name, 50],
    [unit, 160],
    ...values.map((text, index): LineText => [text, 290 + 70 * index - 5 * text.length]),
  ];
  const { rows } = tableOf([
    [700, ['Kennzahlen', 50], ['2021', 225], ['2022', 295], ['2023', 365]],
    row(688, 'Umsatz', 'Mio. €', '2.293', '5.384', '8.193'),
    row(676, 'Ergebnis', 'Mio. €', '802', '853', '1.040'),
    row(664, 'Quote', '%', '25,0', '20,6', '35,2'),
  ]);
  // The units need a column though nothing stands above them, hence the empty second cell in the
  // header.
  expect(rows.slice(0, 2)).toEqual(['Kennzahlen||2021|2022|2023', 'Umsatz|Mio. €|2.293|5.384|8.193']);
});

test('a league whose points fall evenly is a table, though the names of some clubs take two lines', () => {
  const clubs = ['SV Nord', 'TSV Altdorf', 'FC Weiß', 'SG Tal', 'TuS Waldau', 'ASV Reh'];
  // Points run 40, 37, 34 and so on down to 25 while the places count up by one, so two columns
  // change in even steps.
  const { rows } = tableOf([
    [700, ['Platz', 50], ['Verein', 90], ['Tore', 180], ['Punkte', 230]],
    ...clubs.flatMap((club, index): Row[] => {
      // Clubs are 28 apart and a second line is 12 below its first, which leaves 16 to the next
      // club.
      const y = 684 - 28 * index;
      const own: Row = [y, [`${index + 1}.`, 50], [club, 90], [`${45 + index}:16`, 180], [`${40 - 3 * index}`, 240]];
      // Clubs at even indexes get the second line, so rows of one and of two lines alternate. The
      // first club becomes `SV Nord Eintracht`, the second stays `TSV Altdorf`.
      return index % 2 ? [own] : [own, [y - 12, ['Eintracht', 90]]];
    }),
  ]);
  expect(rows?.slice(0, 3)).toEqual([
    'Platz|Verein|Tore|Punkte',
    '1.|SV Nord Eintracht|45:16|40',
    '2.|TSV Altdorf|46:16|37',
  ]);
});

test('a heading that goes on with "für" stays whole above the hours that name its columns', () => {
  // The heading covers about 157 to 272 and the three hours together 147 to 282, so both have
  // nearly the same middle. It contains a number of its own, `1.`, at which it must not be split.
  const { rows } = tableOf([
    [700, ['Einkommen', 50], ['Beitrag für das 1. Kind', 157.5]],
    [688, ['25 Std.', 147], ['35 Std.', 197], ['45 Std.', 247]],
    [676, ['bis 30.000', 50], ['15,74', 150], ['21,86', 200], ['31,47', 250]],
    [664, ['bis 40.000', 50], ['22,11', 150], ['43,16', 200], ['47,24', 250]],
    [652, ['bis 50.000', 50], ['37,23', 150], ['54,62', 200], ['65,70', 250]],
  ]);
  expect(rows[0]).toBe('Einkommen|Beitrag für das 1. Kind||');
});

test('a text in the middle of several columns stands over them, and a break without a time names no row', () => {
  // The names of days and lessons are centred on 150, 210, 270 and 330, while the time keeps its
  // left edge at 50.
  const days = (y: number, time: string, ...names: string[]): Row => [
    y,
    [time, 50],
    ...names.map((text, index): LineText => [text, 150 + 60 * index - 2.5 * text.length]),
  ];
  // `Große Pause` has its middle near 238, and that of the four columns is 240. It touches just
  // the second and third column but has to be merged over all four, with `9:30` left in the first.
  const { rows, merged } = tableOf([
    days(700, 'Zeit', 'Montag', 'Dienstag', 'Mittwoch', 'Freitag'),
    days(688, '8:00', 'Deutsch', 'Mathe', 'Kunst', 'Sport'),
    [676, ['9:30', 50], ['Große Pause', 211]],
    days(664, '9:50', 'Sport', 'Englisch', 'Musik', 'Physik'),
    days(652, '10:35', 'Mathe', 'Physik', 'Deutsch', 'Kunst'),
  ]);
  expect(rows[2]).toBe('9:30|Große Pause|||');
  expect(merged).toContainEqual({ row: 2, column: 1, rows: 1, columns: 4 });
});

test('a note ends its table, above the title of the next', () => {
  // All lines are 12 apart, so no gap shows where the table stops. What does differ is the note,
  // which begins with the same mark that `2022¹` carries. Neither it nor the title or the rows
  // below may be added to the three expected rows.
  const { rows } = tableOf([
    [700, ['Jahr', 50], ['Plätze', 150], ['Kinder', 220]],
    [688, ['2022¹', 50], ['4.512', 155], ['3.981', 225]],
    [676, ['2023', 50], ['4.603', 155], ['4.122', 225]],
    [664, ['¹ Geschätzt.', 50]],
    [652, ['Bilanz der Träger', 50]],
    [640, ['Aktiva', 50], ['31.12.2023', 140], ['Passiva', 220], ['31.12.2022', 290]],
    [628, ['Gebäude', 50], ['512,00', 160], ['Kapital', 220], ['300,00', 310]],
    [616, ['Kasse', 50], ['12,50', 165], ['Schulden', 220], ['224,50', 310]],
  ]);
  expect(rows).toEqual(['Jahr|Plätze|Kinder', '2022¹|4.512|3.981', '2023|4.603|4.122']);
});

test('a statement of many lines stays with the shares beside its last one', () => {
  // The statement takes five lines from 660 to 612, and its shares stand beside the fifth. The
  // step inside it is 12, the same as between the first rows; just the steps before and after it
  // are 16.
  const { rows } = tableOf([
    [700, ['Aussage', 50], ['stimmt', 160], ['stimmt nicht', 210]],
    [688, ['Es ist laut.', 50], ['15 %', 165], ['85 %', 230]],
    [676, ['Es ist warm.', 50], ['27 %', 165], ['73 %', 230]],
    ...['Die Lehrkräfte', 'nehmen sich Zeit', 'für Fragen der', 'Schülerinnen und'].map(
      (text, index): Row => [660 - 12 * index, [text, 50]],
    ),
    [612, ['Schüler.', 50], ['11 %', 165], ['89 %', 230]],
    [596, ['Es gibt Hilfe.', 50], ['51 %', 165], ['49 %', 230]],
  ]);
  expect(rows.slice(3)).toEqual([
    'Die Lehrkräfte nehmen sich Zeit für Fragen der Schülerinnen und Schüler.|11 %|89 %',
    'Es gibt Hilfe.|51 %|49 %',
  ]);
});

test('rows whose inner lines were left out keep their columns beside others that have them', () => {
  // An empty name is passed on here as an empty text at 50, not left out.
  const row = (y: number, name: string, ...texts: string[]): Row => [
    y,
    [name, 50],
    ...texts.map((text, index): LineText => [text, 160 + 50 * index]),
  ];
  const places = [45, 150, 200, 250, 300, 350];
  // Above 660 the vertical lines at 200 and 300 are missing. `Rathaus` at 666 stands in that upper
  // box together with the names, while the rows from 646 down have all the lines. `720` at 160 and
  // `21,4` at 210 must be parted all the same.
  const { rows } = tableOf(
    [
      [698, ['Bezirk', 50], ['SPD', 192], ['CDU', 292]],
      row(686, '', 'Zahl', '%', 'Zahl', '%'),
      row(666, 'Rathaus', '720', '21,4', '966', '19,6'),
      row(646, 'Schule', '92', '36,1', '423', '7,4'),
      row(626, 'Kita', '689', '35,0', '526', '38,6'),
      row(606, 'Halle', '617', '38,3', '886', '6,0'),
      row(586, 'Brief', '779', '16,7', '635', '35,3'),
    ],
    [710, 660, 640, 620, 600, 580].map((at): Line => [at, 45, 350]),
    [
      ...places.filter((_, index) => index % 2 !== 0 || index === 0).map((at): Line => [at, 660, 710]),
      ...places.map((at): Line => [at, 580, 660]),
    ],
  );
  // Looks for the row anywhere in the table, so the shape of the header above it is left open.
  expect(rows).toContain('Rathaus|720|21,4|966|19,6');
});

test('titles of a budget keep their rows, where lines part only the sums', () => {
  const rows: Row[] = [
    [700, ['Titel', 50], ['Zweck', 100], ['2008', 260], ['2009', 340]],
    ...[1, 2, 3].flatMap((title): Row[] => {
      // Titles begin at 684, 628 and 572. Four rows of 14 each fill the step of 56, so there is no
      // wider gap between one title and the next.
      const top = 684 - 56 * (title - 1);
      return [
        [top, [`${title}`, 50], ['PERSONAL', 100]],
        [top - 14, [`${title}1`, 50], ['Gehälter', 100], ['41.300', 260], ['40.400', 340]],
        [top - 28, [`${title}2`, 50], ['Reisen', 100], ['21.500', 260], ['20.600', 340]],
        [top - 42, ['Summe', 100], ['62.800', 260], ['61.000', 340]],
      ];
    }),
  ];
  // Pairs of lines enclose each sum: 652 and 638 stand around the one at 642. Between 694 and 652
  // nothing is drawn, although the rows at 684, 670 and 656 all lie there and must stay three
  // rows.
  const sums = [0, 1, 2].flatMap((index) => [652 - 56 * index, 638 - 56 * index]);
  const across = [712, 694, ...sums].map((at): Line => [at, 45, 380]);
  const down = [45, 95, 250, 330, 380].map((at): Line => [at, 526, 712]);
  expect(tableOf(rows, across, down).rows.slice(1, 5)).toEqual([
    '1|PERSONAL||',
    '11|Gehälter|41.300|40.400',
    '12|Reisen|21.500|20.600',
    '|Summe|62.800|61.000',
  ]);
});

test('units below the names have a row of their own, below that of a name without one', () => {
  // `Stationen` has its middle at about 250, as have `Anzahl` and `Verletzt` taken together. The
  // line at 684 gives units for three columns and none for `Anzahl`.
  const { rows } = tableOf([
    [716, ['Stationen', 227]],
    [700, ['Stoff', 50], ['Grenzwert', 120], ['Anzahl', 200], ['Verletzt', 260], ['Höchstwert', 420]],
    [684, ['µg/m³', 130], ['%', 278], ['µg/m³', 430]],
    ...['Blei', 'Ozon', 'Benzol', 'Stickstoff'].map(
      (name, index): Row => [
        668 - 16 * index,
        ...[name, `12${index}`, `4${index}`, `5${index},1`, `30${index}`].map(
          (text, column): LineText => [text, [50, 140, 215, 275, 445][column]],
        ),
      ],
    ),
  ]);
  // `Stoff`, `Grenzwert` and `Höchstwert` were set at the height of `Anzahl` but go up beside
  // `Stationen`, since no other name stands above them. The units keep a third row, with an empty
  // cell below `Anzahl`.
  expect(rows.slice(0, 3)).toEqual(['Stoff|Grenzwert|Stationen||Höchstwert', '||Anzahl|Verletzt|', '|µg/m³||%|µg/m³']);
});

test('a heading of two words above the same two names each stays whole', () => {
  const years = ['Mittel 2008', 'Mittel 2007', 'Ist 2006'];
  // `Mittel 2008` starts at 176 and lies over the gap between `Pflicht` and `Zahlung`. Split at
  // its blank, it would leave `Mittel` over one and `2008` over the other. `Titel` and `Kapitel`
  // become one cell in the upper row, though `Kapitel` shares its height with `Pflicht`.
  const { rows } = tableOf([
    [709, ...years.map((year, index): LineText => [year, 176 + 140 * index])],
    [705, ['Titel', 50]],
    [
      698,
      ['Kapitel', 50],
      ...[0, 1, 2].flatMap((at): LineText[] => [
        ['Pflicht', 160 + 140 * at],
        ['Zahlung', 225 + 140 * at],
      ]),
    ],
    ...[0, 1, 2, 3].map(
      (row): Row => [
        680 - 14 * row,
        [`Posten ${row}`, 50],
        ...[0, 1, 2].flatMap((at): LineText[] => [
          [`4${row}.300`, 165 + 140 * at],
          [`2${row}.500`, 230 + 140 * at],
        ]),
      ],
    ),
  ]);
  expect(rows.slice(0, 2)).toEqual([
    'Titel Kapitel|Mittel 2008||Mittel 2007||Ist 2006|',
    '|Pflicht|Zahlung|Pflicht|Zahlung|Pflicht|Zahlung',
  ]);
});

test('a number and its share stay one value where typewriter letters leave wide blanks', () => {
  // A count and its share in brackets are one cell below one name: the text at 193 has its middle
  // at 218, that of `Placebo` is at 217.5. Three columns are expected, not five.
  const { rows } = tableOf([
    [700, ['Merkmal', 50], ['Placebo', 200], ['Wirkstoff', 320]],
    [686, ['Frauen', 50], ['55 (55,6%)', 193], ['67 (40,6%)', 317]],
    [672, ['Männer', 50], ['29 (62,8%)', 193], ['79 (25,8%)', 317]],
    [658, ['Europa', 50], ['87 (71,7%)', 193], ['76 (68,8%)', 317]],
    [644, ['Amerika', 50], ['74 (61,1%)', 193], ['81 (73,1%)', 317]],
  ]);
  expect(rows.slice(0, 2)).toEqual(['Merkmal|Placebo|Wirkstoff', 'Frauen|55 (55,6%)|67 (40,6%)']);
});

test('rows that go on without the names of their columns are a table, also where classes of ages name them', () => {
  // There is no header, and the first row has to come back as an ordinary row. The ages contain
  // digits as well, so the first column is not set off by words.
  const { rows } = tableOf([
    [700, ['18-24', 50], ['275', 150], ['3.5', 220], ['369', 290]],
    [685, ['25-34', 50], ['201', 150], ['21.0', 220], ['194', 290]],
    [670, ['80+', 50], ['661', 150], ['37.6', 220], ['260', 290]],
  ]);
  expect(rows).toEqual(['18-24|275|3.5|369', '25-34|201|21.0|194', '80+|661|37.6|260']);
});

test('a few crosses below the names of many columns make a table', () => {
  // Five crosses are spread over twenty cells, one in each column, so no cross has another below
  // it. Their columns are known from the letters above them, which have the same left edges.
  const { rows } = tableOf([
    [700, ['Aufgabe', 50], ['A', 200], ['B', 250], ['C', 300], ['D', 350], ['E', 400]],
    [685, ['Meldewesen', 50], ['x', 250]],
    [670, ['Standesamt', 50], ['x', 300]],
    [655, ['Bauaufsicht', 50], ['x', 200], ['x', 350]],
    [640, ['Jugendhilfe', 50], ['x', 400]],
  ]);
  expect(rows.slice(1)).toEqual(['Meldewesen||x|||', 'Standesamt|||x||', 'Bauaufsicht|x|||x|', 'Jugendhilfe|||||x']);
});

test('what all years are counted in is no part of the one in the middle', () => {
  // `Millionen Euro` has its middle at 270, exactly that of `2020`, yet it counts for all three
  // years and is merged over them. `Posten` at 694 lies between the two lines of the header and
  // goes to the upper one.
  const { rows, merged } = tableOf([
    [700, ['2019', 200], ['2020', 260], ['2021', 320]],
    [694, ['Posten', 50]],
    [688, ['Millionen Euro', 235]],
    [670, ['Steuern', 50], ['5319', 200], ['594', 265], ['8930', 320]],
    [655, ['Zuweisungen', 50], ['1155', 200], ['7870', 260], ['7699', 320]],
    [640, ['Personal', 50], ['1510', 200], ['386', 265], ['8458', 320]],
  ]);
  expect(rows.slice(0, 2)).toEqual(['Posten|2019|2020|2021', '|Millionen Euro||']);
  expect(merged).toContainEqual({ row: 1, column: 1, rows: 1, columns: 3 });
});

test('what some of the years are counted in stays whole above two of their columns', () => {
  // `EUR million` runs from 240 to about 295, over both `2014` and `2015`, and begins at the same
  // place as `2014`.
  const { rows } = tableOf([
    [700, ['2013', 200], ['2014', 240], ['2015', 280], ['2016', 320], ['Change', 365]],
    [685, ['Sector', 50], ['EUR million', 240], ['%', 377]],
    [670, ['Manufacturing', 50], ['5319', 200], ['5942', 240], ['8930', 280], ['2210', 320], ['-4.2', 365]],
    [655, ['Construction', 50], ['1155', 200], ['7870', 240], ['7699', 280], ['8310', 320], ['2.4', 370]],
    [640, ['Education', 50], ['1510', 200], ['3860', 240], ['8458', 280], ['1740', 320], ['1.6', 370]],
  ]);
  // Joining the two header rows makes the check independent of the row and column the unit goes
  // to. It asks just that the words fill one cell, neither split nor joined with a year.
  expect(rows.slice(0, 2).join('|')).toContain('|EUR million|');
});

test('a percent sign in the middle says what the rows below are counted in, and belongs to no number', () => {
  // The sign at 664 is 12 away from the rows above and below and lies near the left edge of the
  // second column. Attached to the row above, it would turn `5600` into a share.
  const { rows } = tableOf([
    [700, ['Jahr', 50], ['1 Person', 100], ['2 Personen', 160], ['3 Personen', 230]],
    [688, ['2007', 50], ['3382', 120], ['1349', 190], ['7447', 260]],
    [676, ['2008', 50], ['6320', 120], ['5600', 190], ['9300', 260]],
    [664, ['%', 162]],
    [652, ['2007', 50], ['63,2', 120], ['56,0', 190], ['69,6', 260]],
    [640, ['2008', 50], ['13,0', 120], ['10,6', 190], ['75,1', 260]],
  ]);
  expect(rows[2]).toBe('2008|6320|5600|9300');
});

test('rows with a name and crosses stay apart where hardly any cross stands below another', () => {
  // Columns are just 20 apart. `Libraries` has crosses at 130 and 170, so the free place at 150
  // must remain an empty cell, or the second cross would slip from `C` to `B`.
  const { rows } = tableOf([
    [700, ['Service', 50], ['A', 130], ['B', 150], ['C', 170], ['D', 190]],
    [688, ['Libraries', 50], ['x', 130], ['x', 170]],
    [676, ['Planning', 50], ['x', 170], ['x', 190]],
    [664, ['Parking', 50], ['x', 150]],
    [652, ['Housing', 50], ['x', 130], ['x', 150], ['x', 190]],
    [640, ['Waste', 50], ['x', 170], ['x', 190]],
  ]);
  expect(rows.slice(1)).toEqual(['Libraries|x||x|', 'Planning|||x|x', 'Parking||x||', 'Housing|x|x||x', 'Waste|||x|x']);
});

test('the first row of a table of texts is none of the names of its columns, though it goes on with numbers', () => {
  // Lines are 12 apart both within and between rows. `3–22` and `authorities.` have no country
  // beside them and finish the texts above, each in its own column; the joined row must stay below
  // the header instead of becoming part of it.
  const { rows } = tableOf([
    [700, ['Country', 50], ['Since', 110], ['Legal basis', 160], ['Remarks', 320]],
    [688, ['Austria', 50], ['1992', 110], ['Act No. 323 of 2012, sections', 160], ['Permits are issued by local', 320]],
    [676, ['3–22', 160], ['authorities.', 320]],
    [664, ['Belgium', 50], ['1985', 110], ['Act No. 14 of 1988, sections', 160], ['No specific provisions.', 320]],
    [652, ['6–20', 160]],
    [640, ['Croatia', 50], ['1984', 110], ['Act No. 862 of 1973, sections', 160], ['A revision is prepared.', 320]],
    [628, ['6–17', 160]],
  ]);
  expect(rows[1]).toBe('Austria|1992|Act No. 323 of 2012, sections 3–22|Permits are issued by local authorities.');
});

test('the ages between the numbers of men and women begin no table of their own', () => {
  // Three names stand over five columns of values. If a table began at the ages, the first one
  // would end after `16,5`, and the string compared here would have two cells instead of five.
  const { rows } = tableOf([
    [700, ['Männer', 50], ['Alter', 155], ['Frauen', 205]],
    [688, ['8.836', 50], ['16,5', 85], ['0–9', 165], ['12,1', 200], ['14.512', 230]],
    [676, ['2.273', 50], ['14,8', 85], ['10–19', 155], ['10,0', 200], ['64.543', 230]],
    [664, ['8.455', 50], ['15,4', 85], ['20–29', 155], ['15,2', 200], ['25.616', 230]],
    [652, ['1.724', 50], ['15,4', 85], ['30–39', 155], ['15,1', 200], ['22.325', 230]],
  ]);
  expect(rows[1]).toBe('8.836|16,5|0–9|12,1|14.512');
});

test('the last line of a table is kept where it only holds the number that its text ends with', () => {
  // The second lines are 12 below their row for `Belgien` and 12.7 for `Island`: 653 against
  // 640.3. Nothing follows the last one, and it holds just `6–21`, which has to be added to the
  // text above it.
  const rows = ['Belgien', 'Island'].flatMap((name, row): Row[] => [
    [680 - 27 * row, [name, 50], ['1990', 130], ['Gesetz Nr. 597 von 1972, Artikel', 190], ['Keine.', 380]],
    [668 - 27.7 * row, [`6–2${row}`, 190]],
  ]);
  const names: Row = [700, ['Land', 50], ['Seit', 130], ['Grundlage', 190], ['Bemerkung', 380]];
  expect(tableOf([names, ...rows]).rows?.at(-1)).toBe('Island|1990|Gesetz Nr. 597 von 1972, Artikel 6–21|Keine.');
});

test('a title such as "T2 Strukturdaten" parts two tables that are hardly further apart than their rows', () => {
  const offices = [
    ['Stelle', 'Anschrift', 'Telefon'],
    ['Bauamt', 'Lindenallee 82, 55990 Neustadt', '34926'],
    ['Standesamt', 'Schulweg 25, 57479 Germersheim', '12914'],
    ['Kämmerei', 'Bahnhofstraße 42, 57530 Altdorf', '51196'],
  ];
  // The title at 627 is 22 below the last office, and this table starts 17 below the title, the
  // same step as between the rows. Its columns lie elsewhere, at 167 and from 230 on instead of
  // 200 and 370.
  const data: Row[] = [
    [610, ['Merkmal', 50], ['Einheit', 167], ['2010', 240], ['2011', 275]],
    [593, ['Einwohner', 50], ['Anzahl', 167], ['10 722', 230], ['1 701', 270]],
    [576, ['Schulden je Einwohner', 50], ['EUR', 167], ['18 132', 230], ['514', 280]],
    [559, ['Waldanteil', 50], ['%', 167], ['98,0', 240], ['21,7', 275]],
  ];
  const rows = offices.map(
    (texts, row): Row => [700 - 17 * row, ...texts.map((text, at): LineText => [text, [50, 200, 370][at]])],
  );
  // Comparing the whole list shows that neither the title nor a row of the second table was added
  // to the first.
  expect(tableOf([...rows, [627, ['T2 Strukturdaten', 50]], ...data]).rows).toEqual(
    offices.map((texts) => texts.join('|')),
  );
});
