import { expect, test } from 'vitest';
import { searchStatus, unreadNames } from './search-status.ts';
import { type SearchResult, searchStore } from './search-store.ts';

const NONE_MARKED = { current: 0, total: 0 };
const result = (
  name: string,
  pages: number[],
  unread: SearchResult['unread'] = [],
  textless: number[] = [],
): SearchResult => ({
  docId: name,
  name,
  hits: pages.map((page, index) => ({ page, index, match: 'x', before: '', after: '' })),
  unread,
  textless,
});
const inFolder = (unreadable: number) => ({
  scope: 'folder' as const,
  files: { done: 1200, total: 3000, unreadable },
});

test.each([
  [{ running: true, scanned: 1250 }, 'Durchsucht 1.250 Seiten …'],
  [{ running: true, ...inFolder(0) }, 'Durchsucht 1.200 von 3.000 Dateien …'],
  [{ results: [result('a', [])] }, 'Keine Treffer.'],
  [{ results: [result('a', [2])] }, '1 Treffer auf 1 Seite, 1 von 4 markiert'],
  [{ results: [result('a', [2, 2, 3])], regex: true }, '3 Treffer auf 2 Seiten'],
  [{ results: [result('a', Array(1000).fill(1))], regex: true }, '1.000+ Treffer auf 1 Seite'],
  [{ results: [result('a', [], [3])] }, 'Keine Treffer. Eine Seite ließ sich nicht lesen.'],
  [{ results: [result('a', [], 'all')], ...inFolder(3) }, 'Keine Treffer. 3 Dateien ließen sich nicht lesen.'],
  [
    { results: [result('a', [], [], [1])] },
    'Keine Treffer. Eine Seite ohne Text, etwa ein Scan, wird erst nach der Texterkennung durchsucht.',
  ],
  [
    { results: [result('a', [1], [], [2, 3])], regex: true },
    '1 Treffer auf 1 Seite. 2 Seiten ohne Text, etwa Scans, werden erst nach der Texterkennung durchsucht.',
  ],
  [
    { results: [result('a', [1]), result('b', [1]), result('c', [], 'all')], ...inFolder(1) },
    '2 Treffer auf 2 Seiten in 2 Dateien. Eine Datei ließ sich nicht lesen.',
  ],
])('%o', (state, expected) => {
  const whole = { ...searchStore.getInitialState(), query: 'x', ...state };
  expect(searchStatus(whole, { current: 1, total: 4 })).toBe(expected);
});

test('an error goes before everything, and without a query there is nothing to say', () => {
  const state = searchStore.getInitialState();
  expect(searchStatus({ ...state, running: true, error: 'Ungültig.' }, NONE_MARKED)).toBe('Ungültig.');
  expect(searchStatus({ ...state, results: [] }, NONE_MARKED)).toBe('');
});

test('what was not read is named', () => {
  expect(unreadNames([result('a.pdf', [], 'all'), result('b.pdf', [1], [2, 7])])).toEqual([
    'a.pdf',
    'b.pdf, Seite 2',
    'b.pdf, Seite 7',
  ]);
});
