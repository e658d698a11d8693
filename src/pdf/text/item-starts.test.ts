/*
 * Runs lines through `withItemStarts` and then `withMarkersInLine`, as a marker must end up in one
 * line only.
 */
import { expect, test } from 'vitest';
import { withItemStarts, withMarkersInLine } from './item-starts.ts';
import type { TextLine } from './text-lines.ts';

const lineOf = (text: string, x: number, y = 700): TextLine => ({
  text,
  items: [x],
  origin: [x, y],
  dir: [1, 0],
  width: 5 * text.length,
  size: 10,
  fontName: 'f',
});

test.each([
  ['choices beside each other', ['□ Mo', '□ Di', '□ Mi'], ['□ Mo', '□ Di', '□ Mi']],
  ['a box before a numbered item', ['□', '1.', 'Antrag'], ['□', '1. Antrag']],
  ['a bullet apart from its text', ['•', 'Antrag'], ['• Antrag']],
])('%s: no text stands in two lines', (_, texts, expected) => {
  // With gaps of 10, the box ends at 55, exactly 30 before "Antrag" at 85: no longer near enough,
  // so only the number joins it.
  let x = 50;
  const lines = texts.map((text) => {
    const line = lineOf(text, x);
    x += 5 * text.length + 10;
    return line;
  });
  expect(withMarkersInLine(withItemStarts(lines, [])).map(({ text }) => text)).toEqual(expected);
});
