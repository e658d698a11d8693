/*
 * Checks that withoutWraps joins lines that only the box had broken, also when lines are changed,
 * added or removed.
 */
import { expect, test } from 'vitest';
import { withoutWraps } from './framed-text-boxes.ts';

const LINES = ['Hier fehlt die', 'Quelle.', 'Wer hat sie?'];
/**
 * The space after "die" is a wrap, \r a written break: wrappedLines gives true, false, false.
 */
const CONTENTS = 'Hier fehlt die Quelle.\rWer hat sie?';

test.each([
  ['Hier fehlt die\nQuelle noch.\nWer hat sie?', 'Hier fehlt die Quelle noch.\nWer hat sie?'],
  ['Hier fehlt die\nQuelle.\nWer hat sie?\nBis Freitag', 'Hier fehlt die Quelle.\nWer hat sie?\nBis Freitag'],
  ['Achtung\nHier fehlt die\nQuelle.\nWer hat sie?', 'Achtung\nHier fehlt die Quelle.\nWer hat sie?'],
  ['Wer hat sie?', 'Wer hat sie?'],
])('%j keeps only the line breaks that were written', (value, text) => {
  expect(withoutWraps(value, LINES, CONTENTS)).toBe(text);
});
