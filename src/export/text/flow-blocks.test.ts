/*
 * Checks how rows of text at given places become headings, paragraphs, items of lists and tables.
 * The rows are built with simple measures, so that the edges and distances that a case is about
 * follow from its numbers. They usually pass through `withTables` into pages, `flowBlocks` joins
 * them across lines, columns and pages, and `shown` shortens the blocks for comparison. Some cases
 * hand their rows to `flowBlocks` without looking for tables first, or add a `LeftOut` or the
 * heights of pages to check what is dropped at the edges.
 */
import { expect, test } from 'vitest';
import { flowBlocks } from './flow-blocks.ts';
import type { FlowPage, FlowRow } from './flow-rows.ts';
import type { FlowTable } from './flow-text.ts';
import { LeftOut } from './left-out.ts';
import { withTables } from './tables/flow-tables.ts';
import { joinPartedCells } from './tables/parted-cells.ts';

/**
 * What a case may change about a row. Anything not given falls back to plain text of size 10 that
 * begins at 50.
 */
interface Look {
  size?: number;
  bold?: boolean;
  left?: number;
}

/** Letters are half as wide as high; several texts stand 150 points apart. */
function row(baseline: number, texts: string | string[], { size = 10, bold = false, left = 50 }: Look = {}): FlowRow {
  // A single text becomes one piece, and a list becomes one piece for each column, so `['Menge',
  // 'Ware', 'Preis']` stands at 50, 200 and 350.
  const pieces = [texts].flat().map((text, column) => {
    const start = left + 150 * column;
    const letter = size / 2;
    // The index within the text gives the place of a word. In `und endet.` at size 10, `und`
    // reaches from 50 to 65, and `endet.` with index 4 from 70 to 100.
    const words = [...text.matchAll(/\S+/g)].map(({ 0: word, index }) => ({
      text: word,
      left: start + letter * index,
      right: start + letter * (index + word.length),
    }));
    return { text, words, left: start, right: start + letter * text.length, size, bold };
  });
  // The row ends where its last piece does, so there has to be at least one text.
  return { pieces, baseline, left, right: pieces.at(-1)!.right, size };
}

/**
 * A page with a single stretch of rows, in which tables are already looked for. Cases with
 * columns, or without that search, build the nested lists themselves.
 */
const page = (...rows: FlowRow[]): FlowPage => withTables([rows]);
/**
 * A block becomes the first letter of its kind, its level if it has one, and its text, as in `h1
 * Bericht`, `p …` or `i •\tzwei`. A table is reduced to its rows, so a case that cares about
 * `headerRows` calls `flowBlocks` itself.
 */
const shown = async (...pages: FlowPage[]) =>
  (await flowBlocks(pages)).map((block) =>
    block.kind === 'table' ? block.rows : `${block.kind[0]}${block.level ?? ''} ${block.text}`,
  );

/**
 * 58 letters, thus 290 points at size 10, from 50 to 340. Shorter rows are judged against this
 * edge, so changing the text shifts the numbers of many cases.
 */
const FULL = 'Diese Zeile reicht ganz bis an den rechten Rand des Textes';

/**
 * These are as long as `Die Wohnung wird ab dem ________`, so the width can't tell a line to fill
 * in from a sentence with a gap.
 */
const FORM_LINES = [
  'Tag der Geburt _________________',
  'Nummer der Versicherung ________',
  'Name und Vorname _______________',
];

