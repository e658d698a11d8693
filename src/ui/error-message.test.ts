/*
 * Checks that `errorMessage` passes on the text of a plain `Error`, while platform errors and a
 * thrown `undefined` give the general sentence.
 */
import { expect, test } from 'vitest';
import { errorMessage } from './error-message.ts';

test.each([
  [new Error('Die Seite fehlt.'), 'Die Seite fehlt.'],
  [new TypeError('Parent.ascend is not a function'), 'Das hat nicht geklappt.'],
  [new DOMException('The quota has been exceeded.', 'QuotaExceededError'), 'Das hat nicht geklappt.'],
  [undefined, 'Das hat nicht geklappt.'],
])('people read sentences that are meant for them: %s', (error, shown) => {
  expect(errorMessage(error)).toBe(shown);
});
