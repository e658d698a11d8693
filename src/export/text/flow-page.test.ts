/*
 * Checks how flowPageOf sorts the placed texts of a page, and the lines drawn around them, into
 * tables and lines of text. Most tests build their items from coordinates with lineOf, add rulings
 * with gridOf where needed, send both through read and compare the outcome with literal rows. A
 * few call flowPageOf directly, for bold fonts or merged cells, and one checks the bullets that
 * are put before texts. The distances are the real input: a shift of a few points can remove the
 * ambiguity that a case is about. No test changes shared data, so their order is free.
 */
import { expect, test } from 'vitest';
import { iconBullets, withDrawnBullets } from '../../pdf/text/drawn-bullets.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { flowPageOf } from './flow-page.ts';

/**
 * The left edge is in points, and a size left out counts as 10. A letter is half its size wide, so
 * ends can be worked out by hand: "Land" at 50 has four letters of 5 and ends at 70, and a blank
 * inside a text is 5 wide as well. The comments below use these sums.
 */
type Text = [text: string, left: number, size?: number];

/** Letters of one width, half as wide as high, so that it is plain where each of them stands. */
const lineOf = (y: number, ...texts: Text[]): PageTextItem[] =>
  texts.map(([str, x, size = 10]) => ({
    str,
    transform: [size, 0, 0, size, x, y],
    width: (str.length * size) / 2,
    height: size,
    fontName: 'f',
    letterStops: Array.from({ length: str.length + 1 }, (_, index) => index / str.length),
  }));

/** Crossing lines at the given places. */
const gridOf = (xs: number[], ys: number[]) => ({
  horizontal: ys.map((at) => ({ at, from: xs[0], to: xs[xs.length - 1] })),
  vertical: xs.map((at) => ({ at, from: ys[0], to: ys[ys.length - 1] })),
  width: 595,
  height: 842,
});

/**
 * Tables come out as arrays of rows and other lines as strings, so a check on the type of a part
 * tells which of the two it became. Flattening drops how the page was grouped, and merged cells
 * and fonts are lost too. Tests that need those call flowPageOf themselves, since no font counts
 * as bold here. Pieces of a line are joined by one blank, however far apart they stood.
 */
const read = (items: PageTextItem[], rulings?: ReturnType<typeof gridOf>) =>
  flowPageOf({ items, rulings, boldFonts: new Set() })
    .flat()
    .map((part) => ('kind' in part ? part.rows : part.pieces.map(({ text }) => text).join(' ')));

/**
 * Running text for the foot of a table. It stands 28 below the last row in one test and 44 below
 * in another, where rows are 12 to 15 apart, and has to stay out of the table both times.
 */
const SENTENCE = 'Die Zahlen stammen aus einer Erhebung, die im Herbst stattfand.';

// The rows without numbers could pass for headings or for further lines of their neighbours. They
// have to stay rows of their own, with empty cells beside the name.
test('a heading stands over its columns, and subheadings stay in the table', () => {
  // The heading reaches from 205 to 295, above "Anzahl" (200 to 230) and "Quote" (270 to 295), but
  // not above "Land", which ends at 70.
  const items = [
    ...lineOf(700, ['Inland und Ausland', 205]),
    ...lineOf(688, ['Land', 50], ['Anzahl', 200], ['Quote', 270]),
    ...lineOf(676, ['Norden', 50]),
    ...lineOf(664, ['Dänemark', 50], ['1.200', 205], ['3,5', 280]),
    ...lineOf(652, ['Schweden', 50], ['980', 215], ['12,5', 275]),
    ...lineOf(640, ['Süden', 50]),
    ...lineOf(628, ['Italien', 50], ['1.100', 205], ['4,0', 280]),
    ...lineOf(600, [SENTENCE, 50]),
  ];
  // "Land" moves up into the first row although it was written on the second line, because nothing
  // stands above it. The heading takes the first of its two columns and leaves the other one
  // empty.
  expect(read(items)).toEqual([
    [
      ['Land', 'Inland und Ausland', ''],
      ['', 'Anzahl', 'Quote'],
      ['Norden', '', ''],
      ['Dänemark', '1.200', '3,5'],
      ['Schweden', '980', '12,5'],
      ['Süden', '', ''],
      ['Italien', '1.100', '4,0'],
    ],
    SENTENCE,
  ]);
});

test('the last word of the text above a table is no name of its columns', () => {
  // The last word is 12 above the names, just as far as the rows are from each other, and it
  // reaches from 60 to 115, over part of "Stufe". Neither distance nor place keeps it out of the
  // first column.
  const items = [
    ...lineOf(700, ['Der Betrag wird am Ende des Monats auf das Konto der Schule', 50]),
    ...lineOf(688, ['überwiesen.', 60]),
    ...lineOf(676, ['Stufe', 50], ['Erfahrung', 150], ['Satz', 280]),
    ...lineOf(664, ['1', 50], ['bis 3 Jahre', 150], ['28,00', 275]),
    ...lineOf(652, ['2', 50], ['ab 4 Jahren', 150], ['31,50', 275]),
  ];
  // The long first line is cut off, as only the short one after it is in doubt. It must come back
  // as a string of its own, before the names.
  expect(read(items).slice(1)).toEqual([
    'überwiesen.',
    [
      ['Stufe', 'Erfahrung', 'Satz'],
      ['1', 'bis 3 Jahre', '28,00'],
      ['2', 'ab 4 Jahren', '31,50'],
    ],
  ]);
});

test('a sum without a name belongs to its table, a page number does not', () => {
  // Distance alone would decide this wrongly: the sum is 21 below the last row, while the page
  // number is only 18 below the sum. The number also ends at 300, exactly where the amounts end,
  // so its column doesn't give it away either.
  const items = [
    ...lineOf(700, ['Posten', 50], ['Anzahl', 200], ['Betrag', 270]),
    ...lineOf(688, ['Rohr', 50], ['12', 220], ['1.200,00', 260]),
    ...lineOf(676, ['Bogen', 50], ['3', 225], ['45,50', 275]),
    ...lineOf(655, ['1.245,50', 260]),
    ...lineOf(637, ['2', 295]),
  ];
  expect(read(items)).toEqual([
    [
      ['Posten', 'Anzahl', 'Betrag'],
      ['Rohr', '12', '1.200,00'],
      ['Bogen', '3', '45,50'],
      ['', '', '1.245,50'],
    ],
    '2',
  ]);
});

test('headings share the columns between them, even where they stand above a single one', () => {
  // "Männer" reaches from 175 to 205 and so covers just "jung", which starts at 180, and "Frauen"
  // likewise covers the "jung" of the second group. The six columns start 50 apart without a wider
  // gap in the middle, so each heading has to be stretched to its neighbours on both sides.
  const items = [
    ...lineOf(700, ['Männer', 175], ['Frauen', 325]),
    ...lineOf(
      688,
      ['Land', 50],
      ...['Alle', 'jung', 'alt', 'Alle', 'jung', 'alt'].map((text, i): Text => [text, 130 + 50 * i]),
    ),
    ...lineOf(676, ['Polen', 50], ...['17', '22', '31', '48', '51', '69'].map((text, i): Text => [text, 135 + 50 * i])),
    ...lineOf(
      664,
      ['Ungarn', 50],
      ...['11', '25', '38', '42', '50', '64'].map((text, i): Text => [text, 135 + 50 * i]),
    ),
  ];
  // Taken straight from flowPageOf, because read passes on the rows alone and would hide the
  // merged cells. If the part were no table, the next check would compare false with the list and
  // fail.
  const [table] = flowPageOf({ items, boldFonts: new Set() }).flat();
  // "Land" covers both rows of names, and each heading three columns: 1 to 3 and 4 to 6. Rows and
  // columns count from 0.
  expect('kind' in table && table.merged).toEqual([
    { row: 0, column: 0, rows: 2, columns: 1 },
    { row: 0, column: 1, rows: 1, columns: 3 },
    { row: 0, column: 4, rows: 1, columns: 3 },
  ]);
});

test('numbers with a mere blank between them keep their columns, but not the thousands of one number', () => {
  // The two long numbers are one item with a blank of 5 between them, and so are "10" and "000".
  // Width can't tell the cases apart. The first blank parts two numbers that are complete with
  // their dots, the second one parts groups of the same number.
  const items = [
    ...lineOf(700, ['Haus', 50], ['2.218.406 1.180.160', 150], ['10 000', 300]),
    ...lineOf(688, ['Hof', 50], ['1.249.752 1.364.492', 150], ['12 500', 300]),
  ];
  expect(read(items)).toEqual([
    [
      ['Haus', '2.218.406', '1.180.160', '10 000'],
      ['Hof', '1.249.752', '1.364.492', '12 500'],
    ],
  ]);
});