test.each([
  [
    'flows, and a short line ends it',
    [row(700, FULL), row(688, 'und endet.'), row(676, FULL)],
    [`p ${FULL} und endet.`, `p ${FULL}`],
  ],
  [
    'begins with an indent',
    [row(700, FULL), row(688, FULL), row(676, FULL, { left: 65 }), row(664, FULL)],
    [`p ${FULL} ${FULL}`, `p ${FULL} ${FULL}`],
  ],
  [
    'goes on behind bold words that began in the line above',
    [row(700, FULL), row(688, `${FULL}.`, { bold: true }), row(676, 'Und weiter.')],
    [`p ${FULL} ${FULL}. Und weiter.`],
  ],
  [
    'may have double spacing',
    [row(700, FULL), row(676, FULL), row(652, 'und Schluss.')],
    [`p ${FULL} ${FULL} und Schluss.`],
  ],
  [
    'ends with the last item of a list, whose next one would stand as far away',
    [row(700, `1. ${FULL}.`), row(683, `2. ${FULL}.`), row(666, 'Ende der Sitzung')],
    [`i 1.\t${FULL}.`, `i 2.\t${FULL}.`, 'p Ende der Sitzung'],
  ],
  [
    'goes on below the number of its clause behind a full stop at the edge',
    [row(700, `(1) ${FULL}`), row(683, `${FULL}.`), row(666, 'Ende der Klausel.')],
    [`i (1)\t${FULL} ${FULL}. Ende der Klausel.`],
  ],
  [
    'ends where more room follows than between its lines, also below short ones',
    [
      row(700, FULL),
      row(688, 'und endet.'),
      row(670, '10:00 Chor'),
      row(652, '12:00 Essen'),
      row(634, 'Eintritt frei'),
    ],
    [`p ${FULL} und endet.`, 'p 10:00 Chor', 'p 12:00 Essen', 'p Eintritt frei'],
  ],
  [
    'of one short line begins with the indent of longer ones',
    [
      ...[row(700, FULL, { left: 65 }), row(688, 'und endet.'), row(676, '10:00 Chor', { left: 65 })],
      ...[row(664, '12:00 Essen', { left: 65 }), row(652, 'Am Wehr 2')],
    ],
    [`p ${FULL} und endet.`, 'p 10:00 Chor', 'p 12:00 Essen\nAm Wehr 2'],
  ],
  [
    'is each clause, also before a small letter, and the text below the last one',
    [
      ...[row(700, '3.2.1 das Halten von Bienen;'), row(688, '3.2.2 der Bau von Lauben zwischen dem 1.')],
      ...[row(676, 'Oktober und dem 1. Mai;'), row(664, '3.3 Bäume.'), row(652, FULL)],
    ],
    [
      ...['p 3.2.1 das Halten von Bienen;', 'p 3.2.2 der Bau von Lauben zwischen dem 1. Oktober und dem 1. Mai;'],
      ...['p 3.3 Bäume.', `p ${FULL}`],
    ],
  ],
  [
    'is each line to tick',
    [row(700, ['☐', '2 Paar Socken']), row(688, '☐ 1 Jacke'), row(676, '☒ 3 Hemden')],
    ['i ☐\t2 Paar Socken', 'i ☐\t1 Jacke', 'i ☒\t3 Hemden'],
  ],
  [
    'may have one and a half spacing and only two lines',
    [700, 640, 580].flatMap((top) => [row(top, FULL), row(top - 20, 'und endet.')]),
    Array(3).fill(`p ${FULL} und endet.`),
  ],
  [
    'goes on in such a line also with one and a half spacing, which can be hardly more than a usual distance',
    [750, 650, 550].flatMap((top) =>
      [0, 17.5, 35, 55].map((down) => row(top - down, down < 55 ? FULL : 'und¹ endet.')),
    ),
    Array(3).fill(`p ${FULL} ${FULL} ${FULL} und¹ endet.`),
  ],
  [
    'goes on in a line that a raised number makes higher',
    [row(700, FULL), row(688, FULL), row(671, `${FULL}³`), row(659, 'und endet.')],
    [`p ${FULL} ${FULL} ${FULL}³ und endet.`],
  ],
  [
    'holds no break within a word',
    [row(700, 'Technische Hochschule Darm-'), row(688, ['stadt,', 'Note 1,3']), row(676, '10/2004 bis 09/2009')],
    ['p Technische Hochschule Darmstadt, Note 1,3', 'p 10/2004 bis 09/2009'],
  ],
  [
    'keeps the lines of an address',
    [row(700, 'Anna Alt'), row(688, 'Am Weg 12'), row(600, FULL)],
    ['p Anna Alt\nAm Weg 12', `p ${FULL}`],
  ],
  [
    'keeps them where each is as long as the next',
    [row(700, 'Petra Müßig'), row(688, 'Gartenstraße 12'), row(676, '88045 Ulm-Ost')],
    ['p Petra Müßig\nGartenstraße 12\n88045 Ulm-Ost'],
  ],
  [
    'wraps, also where short lines stand right below it',
    [FULL, 'und endet dort.', 'Name: Anna Alt', 'Ort: Ulm', 'Fach: Musik', 'Beginn: Mai', 'Raum: 12'].map(
      (text, line) => row(700 - 12 * line, text),
    ),
    [`p ${FULL} und endet dort.\nName: Anna Alt\nOrt: Ulm\nFach: Musik\nBeginn: Mai\nRaum: 12`],
  ],
  [
    'has no item where a number begins a line',
    [row(700, FULL), row(688, '4. Mai. Danach mehr.')],
    [`p ${FULL} 4. Mai. Danach mehr.`],
  ],
  [
    'goes on with a dash behind what somebody says',
    [row(700, FULL), row(688, `${FULL.slice(0, 51)} „Ja!“`), row(676, '– und schweigt.')],
    [`p ${FULL} ${FULL.slice(0, 51)} „Ja!“ – und schweigt.`],
  ],
  [
    'goes on left of the number that it begins with',
    [row(700, `(2) ${FULL.slice(0, 46)}`, { left: 62 }), row(688, FULL), row(676, 'ohne Frist.')],
    [`i (2)\t${FULL.slice(0, 46)} ${FULL} ohne Frist.`],
  ],
  [
    'begins with the number of each clause, and not with a time',
    [
      ...[row(700, '2.1 Die Miete beträgt 65 Euro.'), row(688, `2.2 ${FULL}`), row(676, 'bis zum Ende.')],
      ...[
        row(664, '3 Kündigung'),
        row(652, `3.1 ${FULL.slice(0, 54)}`),
        row(640, '14.30 Uhr.'),
        row(628, 'Ulm, im Mai'),
      ],
    ],
    [
      ...['p 2.1 Die Miete beträgt 65 Euro.', `p 2.2 ${FULL} bis zum Ende.`, 'p 3 Kündigung'],
      ...[`p 3.1 ${FULL.slice(0, 54)} 14.30 Uhr.`, 'p Ulm, im Mai'],
    ],
  ],
  [
    'ends an item that is followed by text without an indent',
    [row(700, '• Taschengeld', { left: 56 }), row(688, 'Mit freundlichen Grüßen'), row(600, FULL)],
    ['i •\tTaschengeld', 'p Mit freundlichen Grüßen', `p ${FULL}`],
  ],
  [
    'may stand between dashes or begin with an abbreviation',
    [row(700, '– im Folgenden Mieter –'), row(600, 'i. A. Anna Alt')],
    ['p – im Folgenden Mieter –', 'p i. A. Anna Alt'],
  ],
  [
    'ends before the closing of a letter',
    [row(700, `${FULL}.`), row(680, 'Mit freundlichen Grüßen'), row(660, 'Jonas Grün')],
    [`p ${FULL}.`, 'p Mit freundlichen Grüßen', 'p Jonas Grün'],
  ],
  [
    'may begin with a line between dashes',
    [row(700, '– Vermieter –'), row(688, 'und'), row(676, 'Anna Alt'), row(600, FULL)],
    ['p – Vermieter –\nund\nAnna Alt', `p ${FULL}`],
  ],
  [
    'ends where a line of a form is to be filled in, and goes on behind a gap in a sentence',
    [...FORM_LINES, 'Die Wohnung wird ab dem ________', 'vom Vermieter überlassen.'].map((text, line) =>
      row(700 - 20 * line, text),
    ),
    [...FORM_LINES.map((text) => `p ${text}`), 'p Die Wohnung wird ab dem ________ vom Vermieter überlassen.'],
  ],
  [
    'keeps an account number whole',
    [row(700, 'Sparkasse Ulm, IBAN DE08 5206'), row(688, '0410 0000 4455 66')],
    ['p Sparkasse Ulm, IBAN DE08 5206 0410 0000 4455 66'],
  ],
])('a paragraph %s', async (_, rows, blocks) => {
  // The rows share one page and one column, so nothing here depends on joining pages.
  expect(await shown(page(...rows))).toEqual(blocks);
});

