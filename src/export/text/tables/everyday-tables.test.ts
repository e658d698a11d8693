/*
 * Runs flowPageOf over pages like those of menus, letters, bills, statements and plans, and
 * compares the tables it finds. Each test draws its page with lineOf, from baselines and left ends
 * at 5 points a letter; numbers aligned on the right get their left end from their length. No
 * rulings are passed, so rows and columns follow from positions and texts. Many pages hold one
 * trap, such as a gap that is too narrow or a line that stands nearer to the wrong row.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../flow-page.ts';
import { type LineText, lineOf } from './text-line-fixture.ts';

/**
 * Size 14 against the normal text sets a heading apart; the width stays that of the smaller
 * letters.
 */
const heading = (y: number, text: string) =>
  lineOf(y, [text, 50]).map((item) => ({ ...item, transform: [14, 0, 0, 14, 50, y], height: 14 }));
/**
 * By default dots fill each line up to 80 letters, so it ends at 450 whatever the name and price.
 * An empty tab gives two texts instead, with the price ending at the same 450.
 */
const dish = (y: number, name: string, price: string, tab = '.'.repeat(80 - name.length - price.length)) =>
  tab ? lineOf(y, [name + tab + price, 50]) : lineOf(y, [name, 50], [price, 450 - 5 * price.length]);
/**
 * Keeps the rows of tables only. Text outside of them drops out, so a line that is wrongly drawn
 * into a table shows as an extra row or a longer cell.
 */
const tablesOf = (items: ReturnType<typeof lineOf>) =>
  flowPageOf({ items, boldFonts: new Set() })
    .flat()
    .flatMap((part) => ('kind' in part ? [part.rows] : []));

// undefined lets the default of the parameter draw the dots, while the empty string switches them
// off.
test.each([
  ['dots lead', undefined],
  ['only tabs lead', ''],
])(
  'a menu keeps dishes whose names take several lines, and sections of a single one, where %s to the price',
  (_, tab) => {
    const soup = ['Klare Brühe mit Flädle und Schnittlauch aus dem eigenen Garten, den wir hinter', 'dem Haus haben'];
    const roast = ['Schweinebraten in Dunkelbiersoße mit zwei Knödeln und Krautsalat nach der Art', 'Niederbayerns'];
    // A name of two lines has 12 points between them, and the next dish follows after 16. Headings
    // part the tables, "Nachspeise" leaves one of a single row, and the sentence at the end must
    // not become a table.
    const items = [
      ...heading(720, 'Suppen'),
      ...lineOf(700, [soup[0], 50]),
      ...dish(688, soup[1], '5,90 €', tab),
      ...dish(672, 'Gulaschsuppe', '7,20 €', tab),
      ...heading(642, 'Hauptgerichte'),
      ...dish(622, 'Käsespätzle', '12,50 €', tab),
      ...lineOf(606, [roast[0], 50]),
      ...dish(594, roast[1], '15,90 €', tab),
      ...heading(564, 'Nachspeise'),
      ...dish(544, 'Apfelstrudel', 'ab 7,50 €', tab),
      ...heading(514, 'Hinweise'),
      ...lineOf(494, ['Alle Preise enthalten die Mehrwertsteuer.', 50]),
    ];
    expect(tablesOf(items)).toEqual([
      [
        [soup.join(' '), '5,90 €'],
        ['Gulaschsuppe', '7,20 €'],
      ],
      [
        ['Käsespätzle', '12,50 €'],
        [roast.join(' '), '15,90 €'],
      ],
      [['Apfelstrudel', 'ab 7,50 €']],
    ]);
  },
);

