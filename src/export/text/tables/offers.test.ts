/*
 * Lays out short offers, invoices and account lists as texts at chosen places, has them read back
 * as tables, and compares the cells. Most tests describe lines by their step from the line above;
 * `tablesOf` turns the steps into heights, hands the texts and borders to `flowPageOf`, and keeps
 * only the rows of the tables it finds. The two tests on letter widths and customer headings build
 * their input themselves, as they need fonts or ready rows. Places are in points and a letter
 * counts as five wide, so small changes to a text or a step can change which case a test covers.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../flow-page.ts';
import type { FlowRow } from '../flow-rows.ts';
import { partAtRightEdges } from './cells/after-numbers.ts';
import { type LineText, lineOf } from './text-line-fixture.ts';

/** The lines of an offer from top to bottom, each with its distance from the one above. */
type Line = [step: number, ...texts: LineText[]];

/**
 * The first line stands at 750 less its own step, and each further step lowers `y`, so the steps
 * 0, 16, 12 give 750, 734 and 722. Borders are heights on that same scale, not steps, and must be
 * worked out again when a step changes. Wrapping `part.rows` in an array keeps one entry per
 * table, since `flatMap` would otherwise run the rows of all tables together.
 */
function tablesOf(lines: readonly Line[], borders: readonly number[] = []) {
  let y = 750;
  const items = lines.flatMap(([step, ...texts]) => {
    y -= step;
    return lineOf(y, ...texts);
  });
  const horizontal = borders.map((at) => ({ at, from: 48, to: 502 }));
  return flowPageOf({ items, boldFonts: new Set(), rulings: { horizontal, vertical: [], width: 595, height: 842 } })
    .flat()
    .flatMap((part) => ('kind' in part ? [part.rows] : []));
}

/** Texts that end at a place. */
const to = (right: number, text: string): LineText => [text, right - 5 * text.length];

test('amounts on a line of their own belong to the item above, also behind the number of its article', () => {
  // Steps of 16 begin an item and steps of 12 go on with it. The second item has a line of text
  // between its first line and its amounts, so these must find their item across two steps.
  // `to(380, 'Menge')` begins at 380 - 25 = 355, which lines the names up with the right edges of
  // the amounts.
  const lines: Line[] = [
    [0, ['Nr.', 50], ['Artikel', 80], ['Text', 140], to(380, 'Menge'), to(440, 'EP'), to(500, 'GP')],
    [16, ['1', 50], ['4711-02', 80], ['Fensterbank Granit', 140]],
    [12, to(380, '4,00'), to(440, '78,25'), to(500, '313,00')],
    [16, ['2', 50], ['B 220', 80], ['Wandfliesen im Dünnbett verlegen,', 140]],
    [12, ['Verfugung grau', 140]],
    [12, to(380, '24,50'), to(440, '62,90'), to(500, '1.541,05')],
    [16, ['3', 50], ['00417', 80], ['Fahrtkosten', 140]],
    [12, to(380, '1,00'), to(440, '35,00'), to(500, '35,00')],
  ];
  expect(tablesOf(lines)).toEqual([
    [
      ['Nr.', 'Artikel', 'Text', 'Menge', 'EP', 'GP'],
      ['1', '4711-02', 'Fensterbank Granit', '4,00', '78,25', '313,00'],
      ['2', 'B 220', 'Wandfliesen im Dünnbett verlegen, Verfugung grau', '24,50', '62,90', '1.541,05'],
      ['3', '00417', 'Fahrtkosten', '1,00', '35,00', '35,00'],
    ],
  ]);
});

test('the number of an article that breaks at its hyphen stays whole, in the row of its item', () => {
  // The second half of each broken number stands 12 below the first. Beside "2210" the text goes
  // on as well, while "02" stands alone in its line, so both kinds of second line are covered.
  const lines: Line[] = [
    [0, ['Nr.', 50], ['Art.-', 80], ['Text', 140], to(440, 'EP'), to(500, 'GP')],
    [12, ['Nr.', 80]],
    [16, ['1', 50], ['70-', 80], ['Zählerschrank mit Schutz liefern,', 140], to(440, '1.890,00'), to(500, '3.780,00')],
    [12, ['2210', 80], ['montieren und beschriften', 140]],
    [16, ['2', 50], ['4711-', 80], ['Fensterbank Granit', 140], to(440, '78,25'), to(500, '156,50')],
    [12, ['02', 80]],
    [16, ['3', 50], ['K1001', 80], ['Leitung verlegen', 140], to(440, '3,85'), to(500, '11,55')],
  ];
  // Takes the first table apart into its names and its items. The name is checked by itself
  // because it breaks at a hyphen too: "Art.-" and "Nr." must join without a blank.
  const [[names, ...rows]] = tablesOf(lines);
  expect(names[1]).toBe('Art.-Nr.');
  expect(rows).toEqual([
    ['1', '70-2210', 'Zählerschrank mit Schutz liefern, montieren und beschriften', '1.890,00', '3.780,00'],
    ['2', '4711-02', 'Fensterbank Granit', '78,25', '156,50'],
    ['3', 'K1001', 'Leitung verlegen', '3,85', '11,55'],
  ]);
});