test('dots lead to the columns of a table, and to the pages of contents', () => {
  // The dots of the first line have blanks between them and end at 155, those of the second have
  // none and end at 140. Both have to go, so that the cells hold the bare names.
  const table = [
    ...lineOf(700, ['Miete . . . . . . . .', 50], ['500', 200], ['550', 250]),
    ...lineOf(688, ['Strom.............', 50], ['80', 205], ['95', 255]),
  ];
  expect(read(table)).toEqual([
    [
      ['Miete', '500', '550'],
      ['Strom', '80', '95'],
    ],
  ]);
});

test('a cell with lines around it is one text, though its words stand far apart and a text crosses the border', () => {
  // The gaps between "Fenster", "im" and "Hof" are 25 and 15 wide, enough for columns on a page
  // without lines. The last item holds the texts of two cells: its first part ends at 150, and the
  // border at 200 falls into the blanks behind it, so the item has to be split there.
  const items = [
    ...lineOf(686, ['Maßnahme', 55], ['Zuständig', 205]),
    ...lineOf(666, ['Fenster', 55], ['im', 115], ['Hof', 140], ['Frau Alt', 205]),
    ...lineOf(654, ['abdichten', 55]),
    ...lineOf(626, ['Dach bis Mai decken             Herr Neu', 55]),
  ];
  // The horizontal lines make rows of 25, 35 and 20 in height. The middle one holds two lines of
  // text, at 666 and 654, which become one cell.
  expect(read(items, gridOf([50, 200, 300], [620, 645, 680, 700]))).toEqual([
    [
      ['Maßnahme', 'Zuständig'],
      ['Fenster im Hof abdichten', 'Frau Alt'],
      ['Dach bis Mai decken', 'Herr Neu'],
    ],
  ]);
});

// The columns without entries have no text that could prove them, so the drawn lines have to.
test('a list that is still to be filled in keeps its empty columns, also on a page without their names', () => {
  const names = lineOf(686, ['Datum', 55], ['Kühlschrank °C', 155], ['Raum °C', 255], ['Kürzel', 355]);
  const dates = ['01.12.', '02.12.', '03.12.', '04.12.'];
  const rows = dates.flatMap((date, index) => lineOf(666 - 20 * index, [date, 55]));
  // Five vertical lines make four columns and six horizontal ones make five rows: one for the
  // names and four for the dates.
  const [xs, ys] = [
    [50, 150, 250, 350, 450],
    [600, 620, 640, 660, 680, 700],
  ];
  const list = dates.map((date) => [date, '', '', '']);
  expect(read([...names, ...rows], gridOf(xs, ys))).toEqual([
    [['Datum', 'Kühlschrank °C', 'Raum °C', 'Kürzel'], ...list],
  ]);
  // Without the line at 700 the grid ends at 680, above the first date, as on a page where the
  // list goes on. Each date still has to bring its three empty cells, though no names vouch for
  // them.
  expect(read(rows, gridOf(xs, ys.slice(0, -1)))).toEqual([list]);
});

test('a planner without entries keeps its days, though nothing stands above the names', () => {
  const days = ['1', '2', '3', '4', '5', '6'];
  const names = ['Meier', 'Otto', 'Pohl', 'Vogel'];
  // The corner above the names is empty, and so is each cell behind a name. An empty string here
  // is an empty cell in the expected table.
  const rows = [['', ...days], ...names.map((name) => [name, ...days.map(() => '')])];
  // Empty cells yield no item at all, so the page holds just the six days and the four names, at
  // 55 and then every 60 points. Everything else has to come from the grid of seven columns and
  // five rows.
  const placed = rows.flatMap((row, y) =>
    lineOf(706 - 20 * y, ...row.flatMap((text, x): Text[] => (text ? [[text, 55 + 60 * x]] : []))),
  );
  const [xs, ys] = [
    [50, 110, 170, 230, 290, 350, 410, 470],
    [620, 640, 660, 680, 700, 720],
  ];
  expect(read(placed, gridOf(xs, ys))).toEqual([rows]);
});

test('names above the lines of a table are those of its columns', () => {
  // The top line of the grid is at 700, so the texts at 712 and 702 lie outside of it. "Mean" and
  // "(°C)" share the left edge 160 and form one name, while "Region" and "Rain" stand beside its
  // second line only.
  const items = [
    ...lineOf(712, ['Mean', 160]),
    ...lineOf(702, ['Region', 52], ['(°C)', 160], ['Rain', 255]),
    ...lineOf(685, ['North', 52], ['23.0', 160], ['4.5', 260]),
    ...lineOf(665, ['South', 52], ['21.9', 160], ['10.8', 255]),
  ];
  expect(read(items, gridOf([50, 150, 250, 340], [660, 680, 700]))).toEqual([
    [
      ['Region', 'Mean (°C)', 'Rain'],
      ['North', '23.0', '4.5'],
      ['South', '21.9', '10.8'],
    ],
  ]);
});

test('amounts that nearly touch the text of the next cell stay in their own, below the names above the lines', () => {
  // The border is at 199, but "1.489,38 €" starts at 150 and ends at 200, one point behind it, and
  // the text of the next cell follows in the same item without a blank. A strict cut at the border
  // would go through the last sign, so the split has to fall behind it. The same holds for "82,33
  // €", from 165 to 200.
  const items = [
    ...lineOf(706, ['Kostenart', 52], ['Betrag', 165], ['Hinweis', 202]),
    ...lineOf(686, ['Heizung', 52], ['1.489,38 €§ 2 Nr. 4', 150]),
    ...lineOf(666, ['Strom', 52], ['82,33 €Verbrauch', 165]),
    ...lineOf(646, ['Summe', 52], ['1.571,71 €', 150]),
  ];
  expect(read(items, gridOf([50, 149, 199, 340], [640, 660, 680, 700]))).toEqual([
    [
      ['Kostenart', 'Betrag', 'Hinweis'],
      ['Heizung', '1.489,38 €', '§ 2 Nr. 4'],
      ['Strom', '82,33 €', 'Verbrauch'],
      ['Summe', '1.571,71 €', ''],
    ],
  ]);
});

test('the names of a table without a line above them end where the lines between them do', () => {
  const items = [
    ...lineOf(706, ['Public', 210]),
    ...lineOf(696, ['State', 52], ['Private', 310]),
    ...lineOf(686, ['2020', 165], ['2021', 235]),
    ...lineOf(666, ['Ohio', 52], ['23,041', 165], ['9,510', 240], ['4,510', 315]),
    ...lineOf(646, ['Iowa', 52], ['21,900', 165], ['8,082', 240], ['1,082', 315]),
  ];
  // No horizontal line closes the names at the top. The lines at 150 and 300 go up to 720 and tell
  // how far they reach. The one at 225 stops at 700, under "Public", which therefore belongs to
  // both years. The outer columns have no line at their sides at all.
  const rulings = {
    horizontal: [{ at: 700, from: 150, to: 300 }, ...[680, 660, 640].map((at) => ({ at, from: 50, to: 370 }))],
    vertical: [150, 225, 300].map((at) => ({ at, from: 640, to: at === 225 ? 700 : 720 })),
    width: 595,
    height: 842,
  };
  // "State" and "Private" stand at 696, between the two lines of names. They go to the first row,
  // with an empty cell below.
  expect(read(items, rulings)).toEqual([
    [
      ['State', 'Public', '', 'Private'],
      ['', '2020', '2021', ''],
      ['Ohio', '23,041', '9,510', '4,510'],
      ['Iowa', '21,900', '8,082', '1,082'],
    ],
  ]);
});

test('bold names stand above the lines of a table whose cells are words', () => {
  // The names are at 705, above the top line at 700. As the cells below hold words too, there are
  // no numbers to set names and entries apart, and the bold font has to do it.
  const names = lineOf(705, ['Name', 52], ['Montag', 160], ['Dienstag', 255]);
  const items = [
    ...lineOf(735, ['Dienstplan', 52, 16]),
    ...names.map((item) => ({ ...item, fontName: 'bold' })),
    ...lineOf(685, ['Anna', 52], ['frei', 160], ['Spät', 255]),
    ...lineOf(665, ['Jörg', 52], ['Früh', 160], ['frei', 255]),
  ];
  const rulings = gridOf([50, 150, 250, 340], [660, 680, 700]);
  const parts = flowPageOf({ items, rulings, boldFonts: new Set(['bold']) }).flat();
  // Only the first row is compared. The title at 735, in size 16, must not have slipped into it.
  expect(parts.find((part) => 'rows' in part)?.rows[0]).toEqual(['Name', 'Montag', 'Dienstag']);
});

