/*
 * Runs typed lines through `typedOptions`: a comma between digits parts entries only where no
 * other separator does, and a trailing one adds none.
 */
import { expect, test } from 'vitest';
import { typedOptions } from './typed-options.ts';

test.each([
  ['A, B; C\nD', ['A', 'B', 'C', 'D']],
  ['38,39,40', ['38', '39', '40']],
  ['Erwachsene 96,00 €, Jugend 48,00 €,', ['Erwachsene 96,00 €', 'Jugend 48,00 €']],
  ['2,5 kg; 5 kg', ['2,5 kg', '5 kg']],
])('%j', (text, options) => {
  expect(typedOptions(text)).toEqual(options);
});