test('sums keep rows of their own: carried over above an item, and close behind their names', () => {
  const items: Line[] = [
    [0, ['Pos', 50], ['Text', 90], to(440, 'EP'), to(500, 'GP')],
    [18, ['Übertrag', 90], to(500, '42.476,21')],
    [18, ['18', 50], ['Pflaster aufnehmen und Steine neu', 90]],
    [14, ['verlegen', 90], to(440, '38,00'), to(500, '456,00')],
    [18, ['19', 50], ['Silikonfuge', 90], to(440, '7,50'), to(500, '30,00')],
    [18, ['20', 50], ['Rasen mähen', 90], to(440, '0,18'), to(500, '19,80')],
  ];
  // The names of the sums end at 448, eight points beyond the right edge of the unit prices at
  // 440. The last two follow at 12, nearer than the 14 between the two lines of item 18, so
  // distance alone would make them look like further lines of one row.
  const sums: Line[] = [
    [18, to(448, 'Zwischensumme'), to(500, '42.982,01')],
    [12, to(448, 'MwSt. 19 %'), to(500, '8.166,58')],
    [12, to(448, 'Gesamtsumme'), to(500, '51.148,59')],
  ];
  // The texts stand at 750, 732, 714, 700, 682 and 664. The border at 744 closes the names and the
  // next one is at 695, so the sum carried over and both lines of item 18 share one ruled space
  // and still have to become two rows.
  const [carried] = tablesOf(items, [744, 695, 677, 659]);
  expect(carried.slice(1, 3)).toEqual([
    ['', 'Übertrag', '', '42.476,21'],
    ['18', 'Pflaster aufnehmen und Steine neu verlegen', '38,00', '456,00'],
  ]);
  const [summed] = tablesOf([...items, ...sums]);
  // Empty cells are dropped before comparing, so this holds each sum to its name and its row but
  // leaves open in which column the name lands.
  expect(summed.slice(-3).map((row) => row.filter(Boolean))).toEqual([
    ['Zwischensumme', '42.982,01'],
    ['MwSt. 19 %', '8.166,58'],
    ['Gesamtsumme', '51.148,59'],
  ]);
});

test('a name with stretched blanks in a narrow cell is one text, also where it goes on with a capital letter', () => {
  // "Forderungen" ends at 90 + 55 = 145 and "aus" begins at 154; the other words of that line are
  // nine points apart too, almost two letters. "Leistungen" begins with a capital like a new
  // entry, but stands 12 below where new rows stand 14 below.
  const lines: Line[] = [
    [0, ['Konto', 50], ['Bezeichnung', 90], to(340, 'Soll'), to(400, 'Haben')],
    [14, ['1200', 50], ['Sparbank Kassel', 90], to(340, '983,25'), to(400, '59,00')],
    [
      14,
      ['1400', 50],
      ['Forderungen', 90],
      ['aus', 154],
      ['Lieferungen', 178],
      ['und', 242],
      to(340, '0,25'),
      to(400, '1,00'),
    ],
    [12, ['Leistungen', 90]],
    [14, ['1776', 50], ['Umsatzsteuer 19 %', 90], to(340, '11,00'), to(400, '0,75')],
    [14, ['4120', 50], ['Gehälter', 90], to(340, '0,50'), to(400, '0,00')],
  ];
  expect(tablesOf(lines)[0][2]).toEqual(['1400', 'Forderungen aus Lieferungen und Leistungen', '0,25', '1,00']);
});