test('a table without lines at its sides ends with its horizontal ones', () => {
  const items = [
    ...lineOf(686, ['Finnland', 155], ['Estland', 255]),
    ...lineOf(666, ['1996', 55], ['3,7', 155], ['1,6', 255]),
    ...lineOf(646, ['2000', 55], ['5,0', 155], ['3,9', 255]),
  ];
  const { vertical, ...lines } = gridOf([50, 150, 250, 340], [640, 660, 680, 700]);
  // Takes away the lines at 50 and 340 and keeps those at 150 and 250. The horizontal lines still
  // run from 50 to 340, so they alone show that there is a column to the left of 150 and one to
  // the right of 250.
  const open = { ...lines, vertical: vertical.slice(1, -1) };
  expect(read(items, open)).toEqual([
    [
      ['', 'Finnland', 'Estland'],
      ['1996', '3,7', '1,6'],
      ['2000', '5,0', '3,9'],
    ],
  ]);
});

test('the words of a typed letter are no cells, though they stand far apart; amounts on a till receipt are', () => {
  // As recognition reports them: each word by itself, with letters that are wide for their size.
  const typed = (y: number, text: string) =>
    [...text.matchAll(/\S+/g)].flatMap(({ 0: word, index }) =>
      lineOf(y, [word, 50 + 7 * index + 2]).map((item) => ({ ...item, width: 7 * word.length - 3 })),
    );
  // The gaps are 10 wide throughout, so all four lines have to come back as they were written.
  const letter = ['herzliche Grüße aus Königsberg.', 'Wir sind gesund angekommen,', 'Dein Jürgen', '12. März 1938'];
  expect(read(letter.flatMap((text, index) => typed(700 - 20 * index, text)))).toEqual(letter);
  // The blanks before the amounts are four, eight and two, which gives gaps of 31, 59 and 17. The
  // narrowest of them is still wider than the 10 between words, and the amounts all end at the
  // same place.
  const receipt = ['Druckerpapier weiß    4,99', 'Tinte schwarz        23,50', 'Briefmarken Ausland  17,00'];
  // Splitting at two or more blanks gives the expected cells and keeps the single blank in "Tinte
  // schwarz".
  expect(read(receipt.flatMap((text, index) => typed(700 - 20 * index, text)))).toEqual([
    receipt.map((text) => text.split(/ {2,}/)),
  ]);
});

test('contents, notes and the labels of a chart are no tables', () => {
  // Four layouts whose texts stand in columns like those of a table. The first one has page
  // numbers at 300 behind dots.
  const contents = [3, 7, 12, 18].flatMap((page, index) =>
    lineOf(700 - 12 * index, [`Kapitel ${'. '.repeat(20)}`, 50], [`${page}`, 300]),
  );
  const notes = [
    ...lineOf(700, ['BIP:', 50], ['Bruttoinlandsprodukt', 90]),
    ...lineOf(688, ['(*)', 50], ['Prognose', 90]),
  ];
  // Two rows of values over a scale. Its signs from 0% to 100% start 60 apart, from 100 to 400,
  // and don't stand under the values.
  const chart = [
    ...lineOf(700, ['Jahr', 50], ['30,5', 120], ['49,0', 250]),
    ...lineOf(688, ['2005', 50], ['29,7', 120], ['48,6', 250]),
    ...lineOf(676, ...[0, 20, 40, 60, 80, 100].map((share): Text => [`${share}%`, 100 + 3 * share])),
  ];
  const names = new Map([
    [100, 'Wohnen'],
    [40, 'Verkehr'],
    [0, 'Industrie'],
  ]);
  // The numbers fall from 100 to 0 in steps of 20, and just three of the six lines have a name
  // beside them: those at 100, 40 and 0. Even steps speak for an axis here, but not in the plan of
  // instalments and the ranking further down.
  const axis = [100, 80, 60, 40, 20, 0].flatMap((share, index) => {
    const name = names.get(share);
    return lineOf(700 - 14 * index, [`${share}`, 50], ...(name ? ([[name, 120]] as Text[]) : []));
  });
  // One table among the parts of any of the four would make the check fail. How the lines
  // themselves are joined is left open.
  for (const items of [contents, notes, chart, axis])
    expect(read(items).every((part) => typeof part === 'string')).toBe(true);
});

test('rows with much room between them are one table, and running text beside other text is none', () => {
  // The rows are 40 apart, four times the size of their letters. One part has to come out, not
  // three.
  const airy = [700, 660, 620].flatMap((y, index) =>
    lineOf(y, [`${index + 1}`, 50], ['Stuhl', 80], ['12 Stk.', 200], ['9,00 €', 300]),
  );
  expect(read(airy)).toHaveLength(1);
  // The lines of both texts share their baselines, and the gap from 205 to 260 runs through all
  // five rows. By place alone this is a table of two columns, so the length and the kind of the
  // texts have to speak against it.
  const columns = [700, 688, 676, 664, 652].flatMap((y) => [
    ...lineOf(y, ['Der Text füllt seine Spalte mit', 50]),
    ...lineOf(y, ['und der andere steht gleich daneben', 260]),
  ]);
  expect(read(columns).every((part) => typeof part === 'string')).toBe(true);
});

test('details in smaller type stay with the name of their item, notes below the table do not', () => {
  // The details start 11 below their item and the note is 11 below the last row, both in size 8.
  // What differs is the left edge: 80, that of "Bezeichnung", for the details, and 50, that of the
  // first column, for the note.
  const items = [
    ...lineOf(700, ['Pos.', 50], ['Bezeichnung', 80], ['Menge', 250], ['Betrag', 300]),
    ...lineOf(680, ['1', 50], ['Schrank aus Eiche', 80], ['1', 270], ['2.480,00', 290]),
    ...lineOf(669, ['Maße 240 mal 60 cm,', 80, 8]),
    ...lineOf(660, ['mit Schiebetüren', 80, 8]),
    ...lineOf(640, ['2', 50], ['Montage', 80], ['6', 270], ['377,00', 300]),
    ...lineOf(629, ['Preise ohne Steuer', 50, 8]),
  ];
  expect(read(items)).toEqual([
    [
      ['Pos.', 'Bezeichnung', 'Menge', 'Betrag'],
      ['1', 'Schrank aus Eiche Maße 240 mal 60 cm, mit Schiebetüren', '1', '2.480,00'],
      ['2', 'Montage', '6', '377,00'],
    ],
    'Preise ohne Steuer',
  ]);
});

test('a heading at the foot of a column is read before the next one, though it stands below a picture', () => {
  // The left column ends at 676 and leaves a gap down to the heading at 599, where a picture would
  // be. The right one goes on to 604, so the heading is lower than all other lines and also comes
  // last among the items.
  const left = [700, 688, 676].flatMap((y) => lineOf(y, ['Der Text füllt seine Spalte mit', 50]));
  const right = [700, 688, 676, 664, 652, 640, 628, 616, 604].flatMap((y) =>
    lineOf(y, ['und der andere steht gleich daneben', 260]),
  );
  const texts = read([...left, ...right, ...lineOf(599, ['Der Höhenweg', 50, 13])]);
  // Index 3 is the place right behind the three lines on the left. A heading read after both
  // columns would be at 12.
  expect(texts.indexOf('Der Höhenweg')).toBe(3);
});

test('the last row of a table keeps its further lines, and names beside several rows are their merged cell', () => {
  // "Nord" is at 677.5, halfway between the rows at 685 and 670, and so names them both. "und
  // Gartenbau" is 11 below its row, less than the 15 between rows, and has no number beside it, so
  // it continues the cell above.
  const items = [
    ...lineOf(700, ['Ort', 50], ['Nutzung', 120], ['Fläche', 250]),
    ...lineOf(685, ['Wohnen', 120], ['1.200', 250]),
    ...lineOf(677.5, ['Nord', 50]),
    ...lineOf(670, ['Gewerbe', 120], ['980', 260]),
    ...lineOf(655, ['Süd', 50], ['Landwirtschaft', 120], ['45', 265]),
    ...lineOf(644, ['und Gartenbau', 120]),
    ...lineOf(600, [SENTENCE, 50]),
  ];
  const [table, ...rest] = flowPageOf({ items, boldFonts: new Set() }).flat();
  expect(rest).toHaveLength(1);
  // The name is written in the first of its rows and left empty in the second. The merged cell
  // starts in row 1, since the names of the columns are row 0.
  expect(table).toMatchObject({
    rows: [
      ['Ort', 'Nutzung', 'Fläche'],
      ['Nord', 'Wohnen', '1.200'],
      ['', 'Gewerbe', '980'],
      ['Süd', 'Landwirtschaft und Gartenbau', '45'],
    ],
    merged: [{ row: 1, column: 0, rows: 2, columns: 1 }],
  });
});

