/*
 * Checks that tables keep exactly their own cells when running text or a margin note stands beside
 * them, and that stretched text does not become a table. Each test places items by height and left
 * edge, joins them in a chosen order and compares the tables that flowPageOf returns. The heights
 * are the heart of the tests: some texts share the baselines of the rows, others drift past them
 * or fall between.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { flowPageOf } from '../flow-page.ts';
import { type LineText, lineOf } from './text-line-fixture.ts';

/**
 * Parts that are no tables are dropped, so these tests say nothing about where the text beside a
 * table goes or in what order.
 */
const tablesOf = (items: PageTextItem[]) =>
  flowPageOf({ items, boldFonts: new Set() })
    .flat()
    .flatMap((part) => ('kind' in part ? [part.rows] : []));

const PARTIES = [
  ['Partei', 'Stimmen', 'Sitze'],
  ['Mitte', '96 176', '68'],
  ['Norden', '10 006', '16'],
  ['Süden', '5 927', '87'],
  ['Westen', '14 644', '62'],
  ['Sonstige', '3 668', '2'],
];

test('a table written before the text that flows around it holds none of that, though its lines have few words', () => {
  const table = PARTIES.flatMap(([name, votes, seats], row) =>
    lineOf(700 - 15 * row, [name, 280], [votes, 350], [seats, 410]),
  );
  // Six lines on the very heights of the six table rows, so height alone cannot tell them from
  // cells.
  const text = [
    'Beschäftigte insgesamt gegenüber dem',
    'Vorjahr Maßnahmen. Verwaltungen der',
    'Berichtszeitraum leicht gestiegen',
    'Unternehmen Förderung zusätzlich in',
    'Verwaltung weiterhin gesunken. Das',
    'gegenüberliegende Ergebnis insgesamt',
  ].flatMap((line, row) => lineOf(700 - 15 * row, [line, 50]));
  // The order of the items matters: the table comes first although the text stands to its left.
  expect(tablesOf([...table, ...text])).toEqual([PARTIES]);
});

// The text starts 1.8 above the first row, but its pitch is 12.4 against 12. It is 0.2 above the
// fifth row and 0.2 below the sixth, so the two pass each other within the table.
test('whole numbers in the last column of a table are no numbers of the text beside it, which stands a little higher', () => {
  const names = ['Haushalte', 'Geburten', 'Fortzüge', 'Zuzüge', 'Heiraten', 'Todesfälle'];
  const rows = names.map((name, row) => [name, `${431 + 97 * row}`, '868']);
  // An empty name gets no item at all, as a page has no text for an empty cell; the expected
  // header still has '' there.
  const table = [['', '2011', '2012'], ...rows].flatMap(([name, ...values], row) =>
    lineOf(700 - 12 * row, ...(name ? [[name, 50] as LineText] : []), [values[0], 230], [values[1], 264]),
  );
  const text = Array.from({ length: 30 }, (_, row) =>
    lineOf(701.8 - 12.4 * row, [`die Zahl der Betriebe stieg im ${row}. Jahr weiter`, 300]),
  );
  expect(tablesOf([...table, ...text.flat()])).toEqual([[['', '2011', '2012'], ...rows]]);
});

const NOTE = ['Wurden im Bereich', 'wurde der Anteil', 'gegenüber Vergleich', 'nochmals deutlich', 'auf lange Sicht'];

/**
 * Size is set in the transform while the last two entries, the position, are kept. The width stays
 * as lineOf gave it, whatever the size.
 */
const noteAt = (top: number, size: number, pitch: number) =>
  NOTE.flatMap((line, row) => lineOf(top - pitch * row, [line, 60])).map((item) => ({
    ...item,
    transform: [size, 0, 0, size, ...item.transform.slice(4)],
  }));

// A pitch of 18 puts all five note lines on the baselines of the first five rows.
test('a note in the margin, on the heights of the rows of a table, joins none of them', () => {
  const table = PARTIES.flatMap(([name, votes, seats], row) =>
    lineOf(700 - 18 * row, [name, 200], [votes, 320], [seats, 410]),
  );
  expect(tablesOf([...noteAt(700, 10, 18), ...table])).toEqual([PARTIES]);
});

