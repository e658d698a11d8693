/*
 * Checks the minute before and the hour itself where the greeting changes: at 5, 11 and 18 local
 * time.
 */
import { expect, test } from 'vitest';
import { chooseGreeting } from './home.ts';

test.each([
  ['04:59', 'Guten Abend'],
  ['05:00', 'Guten Morgen'],
  ['10:59', 'Guten Morgen'],
  ['11:00', 'Guten Tag'],
  ['17:59', 'Guten Tag'],
  ['18:00', 'Guten Abend'],
])('at %s it says %s', (time, greeting) => {
  expect(chooseGreeting(new Date(`2026-03-01T${time}:00`))).toBe(greeting);
});