test('phone numbers stay whole, and the title above a table is none of its rows', () => {
  // The title has a gap of 20 between its two texts, which start near the two columns. The gap of
  // 20 below it is wider than the 12 between the rows.
  const items = [
    ...lineOf(720, ['Tabelle 4.', 50], ['Ansprechpartner der Ämter', 120]),
    ...lineOf(700, ['Name', 50], ['Telefon', 150]),
    // A blank as narrow as that between words.
    ...['Frau Alt', 'Herr Neu', 'Frau Wolf'].flatMap((name, index) =>
      lineOf(688 - 12 * index, [name, 50], ['0751', 150], [`${3140 + index}`, 172.5]),
    ),
  ];
  // "0751" ends at 170 and the next digits start at 172.5. A gap of 2.5, half as wide as a letter,
  // is a blank within the number, although both halves are items of their own.
  expect(read(items)).toEqual([
    'Tabelle 4. Ansprechpartner der Ämter',
    [
      ['Name', 'Telefon'],
      ['Frau Alt', '0751 3140'],
      ['Herr Neu', '0751 3141'],
      ['Frau Wolf', '0751 3142'],
    ],
  ]);
});

test('names in the middle of wide columns stand above texts at their left edge', () => {
  // Going by the nearest text would shift the names by a column: "2023" starts at 274, 34 behind
  // the end of "1.204" but only 5 before the end-to-start gap closes at "1.310", which begins at
  // 299. As there are as many names as columns, their order has to decide.
  const items = [
    ...lineOf(700, ['Bereich', 175], ['2023', 274], ['2024', 357], ['Anteil', 461]),
    ...lineOf(672, ['Fertigung', 58], ['1.204', 215], ['1.310', 299], ['45,2 %', 382]),
    ...lineOf(644, ['Verwaltung', 58], ['311', 215], ['298', 299], ['10,3 %', 382]),
  ];
  expect(read(items)[0]).toEqual([
    ['Bereich', '2023', '2024', 'Anteil'],
    ['Fertigung', '1.204', '1.310', '45,2 %'],
    ['Verwaltung', '311', '298', '10,3 %'],
  ]);
});

test.each([
  ['+', '-'],
  [' H', ' S'],
])('the first row of a bank statement is none of its headings where "%s" marks credit', (credit, debit) => {
  // The first entry has no date in the second column, so it fills three of four cells and is
  // easily taken for a second line of names. Its amount has to count as a number also with a sign
  // or a letter behind it.
  const items = [
    ...lineOf(700, ['Datum', 50], ['Wert', 130], ['Vorgang', 210], ['Betrag', 420]),
    ...lineOf(686, ['30.11.2026', 50], ['Kontostand', 210], [`12.345,67${credit}`, 400]),
    ...lineOf(672, ['02.12.2026', 50], ['02.12.2026', 130], ['Miete', 210], [`1.242,57${debit}`, 405]),
    ...lineOf(658, ['03.12.2026', 50], ['03.12.2026', 130], ['Gutschrift', 210], [`545,88${credit}`, 415]),
    ...lineOf(644, ['04.12.2026', 50], ['04.12.2026', 130], ['Strom', 210], [`95,15${debit}`, 420]),
  ];
  const [table] = read(items);
  // The names and the first entry must stay two rows, and the mark for credit stays in the cell of
  // the amount, with its blank where there is one.
  expect(table.slice(0, 2)).toEqual([
    ['Datum', 'Wert', 'Vorgang', 'Betrag'],
    ['30.11.2026', '', 'Kontostand', `12.345,67${credit}`],
  ]);
});

test('lines to sign on stay, and dots that lead to a number go', () => {
  // Both lines end in a row of signs. Underscores are room for a signature and belong to the text,
  // whereas the dots lead to the number at 400 and carry nothing.
  const items = [
    ...lineOf(700, ['Ulm, den ________', 50], ['__________', 300]),
    ...lineOf(600, ['Einleitung ........', 50], ['12', 400]),
  ];
  expect(read(items)).toEqual(['Ulm, den ________ __________', 'Einleitung 12']);
});

test('gaps to fill in stay in their sentence', () => {
  // The dots in the last line are followed by words and not by a number, so they are a gap like
  // the underscores and have to stay. Dots before a number are dropped in the test above.
  const items = [
    ...lineOf(700, ['____________ und später ins ____________. Der', 50]),
    ...lineOf(688, ['Steinadler frisst ________ Murmeltiere, und die', 50]),
    ...lineOf(676, ['Gämse klettert .......... über die Felsen.', 50]),
  ];
  // The lines are joined before the comparison, so it doesn't matter here how the sentence was
  // divided into parts.
  expect(read(items).join(' ')).toBe(
    '____________ und später ins ____________. Der Steinadler frisst ________ Murmeltiere, und die Gämse klettert .......... über die Felsen.',
  );
});

test('names in boxes over open rows stand over what their boxes span', () => {
  const items = [
    ...lineOf(700, ['Land', 60], ['Gemeinden', 190], ['Fläche', 330]),
    ...lineOf(686, ['Städte', 155], ['Märkte', 235]),
    ...lineOf(668, ['Bayern', 50], ['319', 160], ['47', 275], ['70.550', 330]),
    ...lineOf(654, ['Hessen', 50], ['104', 160], ['.', 280], ['21.115', 330]),
    ...lineOf(640, ['Sachsen', 50], ['2.056', 150], ['315', 270], ['18.450', 330]),
  ];
  // Two values in each direction make a closed box of four lines, so each name can have a frame of
  // its own.
  const box = ([x1, x2]: number[], [y1, y2]: number[]) => gridOf([x1, x2], [y1, y2]);
  // The second box, from 140 to 300, lies over the third and fourth, which meet at 220. This is
  // how "Gemeinden" comes to stand over two columns. Below 680 nothing is drawn, and the rows have
  // to find their columns by the boxes above.
  const boxes = [
    box([45, 140], [680, 712]),
    box([140, 300], [696, 712]),
    box([140, 220], [680, 696]),
    box([220, 300], [680, 696]),
    box([300, 380], [680, 712]),
  ];
  // The first box lends its width and height of the page, which are the same for all. Its lines
  // are then replaced by those of all five boxes.
  const rulings = {
    ...boxes[0],
    horizontal: boxes.flatMap(({ horizontal }) => horizontal),
    vertical: boxes.flatMap(({ vertical }) => vertical),
  };
  const [part] = flowPageOf({ items, rulings, boldFonts: new Set() }).flat();
  // Only the merged cell of "Gemeinden" is required. Others, such as names that cover both rows,
  // may be in the list without being stated here.
  expect(part).toMatchObject({
    rows: [
      ['Land', 'Gemeinden', '', 'Fläche'],
      ['', 'Städte', 'Märkte', ''],
      ['Bayern', '319', '47', '70.550'],
      // A dot stands for a number that isn't known.
      ['Hessen', '104', '.', '21.115'],
      ['Sachsen', '2.056', '315', '18.450'],
    ],
    merged: expect.arrayContaining([{ row: 0, column: 1, rows: 1, columns: 2 }]),
  });
});

test('the labels of a bar chart are no table, also beside one', () => {
  const names = ['Nord', 'Süd', 'West', 'Ost'];
  const ends = [320, 290, 345, 305];
  // Each bar is 10 high and starts at 260. With its lower edge 2 points below the baseline of its
  // row, it lies on the same line as the texts.
  const bars = ends.map((x2, index) => ({ x1: 260, x2, y1: 684 - 14 * index, y2: 694 - 14 * index }));
  // Each line holds four texts: a name and a number of the table, at 50 and 120, then the name
  // before the bar and the value 3 points behind its end. The values therefore stand at 323, 293,
  // 348 and 308 and have no common edge.
  const items = names.flatMap((name, index) =>
    lineOf(686 - 14 * index, [name, 50], [`${index + 11}`, 120], [name, 235], [`${index + 21}`, ends[index] + 3]),
  );
  // The small grid far from the texts only supplies the usual fields. The four bars count as one
  // chart.
  const rulings = { ...gridOf([500, 510], [10, 20]), charts: [bars] };
  const [table, ...labels] = read(items, rulings);
  expect(table).toEqual(names.map((name, index) => [name, `${index + 11}`]));
  expect(labels).toEqual(names.map((name, index) => `${name} ${index + 21}`));
  // Where the rows go on behind them, names were blacked out.
  const amounts = ends.flatMap((_, index) => lineOf(686 - 14 * index, [`Amt${index}`, 200], [`${index + 31},50`, 400]));
  expect(read(amounts, rulings)).toHaveLength(1);
});

test('a plan of even instalments is a table, though what is left falls like the numbers of an axis', () => {
  // The rest falls evenly from 900 to 500, and the months count up by one. Each row also has its
  // rate, and the columns have names, which the axis of a chart further up lacks.
  const plan = [900, 800, 700, 600, 500].map((left, index) => [`${index + 1}`, '100,00', `${left},00`]);
  const rows = [['Monat', 'Rate', 'Rest'], ...plan];
  const items = rows.flatMap((texts, index) =>
    lineOf(700 - 14 * index, ...texts.map((text, column): Text => [text, 50 + 80 * column])),
  );
  expect(read(items)).toEqual([rows]);
});

