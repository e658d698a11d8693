/*
 * Checks the order in which `readingOrder` returns the lines of a page, on layouts where columns,
 * tables and headings are easily confused. Lines are placed by hand with `left`, `right` and
 * `baseline`, in points, and a smaller baseline is further down the page. The numbers in `items`
 * stand for the order in which the texts were written; where they are all 0, position, size and
 * text have to decide. The results are groups of lines, which most tests flatten, so that these
 * check the sequence but not where one group ends.
 */
import { expect, test } from 'vitest';
import type { PlacedLine } from './placed-lines.ts';
import { readingOrder } from './reading-order.ts';
import type { TextLine } from './text-lines.ts';

const FULL = 'und diese Zeile reicht bis ganz an den Rand';

/** Lines 12 points apart, all as long as the column is wide. */
const column = (left: number, top: number, count: number): PlacedLine[] =>
  Array.from({ length: count }, (_, index) => {
    // The cast is needed because the line has no origin, direction or width; code under test that
    // reads another field of it would find undefined here.
    const line = { text: FULL, size: 10, items: [0] } as unknown as TextLine;
    // At 5 points for each of its 43 characters a line is 215 wide, so a column at 50 ends at 265.
    return { line, left, right: left + 5 * FULL.length, baseline: top - 12 * index };
  });

test('a column goes on below a wide room, also where the next one has ended above it', () => {
  // The first part ends at 472 and the second begins at 442, a step of 30 instead of 12. The next
  // column ends at 616, so nothing stands beside the second part.
  const [above, below, next] = [column(50, 700, 20), column(50, 442, 6), column(300, 700, 8)];
  const read = readingOrder([...above, ...below, ...next]).flatMap(({ lines }) => lines);
  expect(read).toEqual([...above, ...below, ...next]);
});

test('columns stay apart where a hyphen and a quotation mark stand out into the narrow gap between them', () => {
  const left = column(50, 700, 20);
  const right = column(left[0].right + 9, 694, 20);
  // The gap of 9 shrinks to 5.9 between these two lines, from 266.7 to 272.6. The changed objects
  // are also the expected ones, so this must happen before the call.
  left[4].right += 1.7;
  right[4].left -= 1.4;
  expect(readingOrder([...left, ...right]).flatMap(({ lines }) => lines)).toEqual([...left, ...right]);
});

test('the few lines of a last page are columns where one was written after the other, with a narrow gap', () => {
  const written = (lines: PlacedLine[], from: number) =>
    lines.map((placed, index) => ({ ...placed, line: { ...placed.line, items: [from + index] } }));
  // Both columns share their baselines and are 10 points apart, so by height alone they would pair
  // up as rows; the numbers 0 to 3 and 4 to 7 tell that one was written after the other.
  const left = written(column(50, 700, 4), 0);
  const right = written(column(left[0].right + 10, 700, 4), 4);
  expect(readingOrder([...left, ...right]).flatMap(({ lines }) => lines)).toEqual([...left, ...right]);
});

/**
 * Each entry holds the place in writing order, left edge, baseline, size and text. The numbers
 * begin at 2, since a test puts a title and a date before the panels as 0 and 1, and a line after
 * them as 12.
 */
const LEAFLET = [
  [2, 50, 700, 16, 'Anfahrt'],
  [3, 50, 672, 10, 'Buslinie 12'],
  [4, 50, 658, 10, 'Parkhaus am Markt'],
  [5, 50, 644, 10, 'Haltestelle'],
  [6, 250, 700, 16, 'Termine'],
  [7, 250, 672, 10, 'Wanderung im Mai'],
  [8, 250, 658, 10, 'Grillabend'],
  [9, 250, 644, 10, 'Ausflug'],
  [10, 450, 700, 20, 'Wanderverein'],
  [11, 450, 672, 16, 'Seit 1923'],
] as const;

const written = (
  texts: readonly (readonly [at: number, left: number, baseline: number, size: number, text: string])[],
) =>
  texts.map(([at, left, baseline, size, text]): PlacedLine => {
    const line = { text, size, items: [at] } as unknown as TextLine;
    return { line, left, right: left + 0.5 * size * text.length, baseline };
  });

