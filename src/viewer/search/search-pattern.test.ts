import { expect, test } from 'vitest';
import { findHits } from './find-hits.ts';
import { buildSearchPattern, type SearchOptions } from './search-pattern.ts';

const matches = (text: string, query: string, options: Partial<SearchOptions> = {}) =>
  findHits(
    text,
    1,
    buildSearchPattern({ query, caseSensitive: false, wholeWord: false, regex: false, ...options }),
  ).map(({ match }) => match);

test.each<[string, string, Partial<SearchOptions>, string[]]>([
  ['a.b axb', 'a.b', {}, ['a.b']],
  ['a.b axb', 'a.b', { regex: true }, ['a.b', 'axb']],
  ['§ 3 (1) – [x] 5 % A-1/2 c:\\d', '(1) – [x] 5 % A-1/2 c:\\d', {}, ['(1) – [x] 5 % A-1/2 c:\\d']],
  ['gute\nReise', 'gute  reise', {}, ['gute\nReise']],
  ['Maß Maße (Maß) Maß_1 Maßes', 'maß', { wholeWord: true }, ['Maß', 'Maß']],
  ['Amt Amtä Rathausamt', 'Amt', { wholeWord: true, caseSensitive: true }, ['Amt']],
  ['Kun-\nden mit den', 'den', { wholeWord: true }, ['den']],
  ['ab abc', 'ab|abc', { wholeWord: true, regex: true }, ['ab', 'abc']],
  ['Pﬂicht oﬀiziell oﬃziell', 'flicht', {}, ['ﬂicht']],
  ['Pﬂicht oﬀiziell oﬃziell', 'offiziell', {}, ['oﬀiziell', 'oﬃziell']],
  ['Kündi-\ngung Kündi\u00ADgung Kündi-gung', 'Kündigung', {}, ['Kündi-\ngung', 'Kündi\u00ADgung']],
  ['E-\nRechnung, E\u2010Rechnung, ERechnung', 'E-Rechnung', {}, ['E-\nRechnung', 'E\u2010Rechnung']],
  ['„Geht’s?“ "Geht\'s?"', '"Geht\'s?"', {}, ['„Geht’s?“', '"Geht\'s?"']],
  ['finden ﬁnden', 'ﬁnden', {}, ['finden', 'ﬁnden']],
  ['HAUPTSTRASSE Hauptstraße Hauptstrasse', 'hauptstraße', {}, ['HAUPTSTRASSE', 'Hauptstraße', 'Hauptstrasse']],
  ['HAUPTSTRASSE Hauptstraße', 'HAUPTSTRASSE', {}, ['HAUPTSTRASSE', 'Hauptstraße']],
  ['STRASSE Straße Strasse', 'Straße', { caseSensitive: true }, ['Straße']],
  ['Mu\u0308ller', 'müller', { wholeWord: true }, ['Mu\u0308ller']],
  ['M¨uller, ¨\nUbel, Caf´e', 'müller', { wholeWord: true }, ['M¨uller']],
  ['M¨uller, ¨\nUbel, Caf´e', 'übel', {}, ['¨\nUbel']],
  ['Yıldız YILDIZ Yildiz', 'yıldız', {}, ['Yıldız', 'YILDIZ', 'Yildiz']],
  ['Yıldız YILDIZ İnci', 'YILDIZ', { wholeWord: true }, ['Yıldız', 'YILDIZ']],
  ['İnci inci', 'inci', {}, ['İnci', 'inci']],
  ['Yıldız YILDIZ Yildiz', 'Yıldız', { caseSensitive: true }, ['Yıldız']],
  ['x1', '\\d*', { regex: true }, ['1']],
])('in "%s" the query "%s" (%o) finds %o', (text, query, options, expected) => {
  expect(matches(text, query, options)).toEqual(expected);
});

test.each([{ query: '(a' }, { query: 'a)(b', wholeWord: true }])('$query is refused with a sentence', (options) => {
  expect(() => matches('', options.query, { regex: true, ...options })).toThrow(
    /^Der reguläre Ausdruck ist ungültig: /,
  );
});

test('a hit carries what stands around it on one line, and a limit ends the search', () => {
  const text = `${'vorher '.repeat(9)}\nDatum:\n  heute ${'danach '.repeat(12)}`;
  const [hit] = findHits(text, 7, /heute/g);
  expect(hit).toEqual({
    page: 7,
    index: text.indexOf('heute'),
    match: 'heute',
    before: 'r vorher vorher vorher vorher Datum: ',
    after: ` ${'danach '.repeat(8)}dan`,
  });
  expect(findHits('aaaa', 1, /a/g, 3)).toHaveLength(3);
  expect(findHits('aaaa', 1, /a/g, 0)).toEqual([]);
});