test('bold and large lines are headings, and the lines of an item belong to it', async () => {
  // `geht weiter` begins at 60, where the text of the item does: the bullet and its blank take 2
  // letters of 5 points from 50. The levels come from different signs, as `Bericht` is larger than
  // the text and `Lage` is just bold.
  const rows = [
    row(700, 'Bericht', { size: 18 }),
    row(670, 'Lage', { bold: true }),
    row(658, FULL),
    row(640, `• ${FULL}`),
    row(628, 'geht weiter', { left: 60 }),
    row(616, '• zwei'),
  ];
  expect(await shown(page(...rows))).toEqual([
    'h1 Bericht',
    'h3 Lage',
    `p ${FULL}`,
    `i •\t${FULL} geht weiter`,
    'i •\tzwei',
  ]);
});

test('the small line with the sender above an address makes no headings of a short letter', async () => {
  // The line of size 6 has 44 letters and the two below have 33 together. Going by the number of
  // letters alone, 6 would be the usual size, and the lines of size 10 would look large.
  const rows = [
    row(700, 'Emil Grün · Am Bahndamm 12 · 34212 Melsungen', { size: 6 }),
    row(670, 'Rechnung 4711'),
    row(640, 'Zahlbar bis 24. Juli'),
  ];
  expect(await shown(page(...rows))).toEqual([
    'p Emil Grün · Am Bahndamm 12 · 34212 Melsungen',
    'p Rechnung 4711',
    'p Zahlbar bis 24. Juli',
  ]);
});

test('a table keeps its cells, and a line that only goes on with one joins it', async () => {
  // `aus Kupfer` has a single piece at 200, exactly below `Kabel`, and the cells to either side of
  // it are empty. It has to join the cell above it with a blank, without adding a row.
  const rows = [
    row(700, ['Menge', 'Ware', 'Preis'], { bold: true }),
    row(688, ['2', 'Kabel', '3,00 €']),
    row(676, 'aus Kupfer', { left: 200 }),
    row(664, ['1', 'Zange', '9,00 €']),
  ];
  // Compared as whole blocks and not through `shown`, because the row of names has to be counted
  // in `headerRows` as well.
  expect(await flowBlocks([page(...rows)])).toEqual([
    {
      kind: 'table',
      headerRows: 1,
      merged: [],
      rows: [
        ['Menge', 'Ware', 'Preis'],
        ['2', 'Kabel aus Kupfer', '3,00 €'],
        ['1', 'Zange', '9,00 €'],
      ],
    },
  ]);
});

test('a sentence goes on across pages, without page numbers and headers', async () => {
  const pages = [1, 2].map((number) =>
    page(row(800, 'Kapitel 1'), row(700, FULL), row(688, FULL.toLowerCase()), row(40, `${number}`)),
  );
  // The second page now begins with a small letter, which tells that the sentence goes on. The
  // indexes stand for the second page, its first stretch and the row below the header.
  pages[1][0][1] = row(700, FULL.toLowerCase());
  const small = FULL.toLowerCase();
  expect(await shown(...pages)).toEqual([`p ${[FULL, small, small, small].join(' ')}`]);
});

test('the items of a list stay apart where a page ends between them', async () => {
  // `zahlt, oder` begins at 65, below the text behind `a) `, and ends without a full stop. Still
  // `b)` has to begin an item, although the sentence seems to go on.
  const pages = [
    page(row(700, `a) ${FULL}`), row(688, 'zahlt, oder', { left: 65 })),
    page(row(700, 'b) der Vertrag endet.')),
  ];
  expect(await shown(...pages)).toEqual([`i a)\t${FULL} zahlt, oder`, 'i b)\tder Vertrag endet.']);
});

