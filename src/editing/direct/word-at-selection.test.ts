/*
 * Checks how words are found in plain strings: around an offset, again after the text has changed,
 * and within text that was added to a page. No page is drawn, as the tested functions take strings
 * and offsets and return ranges or nothing.
 */
import { expect, test } from 'vitest';
import { nearestWord, wordAfterEdit, wordAround, wordInOwnText } from './word-at-selection.ts';

test.each([
  'kostet |0,32| €',
  'zusammen |1.234,56|, bitte',
  'ab |12.03.2026|. Dann',
  'um |8:30| Uhr',
  'an |info@beispiel-firma.de|.',
  'die |Soll-Ist-Analyse| von',
  "so |geht's| nicht",
  'der |3|. Mai',
  'die |Tagessuppe|¹ mit Brot',
  'auf |20m²| Fläche',
])('a double-click anywhere in the word selects it whole: %s', (marked) => {
  // The bars frame the expected word and are gone from the tested text, so the length of what
  // precedes the first bar is the word's start.
  const [before, word] = marked.split('|');
  const text = marked.replaceAll('|', '');
  // Runs up to and including the word's length, because a caret right behind the last letter still
  // belongs to the word.
  for (let at = 0; at <= word.length; at++)
    expect(wordAround(text, before.length + at)).toEqual([before.length, before.length + word.length]);
});

// Offset 12 lies just before "Planung", yet the result is the "Plan" at 4: it is 8 away, the one
// at 26 is 14 away.
test('a pressed word is found again where the text has moved, and never within another one', () => {
  const text = 'Der Plan der Planung: ein Plan';
  expect([0, 12, 29].map((offset) => nearestWord(text, 'Plan', offset))).toEqual([
    [4, 8],
    [4, 8],
    [26, 30],
  ]);
  expect(nearestWord(text, 'Pla', 0)).toBeNull();
});

test.each([
  ['besuchen', 'besuchen'],
  ['Sie', 'Sie'],
  ['an', 'an'],
  ['mail@a.de', undefined],
])('“%s”, pressed while another word is being changed, is meant where it stands then', (pressed, found) => {
  // The new address is 7 letters longer, so "besuchen" moves from 27 to 34, while "an" in front of
  // the change keeps its place.
  const before = 'Schreibt an mail@a.de oder besuchen Sie mich';
  const after = 'Schreibt an post@beispiel.de oder besuchen Sie mich';
  const start = before.indexOf(pressed);
  const place = wordAfterEdit(before, after, [start, start + pressed.length]);
  expect(place ? after.slice(...place) : undefined).toBe(found);
});

test('there is no word between two blanks', () => {
  expect(wordAround('a  b', 2)).toBeNull();
});

test.each([
  ['Bitte bis Freitag\nzum Rathaus bringen', 'zum Rathaus bringen', 6, 'Rathaus'],
  ['Anna Müller', 'Anna Müller', 6, undefined],
  ['so und so und so', 'so', 1, undefined],
  ['Preis: 12 € im Monat', 'Preis: 12 € im Monat', 11, '€'],
  ['Preis:  12 € im Monat', 'Preis:  12 € im Monat', 7, ''],
])('a double-click in a longer added text means its word: %s', (text, shown, offset, word) => {
  // Line breaks don't count in the range: "Rathaus" starts at 22 in the text but at 21 here, hence
  // their removal before slicing.
  const range = wordInOwnText(text, shown, offset);
  expect(range && text.replaceAll('\n', '').slice(...range)).toBe(word);
});