test('panels with a heading each are read one after another, between a title with its date and what stands below them', () => {
  const around = written([
    [0, 50, 730, 20, 'Rundbrief'],
    [1, 500, 730, 10, 'Mai'],
    [12, 50, 616, 10, 'Herausgeber'],
  ]);
  const [title, date, below] = around;
  const panels = written(LEAFLET);
  // The panels are passed first, so that the expected order can't come from the order of the
  // input.
  const read = readingOrder([...panels, ...around]).flatMap(({ lines }) => lines);
  expect(read).toEqual([title, date, ...panels, below]);
});

test('a table that was written column by column stays in rows, as its names are hardly larger than its cells', () => {
  // Positions and writing order stay those of the panels, but every size becomes 10, which takes
  // away the larger headings. The first row is then made of the texts at baseline 700: cells 0, 4
  // and 8.
  const cells = written(LEAFLET.map(([at, left, baseline, , text]) => [at, left, baseline, 10, text] as const));
  const read = readingOrder(cells).flatMap(({ lines }) => lines);
  expect(read.slice(0, 3)).toEqual([cells[0], cells[4], cells[8]]);
});

test('the last of three cells is not read as a column where the first two come closer still', () => {
  const cellOf = (left: number, top: number, texts: [text: string, width: number][]) =>
    texts.map(([text, width], index): PlacedLine => {
      const line = { text, size: 12, items: [0] } as unknown as TextLine;
      return { line, left, right: left + width, baseline: top - 16 * index };
    });
  const first = cellOf(65, 415, [
    ['Die Unterlagen liegen im', 150],
    ['Büro zur Abholung', 111],
    ['bereit. Die Schlüssel sind', 152],
    ['am Ende der Schicht', 125],
    ['beim Pförtner', 82],
    ['abzugeben. Bei Regen', 135],
    ['findet die Veranstaltung', 145],
    ['in der Turnhalle statt.', 128],
  ]);
  // The first cell reaches 217 at its widest, 5.7 points before this one, while this one reaches
  // 372.7, 7.7 points before the third. The wider gap alone must not split off the third cell.
  const second = cellOf(222.7, 415, [
    ['Bitte melden Sie sich bis', 148],
    ['Freitag bei Frau Krüger.', 140],
    ['Die Kosten trägt der', 121],
    ['Verein, soweit die Mittel', 144],
    ['reichen. Nach', 83],
    ['Rücksprache mit dem', 131],
    ['Vorstand wird der Termin', 150],
    ['verschoben.', 74],
  ]);
  // This cell begins one row of 16 points lower, so its last line shares the baseline 319 with the
  // seventh lines of the others.
  const third = cellOf(380.4, 399, [
    ['Die Teilnehmer lernen,', 135],
    ['einfache Texte zu lesen', 140],
    ['und zu verstehen. Der', 134],
    ['Vermieter beseitigt den', 141],
    ['Mangel innerhalb von', 130],
    ['zwei Wochen.', 82],
  ]);
  const read = readingOrder([...first, ...second, ...third]).flatMap(({ lines }) => lines);
  expect(read.slice(-5)).toEqual([first[6], second[6], third[5], first[7], second[7]]);
});

test('what stands at the right edge of a column stays beside its name, and a last part below a wide room in its column', () => {
  const lineOf = (text: string, left: number, baseline: number, item: number): PlacedLine => ({
    line: { text, size: 10, items: [item] } as unknown as TextLine,
    ...{ left, right: left + 5 * text.length, baseline },
  });
  const pieces = ['Johann Sebastian Bach', 'Antonín Dvořák', 'Joseph Haydn'].flatMap((name, piece) => {
    const top = 500 - 75 * piece;
    // These lines end at 200 or before and the years begin at 300, so the room inside the pieces
    // is 100 points wide, more than the 65 between the years and the text at 420. The wider room
    // is therefore not the one between columns.
    const parts = ['Konzert für Streicher in G-Dur', 'I. Allegro assai', 'II. Adagio', 'III. Allegro vivace'];
    return [
      lineOf(name, 50, top, 10 * piece),
      lineOf('(1685–1750)', 300, top, 10 * piece + 1),
      ...parts.map((part, index) => lineOf(part, 50, top - 12 * (index + 1), 10 * piece + 2 + index)),
    ];
  });
  const text = column(420, 496, 12).map(({ line, ...place }, index) => ({
    ...place,
    line: { ...line, items: [100 + index] },
  }));
  expect(readingOrder([...pieces, ...text]).flatMap(({ lines }) => lines)).toEqual([...pieces, ...text]);
});