test('a date goes on across pages, as a sentence does that ends with its day', async () => {
  // The full stop behind `3` belongs to the number, so it must not be taken for the end of a
  // sentence, even though the next page begins with a capital.
  const pages = [page(row(700, FULL), row(688, 'bis Mitte des 3.')), page(row(700, 'Quartals. Danach mehr.'))];
  expect(await shown(...pages)).toEqual([`p ${FULL} bis Mitte des 3. Quartals. Danach mehr.`]);
});

test.each(['12 Monate', '§ 3 Abs. 2', '24 Stunden'])('a sentence goes on across pages before %s', async (first) => {
  // Three letters fewer end this line at 325 instead of 340, so it is nearly full and has no full
  // stop. What follows begins with a number or a sign, which could be mistaken for the start of an
  // item or a clause.
  const above = row(688, FULL.slice(0, -3));
  const rest = [row(700, `${first} und so fort bis an das Ende`), row(688, 'der Seite.')];
  expect(await shown(page(row(700, FULL), above), page(...rest))).toEqual([
    `p ${FULL} ${FULL.slice(0, -3)} ${first} und so fort bis an das Ende der Seite.`,
  ]);
});

test('the entries of a table of contents are no headings, however bold', async () => {
  // Title and number are two pieces, at 50 and 200, and come out parted by a tab. The same
  // `Einleitung` as a single bold piece further down does become a heading, so the number beside
  // it makes the difference.
  const entry = (baseline: number, title: string, number: string) => row(baseline, [title, number], { bold: true });
  const contents = [entry(700, 'Einleitung', '3'), entry(680, 'Vergütung', '4'), entry(660, 'Haftung', '4')];
  const text = [row(600, 'Einleitung', { bold: true }), row(580, FULL), row(568, FULL)];
  expect(await shown([[...contents, ...text]])).toEqual([
    ...['p Einleitung\t3', 'p Vergütung\t4', 'p Haftung\t4', 'h3 Einleitung'],
    `p ${FULL} ${FULL}`,
  ]);
});

test('the end of an account number that wraps below a footer in columns is no page number', async () => {
  // The last column shows 20 characters of an IBAN, and a German one has 22, so `51` completes it.
  // Alone in the lowest row, it looks just like the number of a page.
  const footer = [
    row(60, ['Bau GmbH', 'Sitz Ulm', 'Sparkasse']),
    row(48, ['Seestr. 4', 'HRB 4711', 'DE02 1203 0000 0000 2020']),
  ];
  const blocks = await shown(page(row(700, `${FULL}.`), ...footer, row(36, '51')));
  expect(blocks.at(-1)).toBe('p 51');
});

test('numbers of chapters and footnotes at the edges of pages are no headers', async () => {
  // The pairs test opposite results for texts that differ by a number. `Anlage 1` and `Anlage 2`
  // are large and stay as headings, while `Entwurf` with a number apart from it is a header and is
  // dropped. The numbers of the footnotes count up from page to page as page numbers would, but
  // text follows them.
  const pages = [
    [row(800, 'Anlage 1', { size: 20 }), row(700, FULL), row(40, '1 Siehe Band 3, Seite 103.', { size: 8 })],
    [row(800, 'Anlage 2', { size: 20 }), row(700, FULL), row(40, '2 Siehe Band 9, Seite 110.', { size: 8 })],
    [row(800, ['Entwurf', '7']), row(700, FULL), row(40, '3 Ebd.', { size: 8 })],
    [row(800, ['Entwurf', '8']), row(700, FULL), row(40, '4 Ebd.', { size: 8 })],
  ].map((rows) => page(...rows));
  expect(await shown(...pages)).toEqual([
    ...['h1 Anlage 1', `p ${FULL}`, 'p 1 Siehe Band 3, Seite 103.'],
    ...['h1 Anlage 2', `p ${FULL}`, 'p 2 Siehe Band 9, Seite 110.'],
    ...[`p ${FULL}`, 'p 3 Ebd.', `p ${FULL}`, 'p 4 Ebd.'],
  ]);
});

test('a sentence goes on in the next column, also with a capital', async () => {
  // The right column begins with the capital of `Diese`, so a small letter can't be what joins it.
  // The left one ends with a full line that has no full stop.
  const right = [row(700, FULL, { left: 350 }), row(688, 'und endet.', { left: 350 })];
  const columns: FlowPage = [[row(700, FULL), row(688, FULL)], right];
  expect(await shown(columns)).toEqual([`p ${FULL} ${FULL} ${FULL} und endet.`]);
});

test('a word that stands out of a justified column tears no lines apart', async () => {
  // With 70 letters the third line reaches 400, while the other full lines end at 340. Measured
  // against that one line they would all seem 60 points short, and each would end a paragraph.
  const lines = [FULL, FULL, `${FULL} Grundstücke`, FULL, 'und endet.'];
  const rows = lines.map((text, index) => row(700 - 12 * index, text));
  expect(await shown(page(...rows))).toEqual([`p ${lines.join(' ')}`]);
});

