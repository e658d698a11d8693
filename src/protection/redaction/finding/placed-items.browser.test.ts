import { expect, test } from 'vitest';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { indexTextItems } from '../../../pdf/text/text-index.ts';
import { withoutGaps } from './placed-items.ts';

/** Letters 5 points wide on a circle, as the engine gives them: each ends a line, and where the font changes, twice. */
const around = (text: string, spacing: number) =>
  text.split('').flatMap((str, at): PageTextItem[] => {
    const angle = 1.2 - (at * (5 + spacing)) / 80;
    const [cos, sin] = [10 * Math.cos(angle), 10 * Math.sin(angle)];
    const item = { str, width: 5, height: 10, transform: [cos, sin, -sin, cos, -8 * sin, 8 * cos], fontName: 'a' };
    if (str === ' ') return [];
    return str === 'f' ? [{ ...item, str: '', width: 0, hasEOL: true }, item] : [{ ...item, hasEOL: true }];
  });

test.each([0, 1, 2])(
  'words along a curve are whole and stand apart without blanks, letters set %i points wider',
  (spacing) => {
    const { text } = indexTextItems(withoutGaps(around('Steffi Berg 14.03.1985', spacing)));
    expect(text.trim()).toBe('Steffi\nBerg\n14.03.1985');
  },
);