test('two dates in the middle of a page are read before the two columns of names below them', () => {
  const lineOf = (text: string, left: number, baseline: number, item: number): PlacedLine => ({
    line: { text, size: 10, items: [item] } as unknown as TextLine,
    ...{ left, right: left + 5 * text.length, baseline },
  });
  // The two dates leave 180 to 195 free, and the names below leave 180 to 265 free, so one gap
  // runs through both. Followed upwards, it would pull each date into the column under it; the
  // line above, from 165 to 235, closes it.
  const dates = [
    lineOf('geborene Weber', 165, 720, 0),
    lineOf('* 3. März 1938', 110, 700, 1),
    lineOf('† 21. Dezember 2026', 195, 700, 2),
  ];
  const names = ['Jürgen und Ayşe Weißmüller', 'Renée Großkopf mit Enkeln', 'Urenkel Jörn und Zoë'];
  const left = names.map((text, index) => lineOf(text, 50, 676 - 12 * index, 3 + index));
  const right = ['Bärbel Weißmüller', 'im Namen aller', 'Angehörigen'].map((text, index) =>
    lineOf(text, 350 - 5 * text.length, 676 - 12 * index, 6 + index),
  );
  const below = lineOf('Die Beisetzung findet am Dienstag um halb zwei Uhr statt.', 58, 610, 9);
  expect(readingOrder([...dates, ...left, ...right, below]).flatMap(({ lines }) => lines)).toEqual([
    ...dates,
    ...left,
    ...right,
    below,
  ]);
});

test('two columns of text end above the table below them, between whose first values their gap goes on', () => {
  const textOf = (text: string, left: number, baseline: number, item: number): PlacedLine => ({
    line: { text, size: 10, items: [item] } as unknown as TextLine,
    ...{ left, right: left + 5 * text.length, baseline },
  });
  const written = (lines: PlacedLine[], from: number) =>
    lines.map(({ line, ...place }, index) => ({ ...place, line: { ...line, items: [from + index] } }));
  const [left, right] = [written(column(50, 700, 8), 0), written(column(300, 700, 8), 8)];
  // The values end at 220 and go on at 320, so the gap of the columns from 265 to 300 stays open
  // through both rows, until the line from 150 to 390 crosses it.
  const table = [0, 1].flatMap((row) => [
    textOf('Region', 50, 600 - 12 * row, 20 + 4 * row),
    textOf('12,5', 200, 600 - 12 * row, 21 + 4 * row),
    textOf('13,5', 320, 600 - 12 * row, 22 + 4 * row),
  ]);
  const across = textOf('Darunter in den Städten und Gemeinden des Landes', 150, 576, 50);
  const read = readingOrder([...left, ...right, ...table, across]);
  // Here the groups themselves are compared: the table and the line across it must come as one.
  expect(read.map(({ lines }) => lines)).toEqual([left, right, [...table, across]]);
});