test('the last line of a dish keeps its price where dots fill it up to the edge of the lines around it', () => {
  const wine = 'Müller-Thurgau vom Bodensee, trocken, mit feiner Muskatnote, auch zu Fisch und aus';
  // Each of the three lines has 82 letters: 10 + 67 + 5 for the second, 7 + 70 + 5 for the third.
  // The dotted lines are thus as wide as the full line of text above. The blanks beside the dots
  // are gone from the cells.
  const items = [
    ...lineOf(700, [wine, 50]),
    ...dish(688, 'Meersburg ', ' 4,50', '.'.repeat(67)),
    ...dish(676, 'Helles ', ' 3,90', '.'.repeat(70)),
  ];
  expect(tablesOf(items)).toEqual([
    [
      [`${wine} Meersburg`, '4,50'],
      ['Helles', '3,90'],
    ],
  ]);
});

test('the text of a letter stays apart from the amounts below it, also without a colon at its end', () => {
  // The letter stands 12 points above the first amount, the same step as between the rows. Neither
  // distance nor a mark at its end parts it from "Kaltmiete".
  const text = 'Wie besprochen passen wir die Miete für Ihre Wohnung an. Sie beträgt ab dem 1. März im Monat';
  const items = [
    ...lineOf(700, [text, 50]),
    ...lineOf(688, ['Kaltmiete', 50], ['650,00 €', 300]),
    ...lineOf(676, ['Nebenkosten', 50], ['180,00 €', 300]),
    ...lineOf(664, ['Gesamt', 50], ['830,00 €', 300]),
  ];
  expect(tablesOf(items)).toEqual([
    [
      ['Kaltmiete', '650,00 €'],
      ['Nebenkosten', '180,00 €'],
      ['Gesamt', '830,00 €'],
    ],
  ]);
});

test('the number of each row stands before its name, and names without one above the first column head the others', () => {
  // Number and name are one text at 95. The name then begins at 105, exactly below "Name", while
  // the number stands 30 points right of the end of "Nr." and still belongs there.
  const pupils = ['Arslan', 'Böhm', 'Groß'].flatMap((name, row) =>
    lineOf(688 - 12 * row, [`${row + 1} ${name}`, 95], ['Elif', 200], ['2,3', 300]),
  );
  expect(tablesOf([...lineOf(700, ['Nr.', 50], ['Name', 105], ['Vorname', 200], ['Note', 295]), ...pupils])).toEqual([
    [
      ['Nr.', 'Name', 'Vorname', 'Note'],
      ['1', 'Arslan', 'Elif', '2,3'],
      ['2', 'Böhm', 'Elif', '2,3'],
      ['3', 'Groß', 'Elif', '2,3'],
    ],
  ]);
  // Nothing stands above the days, so the first cell of the names stays empty and the seasons keep
  // their own columns.
  const items = [
    ...lineOf(700, ['Sommer (1.4.–30.9.)', 160], ['Winter (1.10.–31.3.)', 280]),
    ...lineOf(685, ['Montag', 50], ['geschlossen', 200], ['geschlossen', 325]),
    ...lineOf(670, ['Dienstag', 50], ['9 – 18 Uhr', 205], ['10 – 16 Uhr', 325]),
    ...lineOf(655, ['Samstag', 50], ['10 – 20 Uhr', 200], ['10 – 17 Uhr', 325]),
  ];
  expect(tablesOf(items)[0].slice(0, 2)).toEqual([
    ['', 'Sommer (1.4.–30.9.)', 'Winter (1.10.–31.3.)'],
    ['Montag', 'geschlossen', 'geschlossen'],
  ]);
});

test('price lists beside each other are two tables where one is longer; the goals of two teams are one', () => {
  // Columns are evenly 100 points apart, so no wider gap shows where one list ends.
  const lists = (...rows: string[][]) =>
    rows.flatMap((row, index) =>
      lineOf(700 - 15 * index, ...row.map((text, column): [string, number] => [text, 50 + 100 * column])),
    );
  const [drinks, meals] = [
    [
      ['Artikel', 'Preis'],
      ['Wasser', '2,50'],
      ['Limonade', '3,20'],
      ['Tee', '2,20'],
    ],
    [
      ['Gericht', 'Preis'],
      ['Bratwurst', '4,00'],
      ['Pommes', '3,50'],
    ],
  ];
  // The fourth drink has no meal beside it, which leaves the right half empty there. In the goals
  // below each row is full, and the repeated "Tore" alone must not split them.
  expect(tablesOf(lists(...drinks.map((row, index) => [...row, ...(meals[index] ?? [])])))).toEqual([drinks, meals]);
  const goals = [
    ['Heim', 'Tore', 'Gast', 'Tore'],
    ['Weingarten', '3', 'Ravensburg', '1'],
    ['Wangen', '0', 'Biberach', '2'],
  ];
  expect(tablesOf(lists(...goals))).toEqual([goals]);
});

