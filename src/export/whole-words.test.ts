/*
 * Checks how pieces of text that a page draws separately are joined into readable words. Accents,
 * strokes and ticks are matched with what they are drawn over by place, so each case gives the
 * places of its letters, and small shifts decide the outcome. The last test checks how letters
 * without a readable meaning are parted from the rest.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../pdf/text/page-text-items.ts';
import { partUnknownLetters } from './plain-letters.ts';
import { joinPieces } from './whole-words.ts';

/** Letters that begin at the given places, at a text size of 10; a blank begins where the letter before it ends. */
function item(str: string, starts: number[], end: number, y = 0): PageTextItem {
  const [x] = starts;
  // Stops are shares of the width: letters at 0 and 5 that end at 10 give 0, 0.5 and 1. The end
  // must lie beyond the start, hence the width of 0.01 for strokes further down.
  const letterStops = [...starts, end].map((at) => (at - x) / (end - x));
  return { str, transform: [10, 0, 0, 10, x, y], width: end - x, height: 10, fontName: 'f', letterStops };
}

// In "bür" the "u" begins at 5.2, right where the "b" ends, so the blank is dropped. In "d üb" it
// begins at 8, and the gap of 3 keeps its blank.
test.each([
  ['over the next letter', [item('J¨', [0, 5], 10), item('org', [5, 10, 14], 19)], 'Jörg'],
  ['behind a gap that is none', [item('b ¨', [0, 5, 6.5], 10), item('ur', [5.2, 10], 14)], 'bür'],
  ['behind a blank', [item('d ¨', [0, 5, 9], 13), item('ub', [8, 13], 18)], 'd üb'],
  ['on its own, raised', [item('ˆ', [0], 5, 3), item('Ilon', [1, 4, 6, 11], 16)], 'Îlon'],
  ['beside the next letter', [item('a´', [0, 5], 9), item('e', [9], 14)], 'a´e'],
  ['over a letter that never has it', [item('a¨', [0, 5], 9), item('k', [5], 10)], 'a¨k'],
])('an accent %s', (_, items, text) => {
  expect(
    joinPieces(items)
      .map(({ str }) => str)
      .join(''),
  ).toBe(text);
});

// The height tells the marks apart: 6 below the word it is an opening mark and moves up to the
// line, while at the same height it stays as it is.
test('a letter below its accent begins no line, and a lowered quotation mark stands in the line of its word', () => {
  const accent = { ...item('f¨', [0, 5], 10), hasEOL: true };
  expect(joinPieces([accent, item('ur', [5, 10], 14)])[0].hasEOL).toBe(false);
  const [mark] = joinPieces([item('”', [0], 5, -6), item('Miete“', [5], 30)]);
  expect([mark.str, mark.transform[5]]).toEqual(['„', 0]);
  expect(joinPieces([item('”', [0], 5), item('und', [8], 30)])[0].str).toBe('”');
});

// A tick at 0 lies inside the box that reaches from 0 to 8 and merges with it; one at 9 lies
// behind it and stays a sign of its own.
test.each([
  ['a stroke through the next sign', [item('\u0338', [0], 0.01), item('= 5', [0, 8, 10], 15)], '≠ 5'],
  ['a stroke before a blank', [item('\u0338', [0], 0.01), item(' ', [0], 3), item('∈', [0], 7)], ' ∉'],
  ['a tick in its box', [item('☐', [0], 8), item('✓ Nein', [0, 8, 11, 13, 15, 17], 20)], '☑ Nein'],
  ['a tick behind a box', [item('☐', [0], 8), item('✓', [9], 17)], '☐✓'],
])('what is drawn together is one sign: %s', (_, items, text) => {
  const joined = joinPieces(items);
  expect(joined.map(({ str }) => str).join('')).toBe(text);
});

// Blanks 1 wide between letters vanish, while the one 5 wide, from 11 to 16, parts the words.
// Blanks 3 wide around a dash stay, and so do narrow ones between digits and signs.
test('words whose letters stand apart become whole', () => {
  const spaced = item('A B C D', [0, 5, 6, 11, 16, 21, 22], 27);
  expect(joinPieces([spaced])[0].str).toBe('AB CD');
  const range = item('3 – 4', [0, 5, 8, 13, 16], 21);
  expect(joinPieces([range])).toEqual([range]);
  const cells = item('9 € § 2', [0, 5, 6, 11, 12, 17, 18], 23);
  expect(joinPieces([cells])).toEqual([cells]);
});

// An unreadable sign inside a word, as in the second case, doesn't split it.
test.each([
  ['Version \x81.\x81', ['Version ', '\x81', '.', '\x81']],
  ['e\x1ecient', ['e\x1ecient']],
  ['2011', ['2011']],
])('letters that only their own font can show stand apart in %j', (text, parts) => {
  expect(partUnknownLetters(text).map(([start, end]) => text.slice(start, end))).toEqual(parts);
});
