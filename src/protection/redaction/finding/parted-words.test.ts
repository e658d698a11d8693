/*
 * Checks that a name with a blank inside is taken for one word by the term search, by the names
 * under marks and by the bookmarks.
 */
import { expect, test } from 'vitest';
import type { SortedItem } from '../invisible-text.ts';
import { LostWords } from '../lost-words.ts';
import { MarkedNames } from '../marked-names.ts';
import { findSensitiveMatches } from './sensitive-matches.ts';

// A capitalised start joins only a rest in small letters, and only from six letters on: "Mei er"
// makes five, and "Wohl Leben" has a second capital.
test.each([
  ['Pfiffelmann', 'Herr Pfiff elmann, Pf iffelmann', ['Pfiff elmann', 'Pf iffelmann']],
  ['karl pfiffelmann', 'Karl Pfiff elmann', ['Karl Pfiff elmann']],
  ['Wohlleben', 'wer hier wohl leben will, Wohl Leben', []],
  ['Meier', 'Im Mei er', []],
])('"%s" of which one part is bold is found in "%s"', (term, text, matches) => {
  expect(findSensitiveMatches(text, [], [term]).map(({ match }) => match)).toEqual(matches);
});

const covered = (str: string) => [{ item: { str }, fates: Array(str.length).fill('covered') } as unknown as SortedItem];

// The gap may be in the marked name or in the text that stays.
test.each([
  ['Pfiffelmann', 'Befund Pfiff elmann liegt bei'],
  ['Pfiff elmann', 'Befund Pfiffelmann'],
])('"%s" under a mark is still readable in "%s"', async (marked, text) => {
  const names = new MarkedNames();
  names.notePage(0, covered(marked));
  const readable = await names.stillReadable(
    2,
    async () => text,
    () => '',
  );
  // Both rows give the same mask, of the 11 letters without the gap: two, seven dots, two.
  expect(readable).toEqual({ pageNumbers: [2], masked: ['Pf•••••••nn'] });
});

test('a bookmark loses the name whose parts were set apart on the page', () => {
  const lost = new LostWords();
  lost.notePage(0, covered('Pfiff elmann'));
  expect(lost.blackOut('Befund Pfiffelmann')).toBe('Befund […]');
});
