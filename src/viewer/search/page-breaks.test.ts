/*
 * Checks that `findAcrossBreak` finds words running from the end of one page to the start of the
 * next, although footer and header lines stand between them.
 */
import { expect, test } from 'vitest';
import { findAcrossBreak } from './page-breaks.ts';
import { buildSearchPattern } from './search-pattern.ts';

const END = 'Das folgt aus der Aussage\ndes Zeugen Björn\nLandgericht Kiel\nSeite 1\n';
const START = '12 O 118/25\nStrauß, der ruhig sprach. Frau Grün-\nwald wohnt dort.\n';

// No hit is expected for a word that stands on one page alone, nor for one behind the form feed
// that marks typed entries.
test.each([
  [END, START, 'Zeugen Björn Strauß', ['Björn\nStrauß']],
  [END, START, 'aussage des zeugen björn strauß, der ruhig', ['Björn\nStrauß']],
  ['Frau Grün-\n', 'wald wohnt dort.', 'Grünwald', ['Grün-\nwald']],
  [END, START, 'Strauß', []],
  [END, START, 'Björn', []],
  ['Zeuge Björn\fStrauß', 'Müller', 'Björn Strauß', []],
])('in %j and %j, "%s" is found %j', (text, next, query, parts) => {
  const pattern = buildSearchPattern({ query, caseSensitive: false, wholeWord: false, regex: false });
  const hits = findAcrossBreak([text, next], 3, { pattern, reach: 2 * query.length });
  // A hit counts for the page it begins on, here 3.
  expect(hits.map(({ page }) => page)).toEqual(parts.map(() => 3));
  for (const [index, part] of parts.entries()) expect(hits[index].match).toContain(part);
});
