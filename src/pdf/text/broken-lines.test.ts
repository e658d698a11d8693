/*
 * Checks when pieces of text on one baseline become one line again and when they must stay apart.
 * Each test places pieces by hand, runs them through `joinBrokenLines` and compares the texts, or
 * whole lines where width, size or order matter. The places carry the meaning: gaps, shared right
 * edges and distances between baselines are chosen to fall on one side of a limit in
 * broken-lines.ts, so moving a single number can make a test pass through another rule or none.
 */
import { expect, it } from 'vitest';
import { joinBrokenLines } from './broken-lines.ts';
import type { TextLine } from './text-lines.ts';

/**
 * Runs on through all tests, so no two pieces share an item number.
 */
let count = 0;
/**
 * At the usual size of 10, limits given as shares of the text size are ten times as large here: a
 * gap counts as wide from 9.5.
 */
function piece(text: string, x: number, y: number, width: number, size = 10): TextLine {
  return { text, origin: [x, y], dir: [1, 0], width, size, items: [count++], fontName: 'g_f1' };
}

const joined = (lines: TextLine[]) => joinBrokenLines(lines).map((line) => line.text);

it('puts the words of justified lines together, also around a footnote mark', () => {
  const lines = [
    piece('Der Auftragnehmer verpflichtet sich', 50, 100, 200),
    piece('Leistungen', 50, 88, 50),
    piece('mit', 115, 88, 20),
    piece('2', 135, 91, 4, 6),
    piece('der', 154, 88, 20),
    piece('Sorgfalt', 189, 88, 61),
    piece('Kaufmanns', 50, 76, 120),
    piece('erbringen', 190, 76, 60),
    piece('wird.', 50, 64, 30),
  ];
  // The gap from "mit" to "der" is 19, less 4 for the raised mark: 15, like the other two. The
  // mark stays a line of its own, behind the joined line, which takes the place of its first
  // piece.
  expect(joined(lines)).toEqual([
    'Der Auftragnehmer verpflichtet sich',
    'Leistungen mit der Sorgfalt',
    '2',
    'Kaufmanns erbringen',
    'wird.',
  ]);
  // From the left edge of "Leistungen" at 50 to the right edge of "Sorgfalt" at 250.
  expect(joinBrokenLines(lines)[1]).toMatchObject({ width: 200, origin: [50, 88] });
});

// The baselines are 18.5 apart, still below the limit of 2.1 × 10 = 21.
it('puts them together also where the lines are half as much again apart', () => {
  const lines = [
    piece('abgelegt und die Werkstatt danach zwei', 50, 100, 200),
    piece('Jahre', 50, 81.5, 45),
    piece('lang', 110, 81.5, 30),
    piece('geleitet', 155, 81.5, 95),
    piece('Wohnung erfolgt in besenreinem Zustand', 50, 63, 200),
  ];
  expect(joined(lines)[1]).toBe('Jahre lang geleitet');
});

// Both gaps are 46, beyond the 40 that `gapBetween` allows, so only `stretchedLines` can join
// these words.
it('puts them together however far apart, where they fill the column with even gaps', () => {
  const lines = [
    piece('lange auf diesen Tag gewartet, sagte die', 50, 100, 200),
    piece('Bürgermeisterin', 50, 88, 80),
    piece('bei', 176, 88, 13),
    piece('der', 235, 88, 15),
    piece('Schlüsselübergabe. Der neue Verein', 50, 76, 200),
  ];
  expect(joined(lines)[1]).toBe('Bürgermeisterin bei der');
});

it('has the size of its text where the number of an item is larger', () => {
  const lines = [
    piece('2.', 50, 100, 8, 11.5),
    piece('Eine Kündigung bedarf der Schriftform, die', 70, 100, 180),
    piece('auch eine E-Mail nicht ersetzen kann', 70, 88, 180),
  ];
  // The larger number must not set the size: 10 comes from the text behind it, not 11.5 from "2.".
  expect(joinBrokenLines(lines)[0]).toMatchObject({ text: '2. Eine Kündigung bedarf der Schriftform, die', size: 10 });
});

// The tab behind "a)" is 12 wide, the gaps between the words 15, so the number is cut off and the
// words go on without it. "(2) Änderungen" counts as one word, since its number is in the same
// piece.
it('puts them together behind the number of an item, which has a gap of its own', () => {
  const lines = [
    piece('a)', 50, 100, 8),
    piece('Eine', 70, 100, 20),
    piece('Kündigung', 105, 100, 45),
    piece('bedarf', 165, 100, 30),
    piece('der', 210, 100, 40),
    piece('Schriftform und Begründung.', 70, 88, 130),
    piece('Am Ende sind alle Schlüssel zurückzugeben', 70, 64, 180),
    piece('(2) Änderungen', 50, 40, 70),
    piece('der', 140, 40, 15),
    piece('Anschrift', 175, 40, 75),
    piece('sind der anderen Seite gleich mitzuteilen', 70, 28, 180),
  ];
  expect(joined(lines)).toEqual([
    ...['a)', 'Eine Kündigung bedarf der', 'Schriftform und Begründung.', 'Am Ende sind alle Schlüssel zurückzugeben'],
    ...['(2) Änderungen der Anschrift', 'sind der anderen Seite gleich mitzuteilen'],
  ]);
});

