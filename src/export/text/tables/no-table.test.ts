/** What stands in rows and columns on a page, and is text all the same. */

import { expect, test } from 'vitest';
import { flowPageOf } from '../flow-page.ts';
import type { FlowRow } from '../flow-rows.ts';
import { isNoTable } from './no-table.ts';
import { type LineText, lineOf } from './text-line-fixture.ts';

/**
 * Tables come back as their rows of cell texts and every other part as one string, its pieces
 * joined by spaces. The tests below rely on this: whatever isn't a string in the result was taken
 * for a table.
 */
const partsOf = (...lines: [y: number, ...texts: LineText[]][]) =>
  flowPageOf({ items: lines.flatMap(([y, ...texts]) => lineOf(y, ...texts)), boldFonts: new Set() })
    .flat()
    .map((part) => ('kind' in part ? part.rows : part.pieces.map(({ text }) => text).join(' ')));

test('the greeting of a letter beside its details is text behind them', () => {
  // The greeting's baseline at 679 lies between the details at 688 and 676, so sorting by height
  // alone would put it inside the table. The details have to stay whole, with both lines of the
  // letter after them.
  expect(
    partsOf(
      [700, ['Rechnungs-Nr.', 400], ['2026-0184', 480]],
      [688, ['Datum', 400], ['14.11.2026', 480]],
      [679, ['Sehr geehrte Frau Osterloh, für die Arbeiten berechne ich', 50]],
      [676, ['Kunden-Nr.', 400], ['10377', 480]],
      [667, ['Ihnen:', 50]],
    ),
  ).toEqual([
    [
      ['Rechnungs-Nr.', '2026-0184'],
      ['Datum', '14.11.2026'],
      ['Kunden-Nr.', '10377'],
    ],
    'Sehr geehrte Frau Osterloh, für die Arbeiten berechne ich',
    'Ihnen:',
  ]);
});

test('a greeting in a table is a cell', () => {
  const rows = [
    ['Deutsch', 'Englisch', 'Stil'],
    ['Hallo Eva,', 'Hi Eva,', 'privat'],
    ['Guten Tag Frau Haas,', 'Dear Ms Haas,', 'neutral'],
    ['Mit freundlichen Grüßen', 'Yours sincerely', 'förmlich'],
  ];
  // The columns begin at 50, 230 and 380 and the rows are 14 apart, so the greetings share their
  // left edges with the names above them.
  const lines = rows.map((row, index): [number, ...LineText[]] => [
    700 - 14 * index,
    ...row.map((text, column): LineText => [text, [50, 230, 380][column]]),
  ]);
  expect(partsOf(...lines)).toEqual([rows]);
});

// Each case meets isFormula in another way. In the first, all else ends left of the numbers at 480
// and there is a "=". In the second, "f(x) =" is enough by itself. In the third, "= e (11)" holds
// its number in the same text, which counts only as it reaches furthest right and no text has four
// letters in a row.
test.each<[string, ...[y: number, ...texts: LineText[]][]]>([
  [
    'one below the other, each with its number',
    [700, ['S = T + I - D', 200], ['(2)', 480]],
    [685, ['D = 0.1 T', 200], ['(3)', 480]],
    [670, ['I = s Y', 200], ['(4)', 480]],
  ],
  [
    'of several cases',
    [706, ['0', 240], ['if x < 0,', 280]],
    [694, ['f(x) =', 190], ['2', 240], ['if x < 1,', 280], ['(1)', 480]],
    [682, ['1', 240], ['otherwise.', 280]],
  ],
  [
    'in a narrow column, where the number follows closely',
    [706, ['n!', 240], ['1 )ⁿ', 340]],
    [700, ['C =', 190], [', lim', 280], ['= e (11)', 400]],
    [694, ['k!(n − k)!', 230], ['n', 350]],
  ],
])('formulas are no table: %s', (_, ...lines) => {
  expect(partsOf(...lines).filter((part) => typeof part !== 'string')).toEqual([]);
});