test('items that lie in others keep their depth on a page of their own', async () => {
  const item = (baseline: number, text: string, left: number) => row(baseline, text, { left });
  // The second page has no item at 50, so by itself its items at 72 would look like the outermost
  // ones. Their depth has to come from the page before.
  const first = [item(700, FULL, 50), item(660, '1. Die Miete', 50), item(640, 'a) für die Wohnung', 72)];
  const next = [item(700, 'b) für den Keller', 72), item(680, 'c) für den Garten', 72)];
  const blocks = await flowBlocks([page(...first), page(...next)]);
  // The opening paragraph is skipped. `false` stands for a block without a `depth`, as `1. Die
  // Miete` is, and the three items with letters lie one deeper.
  expect(blocks.slice(1).map((block) => 'depth' in block && block.depth)).toEqual([false, 1, 1, 1]);
});

test('a line that the end of a page cut goes on behind the footnotes, also that of an item and in an abbreviation', async () => {
  // As long as `FULL`, so it fills its line, and it breaks within `d. h.`. Its last full stop
  // therefore ends no sentence.
  const end = 'Sie gilt für alle Räume und Flächen im Haus und im Hof, d.';
  const rest = 'h. auch für den Keller.';
  const note = row(40, '1 Siehe Band 3, Seite 103.', { size: 9.2 });
  // The line in question is the last one above a footnote, and its rest stands alone on the next
  // page. The rest has to be moved in front of the note, which comes out last.
  const pages = (above: string, below: string) => [page(row(700, FULL), row(660, above), note), page(row(700, below))];
  const whole = (text: string) => [`p ${FULL}`, text, 'p 1 Siehe Band 3, Seite 103.'];
  expect(await shown(...pages(end, rest))).toEqual(whole(`p ${end} ${rest}`));
  expect(await shown(...pages(`a) ${end}`, rest))).toEqual(whole(`i a)\t${end} ${rest}`));
  expect(await shown(...pages(FULL, 'Verkehrs liegt.'))).toEqual(whole(`p ${FULL} Verkehrs liegt.`));
  // The counterpart: these lines follow a full line as well, but have to stay paragraphs of their
  // own behind the note.
  for (const own of ['Tabelle 2.', 'Anlagen:'])
    expect(await shown(...pages(FULL, own))).toEqual([...whole(`p ${FULL}`), `p ${own}`]);
});

test('a sentence goes on behind footnotes as large as the text, and below a figure at the top of the next page', async () => {
  // Begins with a number and a bracket, much like an item of a list, but is the end of a reference
  // that the page cut.
  const rest = '148). Das gilt auch für den Keller und für den Hof.';
  // Size 10 like the text, so its size doesn't give the footnote away, but its number matches the
  // raised one in the text above.
  const note = row(40, '12 Siehe Band 3, Seite 103.');
  const above = page(row(700, `${FULL}.¹²`), row(688, FULL), note);
  const whole = [`p ${FULL}.¹² ${FULL} ${rest}`, 'p 12 Siehe Band 3, Seite 103.'];
  expect(await shown(above, page(row(700, rest)))).toEqual(whole);
  // The figure with its caption stands above the rest of the sentence. The rest is taken out from
  // below and joined to the page before, and the words of the figure come after the note.
  const figure = [row(700, 'Mittelwert'), row(660, 'Abbildung 2.1: Regen im Jahr 2022')];
  const below = await shown(above, page(...figure, row(620, rest)));
  expect(below).toEqual([...whole, 'p Mittelwert', 'p Abbildung 2.1: Regen im Jahr 2022']);
  // What has no caption is no figure that floats.
  expect(await shown(above, page(row(700, 'Mittelwert'), row(620, rest)))).toContain(`p ${rest}`);
});

test('an item goes on behind the end of a page also where a sentence ends there with a full line', async () => {
  const end = `${FULL}.`;
  // `(1) ` takes 4 letters, so the text of the item begins at 70, and its second line is indented
  // to there.
  const item = [row(700, `(1) ${FULL}`), row(688, end, { left: 70 })];
  // The page ends with a full stop at the edge, so the words leave open whether the item goes on.
  // The left edge on the next page decides: 70 continues the item, 50 begins a paragraph.
  const pages = (left: number, text = end) => [page(...item), page(row(700, text, { left }))];
  expect(await shown(...pages(70))).toEqual([`i (1)\t${FULL} ${end} ${end}`]);
  expect(await shown(...pages(50))).toEqual([`i (1)\t${FULL} ${end}`, `p ${end}`]);
});

test('long words that fill lines of a narrow column tear no paragraph with wide spacing apart, and begin the next column', async () => {
  // Each line has 25 letters and fills the column. Two of them begin with a word that had no room
  // in the line above, and the long one even takes a whole line.
  const lines = [
    'Diese Regel ist noch neu,',
    'sie kennt noch keiner von',
    'uns, und sie gilt für die',
    'Eigentümergemeinschaften,',
    'Verwaltungen und Menschen',
    'in Städten, die auch noch',
  ];
  const next = ['Grundstücksverwaltungen,', 'sofern sie Gärten haben.'];
  // With 19.8 points between lines of size 10, the spacing alone could pass for the distance
  // between paragraphs.
  const column = (texts: string[], left: number) => texts.map((text, index) => row(700 - 19.8 * index, text, { left }));
  expect(await shown([column(lines, 50), column(next, 300)])).toEqual([`p ${[...lines, ...next].join(' ')}`]);
});

