import { expect, test } from 'vitest';
import { flowPageOf } from '../../flow-page.ts';
import { type LineText, lineOf } from '../text-line-fixture.ts';
import { joinStretchedLines } from './stretched-lines.ts';

test('a justified line stays one text where its last blank is a little wider than the others', () => {
  const words = ['Wer', 'übersetzt,', 'verdient', 'es,', 'gelesen', 'und', 'genannt'];
  let left = 50;
  const line = words.map((word): LineText => {
    left += word === 'genannt' ? 0.8 : 0;
    const placed: LineText = [word, left];
    left += 5 * word.length + 4.7;
    return placed;
  });
  const items = [...lineOf(700, ...line), ...lineOf(688, ['zu werden. Die Öffentlichkeit weiß wenig', 50])];
  const parts = flowPageOf({ items, boldFonts: new Set() }).flat();
  // A line taken for a table would give its rows here instead of 1.
  expect(parts.map((part) => ('kind' in part ? part.rows : part.pieces.length))).toEqual([1, 1]);
});

test('the last words of a line stay with it where kerning makes the blank before them narrower', () => {
  const pieceOf = (text: string, start: number) => {
    let left = start;
    const words = text.split(' ').map((word) => {
      // The blank shrinks from 2.5 to 1.7, more than the 0.5 allowed at size 10: wordsOfLine stops
      // before this word, and withNearWords must fetch it and "mit".
      if (word === 'Anstrich') left -= 0.8;
      const placed = { text: word, left, right: left + 5 * word.length };
      left = placed.right + 2.5;
      return placed;
    });
    return { text, words, left: start, right: left - 2.5, size: 10, bold: false };
  };
  const rowOf = (baseline: number, ...pieces: ReturnType<typeof pieceOf>[]) => {
    const [{ left }, { right }] = [pieces[0], pieces[pieces.length - 1]];
    return { pieces, baseline, left, right, size: 10 };
  };
  const text = 'Decken weiß streichen, zweimaliger Anstrich mit';
  const numbers = [pieceOf('42,00', 360), pieceOf('411,60', 420)];
  // "Farbe" has a capital, so it counts as going on only because the row above holds two numbers
  // or more.
  const rows = [rowOf(688, pieceOf('2', 50), pieceOf(text, 80), ...numbers), rowOf(676, pieceOf('Farbe', 80))];
  const [row] = joinStretchedLines(rows);
  expect('pieces' in row && row.pieces.map((piece) => piece.text)).toEqual(['2', text, '42,00', '411,60']);
});