test('a further page of a statement stays one table, though nothing stands before its last line', () => {
  const rows = [
    ['21.03.', '21.03.', 'Dauerauftrag Hausverwaltung', '1.319,87 S'],
    ['22.03.', '23.03.', 'Lastschrift Stadtwerke', '47,61 S'],
    ['24.03.', '24.03.', 'Kartenzahlung Markt', '12,40 S'],
    ['', '', 'neuer Kontostand', '14.216,51 S'],
  ];
  // Only three left ends are given; the fourth column finds none and is aligned to end at 450.
  // Empty texts place nothing, so the last line begins at 140.
  const lefts = [50, 95, 140];
  const items = rows.flatMap((row, index) =>
    lineOf(
      700 - 12 * index,
      ...row.flatMap((text, column): [string, number][] =>
        text ? [[text, lefts[column] ?? 450 - 5 * text.length]] : [],
      ),
    ),
  );
  expect(tablesOf(items)).toEqual([rows]);
});

test('income and expenses of a cash book are two columns, though only their sums stand in one row', () => {
  // Income ends at 300 and expenses at 350, and each row has just one of the two. "120,00" covers
  // 270 to 300 and "4,50" covers 330 to 350, so they never overlap, though no row of bookings
  // shows both.
  const row = (y: number, day: string, text: string, amount: string, end: number, rest: string) =>
    lineOf(y, [`${day}.06.2026`, 50], [text, 120], [amount, end - 5 * amount.length], [rest, 450 - 5 * rest.length]);
  const items = [
    ...lineOf(700, ['Datum', 50], ['Text', 120], ['Einnahme Ausgabe', 260], ['Bestand', 405]),
    ...row(685, '01', 'Spende', '120,00', 300, '370,00'),
    ...row(670, '03', 'Porto', '4,50', 350, '365,50'),
    ...row(655, '05', 'Flohmarkt', '88,20', 300, '453,70'),
    ...row(640, '09', 'Miete', '180,00', 350, '273,70'),
    ...row(625, '12', 'Beitrag', '48,00', 300, '321,70'),
  ];
  // The sums are the one row with both amounts. The table is read with and without them, as the
  // two columns have to be found in either case.
  const sums = lineOf(610, ['Summe', 120], ['256,20', 270], ['184,50', 320], ['321,70', 420]);
  expect(tablesOf([...items, ...sums])[0].at(-1)).toEqual(['', 'Summe', '256,20', '184,50', '321,70']);
  expect(tablesOf(items)[0].slice(0, 3)).toEqual([
    ['Datum', 'Text', 'Einnahme', 'Ausgabe', 'Bestand'],
    ['01.06.2026', 'Spende', '120,00', '', '370,00'],
    ['03.06.2026', 'Porto', '', '4,50', '365,50'],
  ]);
});

test('names at the left of wide cells keep the numbers at the right of theirs', () => {
  // "118.400" ends at 213 and so begins at 178. It overlaps its name, 155 to 185, by only 7 points
  // and stops 3 points before the next name at 216. Each number still belongs to the name on its
  // left.
  const items = [
    ...lineOf(715, ['2024', 210], ['2025', 330]),
    ...lineOf(700, ['Filiale', 50], ['1. Hj.', 155], ['2. Hj.', 216], ['1. Hj.', 277], ['2. Hj.', 338]),
    ...['Weingarten', 'Ravensburg', 'Wangen', 'Summe'].flatMap((name, index) =>
      lineOf(
        685 - 15 * index,
        [name, 50],
        ...[213, 274, 335, 396].map((end): [string, number] => ['118.400', end - 35]),
      ),
    ),
  ];
  expect(tablesOf(items)[0][2]).toEqual(['Weingarten', '118.400', '118.400', '118.400', '118.400']);
});

