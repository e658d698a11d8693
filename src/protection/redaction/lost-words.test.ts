import { expect, test } from 'vitest';
import type { SortedItem } from './invisible-text.ts';
import { LostWords } from './lost-words.ts';

test('a covered word whose dots are drawn by themselves is found where the file spells it whole', () => {
  const lost = new LostWords();
  const covered = (str: string, hasEOL = false) =>
    ({ item: { str, hasEOL }, fates: Array(str.length).fill('covered') }) as unknown as SortedItem;
  lost.notePage(0, [covered('¨', true), covered('Ubelh¨'), covered('or')]);
  expect(['Frau Übelhör', 'Frau Übel', 'Hör zu'].map((text) => lost.foundIn(text))).toEqual([true, false, false]);
});