// "mitzuteilen." runs through just one of the three gaps, too few for `isJustified`. It counts as
// the rest of the paragraph because it starts at 70 too, in lower case, below a row of four words.
it('puts them together where a single word is left for the next line', () => {
  const lines = [
    piece('Am Ende sind alle Schlüssel zurückzugeben', 70, 140, 180),
    piece('4.', 50, 100, 8),
    piece('Jede', 70, 100, 20),
    piece('Änderung', 103, 100, 45),
    piece('der', 161, 100, 15),
    piece('Anschrift', 189, 100, 61),
    piece('mitzuteilen.', 70, 88, 50),
  ];
  expect(joined(lines)).toContain('Jede Änderung der Anschrift');
});

it('goes on behind footnote marks of any width', () => {
  const lines = [
    piece('used in Thunderbird,', 50, 100, 90),
    piece('[30]', 140, 103, 14, 7),
    piece('ownCloud,', 157, 100, 45),
    piece('[32][13]', 202, 103, 28, 7),
    piece('and others', 50, 88, 60),
  ];
  // Without the 14 of "[30]", the gap of 17 leaves 3, as between words of one line.
  expect(joined(lines)).toEqual(['used in Thunderbird, ownCloud,', '[30]', '[32][13]', 'and others']);
});

// The gap of 10 is just wide, and pieces of several words are joined across it only behind the end
// of a sentence, below 18.
it('goes on behind a sentence that has more room behind it', () => {
  const lines = [
    piece('Der Verkauf im Netz beruht heute auf Banken', 50, 100, 300),
    piece('und deren Schlichtung.', 50, 88, 120),
    piece('Die Kosten dafür steigen seitdem', 180, 88, 170),
    piece('immer weiter.', 50, 76, 80),
  ];
  expect(joined(lines)).toHaveLength(3);
});

it('leaves the columns of tables, of pages and of totals apart', () => {
  const row = (y: number, texts: string[]) => texts.map((text, index) => piece(text, 50 + index * 60, y, 40));
  const apart = [
    ...row(100, ['Name', 'Stadt', 'Land', 'Datum']),
    ...row(88, ['Anna', 'Essen', 'Irland', 'Montag']),
    ...[300, 288, 276].flatMap((y) => [
      piece('links steht viel Text', 50, y, 200),
      piece('rechts auch noch', 270, y, 200),
    ]),
    piece('Zwischensumme', 50, 200, 70),
    piece('100,00', 150, 200, 40),
    piece('Umsatzsteuer 19 % darauf', 50, 188, 95),
    piece('19,00', 160, 188, 30),
  ];
  // Whole lines are compared, so neither content nor order may change. In the small table, the
  // cells above and below leave the same gaps open; in the totals, the right edges agree but not
  // the left ones.
  expect(joinBrokenLines(apart)).toEqual(apart);
});

// The heading runs through all three gaps of the names. What keeps them apart is that the only row
// with the same edges holds numbers, which `holdsWords` turns down.
it('leaves the names of columns apart that only fill the width of the numbers below', () => {
  const row = (y: number, texts: string[]) => texts.map((text, index) => piece(text, 50 + index * 60, y, 40));
  const apart = [
    piece('Grundschulen und Gymnasien', 60, 112, 190),
    ...row(100, ['Anzahl', 'Anteil', 'Anzahl', 'Anteil']),
    ...row(88, ['7.297', '70,8', '2.137', '60,3']),
  ];
  expect(joinBrokenLines(apart)).toEqual(apart);
});

it('puts the words of justified lines together also where the next column is no further away than they are', () => {
  // Three full lines for each column are the fewest that `findGutters` takes for an edge; with one
  // less, nothing would part the columns.
  const column = (x: number, words: [string, number, number][]) => [
    piece('Ein Lustspiel von Kleist', x, 124, 156),
    piece('über einen Fall des Richters', x, 112, 156),
    ...words.map(([text, left, width]) => piece(text, x + left, 100, width)),
    piece('verlegt die Handlung bald', x, 88, 156),
  ];
  // Ends at 206, and the right column starts at 224: the 18 between them equals the gaps between
  // the words.
  const left = column(50, [
    ['Regisseurin', 0, 52],
    ['Maren', 70, 30],
    ['Thießen', 118, 38],
  ]);
  const right = column(224, [
    ['deren', 0, 30],
    ['Verantwortung', 48, 60],
    ['allein', 126, 30],
  ]);
  const lines = joined([...left, ...right]);
  expect(lines).toContain('Regisseurin Maren Thießen');
  expect(lines).toContain('deren Verantwortung allein');
});