test.each([
  ['3 : 1', '– : –'],
  ['12 Monate', '1 Monat'],
])('%s stays in one cell', (...values) => {
  // Each value is shifted so that its first blank stands at 300: "12 Monate" begins at 290 and "1
  // Monat" at 295. The blanks thus form a straight gap through all rows, as between two columns,
  // and must not split the cell.
  const items = [
    ...lineOf(700, ['Heim', 50], ['Gast', 150], ['Wert', 280]),
    ...[...values, values[0].replace('1', '2'), values[0]].flatMap((value, index) =>
      lineOf(685 - 15 * index, ['Wangen', 50], ['Berg', 150], [value, 300 - 5 * value.indexOf(' ')]),
    ),
  ];
  expect(tablesOf(items)[0].slice(1, 3)).toEqual(values.map((value) => ['Wangen', 'Berg', value]));
});

test('a plan of medicines keeps each dose in its column, where the last one touches the remark behind it', () => {
  // A dose at 198 lies between "morgens", which ends at 195, and "mittags", which begins at 205.
  // It is 3 points from its own name and 2 from the next, so the nearest name would be the wrong
  // one.
  const doses = (y: number, name: string, ...texts: [string, number][]) => lineOf(y, [name, 50], ...texts);
  const items = [
    ...doses(700, 'Mittel', ['morgens', 160], ['mittags', 205], ['abends', 250], ['nachts', 295], ['Hinweis', 343]),
    ...doses(685, 'Ramipril', ['1', 198], ['0', 243], ['0', 288], ['0 vor dem Essen', 333]),
    ...doses(670, 'Metformin', ['1', 198], ['0', 243], ['1', 288], ['0 zum Essen', 333]),
    ...doses(655, 'Simvastatin', ['0', 198], ['0', 243], ['0', 288], ['1', 333]),
    ...doses(640, 'Ibuprofen', ['bei Bedarf', 343]),
  ];
  expect(tablesOf(items)[0].slice(0, 3)).toEqual([
    ['Mittel', 'morgens', 'mittags', 'abends', 'nachts', 'Hinweis'],
    ['Ramipril', '1', '0', '0', '0', 'vor dem Essen'],
    ['Metformin', '1', '0', '1', '0', 'zum Essen'],
  ]);
});

test('rows are counted in a column of their own on a page without the names of the columns', () => {
  // The count and the day are one text with a plain blank. Days repeat while the count rises from
  // 46 to 50, and the second row must give 47 in a cell of its own.
  const items = ['16.03.26', '16.03.26', '17.03.26', '17.03.26', '18.03.26'].flatMap((day, index) =>
    lineOf(700 - 15 * index, [`${46 + index} ${day}`, 50], ['Porto', 150], ['4,50', 300]),
  );
  expect(tablesOf(items)[0][1]).toEqual(['47', '16.03.26', 'Porto', '4,50']);
});

test('numbers that all begin alike are no unit of the rows before them', () => {
  // The count ends at 55 and the number behind it begins at 57.2, closer than the words of a text.
  // The equal start of all five numbers must not make them look like a unit that belongs to the
  // count.
  const items = ['112-3', '114-7', '201-0', '387-1', '402-9'].flatMap((end, index) =>
    lineOf(700 - 15 * index, [`${1 + index}`, 50], [`978-3-${end}`, 57.2], ['Atlas', 200], ['24,50', 300]),
  );
  expect(tablesOf(items)[0][1]).toEqual(['2', '978-3-114-7', 'Atlas', '24,50']);
});