test('points that fall in even steps are those of a ranking, also below a sheet with columns of its own', () => {
  // The last row of this sheet is bold like its names, and its columns start at 50, 140 and 230.
  // The ranking shares these edges but has a fourth column at 320.
  const hours = [
    ['Datum', 'Beginn', 'Stunden'],
    ['02.03.2026', '07:30', '7,53'],
    ['03.03.2026', '', 'Feiertag'],
    ['04.03.2026', '07:00', '6,39'],
    ['Summe', '', '13,92'],
  ];
  const ranking = [
    ['Platz', 'Mannschaft', 'Tore', 'Punkte'],
    ...[27, 24, 21, 18, 15].map((points, index) => [`${index + 1}.`, `Verein ${'ABCDE'[index]}`, '22:28', `${points}`]),
  ];
  // Sets rows 14 apart and columns 90 apart, and leaves out empty cells. The font is chosen by the
  // number of the row, so names and sums can be bold.
  const linesOf = (rows: string[][], top: number, font: (row: number) => string) =>
    rows.flatMap((texts, row) => {
      const cells = texts.flatMap((text, column): Text[] => (text ? [[text, 50 + 90 * column]] : []));
      return lineOf(top - 14 * row, ...cells).map((item) => ({ ...item, fontName: font(row) }));
    });
  // The sheet ends at 644, the title is at 610 and the ranking starts at 596. The title is thus as
  // near to the names below it as one row is to the next, and nothing but its content and single
  // text sets it apart.
  const items = [
    ...linesOf(hours, 700, (row) => (row % 4 === 0 ? 'bold' : 'f')),
    ...linesOf([['Tabelle nach dem 12. Spieltag']], 610, () => 'bold'),
    ...linesOf(ranking, 596, (row) => (row === 0 ? 'bold' : 'f')),
  ];
  // The title is a line and not a table, so it is left out of the list. Two entries are expected,
  // which also shows that the sheets weren't joined.
  const tables = flowPageOf({ items, boldFonts: new Set(['bold']) })
    .flat()
    .flatMap((part) => ('kind' in part ? [part.rows] : []));
  expect(tables).toEqual([hours, ranking]);
});

test('tables beside each other that begin with the same name are two', () => {
  // The columns start at 50, 120, 200 and 270, almost evenly, so no wide gap marks the border. The
  // names "Alter" and "Zahl" coming back in the same order do.
  const items = [
    ...lineOf(700, ['Alter', 50], ['Zahl', 120], ['Alter', 200], ['Zahl', 270]),
    ...lineOf(688, ['Ein', 50], ['310', 125], ['Drei', 200], ['305', 275]),
    ...lineOf(676, ['Zwei', 50], ['298', 125], ['Vier', 200], ['311', 275]),
  ];
  expect(read(items)).toEqual([
    [
      ['Alter', 'Zahl'],
      ['Ein', '310'],
      ['Zwei', '298'],
    ],
    [
      ['Alter', 'Zahl'],
      ['Drei', '305'],
      ['Vier', '311'],
    ],
  ]);
});

test('a list of amounts is a table, however few of its columns most rows fill', () => {
  const taxes = ['Lohnsteuer', 'Kirchensteuer', 'Rente', 'Pflege'];
  // Seven columns have names, but four of the six rows fill just the first and the last of them.
  // The amounts have their minus behind them.
  const items = [
    ...lineOf(
      700,
      ['Art', 50],
      ['Menge', 150],
      ['Satz', 200],
      ['Faktor', 250],
      ['St', 300],
      ['SV', 330],
      ['Betrag', 370],
    ),
    ...lineOf(688, ['Gehalt', 50], ['1,00', 155], ['24', 210], ['3', 275], ['L', 300], ['L', 330], ['3.850,00', 360]),
    ...taxes.flatMap((name, index) => lineOf(676 - 12 * index, [name, 50], [`${index + 31},50-`, 370])),
  ];
  const [table] = read(items);
  expect(table).toHaveLength(6);
  // The last name has index 3, so its amount is 3 + 31 = 34 before the comma. The five empty cells
  // between must be kept, or the amount would end up under "Menge".
  expect(table[5]).toEqual(['Pflege', '', '', '', '', '', '34,50-']);
});

test('account numbers that touch the names beside them stay in their own column', () => {
  // The numbers reach from 80 to 105 and the names start at 107, a gap narrower than a blank.
  // "Konto" ends at 75 and so doesn't even stand above its numbers.
  const items = [
    ...lineOf(700, ['Konto', 50], ['Name', 107], ['Betrag', 250]),
    ...['Kasse', 'Bank Süd', 'Porto'].flatMap((name, index) =>
      lineOf(688 - 12 * index, [`${index + 10000}`, 80], [name, 107], [`${index + 31},50`, 255]),
    ),
  ];
  expect(read(items)).toEqual([
    [
      ['Konto', 'Name', 'Betrag'],
      ['10000', 'Kasse', '31,50'],
      ['10001', 'Bank Süd', '32,50'],
      ['10002', 'Porto', '33,50'],
    ],
  ]);
});

test('numbers keep their column where the texts of the next one begin a blank behind them', () => {
  // Amount and status are one item in each row. The amounts start at 140, 150 and 160 but all end
  // at 200, like "Betrag", and the texts behind them start at 205. That common edge shows the
  // border that a single blank can't.
  const items = [
    ...lineOf(700, ['Kunde', 50], ['Betrag Status', 170]),
    ...lineOf(688, ['Weiß', 50], ['7.014,50 EUR offen', 140]),
    ...lineOf(676, ['Kunz', 50], ['610,14 EUR bezahlt', 150]),
    ...lineOf(664, ['Abel', 50], ['9,20 EUR bezahlt', 160]),
  ];
  expect(read(items)).toEqual([
    [
      ['Kunde', 'Betrag', 'Status'],
      ['Weiß', '7.014,50 EUR', 'offen'],
      ['Kunz', '610,14 EUR', 'bezahlt'],
      ['Abel', '9,20 EUR', 'bezahlt'],
    ],
  ]);
});

test('a letter that stands for a currency stays with its amount, and the total in the table', () => {
  // The amounts end at 309 and the letter stands at 313 in each row, also in that of the total. By
  // its edge it would be a column, but it has no name and always says the same.
  const items = [
    ...lineOf(700, ['Teil', 50], ['Menge', 200], ['Preis', 290]),
    ...lineOf(688, ['Kette', 50], ['1', 220], ['64,90', 284], ['C', 313]),
    ...lineOf(676, ['Schlauch', 50], ['2', 220], ['7,50', 289], ['C', 313]),
    ...lineOf(664, ['Rechnungsbetrag', 50], ['72,40', 284], ['C', 313]),
  ];
  expect(read(items)).toEqual([
    [
      ['Teil', 'Menge', 'Preis'],
      ['Kette', '1', '64,90 C'],
      ['Schlauch', '2', '7,50 C'],
      ['Rechnungsbetrag', '', '72,40 C'],
    ],
  ]);
});

test('the unit of the last amount stays with it, though it stands below', () => {
  // The amounts reach from 280 to 320 and the sign below from 315 to 320, so both end at the same
  // place. It is 12 below its amount and 18 above the next row. The last one, under the sum, has
  // no row after it to close the table.
  const items = [
    ...lineOf(700, ['Leistung', 50], ['Menge', 200], ['Gesamt', 290]),
    ...lineOf(680, ['Haustür', 50], ['1', 220], ['3.480,00', 280]),
    ...lineOf(668, ['€', 315]),
    ...lineOf(650, ['Fenster', 50], ['2', 220], ['2.313,00', 280]),
    ...lineOf(638, ['€', 315]),
    ...lineOf(620, ['Summe', 50], ['5.793,00', 280]),
    ...lineOf(608, ['€', 315]),
  ];
  expect(read(items)).toEqual([
    [
      ['Leistung', 'Menge', 'Gesamt'],
      ['Haustür', '1', '3.480,00 €'],
      ['Fenster', '2', '2.313,00 €'],
      ['Summe', '', '5.793,00 €'],
    ],
  ]);
});

