/*
 * Runs wrapText on short texts and compares the complete list of lines for each.
 */
import { expect, test } from 'vitest';
import { wrapText } from './wrap-text.ts';

/**
 * Each UTF-16 unit counts 1, so a width of 6 cuts 'Donaudampfschiff' after 'Donaud'.
 */
const measure = (text: string) => text.length;

test.each([
  ['ein Satz mit Wörtern', 8, ['ein Satz', 'mit', 'Wörtern']],
  ['erste\r\n\rdritte', 20, ['erste', '', 'dritte']],
  ['', 5, ['']],
  ['Donaudampfschiff fährt', 6, ['Donaud', 'ampfsc', 'hiff', 'fährt']],
  ['der Donaudampfer', 6, ['der', 'Donaud', 'ampfer']],
  ['a\tb', 10, ['a    b']],
  ['WW', 0.5, ['W', 'W']],
])('%j in %d', (text, width, lines) => {
  expect(wrapText(text, measure, width)).toEqual(lines);
});