test('dates that nearly touch the texts behind them keep their column, where both names begin it', () => {
  // A date of ten letters ends at 200 and the street follows at 205, in one text. Both places
  // match the left ends of "geb. am" and "Straße", which is where the text has to be cut.
  const items = [
    ...lineOf(700, ['Name', 50], ['geb. am', 150], ['Straße', 205], ['Ort', 320]),
    ...lineOf(685, ['Müller', 50], ['16.02.2012 Am Bühl 52', 150], ['Döbeln', 320]),
    ...lineOf(670, ['Özdemir', 50], ['11.02.2012 Ahornweg 7', 150], ['Waldheim', 320]),
    ...lineOf(655, ['Schäfer', 50], ['04.08.2012 Lange Straße 3', 150], ['Döbeln', 320]),
  ];
  expect(tablesOf(items)[0][1]).toEqual(['Müller', '16.02.2012', 'Am Bühl 52', 'Döbeln']);
});

test('justified texts in a narrow first column are one cell each, below a line as wide as the page', () => {
  // Spreads the words over 105 points: "Wir achten einander" has 17 letters, so 20 points remain
  // for two blanks of 10 each. At least two words are needed, or the division is by zero.
  const justified = (y: number, text: string) => {
    const words = text.split(' ');
    const blank = (105 - 5 * words.join('').length) / (words.length - 1);
    return lineOf(
      y,
      ...words.map((word, index): LineText => [word, 50 + 5 * words.slice(0, index).join('').length + index * blank]),
    );
  };
  const beside = 'Alle Klassen reden darüber';
  // Blanks in the first column grow to 15 points, three times a normal one, yet open no column.
  // Its texts have one line more than those beside them, and a new row begins 20 points below that
  // line instead of 12.
  const items = [
    ...lineOf(700, ['Diese Grundsätze gelten für alle Menschen an der Schule', 50]),
    ...[...justified(670, 'Wir achten einander'), ...lineOf(670, [beside, 190])],
    ...[...justified(658, 'und helfen allen,'), ...lineOf(658, ['im Rat der Schule.', 190])],
    ...lineOf(646, ['die neu sind.', 50]),
    ...[...justified(626, 'Wir sparen Wasser'), ...lineOf(626, [beside, 190])],
    ...[...justified(614, 'und Strom während'), ...lineOf(614, ['in jedem Halbjahr.', 190])],
    ...lineOf(602, ['der Ferien.', 50]),
    ...[...justified(582, 'Wir pflegen Wiesen'), ...lineOf(582, [beside, 190])],
    ...[...justified(570, 'und Beete gemeinsam'), ...lineOf(570, ['vor den Ferien.', 190])],
    ...lineOf(558, ['mit den Eltern.', 50]),
  ];
  expect(tablesOf(items)[0]).toEqual([
    ['Wir achten einander und helfen allen, die neu sind.', `${beside} im Rat der Schule.`],
    ['Wir sparen Wasser und Strom während der Ferien.', `${beside} in jedem Halbjahr.`],
    ['Wir pflegen Wiesen und Beete gemeinsam mit den Eltern.', `${beside} vor den Ferien.`],
  ]);
});

