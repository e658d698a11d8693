/*
 * Follows struck words from the page to the blocks made of it: `struckRows` finds them by strokes
 * over items, and `withStruckWords` finds them again in the texts by their letters. `struckPieces`
 * makes the marks visible, here as brackets. Further cases cover words that can't be placed and
 * strokes that strike nothing.
 */
import { expect, test } from 'vitest';
import type { FlowBlock } from './flow-text.ts';
import { struckPieces, struckRows, withStruckWords } from './struck-rows.ts';

/**
 * Each letter is half the text size wide, 5 at size 10, which `strike` relies on to turn letters
 * into coordinates.
 */
const item = (str: string, x: number, y: number, size = 10) => ({
  ...{ str, width: 0.5 * size * str.length, height: size, fontName: 'f' },
  transform: [size, 0, 0, size, x, y],
  letterStops: Array.from({ length: str.length + 1 }, (_, index) => index / str.length),
});
/** Through `count` letters of text that begins at `x`, from the letter `from` on. */
const strike = (x: number, y: number, from: number, count: number) => ({
  ...{ x1: x + 5 * from, x2: x + 5 * (from + count) },
  ...{ y1: y + 2.6, y2: y + 3 },
});
const shownIn = (blocks: readonly FlowBlock[]) =>
  blocks
    .flatMap((block) => (block.kind === 'table' ? block.rows.flat() : block.text))
    .map((text) =>
      struckPieces(text)
        .map((piece) => (piece.isStruck ? `[${piece.text}]` : piece.text))
        .join(''),
    );

const paragraph = (text: string): FlowBlock => ({ kind: 'paragraph', text });

test('struck words stay struck where lines became paragraphs and rows became tables', () => {
  const items = [
    ...[item('Er darf nicht rauchen, nicht im Haus be-', 50, 700), item('stimmt, und nicht am Gleis 6.', 50, 688)],
    ...[item('Tisch', 50, 650), item('120 € 90 €', 200, 650), item('Bank', 50, 638), item('120 €', 200, 638)],
  ];
  // Letters 23 to 39 of the first line are "nicht im Haus be-", and the next stroke goes on with
  // "stimmt". Letter 27 of the second line is the 6.
  const strokes = [
    ...[strike(50, 700, 23, 17), strike(50, 688, 0, 6), strike(50, 688, 27, 1)],
    // Drawn word by word.
    ...[strike(200, 650, 0, 3), strike(200, 650, 3, 1), strike(200, 650, 4, 1)],
  ];
  const blocks: FlowBlock[] = [
    paragraph('Er darf nicht rauchen, nicht im Haus bestimmt, und nicht am Gleis 6.'),
    {
      kind: 'table',
      headerRows: 0,
      rows: [
        ['Tisch', '120 € 90 €'],
        ['Bank', '120 €'],
      ],
    },
  ];
  const missed: string[] = [];
  // Hyphens and blanks don't count in the comparison, so both halves of "bestimmt" are found,
  // though each row ends or starts inside a word: with 32 and 24 letters they are long enough for
  // that. The two marks touch and become one. The price is found by its whole row, "Tisch120€90€",
  // so the same price behind "Bank" stays as it is.
  const marked = withStruckWords(blocks, struckRows(items, strokes), (text) => missed.push(text));
  expect(shownIn(marked)).toEqual([
    'Er darf nicht rauchen, [nicht im Haus bestimmt], und nicht am Gleis [6].',
    ...['Tisch', '[120 €] 90 €', 'Bank', '120 €'],
  ]);
  expect(missed).toEqual([]);
});

test('words that can not be told from others are named, and none is struck instead', () => {
  const missed: string[] = [];
  // One struck row faces two equal paragraphs. The numbers differ, for the whole row and again for
  // its only stretch, so the word goes to `note` once and nothing is marked.
  const rows = struckRows([item('nein', 50, 700)], [strike(50, 700, 0, 4)]);
  const blocks = [paragraph('nein'), paragraph('nein')];
  expect(shownIn(withStruckWords(blocks, rows, (text) => missed.push(text)))).toEqual(['nein', 'nein']);
  expect(missed).toEqual(['nein']);
});

test('the lines of a drawn euro sign strike nothing', () => {
  expect(struckRows([item('90', 50, 700), item('€', 65, 700)], [strike(65, 700, 0, 1)])).toEqual([]);
});

test('an underline strikes no lowered figure', () => {
  const items = [item('CO', 50, 700), item('2', 60, 698, 6), item('CO', 50, 680), item('2', 60, 680)];
  // Seen from the lowered figure, the line is 1.6 to 2 above the baseline at size 6, about as high
  // in proportion as a real strike. But it ends at 700, the baseline of the letters before it. The
  // figure in the second row stands on the common baseline, and a line through it counts.
  const under = { x1: 60, x2: 63, y1: 699.6, y2: 700 };
  expect(struckRows(items, [under])).toEqual([]);
  expect(struckRows(items, [strike(60, 680, 0, 1)])).toHaveLength(1);
});
