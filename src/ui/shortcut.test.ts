/*
 * Tests both uses of a written combination: the label a person reads and the match with a key
 * press. The last argument names the platform outright, so the results don't depend on the machine
 * that runs the tests.
 */
import { expect, test } from 'vitest';
import { formatShortcut, matchesShortcut } from './shortcut.ts';

// The plus sign separates the parts, which is why the key itself is written "Plus". Apple labels
// join without a separator: "Strg+Plus" gives "⌘+".
test.each([
  ['Strg+Umschalt+Z', 'Strg+Umschalt+Z', '⌘⇧Z'],
  ['Strg+Plus', 'Strg++', '⌘+'],
  ['Strg+Minus', 'Strg+−', '⌘−'],
  ['Bild_ab', 'Bild ab', 'Bild ab'],
  ['F3', 'F3', 'F3'],
])('%s is shown as %s, on Apple devices as %s', (combination, label, appleLabel) => {
  expect(formatShortcut(combination, false)).toBe(label);
  expect(formatShortcut(combination, true)).toBe(appleLabel);
});

/**
 * Each letter in "held" sets one modifier flag, so "cs" means Control and Shift.
 */
const press = (key: string, held: string) => ({
  key,
  ctrlKey: held.includes('c'),
  metaKey: held.includes('m'),
  altKey: held.includes('a'),
  shiftKey: held.includes('s'),
});

// Held keys: c Control, s Shift, a Alt, m Command.
test.each([
  ['Strg+Z', 'z', 'c', true],
  ['Strg+Z', 'Z', 'cs', false],
  ['Strg+Z', 'z', '', false],
  ['Strg+Z', 'z', 'ca', false],
  ['Strg+Umschalt+Z', 'Z', 'cs', true],
  ['Strg+Umschalt+Z', 'z', 'c', false],
  ['Strg+Plus', '+', 'c', true],
  ['Strg+Plus', '=', 'c', true],
  ['Strg+Plus', '*', 'cs', false],
  ['Strg+Umschalt+Plus', '*', 'cs', true],
  ['Strg+Umschalt+Plus', '+', 'cs', true],
  ['Strg+Umschalt+Plus', '+', 'c', false],
  ['Strg+Minus', '-', 'c', true],
  ['Strg+Minus', '_', 'cs', false],
  ['Strg+Umschalt+Minus', '_', 'cs', true],
  ['Strg+/', '/', 'cs', true],
  ['Strg+/', '/', 'c', true],
  ['Strg+1', '1', 'c', true],
  ['Strg+1', '!', 'cs', false],
  ['Bild_ab', 'PageDown', '', true],
  ['Bild_ab', 'PageDown', 's', false],
  ['Leertaste', ' ', '', true],
  ['Leertaste', ' ', 's', false],
])('%s and the key "%s" with "%s" held: %s', (combination, key, held, fits) => {
  // Signs are judged by what the key gives: "/" fits "Strg+/" with or without Shift. Letters and
  // digits need the exact Shift state, so "Z" with Shift doesn't fit "Strg+Z".
  expect(matchesShortcut(press(key, held), combination, false)).toBe(fits);
});

test('on Apple devices Command takes the place of Control', () => {
  expect(matchesShortcut(press('z', 'm'), 'Strg+Z', true)).toBe(true);
  // Control leaves metaKey false while "Strg" asks for it, so the press doesn't fit.
  expect(matchesShortcut(press('z', 'c'), 'Strg+Z', true)).toBe(false);
});
