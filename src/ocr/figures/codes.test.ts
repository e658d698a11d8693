/*
 * Draws a word as plain boxes, hands it to `mendCodes` together with a text that may differ, and
 * compares what comes out. Only the widths of the boxes and the flag of a "1" tell the signs
 * apart.
 */
import { expect, test } from 'vitest';
import { drawn, lineOf, word } from '../words/drawn-words-fixture.ts';
import { mendCodes } from './codes.ts';

type Box = Parameters<typeof drawn>[number];

/** How wide each sign is, and the flag of a "1" and of an "I" with feet and head. */
const WIDTHS: Readonly<Record<string, number>> = { O: 17, D: 16, W: 19, I: 3, '1': 3, '/': 5 };
/**
 * The flag reaches 4 of 20 pixels to the left, above the least share of 0.1.
 */
const MORE: Readonly<Record<string, (x: number) => Box[]>> = {
  '1': (x) => [[x - 4, 42, x, 46]],
};

/** A word that shows one text and was read as another. */
function read(shown: string, text: string, widths = WIDTHS) {
  const boxes: Box[] = [];
  let x = 20;
  for (const sign of shown) {
    // A sign without an entry is 12 wide, so an "O" of 17 has a share of 1.42 and passes for a
    // letter.
    const width = sign === '-' ? 4 : (widths[sign] ?? 12);
    if (sign === '-') boxes.push([x, 50, x + width, 52]);
    else if (sign !== ' ') boxes.push([x, 40, x + width, 60], ...(MORE[sign]?.(x) ?? []));
    // The gap of 7 leaves 3 pixels free beside a flag, so that neighbours don't touch.
    x += width + 7;
  }
  const line = lineOf(word(text, 14, x - 4));
  mendCodes(drawn(...boxes), [line]);
  // "?" marks a word whose confidence fell below 70.
  return line.words.map((one) => one.text + (one.confidence < 70 ? '?' : '')).join(' ');
}

test.each([
  ['W0L8G', 'WOL8G', 'W0L8G?'],
  ['W0L8G', 'W0L8G', 'W0L8G'],
  ['467O33', '467033', '467033'],
  ['BO8-20', 'B08-20', 'BO8-20?'],
  ['K1R5', 'KIR5', 'K1R5?'],
  ['GENODEM1GLS', 'GENODEMIGLS', 'GENODEM1GLS?'],
  ['GENODEM1GLS', 'GENODEM1GLS', 'GENODEM1GLS'],
  ['57I65G', '57165G', '57I65G?'],
  ['57165', '57165', '57165'],
  ['XB-92I', 'XB-92|', 'XB-92|?'],
  ['AUSSTELLUNG', 'AUSSTELLUNG', 'AUSSTELLUNG'],
  ['O 737/24', '0737/24', 'O? 737/24?'],
  ['0737/24', '0737/24', '0737/24'],
])('"%s" that was read as "%s"', (shown, text, expected) => expect(read(shown, text)).toBe(expected));

// Here a "W" is 12 wide like the digits, so width proves nothing.
test('where all letters are as wide as digits, an "O" between them is offered for review', () => {
  const even = { I: 3, '1': 3 };
  expect(read('WO52', 'WO52', even)).toBe('WO52?');
  expect(read('W052', 'W052', even)).toBe('W052');
});