test.each([
  ['the last line of its text', 0],
  ['a line of its own', 12],
])('a bill of quantities keeps each item whole, whose amounts stand beside %s', (_, below) => {
  // The title at 685 has a number and a name but no amounts, and has to stay a row of its own.
  const items = [
    ...lineOf(700, ['OZ', 50], ['Leistung', 100], ['Menge', 335], ['EP', 420], ['GP', 490]),
    ...lineOf(685, ['01.', 50], ['Anstriche', 100]),
  ];
  // Writes one item and returns the baseline of the next, so the calls must follow each other from
  // top to bottom. From 665, three lines end at 641 and the next item begins at 621; with the
  // amounts 12 points lower these are 629 and 609.
  const write = (y: number, number: string, lines: string[], amounts: string[]) => {
    const own = lines.map((line, index) =>
      lineOf(y - 12 * index, ...(index ? [] : [[number, 50] as LineText]), [line, 100]),
    );
    const last = y - 12 * (lines.length - 1) - below;
    const values = amounts.map((amount, column): [string, number] => [
      amount,
      [360, 430, 500][column] - 5 * amount.length,
    ]);
    items.push(...own.flat(), ...lineOf(last, ...values));
    return last - 20;
  };
  const wall = [
    'Anstrich auf Wänden, Farbton weiß, matt, mit',
    'dem Beschneiden der Ränder.',
    'Fabrikat: oder gleichwertig',
  ];
  const doors = ['Lackieren von Türen, beidseitig, Fläche', 'ca. 2,0 m² je Seite.'];
  let y = write(665, '01.001', wall, ['212,75', '7,95', '1.691,36']);
  y = write(y, '01.002', doors, ['14,00', '112,00', '1.568,00']);
  y = write(y, '01.003', wall, ['86,50', '8,40', '726,60']);
  // "3.985,96" begins at 460 and ends at 500, the right end of the last column, so it belongs
  // there although the cells before it are empty.
  items.push(...lineOf(y, ['Übertrag', 100], ['3.985,96', 460]));
  expect(tablesOf(items)).toEqual([
    [
      ['OZ', 'Leistung', 'Menge', 'EP', 'GP'],
      ['01.', 'Anstriche', '', '', ''],
      ['01.001', wall.join(' '), '212,75', '7,95', '1.691,36'],
      ['01.002', doors.join(' '), '14,00', '112,00', '1.568,00'],
      ['01.003', wall.join(' '), '86,50', '8,40', '726,60'],
      ['', 'Übertrag', '', '', '3.985,96'],
    ],
  ]);
});

test('rows whose day stands beside the last line of their text say so, for the next page', () => {
  // The text begins 12 points above the day and the amount, and the next entry follows 24 points
  // below them. A row that started at its day would take the first line of the following entry.
  const row = (y: number, day: string) => [
    ...lineOf(y, ['Steuerberatung Weiß und Groß,', 120]),
    ...lineOf(y - 12, [`${day}.02.2026`, 50], ['Jahresgespräch', 120], ['31,50 €', 350]),
  ];
  const items = [...row(700, '04'), ...row(664, '07'), ...row(628, '10'), ...row(592, '13')];
  const parts = flowPageOf({ items, boldFonts: new Set() }).flat();
  // The list of one part also demands that nothing is left outside of the table. The mark records
  // that texts begin above the days.
  expect(parts).toMatchObject([{ kind: 'table', beginsAbove: true }]);
});

test('what stands in brackets below the dishes of a menu belongs to them, also beside the next line of another', () => {
  // On the fourth line the brackets of one dish stand beside the second half of another. Both
  // belong to the row of "Dienstag", which the first column alone shows, as the lines are evenly
  // 12 points apart.
  const rows = [
    ['Montag', 'Spaghetti mit Soße', 'Spaghetti mit Soße'],
    ['', '(a, g)', '(a, g)'],
    ['Dienstag', 'Spätzle mit Zwiebeln', 'Hähnchenschnitzel mit'],
    ['', '(a, c, g)', 'Kartoffelsalat'],
    ['Mittwoch', 'Gemüseeintopf', 'Milchreis (g)'],
  ];
  const items = [['', 'Menü 1', 'Menü 2'], ...rows].flatMap((texts, row) =>
    lineOf(700 - 12 * row, ...texts.flatMap((text, column): LineText[] => (text ? [[text, 50 + 130 * column]] : []))),
  );
  const [table] = flowPageOf({ items, boldFonts: new Set() }).flat();
  // If the first part were no table, the expression would be false and the comparison would fail.
  expect('kind' in table && table.rows.slice(1)).toEqual([
    ['Montag', 'Spaghetti mit Soße (a, g)', 'Spaghetti mit Soße (a, g)'],
    ['Dienstag', 'Spätzle mit Zwiebeln (a, c, g)', 'Hähnchenschnitzel mit Kartoffelsalat'],
    ['Mittwoch', 'Gemüseeintopf', 'Milchreis (g)'],
  ]);
});

