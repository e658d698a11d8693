import { expect, test } from 'vitest';
import { withTickSigns } from './tick-signs.ts';

test('a ticked field over a printed box ticks it in the text', () => {
  const str = '☐ ja ☐ nein';
  // Each letter is 10 wide.
  const line = { str, transform: [10, 0, 0, 10, 0, 0], width: 10 * str.length, height: 10, fontName: '' };
  const boxAt = (x: number, ticked: boolean) => ({ x1: x, x2: x + 10, y1: -1, y2: 9, ticked });
  const fields = [boxAt(0, false), boxAt(50, true)];
  expect(withTickSigns([line], { fields, drawn: [] }).map((item) => item.str)).toEqual(['☐ ja ☒ nein']);
});
