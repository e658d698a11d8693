/*
 * Runs ticked boxes through both ways in, form fields and typed letters, and compares the
 * resulting text.
 */
import { expect, test } from 'vitest';
import { withTickSigns, withTypedTicks } from './tick-signs.ts';

test('a ticked field over a printed box ticks it in the text', () => {
  const str = '☐ ja ☐ nein';
  // Each letter is 10 wide.
  const line = { str, transform: [10, 0, 0, 10, 0, 0], width: 10 * str.length, height: 10, fontName: '' };
  const boxAt = (x: number, ticked: boolean) => ({ x1: x, x2: x + 10, y1: -1, y2: 9, ticked });
  // The second box spans 50 to 60 and so takes the sixth letter, whose middle is at 55.
  const fields = [boxAt(0, false), boxAt(50, true)];
  expect(withTickSigns([line], { fields, drawn: [] }).map((item) => item.str)).toEqual(['☐ ja ☒ nein']);
});

test('an X typed over a printed box ticks it, also where the boxes come behind the words of their line', () => {
  const textAt = (str: string, x: number) => {
    return { str, transform: [10, 0, 0, 10, x, 0], width: 10 * str.length, height: 10, fontName: '' };
  };
  // The X has its middle at 76, inside the box from 70 to 80.
  const written = [textAt('   ja    nein', 0), textAt('☐', 10), textAt('☐', 70)];
  const { items, ownCount } = withTypedTicks([...written, textAt('X', 71), textAt('Anna', 200)], written.length);
  expect(items.map(({ str }) => str.replace(/ +/g, ' ').trim())).toEqual(['☐ ja ☒ nein', 'Anna']);
  // Both signs go into blanks of the words' item.
  expect(ownCount).toBe(1);
});