test('footnotes below each other are paragraphs of their own', async () => {
  // The numbers stick to the first word, and a blank is added behind them in the result. `bis
  // heute fortführt.` has no number and so belongs to the second note, although the distance of 10
  // is the same throughout.
  const notes = [
    '1Vgl. BGH, Urteil von 2019.',
    '2So schon das Reichsgericht, das dies',
    'bis heute fortführt.',
    '3§ 91 ZPO.',
  ];
  const rows = notes.map((text, index) => row(100 - 10 * index, text, { size: 8 }));
  expect(await shown(page(row(700, FULL), row(688, FULL), ...rows))).toEqual([
    `p ${FULL} ${FULL}`,
    'p 1 Vgl. BGH, Urteil von 2019.',
    'p 2 So schon das Reichsgericht, das dies bis heute fortführt.',
    'p 3 § 91 ZPO.',
  ]);
});

test('footnotes whose numbers a tab sets apart are no table, and no rows of the one above them', async () => {
  const note = (baseline: number, number: number, text: string): FlowRow => {
    // The number stands at 50 and the text at 63, each built as a row of its own to get a narrower
    // gap than the 150 points between columns.
    const [first, second] = [`${number}`, text].map((part, at) => row(baseline, part, { size: 8, left: 50 + 13 * at }));
    // Baseline, left edge and size are those of the number, but the right edge has to be taken
    // from the text, or the row would end behind its number.
    return { ...first, pieces: [...first.pieces, ...second.pieces], right: second.right };
  };
  const texts = ['Siehe Band 3, Seite 103.', 'Ebd.', 'Ohne die Werte aus Ulm.', 'Ebd., S. 12.'];
  // The numbers run from 7 to 10, so one of them has two digits. The notes begin 16 points below
  // the last row of the table, which itself has rows 12 points apart.
  const notes = texts.map((text, index) => note(84 - 10 * index, index + 7, text));
  const cells = [
    ['Jahr', 'Anlagen', 'Leistung'],
    ['2023', '1.204', '14,2'],
    ['2024', '1.377', '16,9'],
  ];
  const table = cells.map((texts, index) => row(124 - 12 * index, texts));
  const shownNotes = texts.map((text, index) => `p ${index + 7} ${text}`);
  expect(await shown(page(row(700, FULL), ...notes))).toEqual([`p ${FULL}`, ...shownNotes]);
  // The notes have to be parted from real columns here, whereas above they stood below plain text.
  // In both cases a blank, not a tab, follows the number.
  expect(await shown(page(...table, ...notes))).toEqual([cells, ...shownNotes]);
});

test('the last word of a paragraph and the items of a list are no part of the names of columns below them', async () => {
  const cells = [
    ['Jahr', 'Anlagen', 'Leistung'],
    ['2023', '1.204', '14,2'],
    ['2024', '1.377', '16,9'],
    ['2025', '1.502', '19,4'],
  ];
  const table = cells.map((texts, index) => row(676 - 12 * index, texts));
  // `Verfügung.` stands 12 points above `Jahr` and at the same left edge, just as a first line of
  // that name would.
  expect(await shown(page(row(700, FULL), row(688, 'Verfügung.'), ...table))).toEqual([`p ${FULL} Verfügung.`, cells]);
  // The items are 16 points apart, and so are the last one and the table, so the distance doesn't
  // show where the list ends.
  const items = [row(708, '• Zwei Passfotos'), row(692, '• Ein Nachweis')];
  expect(await shown(page(row(730, `${FULL}.`), ...items, ...table))).toEqual([
    `p ${FULL}.`,
    ...['i •\tZwei Passfotos', 'i •\tEin Nachweis'],
    cells,
  ]);
});

test('names of columns at the foot of a page begin the table on the next one, with the rows below them', async () => {
  // Stands for the part of the table on the next page. It has no row of names, which is what
  // allows those of the page before to be put above it.
  const table: FlowTable = { kind: 'table', rows: [['Gewicht', '4,8 kg']], headerRows: 0 };
  const names = row(90, ['Merkmal', 'Wert'], { bold: true });
  const first = row(78, ['Leistung', '45 W']);
  const foot = row(40, 'Seite 2 von 3');
  const whole = [['Merkmal', 'Wert'], ['Leistung', '45 W'], ...table.rows];
  // `joinPartedCells` has to run before `flowBlocks`, as in the export, while the two pages are
  // still apart.
  const read = (...rows: FlowRow[]) => joinPartedCells([[[row(700, FULL), ...rows, foot]], [[table]]]);
  expect(await shown(...read(names, first))).toEqual([`p ${FULL}`, whole]);
  // Without the names, a lone row at the foot of the page is not enough, and the table keeps just
  // its own row.
  expect((await shown(...read(first))).at(-1)).toEqual(table.rows);
});

test('an address beside the lines of the sender is read before these', async () => {
  // The baselines of the two blocks alternate, 3, 2 and 1 points apart. Reading strictly from top
  // to bottom would mix their lines, so the left edges of 50 and 380 have to part them.
  const rows = [
    row(700, 'Anna Alt'),
    row(697, 'Firma Beck GmbH', { left: 380, size: 9 }),
    row(688, 'Am Weg 12'),
    row(686, 'Färbergasse 3', { left: 380, size: 9 }),
    row(676, '89073 Ulm'),
    row(675, '88400 Biberach', { left: 380, size: 9 }),
  ];
  expect(await shown(page(...rows))).toEqual([
    'p Anna Alt\nAm Weg 12\n89073 Ulm',
    'p Firma Beck GmbH\nFärbergasse 3\n88400 Biberach',
  ]);
});