test('narrow columns of text, written one after another, are read before the table below them', () => {
  // Counts up with each call of `lineOf`, so lines must be built in the order in which they count
  // as written: column by column, then the table row by row.
  let item = 0;
  const lineOf = (text: string, left: number, baseline: number): PlacedLine => ({
    line: { text, size: 10, items: [item++] } as unknown as TextLine,
    ...{ left, right: left + 5 * text.length, baseline },
  });
  const words = [
    'Wer helfen möchte, der',
    'meldet sich im Büro und',
    'bringt dort auch gleich',
    'seine alten Freunde mit',
  ];
  const columns = [50, 190, 330].flatMap((left) =>
    Array.from({ length: 8 }, (_, row) => lineOf(words[row % words.length], left, 700 - 12 * row)),
  );
  // The first three cells of a row start at 50, 190 and 330, exactly under the text columns, so
  // the gaps between those go on through the table.
  const table = [
    'Tag Ort Was Preis',
    '1.7. Zittau Chor 9,50',
    '2.7. Görlitz Lesung 5,50',
    '3.7. Löbau Chor 4,50',
  ].flatMap((row, index) => row.split(' ').map((text, column) => lineOf(text, 50 + 140 * column, 590 - 14 * index)));
  expect(readingOrder([...columns, ...table]).flatMap(({ lines }) => lines)).toEqual([...columns, ...table]);
});

test('columns of text above a table as wide as both are read one after the other, though its names leave their gap free', () => {
  const [left, right] = [column(50, 700, 8), column(275, 700, 8)];
  const row = (baseline: number, ...texts: [text: string, left: number][]): PlacedLine[] =>
    texts.map(([text, start]) => {
      const line = { text, size: 10, items: [0] } as unknown as TextLine;
      return { line, left: start, right: start + 5 * text.length, baseline };
    });
  // "2020" ends at 268 and "2021" begins at 272, which leaves a strip open inside the column gap
  // from 265 to 275. The values below close it, as "zusammen 8 113" reaches from 215 to 285.
  const names = row(592, ['Gebiet', 50], ['2019', 150], ['2020', 248], ['2021', 272], ['2022', 360]);
  const values = [580, 568, 556].flatMap((at) => row(at, ['Hessen', 50], ['1 204', 150], ['zusammen 8 113', 215]));
  const read = readingOrder([...left, ...right, ...names, ...values]).map(({ lines }) => lines.length);
  // Two groups of 8 lines mean that neither column took a part of the table with it; the order of
  // the rest is left open.
  expect(read.slice(0, 2)).toEqual([8, 8]);
});

test('columns that were written one after the other go on below their pictures', () => {
  const written = (lines: PlacedLine[], from: number) =>
    lines.map((placed, index) => ({ ...placed, line: { ...placed.line, items: [from + index] } }));
  // Both columns have the same room between 616 and 480, so a cut across the page there would read
  // the upper halves first. The numbers 0 to 15 and 16 to 31 show that each column was written as
  // a whole.
  const left = written([...column(50, 700, 8), ...column(50, 480, 8)], 0);
  const right = written([...column(300, 700, 8), ...column(300, 480, 8)], 16);
  expect(readingOrder([...left, ...right]).flatMap(({ lines }) => lines)).toEqual([...left, ...right]);
});

test('the prices of an offer stay in their rows below the date of the letter', () => {
  const letter = written([
    [0, 60, 700, 10, 'Frau Sauer'],
    [1, 420, 670, 10, 'Heidelberg, 2. April 2025'],
    [2, 60, 640, 10, 'gern bieten wir Ihnen diese Arbeiten an:'],
    [3, 60, 610, 10, 'Nr.'],
    [4, 100, 610, 10, 'Leistung'],
    [5, 420, 610, 10, 'Menge'],
    [6, 500, 610, 10, 'Preis'],
    [7, 60, 595, 10, '1'],
    [8, 100, 595, 10, 'Schrank aus Eiche, geölt'],
    [9, 100, 580, 10, 'mit vier Türen auf Schienen'],
    [10, 420, 595, 10, '1 Stk.'],
    [11, 490, 595, 10, '4.850,00 €'],
  ]);
  const read = readingOrder(letter).flatMap(({ lines }) => lines.map(({ line }) => line.items[0]));
  // From 260 to 420 nothing stands at any height, so amounts and prices could be taken for a
  // column under the date. Number 9 comes last because it stands a line lower, at 580, than 10 and
  // 11 at 595, though it was written before them.
  expect(read).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 10, 11, 9]);
});