// From 661 down in steps of 9, every second note line is 3 below a row (661 under 664, 643 under
// 646, 625 under 628) and the others fall between rows.
test('a note in small type in the margin parts no table of long texts', () => {
  const rows = [
    ['Maßnahme', 'Amt', 'Kosten'],
    ['Dämmung der Decke im Rathaus und im Bauhof', 'Bauamt', '1 166'],
    ['Umrüstung aller Leuchten an Straßen und Wegen', 'Bauhof', '17 216'],
    ['Konzept für neue Radwege zwischen den Ortsteilen', 'Kämmerei', '9 400'],
    ['Beratung aller privaten Haushalte durch die Stadt', 'Bauamt', '2 800'],
  ];
  const table = rows.flatMap(([name, office, costs], row) =>
    lineOf(700 - 18 * row, [name, 200], [office, 460], [costs, 520]),
  );
  expect(tablesOf([...noteAt(661, 8, 9), ...table])).toEqual([rows]);
});

/** In type of eight points, whose letters are less than half as wide. */
const smallLineOf = (y: number, ...texts: LineText[]) =>
  lineOf(y, ...texts).map((item) => ({
    ...item,
    width: 0.76 * item.width!,
    transform: [8, 0, 0, 8, ...item.transform.slice(4)],
  }));

test('a table of long texts whose rows have no room between them is whole beside a note written after it', () => {
  const rows = [
    [['Objective'], ['Activities in the reporting period'], ['Status']],
    [
      ['Improve access to services'],
      [
        'Two mobile offices were opened in rural',
        'districts and the opening hours of the',
        'central office were extended to',
        'Saturday.',
      ],
      ['Completed'],
    ],
    [
      ['Reduce processing time'],
      ['The average time from application to', 'decision fell from 34 to 21 days.'],
      ['On track'],
    ],
    [
      ['Strengthen data protection'],
      ['All staff took part in training; an', 'external audit of the main register is', 'planned for next year.'],
      ['Delayed'],
    ],
    [['Digital applications'], ['Twelve forms are now available online.'], ['On track']],
  ];
  // The second cell has the most lines in each row, so it sets the height. Its four lines take the
  // third row from 730 to 692.4, one pitch below the last of them, which leaves no extra room
  // between rows.
  const heights = rows.map((_, row) => rows.slice(0, row).reduce((y, [, lines]) => y - 9.4 * lines.length, 739.4));
  const table = rows.flatMap((cells, row) =>
    cells.flatMap((lines, column) =>
      lines.flatMap((line, at) => smallLineOf(heights[row] - 9.4 * at, [line, [66, 184, 350][column]])),
    ),
  );
  const title = lineOf(751.3, ['Progress on strategic objectives', 57]);
  // The note starts level with the title, and its further lines run 2.5 above those of the table,
  // since both have a pitch of 9.4.
  const note = [...NOTE, ...NOTE].flatMap((line, row) => smallLineOf(751.3 - 9.4 * row, [line, 447]));
  // Wrapped lines of a cell are expected joined by blanks, and the title is expected outside the
  // rows.
  expect(tablesOf([...title, ...table, ...note])).toEqual([rows.map((cells) => cells.map((lines) => lines.join(' ')))]);
});

test('lines whose blanks are stretched to the edges of a narrow column are no table', () => {
  const lines = [
    'Verwaltungen wurden insgesamt',
    'beide im Ergebnis leicht gestärkt',
    'Unternehmen weiterhin gefördert',
    'gegenüber Berichtszeitraum',
    'Maßnahmen deutlich gestiegen',
    'Haushalte sind zusätzlich belastet',
  ];
  // Letters count as 5 wide and the blanks share what is left of 220. The first line has 27
  // letters, so its two blanks are 42.5 each and its words begin at 50, 152.5 and 225. A line
  // needs at least two words, or the division is by zero.
  const stretched = (line: string, row: number) => {
    const words = line.split(' ');
    const blank = (220 - 5 * words.join('').length) / (words.length - 1);
    const leftOf = (index: number) => 50 + 5 * words.slice(0, index).join('').length + index * blank;
    return lineOf(700 - 12 * row, ...words.map((word, index): LineText => [word, leftOf(index)]));
  };
  expect(tablesOf(lines.flatMap(stretched))).toEqual([]);
});
