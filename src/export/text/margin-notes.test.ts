/*
 * Lays out invented text items on a page and checks the order in which `flowPageOf` reads them.
 * Notes in small type must land between whole paragraphs, while columns of equal type and small
 * tables must not be taken for notes.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { flowPageOf } from './flow-page.ts';

/**
 * Each sign is half the type size wide, so 58 signs at size 10 end 290 points to the right of `x`.
 */
const textAt = (x: number, y: number, str: string, size = 10): PageTextItem => ({
  ...{ str, width: 0.5 * size * str.length, height: size, fontName: 'f' },
  transform: [size, 0, 0, size, x, y],
});

/**
 * Gives a table as its rows and any other part as one string, so a test can tell the two apart.
 */
const read = (items: PageTextItem[]) =>
  flowPageOf({ items, boldFonts: new Set() })
    .flat()
    .map((part) => ('kind' in part ? part.rows : part.pieces.map(({ text }) => text).join(' ')));

const PARAGRAPHS = [
  [
    'Die Miete ist am ersten Tag des Monats im Voraus zu zahlen',
    'und geht auf das Konto der Vermieterin, das unten steht.',
  ],
  ['Wer später zahlt, bekommt von der Verwaltung eine Mahnung', 'und zahlt dafür eine Gebühr von fünf Euro in bar.'],
];
/**
 * The baselines are 700, 687, 660 and 647: 13 within a paragraph and 27 between the two.
 */
const text = (x: number) =>
  PARAGRAPHS.flatMap((lines, index) => lines.map((line, row) => textAt(x, 700 - 40 * index - 13 * row, line)));

test.each([
  [
    'to the left stands before its paragraph',
    180,
    60,
    (note: string[]) => [...PARAGRAPHS[0], ...note, ...PARAGRAPHS[1]],
  ],
  ['to the right stands behind it', 60, 400, (note: string[]) => [...PARAGRAPHS[0], ...PARAGRAPHS[1], ...note]],
])('a note in the margin %s', (_, left, margin, order) => {
  // At 659 the note stands beside the second paragraph, whose first line is at 660. Its size 8 is
  // below 0.92 of the text's 10, and it ends or begins clear of the text.
  const note = ['Siehe die Anlage 2', 'zum Vertrag'];
  const items = [...text(left), ...note.map((line, row) => textAt(margin, 659 - 10 * row, line, 8))];
  expect(read(items)).toEqual(order(note));
});

test('ingredients and the recipe beside them are read one after the other', () => {
  const list = [
    'Zutaten',
    '250 g Linsen',
    '2 Möhren',
    '1 Zwiebel',
    '1,2 l Gemüsebrühe',
    '4 Würstchen',
    'Essig, Salz und Zucker',
  ];
  const steps = [
    ...['Zubereitung', '1. Zwiebel und Möhren würfeln und in etwas Öl', 'andünsten.'],
    ...['2. Linsen und Brühe zugeben, aufkochen und bei', 'kleiner Hitze etwa 35 Minuten garen lassen.'],
    ...['3. Würstchen in Scheiben schneiden, zugeben und', 'die Suppe mit Essig, Salz und Zucker abschmecken.'],
  ];
  // Both columns share baselines and size 10, so neither is small enough for a note, and their
  // level lines must not be joined into rows.
  const columnAt = (x: number, texts: string[]) => texts.map((line, row) => textAt(x, 700 - 15 * row, line));
  expect(read([...columnAt(60, list), ...columnAt(230, steps)])).toEqual([...list, ...steps]);
});

test('a table in small type beside the text is no note', () => {
  const rows = [
    ['Land', 'Frauen', 'Männer'],
    ['Wien', '12,5', '14,1'],
    ['Graz', '11,8', '13,9'],
    ['Linz', '10,2', '12,7'],
  ];
  // Small and right of the text like a note, but several rows hold texts beside each other, which
  // marks a table.
  const cells = rows.flatMap((row, index) =>
    row.map((cell, column) => textAt(400 + 50 * column, 700 - 16 * index, cell, 8)),
  );
  expect(read([...text(60), ...cells])).toEqual([...PARAGRAPHS.flat(), rows]);
});
