/*
 * Places letters along a circle by calculation, sends them through the closing of gaps and the
 * text index, and expects line breaks between words only.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { indexTextItems } from '../../../pdf/text/text-index.ts';
import { withoutGaps } from './placed-items.ts';

/**
 * Letters 5 points wide on a circle, as the engine gives them: each ends a line, and where the font changes, twice. Where
 * the circle is large, none does.
 */
const around = (text: string, radius: number, spacing: number) =>
  text.split('').flatMap((str, at): PageTextItem[] => {
    // The angle falls by the arc each letter takes: at radius 80 without spacing, 5 / 80 = 0.0625.
    const angle = 1.2 - (at * (5 + spacing)) / radius;
    const [cos, sin] = [10 * Math.cos(angle), 10 * Math.sin(angle)];
    const [x, y] = [(-radius * sin) / 10, (radius * cos) / 10];
    const hasEOL = radius < 300;
    const item = { str, width: 5, height: 10, transform: [cos, sin, -sin, cos, x, y], fontName: 'a' };
    // A blank is dropped but has used up its place, so only the distance tells the words apart.
    if (str === ' ') return [];
    return str === 'f' && hasEOL ? [{ ...item, str: '', width: 0, hasEOL }, item] : [{ ...item, hasEOL }];
  });

// In the last row no item ends a line, so the breaks must be added, not just kept.
test.each([
  ['', 80, 0],
  [' that are set wider', 80, 2],
  [' that are set far apart', 120, 6],
  [' on a flat curve', 500, 0],
])('words of letters along a curve%s are whole and stand apart without blanks', (_, radius, spacing) => {
  const { text } = indexTextItems(withoutGaps(around('Steffi Berg 14.03.1985', radius, spacing)));
  expect(text.trim()).toBe('Steffi\nBerg\n14.03.1985');
});

test('a word whose letters are all turned by the same angle is whole, however narrow one is', () => {
  const letters = Array.from('STADT KRUMBIEGEL', (str, at): PageTextItem => {
    const width = str === 'I' ? 3 : 8;
    const [cos, sin] = [Math.cos(1 - at * 0.14), Math.sin(1 - at * 0.14)];
    // The last two values put the middle of each letter on a radius of 90. Steps are thus about 90
    // × 0.14 = 12.6 within a word, also beside the "I", and twice that between the words.
    const transform = [
      10 * cos,
      10 * sin,
      -10 * sin,
      10 * cos,
      -90 * sin - (cos * width) / 2,
      90 * cos - (sin * width) / 2,
    ];
    return { str, width, height: 10, transform, fontName: 'a', hasEOL: true };
  });
  const { text } = indexTextItems(withoutGaps(letters.filter(({ str }) => str !== ' ')));
  expect(text.trim()).toBe('STADT\nKRUMBIEGEL');
});
