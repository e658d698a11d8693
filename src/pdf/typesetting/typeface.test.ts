/*
 * Compares the codes and widths that `Typeface` puts together digit by digit with those the font
 * gives for the whole number.
 */
import { expect, test } from 'vitest';
import { createPdf } from '../document.ts';
import { embedAppFont } from '../fonts/app-font.ts';
import { Typeface } from './typeface.ts';

test.each(['regular', 'semibold'] as const)(
  'numbers put together digit by digit look as the %s font shapes them',
  async (weight) => {
    const font = await embedAppFont(await createPdf(), weight);
    const face = new Typeface(font);
    const digits = Array.from('0123456789.,');
    // Each of the 144 pairs stands between a 4 and a 7, so kerning or a substitution between two
    // neighbours would show.
    const numbers = ['1.234,50', '111', '0,00', ...digits.flatMap((one) => digits.map((other) => `4${one}${other}7`))];
    for (const text of numbers) {
      expect(face.encode(text), text).toBe(font.encodeText(text).asString());
      expect(face.width(text), text).toBeCloseTo(font.widthOfTextAtSize(text, 1), 9);
    }
  },
);