test('names and prices whose letters are equally wide on average are no typewriting', () => {
  /** With narrow blanks. */
  const printed = (y: number, text: string, letter: number, fontName: string) => {
    // Each name has 18 letters and 4 blanks. At 5.55 a letter that makes 18 × 5.55 + 4 × 2.5 =
    // 109.9 for 22 signs, about 5.0 each, the width the other texts use for every sign. Only the
    // single widths show that the font is not a fixed one.
    const widths = [...text].map((sign) => (sign === ' ' ? 2.5 : letter));
    // The right end of each sign, as a running sum. Divided by the whole width below, these become
    // stops that rise from 0 to 1.
    const ends = widths.map((_, index) => widths.slice(0, index + 1).reduce((sum, width) => sum + width));
    const width = ends[ends.length - 1];
    // The measured width and stops have to come after `...item`, or the values from `lineOf` would
    // replace them.
    return lineOf(y, [text, 50]).map((item) => ({
      ...item,
      ...{ width, fontName, letterStops: [0, ...ends.map((end) => end / width)] },
    }));
  };
  const names = [
    'Karton klein 300 × 200',
    'Karton breit 600 × 400',
    'Folien breit 500 × 300',
    'Rollen klein 660 × 100',
  ];
  // The long sentence uses a font of its own, "g", with exactly 5 for each letter, while the names
  // in "f" grow from 5.55 to 5.7 a letter from row to row.
  const items = [
    ...printed(750, 'Alle Preise für Karton und Folien gelten ab dem ersten Januar', 5, 'g'),
    ...names.flatMap((name, row) => [
      ...printed(700 - 14 * row, name, 5.55 + row / 20, 'f'),
      ...lineOf(700 - 14 * row, ['3,10', 190], ['2,75', 230]),
    ]),
  ];
  const table = flowPageOf({ items, boldFonts: new Set() })
    .flat()
    .find((part) => 'kind' in part);
  // Yields `undefined` where no table was found, so the comparison fails with a readable
  // difference.
  expect(table && 'rows' in table && table.rows).toEqual(names.map((name) => [name, '3,10', '2,75']));
});

test('the number and name of a customer above his invoices are one heading', () => {
  // Builds a row directly, without a page. Each word moves `left` on by its width and a blank, so
  // the blank after the last word is taken off again for `right`. "10821 Öztürk" from 50 with
  // blanks of 2 gives words at 50 to 75 and 77 to 107, and a right edge of 109 - 2 = 107.
  const rowOf = (at: number, ...texts: [text: string, left: number, blank?: number][]): FlowRow => {
    const pieces = texts.map(([text, start, blank = 3]) => {
      let left = start;
      const words = text.split(' ').map((word) => {
        const placed = { text: word, left, right: left + 5 * word.length };
        left = placed.right + blank;
        return placed;
      });
      return { text, words, left: start, right: left - blank, size: 10, bold: false };
    });
    return { pieces, baseline: 700 - 15 * at, left: pieces[0].left, right: pieces[pieces.length - 1].right, size: 10 };
  };
  // Three rows for each customer: the heading at `3 * index`, then two invoices. The customer
  // numbers all end at 75, which looks like the right edge of a column, and the name follows just
  // two points later.
  const rows = ['10821 Öztürk', '10433 Stadtwerke Kassel', '10977 Finanzamt'].flatMap((customer, index) => [
    rowOf(3 * index, [customer, 50, 2]),
    rowOf(3 * index + 1, ['255436', 50], ['02.05.2026', 108], ['34,50', 235]),
    rowOf(3 * index + 2, ['254476', 50], ['14.05.2026', 108], ['53,50', 235]),
  ]);
  const title = rowOf(-3, ['Alle offenen Rechnungen der Kunden bis zum letzten Januar', 50]);
  // The same rows must come back, with number and name still in one piece.
  expect(partAtRightEdges([title, ...rows])).toEqual([title, ...rows]);
});

test('the first item begins below the names of all columns, though its number stands beside the last line', () => {
  const lines: Line[] = [
    [0, ['OZ', 50], ['Text', 90], to(340, 'Menge'), to(400, 'EP'), to(470, 'GP')],
    [13, ['Zaunelement Doppelstab verzinkt und', 90]],
    [13, ['pulverbeschichtet, in anthrazit zu', 90]],
    [13, ['1.10', 50], ['liefern und montieren', 90], to(340, '12'), to(400, '118,00'), to(470, '1.416,00')],
    [13, ['Pfosten setzen einschließlich aller', 90]],
    [13, ['1.20', 50], ['Fundamente', 90], to(340, '13'), to(400, '74,50'), to(470, '968,50')],
    [13, ['1.30', 50], ['Gartentor', 90], to(340, '1'), to(400, '690,00'), to(470, '690,00')],
  ];
  const text = 'Zaunelement Doppelstab verzinkt und pulverbeschichtet, in anthrazit zu liefern und montieren';
  // The lines stand at 750, 737, 724, 711, 698, 685 and 672. The borders at 746 and 707 enclose
  // the three lines of the first item, though its number and amounts stand beside the lowest, and
  // 707 and 681 enclose the two of the second.
  const [table] = tablesOf(lines, [760, 746, 707, 681, 668]);
  expect(table[1]).toEqual(['1.10', text, '12', '118,00', '1.416,00']);
});