test('rows whose texts are centred beside each other are a table, however long these are', () => {
  // The cells of a row are centred against each other, so its lines don't share baselines. The
  // first row has texts at 688 and 676 on the left and its answer between them at 682. In the
  // second row it is the answer that has two lines, at 662 and 650, around 656.
  const items = [
    ...lineOf(700, ['Empfehlung', 50], ['Antwort', 220], ['Ersparnis', 400]),
    ...lineOf(688, ['1. Die Schulung der Mitarbeiter', 50]),
    ...lineOf(682, ['Zum Teil zugestimmt', 220], ['18,0', 400]),
    ...lineOf(676, ['in kleinen Betrieben ausbauen', 50]),
    ...lineOf(662, ['Das Amt ist einverstanden und', 220]),
    ...lineOf(656, ['2. Die Aufsicht verbessern', 50], ['21,7', 400]),
    ...lineOf(650, ['erlässt im März eine Richtlinie', 220]),
  ];
  expect(read(items)).toEqual([
    [
      ['Empfehlung', 'Antwort', 'Ersparnis'],
      ['1. Die Schulung der Mitarbeiter in kleinen Betrieben ausbauen', 'Zum Teil zugestimmt', '18,0'],
      ['2. Die Aufsicht verbessern', 'Das Amt ist einverstanden und erlässt im März eine Richtlinie', '21,7'],
    ],
  ]);
});

test('rows that begin with a code are no names of columns, though their values are missing', () => {
  const items = [
    ...lineOf(700, ['Code', 50], ['Branche', 100], ['Umsatz', 200], ['Löhne', 260]),
    ...lineOf(688, ['72', 50], ['Gastgewerbe', 100], ['N', 225], ['D', 280]),
    ...lineOf(676, ['721', 50], ['Hotels', 100], ['78.064', 200], ['N', 280]),
    ...lineOf(664, ['7211', 50], ['Pensionen', 100], ['72.740', 200], ['8.430', 260]),
  ];
  // Names and three entries make four rows. If the entry with letters for its values were joined
  // to the names, three would be left.
  expect(read(items)[0]).toHaveLength(4);
});

test('bullets that are larger than their texts and stand a little lower are read before them', () => {
  // The bullets are 2.2 lower, have size 12 instead of 10 and come after their texts in the list.
  // Neither height nor order may put them behind the text or on a line of their own.
  const items = ['Kartons packen', 'Möbel abbauen'].flatMap((text, line) => [
    ...lineOf(700 - 12 * line, [text, 70]),
    ...lineOf(697.8 - 12 * line, ['•', 50, 12]),
  ]);
  expect(read(items)).toEqual(['• Kartons packen', '• Möbel abbauen']);
});

test('a name over several columns is not the first line of the one that it only touches', () => {
  // "Betriebsfläche" reaches from 150 to 220. It covers the first 5 points of "Mittelwert" and
  // misses "Hektar", which ends at 140, by 10. Joined to the one it touches, it would be lost for
  // the other.
  const items = [
    ...lineOf(700, ['Betriebsfläche', 150]),
    ...lineOf(688, ['Kreis', 50], ['Hektar', 110], ['Mittelwert', 215], ['Zahl', 300]),
    ...lineOf(676, ['Ulm', 50], ['15.369', 120], ['91.000', 250], ['12', 330]),
    ...lineOf(664, ['Gera', 50], ['18.714', 120], ['72.000', 250], ['34', 330]),
    ...lineOf(652, ['Köln', 50], ['16.350', 120], ['81.000', 250], ['56', 330]),
  ];
  // Takes the first two rows of the first table. The remaining rows aren't in question here.
  const [[groups, names]] = read(items) as string[][][];
  expect([groups, names]).toEqual([
    ['Kreis', 'Betriebsfläche', '', 'Zahl'],
    ['', 'Hektar', 'Mittelwert', ''],
  ]);
});

test('long texts that are centred beside each other are read row by row', () => {
  // The long texts have lines at y and y - 12, with the name between them at y - 6. Rows are 27
  // apart, so 15 lie between the last line of one and the first of the next, just 3 more than
  // within a row.
  const rowAt = (y: number, name: string): PageTextItem[] => [
    ...lineOf(y, ['Die Betriebe melden ihre Abfälle', 120], ['Das Amt prüft alle Angaben der', 310]),
    ...lineOf(y - 6, [name, 50]),
    ...lineOf(y - 12, ['einmal im Jahr an die Behörde', 120], ['Betriebe vor Ort und im Netz', 310]),
  ];
  const names = ['Malta', 'Irland', 'Polen', 'Ungarn'];
  const [table] = read(names.flatMap((name, index) => rowAt(700 - 27 * index, name)));
  expect(table).toEqual(
    names.map((name) => [
      name,
      'Die Betriebe melden ihre Abfälle einmal im Jahr an die Behörde',
      'Das Amt prüft alle Angaben der Betriebe vor Ort und im Netz',
    ]),
  );
});

// The number shifts the names of the value columns: 160 - 120 puts them 40 to the right of their
// numbers and 85 - 120 puts them 35 to the left. The names don't overlap their own numbers in
// either case.
test.each([
  ['before', 160],
  ['behind', 85],
])('names in the middle of wide columns name them, also where all numbers stand %s them', (_, offset) => {
  const rows = [
    ['Bereich', '2008', '2009', '2010'],
    ['Fertigung', '1.204', '1.310', '1.415'],
    ['Verwaltung', '3.311', '3.298', '3.280'],
    ['Lager', '2.902', '2.951', '2.960'],
  ];
  // The first column keeps its place, and numbers stay at 150, 250 and 350. With the first shift
  // "2008" starts at 190, between "1.204", which ends at 175, and the next column.
  const items = rows.flatMap((texts, row) =>
    lineOf(
      700 - 12 * row,
      ...texts.map((text, column): Text => [text, 50 + 100 * column + (row === 0 && column > 0 ? offset - 120 : 0)]),
    ),
  );
  expect(read(items)).toEqual([rows]);
});

test('a row whose long texts are centred beside each other may fill all columns in its middle', () => {
  // At 660 the last row has its name, the middle line of one text and its value, which looks like
  // a complete row. The lines at 672, 666, 654 and 648 around it belong to the same cells.
  const items = [
    ...lineOf(700, ['Land', 50], ['Vorbeugung', 120], ['Aufsicht', 300], ['Mittel', 470]),
    ...lineOf(688, ['Malta', 50], ['Keine Angaben', 120], ['Keine Angaben', 300], ['offen', 470]),
    ...lineOf(672, ['Vereinbarungen mit der', 300]),
    ...lineOf(666, ['Prüfpläne der einzelnen', 120]),
    ...lineOf(660, ['Zypern', 50], ['Industrie, die nach drei', 300], ['offen', 470]),
    ...lineOf(654, ['Regierungsbezirke', 120]),
    ...lineOf(648, ['Jahren geprüft werden', 300]),
  ];
  const [table] = read(items);
  expect(table.at(-1)).toEqual([
    'Zypern',
    'Prüfpläne der einzelnen Regierungsbezirke',
    'Vereinbarungen mit der Industrie, die nach drei Jahren geprüft werden',
    'offen',
  ]);
});

// The entry below the heading is once longer and once shorter than "Klasse 0 Anlagen", so its
// length mustn't decide whether the two are joined.
test.each(['Büroeinrichtung im Lager', 'Büro'])(
  'a name of the rows that follow stays apart from a total or the names of columns above "%s"',
  (text) => {
    // All lines are 12 apart, and the headings share the left edge of "Bezeichnung". "Klasse 0
    // Anlagen" could thus be a second line of that name or the first line of the entry below, and
    // "Klasse 1 Konten" a further line of "Summe".
    const items = [
      ...lineOf(700, ['Konto', 50], ['Bezeichnung', 100], ['Soll', 300], ['Haben', 365]),
      ...lineOf(688, ['Klasse 0 Anlagen', 100]),
      ...lineOf(676, ['0420', 50], [text, 100], ['800,00', 290], ['1.200,00', 350]),
      ...lineOf(664, ['Summe', 100], ['800,00', 290], ['1.200,00', 350]),
      ...lineOf(652, ['Klasse 1 Konten', 100]),
      ...lineOf(640, ['1000', 50], ['Kasse', 100], ['100,00', 290], ['90,00', 365]),
    ];
    expect(read(items)).toEqual([
      [
        ['Konto', 'Bezeichnung', 'Soll', 'Haben'],
        ['', 'Klasse 0 Anlagen', '', ''],
        ['0420', text, '800,00', '1.200,00'],
        ['', 'Summe', '800,00', '1.200,00'],
        ['', 'Klasse 1 Konten', '', ''],
        ['1000', 'Kasse', '100,00', '90,00'],
      ],
    ]);
  },
);

test('a row with a single amount among its texts is none of names', () => {
  // The first entry has words in three of its four cells, like a line of names. Its one amount is
  // enough to make it data.
  const items = [
    ...lineOf(700, ['Anlass', 50], ['Nachweis', 150], ['Anerkannt', 250], ['Betrag', 370]),
    ...lineOf(688, ['Arbeitsweg', 50], ['Bescheinigung', 150], ['ja', 250], ['1.335,60', 360]),
    ...lineOf(676, ['Literatur', 50], ['12', 150], ['ja', 250], ['187,45', 370]),
  ];
  expect(read(items)).toEqual([
    [
      ['Anlass', 'Nachweis', 'Anerkannt', 'Betrag'],
      ['Arbeitsweg', 'Bescheinigung', 'ja', '1.335,60'],
      ['Literatur', '12', 'ja', '187,45'],
    ],
  ]);
});

