import { expect, test } from 'vitest';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { A5, makePages } from '../view-fixture.tsx';
import { loadReadingPages, type ReadingPage } from './reading-pages.ts';

test('a damaged page is named, and the text goes on after it', async () => {
  const proxy = await openRenderDocument(await makePages([A5, A5, A5]));
  const getPage = proxy.getPage.bind(proxy);
  proxy.getPage = (page) => (page === 2 ? Promise.reject(new Error('damaged')) : getPage(page));
  let shown: ReadingPage[] = [];
  await loadReadingPages(proxy, new AbortController().signal, (pages) => {
    shown = pages;
  });
  expect(shown.map(({ blocks, damaged }) => [blocks[0]?.text, damaged])).toEqual([
    ['Seite 1', false],
    [undefined, true],
    ['Seite 3', false],
  ]);
});
