/*
 * Runs words of a slightly tilted line, each ended by a break, through the text index and checks
 * which breaks become blanks.
 */
import { expect, test } from 'vitest';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { indexTextItems } from '../../../pdf/text/text-index.ts';
import { onSlantedLines } from './slanted-lines.ts';

test('the words of a line that climbs are joined again, but not two lines or columns', () => {
  const word = (str: string, x: number, y: number): PageTextItem =>
    ({ str, width: 5 * str.length, transform: [9.99, -0.2, 0.2, 9.99, x, y], hasEOL: true }) as PageTextItem;
  // Gaps of about 6, 6 and 43 points at size 10: only those under 14 are bridged.
  const items = [
    ...[word('0171', 100, 100), word('234', 126, 99.5), word('56', 147, 99), word('12,50', 200, 98)],
    word('Ulm', 100, 88),
  ];
  expect(onSlantedLines(indexTextItems(items)).text).toBe('0171 234 56\n12,50\nUlm\n');
});