test('doses that are words stay below the time of the day that they are for', () => {
  // Each word with its left and right end, as recognition gives them.
  const read = [
    'Bewohner/in@40-94 Wirkstoff@133-173 Stärke@227-254 morgens@279-316 mittags@326-358 abends@374-406 nachts@420-449 Hinweis@467-500',
    'Grünwald,@40-83 H.@88-96 Ramipril@135-170 5@227-231 mg@235-247 12@279-289 E@292-298 -_@373-380 nach@467-487 Plan@491-510',
    'Marcumar@135-179 3@226-231 mg@235-247 MZE@279-298 -_@325-332 1/2@420-433 vor@466-480 dem@483-501 Essen@505-531',
    'Levothyroxin@135-190 75@227-237 µg@240-251 2@278-283 1½@327-340 _@374-380 12E@420-440 nüchtern@467-504',
    'Pantoprazol@135-186 20@227-237 mg@240-253 1/2@279-291 1½@327-340 2@374-379 ½@420-428 nach@467-487 Plan@491-510',
    'Metoprolol@135-180 47,5@226-245 mg@249-261 2@326-331 ½@374-382 -_@419-426 nüchtern@467-504',
    'Novaminsulfon@135-199 500@227-242 mg/ml@246-272 ¼@278-286 1@327-331 1/2@375-387 20@420-431 Tr.@434-444 nach@467-487 Plan@491-510',
    'Torasemid@134-179 10@227-237 mg@240-253 ¼@277-286 ½@326-334 1/2@375-387 ¼@420-428 vor@466-480 dem@483-501 Essen@505-531',
    'Insulin@135-162 100@227-242 E/ml@246-264 1/2@279-291 1@327-331 —@420-426',
  ];
  const items = read.flatMap((row, index) =>
    row.split(' ').flatMap((word) => {
      // "Ramipril@135-170" gives the text, 135 and 170. A word without both ends would match
      // nothing and stop the test with an error.
      const [, text, left, right] = /^(.+)@([\d.]+)-([\d.]+)$/.exec(word)!;
      const [item] = lineOf(748 - 19 * index, [text, Number(left)]);
      // Only the place is kept from lineOf. Size and width are set anew, since these words are
      // narrower than 5 points a letter: "Ramipril" takes 35 points here, not 40.
      const transform = [8, 0, 0, 8, ...item.transform.slice(4)];
      return { ...item, transform, width: Number(right) - Number(left), height: 8 };
    }),
  );
  // "12" and "E" are 3 points apart and make one dose, and "MZE" is a dose without a digit.
  // Strokes stay as they were read, and cells without a word stay empty, so later doses don't move
  // to an earlier time.
  expect(tablesOf(items)[0].slice(1, 3)).toEqual([
    ['Grünwald, H.', 'Ramipril', '5 mg', '12 E', '', '-_', '', 'nach Plan'],
    ['', 'Marcumar', '3 mg', 'MZE', '-_', '', '1/2', 'vor dem Essen'],
  ]);
});

test('units and further names below the times of the day are names of the columns', () => {
  // The position of a text in the list gives its left end, and an empty one places nothing but
  // keeps the places of those behind it.
  const row = (y: number, ...texts: string[]) =>
    lineOf(y, ...texts.flatMap((text, at): LineText[] => (text ? [[text, [50, 150, 260, 370][at]]] : [])));
  const values = [row(716, '1. Mai', '112', '145', '130'), row(700, '2. Mai', '108', '150', '128')].flat();
  const namesAbove = (...below: string[]) =>
    tablesOf([...row(748, 'Datum', 'morgens', 'mittags', 'abends'), ...row(736, ...below), ...values])[0][0];
  expect(namesAbove('', 'mg/dl', 'mg/dl', 'mg/dl')[1]).toBe('morgens mg/dl');
  expect(namesAbove('und Messung', 'nüchtern', 'vor dem Essen', 'vor dem Essen')[1]).toBe('morgens nüchtern');
});
