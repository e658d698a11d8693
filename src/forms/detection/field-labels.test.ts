import { expect, test } from 'vitest';
import { cleanLabel } from './field-labels.ts';

test.each([
  [' Name: ____', 'Name'],
  ['Ort, Datum ……', 'Ort, Datum ……'],
  ['(Klasse ', 'Klasse'],
  ['Telefon (privat)', 'Telefon (privat)'],
  [' € Fällig am: ', 'Fällig am'],
  // A search that begins anew at each sign would take minutes.
  [`${'_'.repeat(400_000)}x`, `${'_'.repeat(400_000)}x`],
])('the label without what fills the line', (text, label) => {
  const start = performance.now();
  expect(cleanLabel(text) === label).toBe(true);
  expect(performance.now() - start).toBeLessThan(10_000);
});
