/*
 * Feeds fresh `LostWords` instances covered or kept text, through `notePage` with a fate per
 * letter or `noteText` as plain strings, and checks what they recognise in other texts.
 */
import { expect, test } from 'vitest';
import type { SortedItem } from './invisible-text.ts';
import { LostWords } from './lost-words.ts';

test('a covered word whose dots are drawn by themselves is found where the file spells it whole', () => {
  const lost = new LostWords();
  const covered = (str: string, hasEOL = false) =>
    ({ item: { str, hasEOL }, fates: Array(str.length).fill('covered') }) as unknown as SortedItem;
  // The first "¨" joins the "U" across the line break, so all three items make one lost word.
  lost.notePage(0, [covered('¨', true), covered('Ubelh¨'), covered('or')]);
  expect(['Frau Übelhör', 'Frau Übel', 'Hör zu'].map((text) => lost.foundIn(text))).toEqual([true, false, false]);
});

test('a short word counts inside a longer one no sooner because it is spelled without its umlaut', () => {
  const lost = new LostWords();
  // "köln" has four letters where SHORTEST_PART asks for five; "koeln" doesn't help, as the length
  // is taken before respelling.
  lost.noteText('Köln, Müller');
  const texts = ['a.example/koeln', 'a.example/koelner-dom', 'a.example/muellers'];
  expect(texts.map((text) => lost.foundIn(text))).toEqual([true, false, true]);
});

test('the number of an account is lost with its IBAN', () => {
  const lost = new LostWords();
  lost.noteText('DE89 3704 0044 0532 0130 00');
  // Without its zeros this account is 7, too short to be noted, so "Seite 7" stays.
  lost.noteText('DE02 3704 0044 0000 0000 07');
  expect(lost.blackOut('Kto 532013000, BLZ 37040044, Seite 7')).toBe('Kto […], BLZ 37040044, Seite 7');
});

test('a full name is lost where only other people carry its parts', () => {
  const lost = new LostWords();
  const line = (str: string, fate: string) =>
    ({ item: { str, hasEOL: true }, fates: Array(str.length).fill(fate) }) as unknown as SortedItem;
  // Müller and Thomas both stand in the kept line, but not side by side, so only their pair is
  // lost. The hyphen makes Berg-Wolf count as a pair though Berg is lost already.
  lost.notePage(0, [
    line('Thomas Müller', 'covered'),
    line('Akte Berg-Wolf', 'covered'),
    line('Befund für Frau Müller und Thomas Klein, Klinik Nord, Herr Wolf, Akte 7', 'kept'),
  ]);
  const texts = [
    'Befund Müller, Thomas',
    'akten/thomas_mueller',
    'Frau Müller',
    'Thomas Klein',
    'Klinik Nord',
    'Akte Berg-Wolf',
  ];
  expect(texts.map((text) => lost.blackOut(text))).toEqual([
    ...['Befund […], […]', 'akten/[…]_[…]'],
    ...texts.slice(2, -1),
    'Akte […]-[…]',
  ]);
});

test('neither the currency of a lost amount nor a group of its digits is a secret', () => {
  const lost = new LostWords();
  // "200" lies inside the grouped amount and "eur" is in COMMON, so neither is noted.
  lost.noteText('Miete 1.200,00 EUR');
  expect(['200', 'Betrag in EUR', 'Rate 1200 EUR', '1.200,00'].map((text) => lost.foundIn(text))).toEqual([
    ...[false, false],
    ...[true, true],
  ]);
});