const DESCRIPTION = [
  'Regalboden Eiche hell, 80 × 30 cm, geölt,',
  'mit vier verdeckten Trägern und Dübeln.',
  'Einbau am Vormittag. Abfuhr des alten',
  'Regals und der Verpackung inbegriffen.',
  'Fünf Jahre Garantie auf alle Teile.',
];

/** An item whose text has this many lines, beside the first of which its amounts stand. */
function longItem(count: number, price: string): Line[] {
  // The five lines repeat as often as needed, so a count of 15 runs through them three times. Only
  // the first line carries amounts; the others follow at 12.
  const [first, ...others] = Array.from({ length: count }, (_, index) => DESCRIPTION[index % DESCRIPTION.length]);
  return [
    [22, [first, 50], to(340, '1 Satz'), to(420, price), to(500, price)],
    ...others.map((text): Line => [12, [text, 50]]),
  ];
}

test.each([
  ['several items', [10, 15, 5]],
  ['a single item, which looks like a column of text', [20]],
])('items without numbers keep their long texts and their rows: %s', (_, counts) => {
  // The address above and the sums below are there to be kept out of the names and the items. The
  // index in each price, as in 1.230,56 and 1.231,56, shows which item a row came from.
  const lines: Line[] = [
    [0, ['Übergasse 3', 50]],
    [12, ['89073 Ulm', 50]],
    [30, ['Bezeichnung', 50], to(340, 'Menge'), to(420, 'Einzelpreis'), to(500, 'Betrag')],
    ...counts.flatMap((count, index) => longItem(count, `1.23${index},56`)),
    [30, to(420, 'Nettobetrag'), to(500, '3.703,68')],
    [14, to(420, 'USt. auf 3.703,68'), to(500, '703,70')],
  ];
  const [[names, ...rows]] = tablesOf(lines);
  expect(names).toEqual(['Bezeichnung', 'Menge', 'Einzelpreis', 'Betrag']);
  // Checks as many rows as there are items and leaves open how the sums below them are read.
  for (const [index, count] of counts.entries()) {
    const text = Array.from({ length: count }, (_, line) => DESCRIPTION[line % DESCRIPTION.length]).join(' ');
    expect(rows[index]).toEqual([text, '1 Satz', `1.23${index},56`, `1.23${index},56`]);
  }
});

test('the second line of the last row belongs to it where the border of the table stands below that line', () => {
  // The lines stand at 750, 736 and 722.3, so the last step is almost that of a new row. The
  // border at 718 lies below the third line and 746 above the second, which puts "Zuleitung" in
  // the same ruled space as its item.
  const lines: Line[] = [
    [0, ['Kleinmaterial', 50], to(440, '2.669,97'), ['Anlage 4', 450]],
    [14, ['Steckdose setzen einschl.', 50], to(440, '981,82'), ['Anlage 2', 450]],
    [13.7, ['Zuleitung', 50]],
  ];
  const row = ['Steckdose setzen einschl. Zuleitung', '981,82', 'Anlage 2'];
  expect(tablesOf(lines, [746, 718])).toEqual([[['Kleinmaterial', '2.669,97', 'Anlage 4'], row]]);
});

test.each([
  [16, 'Preise inkl. 19 % MwSt.', false],
  [12, 'Zahlbar bis zum 14. Mai auf unser Konto.', false],
  [12, 'Verträge und Notizen', true],
])('%i points below the longest item, "%s" goes on with it: %s', (step, below, goesOn) => {
  // Items are 20 apart, so a last line at 16 or 12 is near enough to look like a second one.
  // "Prüfung der Unterlagen" has 22 letters; the two remarks have 23 and 40, while the text that
  // does go on has 20 and fits the column.
  const lines: Line[] = [
    [0, ['Leistung', 50], to(400, 'Betrag')],
    [20, ['Beratung am Telefon', 50], to(400, '80,00 €')],
    [20, ['Anfahrt', 50], to(400, '30,00 €')],
    [20, ['Prüfung der Unterlagen', 50], to(400, '240,00 €')],
    [step, [below, 50]],
  ];
  const item = `Prüfung der Unterlagen${goesOn ? ` ${below}` : ''}`;
  expect(tablesOf(lines)[0].at(-1)).toEqual([item, '240,00 €']);
});