test('dots part the prices that they lead to, without blanks and where the last one touches a price', () => {
  // Names, dots and both prices are one item per line. "Kopien" with 20 dots and "Bindung" with 19
  // are both 26 signs long, so the first prices start at 180 and the second ones at 300.
  const close = [
    ...lineOf(700, [`Kopien${'.'.repeat(20)}0,10${'.'.repeat(20)}0,08`, 50]),
    ...lineOf(688, [`Bindung${'.'.repeat(19)}7,50${'.'.repeat(20)}6,90`, 50]),
  ];
  // The dots have blanks between them, but the last one touches the price in the same item. The
  // prices start at 155 in both lines: 14 signs behind 85 and 16 signs behind 75.
  const touching = [
    ...lineOf(700, ['Schnitt', 50], [' . . . . . . .28,00', 85]),
    ...lineOf(688, ['Farbe', 50], [' . . . . . . . .55,00', 75]),
  ];
  expect([read(close), read(touching)]).toEqual([
    [
      [
        ['Kopien', '0,10', '0,08'],
        ['Bindung', '7,50', '6,90'],
      ],
    ],
    [
      [
        ['Schnitt', '28,00'],
        ['Farbe', '55,00'],
      ],
    ],
  ]);
});

test('contents with the numbers of their sections are no table', () => {
  // The numbers of sections, the titles and the pages stand in columns, and the first entry has no
  // dots. Three parts mean that each entry stayed a line.
  const items = [
    ...lineOf(700, ['1', 50], ['Einleitung', 70], ['2', 390]),
    ...lineOf(688, ['1.1', 70], [`Grundlagen${' .'.repeat(20)}`, 100], ['2', 390]),
    ...lineOf(676, ['1.2', 70], [`Umsetzung${' .'.repeat(20)}`, 100], ['3', 390]),
  ];
  expect(read(items)).toHaveLength(3);
});

test('contents without dots are told by their title; a list of prices is data', () => {
  // Used twice without change, so the line above is the only difference between the two cases. The
  // entries alone, with numbers on both sides of a name, could be either.
  const entries = [
    ...lineOf(690, ['1', 50], ['Einleitung', 70], ['2', 390]),
    ...lineOf(678, ['2', 50], ['Methode', 70], ['5', 390]),
    ...lineOf(666, ['3', 50], ['Ergebnisse', 70], ['9', 390]),
  ];
  // The title and three entries are four lines. Under the other title the entries become one
  // table, which leaves two parts.
  expect(read([...lineOf(712, ['Inhaltsverzeichnis', 50]), ...entries])).toHaveLength(4);
  expect(read([...lineOf(712, ['Preisverzeichnis', 50]), ...entries])).toHaveLength(2);
});

test('a title with wide blanks stays above its table', () => {
  // In size 13 a letter is 6.5 wide, so "Stunden" ends at 95.5 and the gap to the next word is
  // 12.5. That is nearly two blanks, and the three words stand roughly above the three columns.
  const items = [
    ...lineOf(720, ['Stunden', 50, 13], ['März', 108, 13], ['2024', 147, 13]),
    ...lineOf(690, ['Name', 60], ['Soll', 155], ['Ist', 215]),
    ...lineOf(670, ['Abele', 60], ['160,0', 150], ['158,5', 205]),
    ...lineOf(650, ['Eble', 60], ['80,0', 155], ['92,0', 210]),
  ];
  // Index 1 also proves that the title came out as one part and not as several.
  expect(read(items)[1]).toEqual([
    ['Name', 'Soll', 'Ist'],
    ['Abele', '160,0', '158,5'],
    ['Eble', '80,0', '92,0'],
  ]);
});

test('the lines of a purpose stay with its amount, however evenly they stand', () => {
  // All lines are 12 apart, so distance doesn't show where an entry ends. The date and the amount
  // mark its first line, and the lines with neither belong to the entry above.
  const items = [
    ...lineOf(700, ['Datum', 50], ['Vorgang', 120], ['Betrag', 370]),
    ...lineOf(688, ['02.01.', 50], ['Lastschrift', 120], ['-184,50', 365]),
    ...lineOf(676, ['Stadtwerke Ravensburg', 120]),
    ...lineOf(664, ['Abschlag Strom', 120]),
    ...lineOf(652, ['03.01.', 50], ['Gutschrift', 120], ['2.380,00', 360]),
    ...lineOf(640, ['Rechnung 118', 120]),
  ];
  expect(read(items)[0]).toEqual([
    ['Datum', 'Vorgang', 'Betrag'],
    ['02.01.', 'Lastschrift Stadtwerke Ravensburg Abschlag Strom', '-184,50'],
    ['03.01.', 'Gutschrift Rechnung 118', '2.380,00'],
  ]);
});

test('columns that the end of a sheet parted from the names of their rows are a table', () => {
  // Nine numbers without names of rows or columns. Their shared edges are all that makes a table
  // of them.
  const items = [700, 688, 676].flatMap((y) => lineOf(y, ['12,50', 50], ['13,75', 120], ['14,25', 190]));
  expect(read(items)).toEqual([Array(3).fill(['12,50', '13,75', '14,25'])]);
});

test('lines of dashes and the sentence above a table are none of its rows', () => {
  // The sentence is as near to the first row as the rows are to each other, and starts at the same
  // edge. The dashes reach from 50 to 300, across both columns, and mustn't fill a cell or end the
  // table before the sum.
  const items = [
    ...lineOf(712, ['die Abrechnung ergibt:', 50]),
    ...lineOf(700, ['Wasser', 50], ['388,15', 270]),
    ...lineOf(688, ['Strom', 50], ['12,85', 275]),
    ...lineOf(676, ['-'.repeat(50), 50]),
    ...lineOf(664, ['Summe', 50], ['401,00', 270]),
  ];
  expect(read(items)).toEqual([
    'die Abrechnung ergibt:',
    [
      ['Wasser', '388,15'],
      ['Strom', '12,85'],
      ['Summe', '401,00'],
    ],
  ]);
});

test('signs that only their font can show are bullets where they come back, and icons where not', () => {
  const sign = (code: string, y: number) => lineOf(y, [code, 50])[0];
  const texts = ['Eins', 'Zwei', 'Telefon'].map((text, row) => lineOf(700 - 20 * row, [text, 60])[0]);
  // The same sign stands before the first two texts, another one before the third.
  const icons = [sign('\x88', 700), sign('\x88', 680), sign('\x89', 660)];
  // The sign that comes back becomes "•" and is put before its text. The one that occurs once is
  // dropped, and "Telefon" stays as it was.
  const found = withDrawnBullets(texts, iconBullets(icons)).map(({ str }) => str);
  expect(found).toEqual(['•', 'Eins', '•', 'Zwei', 'Telefon']);
});

test('a unit over two columns is one text, and dots behind the last line of a name are none', () => {
  // "1,000 acres" reaches from 217 to 272 and so lies over parts of two columns. It begins like a
  // number but mustn't be split or read as a value. The name in two lines has its values beside
  // the first, and the dots end the second without leading to anything.
  const items = [
    ...lineOf(712, ['State', 50], ['2008', 205], ['2009', 265], ['2008', 325], ['2009', 385]),
    ...lineOf(700, ['1,000 acres', 217], ['1,000 bushels', 332]),
    ...lineOf(688, ['Western and', 50], ['5,621', 200], ['6,363', 260], ['1,205', 320], ['2,417', 380]),
    ...lineOf(676, ['other states......', 50]),
    ...lineOf(664, ['Iowa', 50], ['4,112', 200], ['3,870', 260], ['9,412', 320], ['8,876', 380]),
    ...lineOf(652, ['Ohio', 50], ['1,343', 200], ['1,571', 260], ['4,218', 320], ['4,016', 380]),
  ];
  expect(read(items)).toEqual([
    [
      ['State', '2008', '2009', '2008', '2009'],
      ['', '1,000 acres', '', '1,000 bushels', ''],
      ['Western and other states', '5,621', '6,363', '1,205', '2,417'],
      ['Iowa', '4,112', '3,870', '9,412', '8,876'],
      ['Ohio', '1,343', '1,571', '4,218', '4,016'],
    ],
  ]);
});

