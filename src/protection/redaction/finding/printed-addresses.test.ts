/*
 * Searches names in coded addresses and expects the stretch of the original text, codes included.
 */
import { expect, test } from 'vitest';
import { findInAddresses } from './printed-addresses.ts';

test.each([
  ['Weißenburger Straße', 'Karte: https://k.example/Wei%C3%9Fenburger-Stra%C3%9Fe-7', 'Wei%C3%9Fenburger-Stra%C3%9Fe'],
  ['Jörg Müller', 'www.x.example/?wer=J%F6rg+M%FCller&nr=2', 'J%F6rg+M%FCller'],
  ['Anna Berg', 'anna.berg@x.example, Anna%20Berg', 'Anna%20Berg|anna.berg'],
  ['Krause', 'https://x.example/%C3%BCber/krau\nse/', 'krau\nse'],
  ['Anna Berg', 'Anna-Berg-Weg, 20 % Anna. Berg', ''],
])('"%s" in "%s"', (term, text, expected) => {
  // Raw text and text with blanks for separators are both searched, so one place may come twice.
  const found = findInAddresses(text, [term]).map(({ match }) => match);
  expect([...new Set(found)].join('|')).toBe(expected);
});
