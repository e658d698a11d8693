/*
 * Checks sizes and positions worked out by hand for Helvetica. Each case starts from the same low
 * field, 200 wide and 12 high, and changes only what it is about.
 */
import { StandardFonts, TextAlignment } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf } from '../../pdf/document.ts';
import { layOutLetters, layOutLine, layOutParagraph, type TextPlace } from './text-layout.ts';

async function place(change: Partial<TextPlace>): Promise<TextPlace> {
  const font = (await createPdf()).embedStandardFont(StandardFonts.Helvetica);
  const bounds = { x: 2, y: 2, width: 200, height: 12 };
  // Size 0 asks for the automatic size.
  return { font, bounds, alignment: TextAlignment.Left, fontSize: 0, ...change };
}

test('text of automatic size fills a low field, and a narrow one', async () => {
  // The height decides: 12 / 1.2 = 10. In the next case the width does, and the size ends at the
  // lower limit of 4.
  expect(layOutLine('Größe', await place({})).fontSize).toBeCloseTo(10);
  expect(layOutLine('Größe'.repeat(20), await place({})).fontSize).toBeLessThan(5);
});

test('a long text in a field of fixed size shrinks as long as it can be read', async () => {
  const fixed = await place({ fontSize: 12 });
  expect(layOutLine('Größe', fixed)).toMatchObject({ fontSize: 12, isCut: false });
  const long = layOutLine('Größe'.repeat(12), fixed);
  expect(long.isCut).toBe(false);
  // Sixty letters fit at about 5.9. Two hundred would need less than 2, so the size stops at 5 and
  // the text counts as cut.
  expect(long.fontSize).toBeLessThan(8);
  expect(layOutLine('Größe'.repeat(40), fixed)).toMatchObject({ fontSize: 5, isCut: true });
});

test('as many lines as fit are wholly inside the field', async () => {
  const bounds = { x: 2, y: 2, width: 200, height: 36 };
  const { lines } = layOutParagraph('eins\nzwei\ndrei', await place({ bounds, fontSize: 10 }));
  // The first line stands at 2 + 36 - 10 = 28, and each further one 1.2 × 10 = 12 lower.
  expect(lines.map(({ y }) => y)).toEqual([28, 16, 4]);
  // Four lines need 4.8 times the size: 38.4 at size 8 is too tall for 36, while 7.5 fits exactly.
  expect(layOutParagraph('eins\nzwei\ndrei\nvier', await place({ bounds })).fontSize).toBe(7.5);
});

test('a long word doesn’t take the text after it out of the field, and a book is laid out at once', async () => {
  const bounds = { x: 2, y: 2, width: 200, height: 60 };
  const address = 'https://example.org/'.repeat(4);
  const { lines } = layOutParagraph(`${address} und der Rest des Satzes`, await place({ bounds, fontSize: 10 }));
  expect(Math.max(...lines.map(({ width }) => width))).toBeLessThanOrEqual(200);
  expect(lines.map(({ text }) => text).join(' ')).toContain('und der Rest');
  // These 160,000 characters are wrapped again for each half step from 12 down to 4, so slow
  // wrapping would show here.
  expect(layOutParagraph('Ein langer Bericht. '.repeat(8000), await place({ bounds })).fontSize).toBe(4);
});

test.each([
  [TextAlignment.Left, 0],
  [TextAlignment.Right, 3],
])('letters in boxes of their own start where the field says: %i', async (alignment, first) => {
  const { lines } = layOutLetters('ab', 5, await place({ alignment }));
  const isIn = (box: number) => lines.filter(({ x }) => x > 2 + 40 * box && x < 2 + 40 * (box + 1)).length === 1;
  // Blanks fill the boxes before right-aligned text, so "a" is found by its code, 61 in
  // hexadecimal. With three of five boxes free, it starts beyond 2 + 40 × 3 = 122.
  expect(lines.filter(({ encoded }) => String(encoded) === '<61>')[0].x).toBeGreaterThan(2 + 40 * first);
  expect(isIn(first)).toBe(true);
});