test('addresses and bank details beside each other are no table, and end the one below them', () => {
  // Three blocks have texts in columns: addresses at the top, the real table, and details of the
  // sender at the foot. The table starts 12 below a line of text and ends 34 above the last block.
  const items = [
    ...lineOf(700, ['Rechnungsadresse', 50], ['Lieferadresse', 300]),
    ...lineOf(688, ['Eva Li', 50], ['Jonas Vogt', 300]),
    ...lineOf(676, ['Norderstraße 12', 50], ['Am Markt 3 a', 300]),
    ...lineOf(664, ['24939 Flensburg', 50], ['50667 Köln', 300]),
    ...lineOf(640, ['Girokonto, IBAN DE12 2175 0000 0017 0083 55', 50]),
    ...lineOf(628, ['Datum', 50], ['Vorgang', 150], ['Betrag', 320]),
    ...lineOf(616, ['02.03.', 50], ['Miete', 150], ['-640,00', 315]),
    ...lineOf(604, ['05.03.', 50], ['Gehalt', 150], ['1.711,33', 310]),
    ...lineOf(570, ['Hansen GmbH', 50], ['Sparkasse', 200], ['HRB 4711', 420]),
    ...lineOf(558, ['Norderstraße 12', 50], ['IBAN DE12 2175 0000 0017 0083 55', 200], ['Tel. 0461 12345', 420]),
  ];
  // Lines of text are filtered out, so exactly one table is allowed, without a row from the blocks
  // around it.
  expect(read(items).filter((part) => typeof part !== 'string')).toEqual([
    [
      ['Datum', 'Vorgang', 'Betrag'],
      ['02.03.', 'Miete', '-640,00'],
      ['05.03.', 'Gehalt', '1.711,33'],
    ],
  ]);
});

test.each([
  ['one text', ['Gartenweg 117, 24939 Flensburg', 50]],
  ['two texts', ['Gartenweg 117', 50], ['24939 Flensburg', 150]],
] as [string, ...Text[]][])('street and place on one line above a table are no row of it: %s', (_, ...address) => {
  // The line in question is 16 above the first row, against 12 between the rows. The table has no
  // names of columns, so whatever stands above it could be mistaken for them, above all when
  // street and place are two texts.
  const items = [
    ...lineOf(700, ['Max Weber', 50], ['Kundennr.: 4711', 280]),
    ...lineOf(688, ...address),
    ...lineOf(672, ['Kupferrohr', 50], ['4', 200], ['45,40', 280]),
    ...lineOf(660, ['Siphon', 50], ['1', 200], ['14,20', 280]),
    ...lineOf(648, ['Arbeitszeit', 50], ['4', 200], ['256,00', 275]),
  ];
  expect(read(items).at(-1)).toEqual([
    ['Kupferrohr', '4', '45,40'],
    ['Siphon', '1', '14,20'],
    ['Arbeitszeit', '4', '256,00'],
  ]);
});

test('an address among the details of a contract stays in their table', () => {
  // The same kind of address as above, but with a name before it, as in each other row. Here it is
  // a value and mustn't end the table.
  const rows = [
    ['Vermieter', 'Hansen GmbH'],
    ['Mieter', 'Ida Haas'],
    ['Wohnung', 'Gartenweg 117, 24939 Flensburg'],
    ['Kaltmiete', '640,00 €'],
    ['Nebenkosten', '120,00 €'],
    ['Kaution', '1.920,00 €'],
  ];
  expect(read(rows.flatMap(([name, text], index) => lineOf(700 - 20 * index, [name, 50], [text, 200])))).toEqual([
    rows,
  ]);
});

test('each price has its row, also with a word before it, and the first subheading belongs to them', () => {
  // The prices begin with a word, and no names of columns stand above them. "Damen" has nothing
  // over it and might be the title, but "Herren" takes the same place further down, so both are
  // rows with an empty cell.
  const items = [
    ...lineOf(700, ['Damen', 50]),
    ...lineOf(688, ['Schneiden, Föhnen', 50], ['ab 69,00 €', 250]),
    ...lineOf(676, ['Ansatzfarbe', 50], ['ab 22,00 €', 250]),
    ...lineOf(664, ['Herren', 50]),
    ...lineOf(652, ['Bartpflege', 50], ['ab 14,50 €', 250]),
  ];
  expect(read(items)).toEqual([
    [
      ['Damen', ''],
      ['Schneiden, Föhnen', 'ab 69,00 €'],
      ['Ansatzfarbe', 'ab 22,00 €'],
      ['Herren', ''],
      ['Bartpflege', 'ab 14,50 €'],
    ],
  ]);
});

test('a calendar is a table, however near its days stand', () => {
  // Places texts 17 apart, starting at a given column, so a week can begin in its middle. Between
  // texts of two signs only 7 points remain, hardly more than a blank.
  const line = (y: number, first: number, ...texts: string[]) =>
    lineOf(y, ...texts.map((text, index): Text => [text, 50 + 17 * (first + index)]));
  const items = [
    ...line(688, 0, 'Mo', 'Di', 'Mi', 'Do', 'Fr', 'Sa', 'So'),
    ...line(676, 2, '1', '2', '3', '4', '5'),
    ...line(664, 0, '6', '7', '8', '9', '10', '11', '12'),
    ...line(652, 0, '13', '14', '15', '16', '17', '18', '19'),
  ];
  // The first week starts at the third column and has to keep two empty cells, or its days would
  // move under the wrong names.
  expect(read(items)).toEqual([
    [
      ['Mo', 'Di', 'Mi', 'Do', 'Fr', 'Sa', 'So'],
      ['', '', '1', '2', '3', '4', '5'],
      ['6', '7', '8', '9', '10', '11', '12'],
      ['13', '14', '15', '16', '17', '18', '19'],
    ],
  ]);
});

test('a tick is whole, whatever stands below it', () => {
  // The tick reaches from 215 to 220, above the middle of "kostenlos", which is wider on both
  // sides. It has no further line, so the word below starts a row of its own.
  const items = [
    ...lineOf(700, ['Datenvolumen', 50], ['5 GB', 205], ['20 GB', 305]),
    ...lineOf(686, ['EU-Roaming', 50], ['✓', 215], ['✓', 315]),
    ...lineOf(672, ['Rufnummernmitnahme', 50], ['kostenlos', 195], ['kostenlos', 295]),
    ...lineOf(658, ['Laufzeit', 50], ['keine', 205], ['24 Monate', 295]),
  ];
  expect(read(items)).toEqual([
    [
      ['Datenvolumen', '5 GB', '20 GB'],
      ['EU-Roaming', '✓', '✓'],
      ['Rufnummernmitnahme', 'kostenlos', 'kostenlos'],
      ['Laufzeit', 'keine', '24 Monate'],
    ],
  ]);
});

test('short columns are read one after the other when they were written so, and a table row by row', () => {
  // Both columns have lines at 700, 686 and 674, so their places would fit rows as well.
  // Flattening puts all items of the left column before those of the right one, and this order has
  // to decide.
  const columns = [
    [
      lineOf(700, ['Straßenfest', 50]),
      lineOf(686, ['Am 20. Juni ab drei Uhr im', 50]),
      lineOf(674, ['Hof der Schule.', 50]),
    ],
    [
      lineOf(700, ['Flohmarkt', 250]),
      lineOf(686, ['Stände kosten je Meter nur', 250]),
      lineOf(674, ['noch fünf Euro.', 250]),
    ],
  ];
  expect(read(columns.flat(2))).toEqual([
    ...['Straßenfest', 'Am 20. Juni ab drei Uhr im', 'Hof der Schule.'],
    ...['Flohmarkt', 'Stände kosten je Meter nur', 'noch fünf Euro.'],
  ]);
  // Gives two items per dish, the name and the price 130 to its right. The slices further down
  // rely on that pair.
  const menu = (x: number, dishes: [string, string][]) =>
    dishes.flatMap(([dish, price], index) => lineOf(700 - 14 * index, [dish, x], [price, x + 130]));
  const [starters, mains] = [
    [
      ['Suppe', '5,80 €'],
      ['Salat', '7,50 €'],
      ['Brot', '2,00 €'],
    ],
    [
      ['Forelle', '19,80 €'],
      ['Ragout', '21,50 €'],
      ['Knödel', '9,40 €'],
    ],
  ] as [string, string][][];
  // The two menus share their baselines but were written one after the other, so they are two
  // tables.
  expect(read([...menu(50, starters), ...menu(300, mains)])).toEqual([starters, mains]);
  const rows = starters.flatMap((row, index) => [row, mains[index]].flat());
  // The same items at the same places, now ordered by line: items 0 and 1 of both menus first,
  // then 2 and 3, then 4 and 5.
  const byRows = [0, 1, 2].flatMap((row) => [
    ...menu(50, starters).slice(2 * row, 2 * row + 2),
    ...menu(300, mains).slice(2 * row, 2 * row + 2),
  ]);
  // Flattened down to single texts, so the check is about their order. Two separate tables would
  // put "Salat" right behind the first price, where "Forelle" is expected.
  expect(read(byRows).flat(2)).toEqual(rows);
});
