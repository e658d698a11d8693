import { expect, test } from 'vitest';
import { findInJoinedWords } from './joined-words.ts';

test.each([
  ['Erfurt', 'in ErfurtGröße 4', 'in Erfurt Größe 4', ['Erfurt']],
  ['Anna Wolf', 'FrauAnnaWolfwohnt', 'Frau Anna Wolf wohnt', ['AnnaWolf']],
  ['Anna Wolf', 'Frau Anna Wolfwohnt in Wolfsburg', 'Frau Anna Wolf wohnt in Wolfsburg', ['Anna Wolf']],
  ['Wolf', 'HerrWolfsberger', 'Herr Wolfsberger', []],
  ['Java', 'JavaScript', 'JavaScript, Java Script', []],
  ['Muster', 'MustersHaus', 'M u s t e r s H a u s', []],
])('"%s" in "%s", written as "%s"', (term, text, written, expected) => {
  const found = findInJoinedWords(text, [term], () => written);
  expect(found.map(({ start, end }) => text.slice(start, end))).toEqual(expected);
});