test('nor are they with a paragraph between them, which is as wide as the page', () => {
  // Each character is 5 wide, so the length of a text decides whether it reaches past the formula
  // numbers. The baselines can all be 0, as the checks that these rows get to don't measure
  // heights.
  const rowOf = (...texts: LineText[]): FlowRow => {
    const pieces = texts.map(([text, left]) => ({
      text,
      left,
      right: left + 5 * text.length,
      words: [],
      size: 10,
      bold: false,
    }));
    return { pieces, baseline: 0, left: pieces[0].left, right: pieces.at(-1)!.right, size: 10 };
  };
  const formulas = [
    rowOf(['A =', 200], ['d', 240], ['e', 270], ['(7)', 480]),
    rowOf(['x', 240], ['= 2 y', 270], ['(8)', 480]),
  ];
  // With 88 characters from 50 it ends at 490, beyond the numbers at 480. Only because it is a
  // single piece of more than seven words does isFormula leave it out before it compares edges.
  const paragraph = rowOf([
    'The estimate follows under the assumption that all of them are independent of each other',
    50,
  ]);
  // The same words in two pieces are no paragraph, so they count as part of the formulas. The
  // second piece ends at 535, right of the numbers, and the rows are no longer taken for formulas.
  const cells = rowOf(['The estimate follows under the assumption that', 50], ['all of them are independent', 400]);
  expect(isNoTable(formulas.toSpliced(1, 0, paragraph))).toBe(true);
  expect(isNoTable(formulas.toSpliced(1, 0, cells))).toBe(false);
});

test('the clauses of a contract are text, with their numbers in front', () => {
  // The line at 666 has one text and is left out when the clauses are checked; the other five each
  // have a number and a text.
  const parts = partsOf(
    [700, ['§ 1', 50], ['Geltungsbereich', 80]],
    [680, ['(1)', 50], ['Diese Satzung gilt für alle Personen, die Medien', 80]],
    [666, ['ausleihen oder lesen.', 80]],
    [646, ['(2)', 50], ['Ausgenommen sind Kinder.', 80]],
    [626, ['(3)', 50], ['Die Gebühr beträgt 12,50 € im Jahr.', 80]],
    [606, ['§ 2', 50], ['Anmeldung', 80]],
  );
  expect(parts.filter((part) => typeof part !== 'string')).toEqual([]);
  expect(parts[0]).toBe('§ 1 Geltungsbereich');
});

test('so are short clauses with numbers such as 1.1, also below headings and with longer ones among them', () => {
  // The rows with two texts all begin with a number such as 3.1, which makes them an outline. The
  // heading and the line at 652 are single texts and don't count.
  const parts = partsOf(
    [700, ['3 Laufzeit und Kündigung', 50]],
    [680, ['3.1', 50], ['Das Mietverhältnis beginnt am 01.04.2026.', 84]],
    [666, ['3.2', 50], ['Es kann mit einer Frist von drei Monaten zum Ende', 84]],
    [652, ['des Jahres schriftlich gekündigt werden.', 84]],
    [638, ['3.3', 50], ['Untervermietung ist nicht erlaubt.', 84]],
  );
  expect(parts.filter((part) => typeof part !== 'string')).toEqual([]);
});

test('the index of a book is no table', () => {
  // Eight words are just enough for isIndex, and their initials must not go back in the alphabet;
  // the two with F may follow each other.
  const words = 'Abfall Bäder Energie Familien Forst Gäste Kitas Löhne'.split(' ');
  const entries = words.map((word, row): [number, ...LineText[]] => [
    700 - 12 * row,
    [`${word} ${row + 3}, ${row + 41}`, 50],
    [`${'MNPRSTUW'[row]}ort ${row + 7}`, 200],
    [`Zahl ${row + 12}, ${row + 80}`, 350],
  ]);
  expect(partsOf(...entries).every((part) => typeof part === 'string')).toBe(true);
});

test('a sentence between a stretched line and a table is no row of it', () => {
  const sentence = 'Achtung: Im Übrigen gelten die gesetzlichen Vorschriften, soweit nichts anderes vereinbart ist.';
  // Only the last two parts matter here: the sentence must stay a string of its own, and the table
  // must begin with its names.
  expect(
    partsOf(
      [449, ['3.', 62], ['Die', 85], ['der', 524]],
      [420, ['Führungszeugnis, nicht älter als drei Monate', 108]],
      [376, [sentence, 57]],
      [347, ['Merkmal', 57], ['Wert', 298]],
      [335, ['Leistung', 57], ['45 W', 298]],
      [322, ['Gewicht', 57], ['4,8 kg', 298]],
    ).slice(-2),
  ).toEqual([
    sentence,
    [
      ['Merkmal', 'Wert'],
      ['Leistung', '45 W'],
      ['Gewicht', '4,8 kg'],
    ],
  ]);
});

test('contents without a title and without dots are no table where they begin as reports do', () => {
  const entries = ['Introduction', 'Data and methods', 'Regional results', 'Conclusions'];
  // The pages grow as 3, 11, 19 and 27, but with neither dots nor a chapter 1.1 isContents doesn't
  // accept the rows, so the test needs the whole way through flowPageOf.
  const lines = entries.map((entry, index): [number, ...LineText[]] => [
    700 - 14 * index,
    [`${index + 1}`, 50],
    [entry, 70],
    [`${3 + 8 * index}`, 480],
  ]);
  expect(partsOf(...lines).filter((part) => typeof part !== 'string')).toEqual([]);
});
