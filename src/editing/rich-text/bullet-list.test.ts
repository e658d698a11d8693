/*
 * Checks that toggling bullets changes just the touched lines, removes them only when each has
 * one, and leaves run styles alone.
 */
import { expect, test } from 'vitest';
import { toggleBullets } from './bullet-list.ts';

// Offsets count line feeds: in "eins\nzwei" the second line starts at 5, so 6 to 7 misses the
// first.
test.each([
  { name: 'both lines', text: 'eins\nzwei', range: [0, 9], result: '• eins\n• zwei' },
  { name: 'and back again', text: '• eins\n• zwei', range: [0, 13], result: 'eins\nzwei' },
  { name: 'only the second line', text: 'eins\nzwei', range: [6, 7], result: 'eins\n• zwei' },
  { name: 'only where one is missing', text: '• eins\nzwei', range: [0, 11], result: '• eins\n• zwei' },
  { name: 'an empty last line does not count', text: '• eins\n• zwei\n', range: [0, 14], result: 'eins\nzwei\n' },
  { name: 'an empty line between does', text: 'eins\n\nzwei', range: [0, 10], result: '• eins\n• \n• zwei' },
])('bullets: $name', ({ text, range: [from, to], result }) => {
  const runs = toggleBullets([{ text }], from, to);
  expect(runs).toEqual([{ text: result }]);
});

// The second bullet goes in at offset 5, inside the plain run, so the bold "ei" stays untouched.
test('runs keep their look', () => {
  const runs = [{ text: 'eins\nzw' }, { text: 'ei', bold: true }];
  expect(toggleBullets(runs, 0, 9)).toEqual([{ text: '• eins\n• zw' }, { text: 'ei', bold: true }]);
});