test('two addresses on the same heights are read row by row, down to the last line', async () => {
  // Here both addresses share the same baselines, and each row holds two pieces, at 50 and 200.
  const both = [
    ['Anna Alt', 'Beck GmbH'],
    ['Am Weg 12', 'Hafenweg 7'],
    ['89073 Ulm', '24103 Kiel'],
  ].map((texts, line) => row(700 - 12 * line, texts));
  // `Tel. 55 66` goes on with the right address alone, and `Nummer: 417` begins at the left just 4
  // points lower.
  const rest = [row(664, 'Tel. 55 66', { left: 200 }), row(660, 'Nummer: 417'), row(648, 'Datum: 3. Mai')];
  const texts = (await flowBlocks([[[...both, ...rest]]])).map((block) => (block.kind === 'table' ? '' : block.text));
  // Blocks are joined and split into lines again, so the case checks the order of the lines but
  // not where a block ends. Left and right are parted by a tab.
  expect(texts.join('\n').split('\n').slice(2, 4)).toEqual(['89073 Ulm\t24103 Kiel', 'Tel. 55 66']);
});

test('an address below the lines of a sender at the right edge doesn’t cut these', async () => {
  // The lines stay 12 points apart from the sender down to the date, so the change between 380 and
  // 50 is what parts the blocks.
  const sender = ['Anna Alt', 'Am Weg 12', '89073 Ulm'].map((text, line) => row(700 - 12 * line, text, { left: 380 }));
  const address = ['Beck GmbH', 'Färbergasse 3', '88400 Biberach'].map((text, line) => row(664 - 12 * line, text));
  expect(await shown(page(...sender, ...address, row(628, 'Ulm, 3. Mai', { left: 380 })))).toEqual([
    'p Anna Alt\nAm Weg 12\n89073 Ulm',
    'p Beck GmbH\nFärbergasse 3\n88400 Biberach',
    'p Ulm, 3. Mai',
  ]);
});

test('a sentence that leaves room ends a paragraph, however even the distances are', async () => {
  // From `Zahlbar` on the rows are 25 points apart. That sentence ends at 245, 95 points before
  // the edge, so the next word would have had room and the break is meant.
  const rows = [
    row(700, FULL),
    row(650, 'Zahlbar sind die Kosten in einem Monat.'),
    row(625, 'Mit freundlichen Grüßen'),
  ];
  expect((await shown(page(...rows, row(600, 'Anna Alt')))).slice(1, 3)).toEqual([
    'p Zahlbar sind die Kosten in einem Monat.',
    'p Mit freundlichen Grüßen',
  ]);
});

test('lists inside lists keep their depth, also in the next column and where numbers end below each other', async () => {
  // `9.` at 50 and `10.` at 45 both end at 60, because the longer number is set further to the
  // left. Both must get the same depth, although their left edges differ.
  const left = [
    row(700, '9. Wege'),
    row(688, '10. Hecke', { left: 45 }),
    row(676, 'a) Nord', { left: 62 }),
    row(664, 'aa) oben', { left: 80 }),
    row(652, 'b) Ost', { left: 62 }),
  ];
  // Depth is relative to the column: `11.` at 300 goes on with the outermost list, and the bullet
  // at 325 lies one deeper.
  const right = [row(700, '11. Wasser', { left: 300 }), row(688, '• Haus', { left: 325 })];
  // A paragraph stands between this item and the lists before it, so the item is outermost again
  // despite its indent.
  const apart = [row(600, `${FULL}.`), row(560, '• Schluss', { left: 70 })];
  const blocks = await flowBlocks([[left, right], [apart]]);
  // Reduces a block to its depth and what stands before the tab, with 0 where no depth is set.
  expect(blocks.map((block) => 'text' in block && `${block.depth ?? 0} ${block.text.split('\t')[0]}`)).toEqual([
    ...['0 9.', '0 10.', '1 a)', '2 aa)', '1 b)', '0 11.', '1 •'],
    ...[`0 ${FULL}.`, '0 •'],
  ]);
});

test('a header that is left out is named once, and a page number never', async () => {
  const leftOut = new LeftOut();
  // The headers of the pages differ in the number behind `Blatt`, and the lines at the foot are
  // numbers alone.
  const pages = [1, 2].map((number) =>
    page(row(800, ['Kapitel 1', `Blatt ${number}`]), row(700, FULL), row(688, FULL), row(40, `${number}`)),
  );
  await flowBlocks(pages, leftOut);
  // One note is expected for both pages, with the wording of the first and its pieces joined by a
  // dot. The dropped `1` and `2` leave none.
  expect(leftOut.changes()?.notes).toEqual(['Kopf- oder Fußzeile: „Kapitel 1 · Blatt 1“']);
});

test('numbered articles and titles that begin each page are no headers', async () => {
  // These titles differ by their number alone, like the headers of pages, and have to be kept both
  // in the size of the text and larger.
  const starts = [
    ['Kräutertopf Nr. 108', 'Kräutertopf Nr. 126'].map((text) => row(800, text)),
    ['Lieferschein Nr. 8', 'Lieferschein Nr. 9'].map((text) => row(800, text, { size: 16 })),
  ];
  for (const [first, second] of starts) {
    const pages = [first, second].map((start) => page(start, row(700, `${FULL}.`), row(688, `${FULL}.`)));
    const text = (await shown(...pages)).join('\n');
    // Asks just whether the words are still there, so the case doesn't settle whether they become
    // a heading or a paragraph.
    for (const { pieces } of [first, second]) expect(text).toContain(pieces[0].text);
  }
});

test('ends of sentences, items and long lines that come back beside the text are no headers', async () => {
  const repeated = ['12 statt.', '• Zwei Passfotos', 'Änderungen der Anschrift oder des Kontos sind dem Verein'];
  for (const start of repeated) {
    // The repeated line stands 25 points above the text on two of the three pages, and the last
    // page has another one there.
    const pages = ['Wege', 'Hecken', 'Beete'].map((name, at) =>
      page(row(725, at < 2 ? start : 'Ende'), row(700, `${name} ${FULL}.`), row(600, `${name}.`)),
    );
    // Three parts mean that the line was found twice, once for each page that has it. Two
    // characters are cut off because the blank behind a bullet comes out as a tab.
    expect((await shown(...pages)).join('\n').split(start.slice(2))).toHaveLength(3);
  }
});

test('the name above receipts in series is no header', async () => {
  const receipt = (number: number): FlowPage => {
    const goods = ['Brot', 'Kuchen', 'Milch'].map((name, at) => [`${name} vom Hof`, `${number + at},40`]);
    // The table is given as an element among the rows, so nothing has to be recognised. The goods
    // and the number of the receipt change, while the name stays the same at the top.
    return [[row(800, 'Bäckerei Wulf'), { kind: 'table', rows: goods, headerRows: 0 }, row(300, `Bon ${7 * number}`)]];
  };
  const blocks = await flowBlocks([1, 2].map(receipt), undefined, [842, 842]);
  // Turned into JSON so that tables are searched too. Three parts mean that the name is there on
  // both receipts.
  expect(JSON.stringify(blocks).split('Wulf')).toHaveLength(3);
});

test('a number that ends a page is kept where it is a year, a value or the end of a list', async () => {
  // In each pair the last line is short and stands alone at the foot or at the end, and the line
  // above it tells why it belongs to the text: a name, the number before it, a label or a colon.
  const endings = [
    [row(60, 'Förderverein'), row(30, '2026')],
    [row(42, '47'), row(30, '48')],
    [row(42, 'Größe'), row(30, 'XL')],
    [row(700, 'Die Zahl der Mitglieder beträgt:'), row(660, '318')],
  ];
  for (const rows of endings) {
    const blocks = await flowBlocks([page(row(720, FULL), ...rows)], undefined, [842]);
    expect(JSON.stringify(blocks)).toContain(rows[1].pieces[0].text);
  }
  // The counterpart: below a full line of text nothing speaks for `48`, 30 points above the lower
  // edge, and it is dropped as the number of the page.
  const blocks = await flowBlocks([page(row(720, FULL), row(60, FULL), row(30, '48'))], undefined, [842]);
  expect(JSON.stringify(blocks)).not.toContain('48');
});

test('the years of a CV stand before their station, also where they are centred beside its lines', async () => {
  const station = 'Einkauf bei der Nordwerft in Kiel und Hamburg,';
  // The years share the baseline of the second of three lines. Read by baselines they would stand
  // in the middle of the station, but they have to come first.
  const rows = [
    row(700, station, { left: 200 }),
    row(688, ['seit 04/2021', 'Verhandlung mit allen Lieferanten,']),
    row(676, 'Leitung der Gruppe', { left: 200 }),
    row(661, '09/2017 – 03/2021 Kauffrau bei den Stadtwerken in der Stadt Kiel'),
    row(646, '08/2014 – 07/2017 Ausbildung bei den Stadtwerken in der Stadt Kiel'),
  ];
  const text = (await shown(page(...rows))).map(String);
  // Tabs and line breaks are reduced to blanks, so the pattern checks the order of the words and
  // not how the lines are joined.
  expect(text.join('\n').replace(/\s+/g, ' ')).toMatch(/^p seit 04\/2021 Einkauf .* Verhandlung .* Leitung/);
  // The two later stations each have to begin a paragraph with their years, although they stand
  // just 15 points apart.
  expect(text.filter((line) => /^p (?:09\/2017|08\/2014)/.test(line))).toHaveLength(2);
});

test('choices beside each other are no item of a list, and the next line of the form is no part of them', async () => {
  // Five boxes share one row, unlike the rows to tick above, where each has one box and becomes an
  // item. The next line follows at the usual distance of 12 and still must not be joined.
  const form = page(row(700, '☐ Mo ☐ Di ☐ Mi ☐ Do ☐ Fr'), row(688, 'Beginn: __.__.____'), row(660, FULL));
  expect(await shown(form)).toEqual(['p ☐ Mo ☐ Di ☐ Mi ☐ Do ☐ Fr', 'p Beginn: __.__.____', `p ${FULL}`]);
});
