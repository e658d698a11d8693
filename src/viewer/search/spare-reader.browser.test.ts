/*
 * Checks that a read the document itself leaves unanswered is answered by a copy, and that the
 * next read goes to that copy at once.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { expect, test } from 'vitest';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { A5, makePages, openTestDocument } from '../view-fixture.tsx';
import { readWithoutWaiting } from './spare-reader.ts';

test('text is read from a copy while the engine is busy with the document itself', async () => {
  const { id, proxy } = await openTestDocument(await makePages([A5, A5]));
  const asked: PDFDocumentProxy[] = [];
  const readSecondPage = async (document: PDFDocumentProxy) => {
    asked.push(document);
    // Never settles, as with a busy engine, so the first answer can come only from the copy.
    if (document === proxy) return new Promise<string>(() => {});
    const { items } = await (await document.getPage(2)).getTextContent();
    return items.map((item) => ('str' in item ? item.str : '')).join('');
  };
  expect(await readWithoutWaiting(proxy, readSecondPage)).toBe('Seite 2');
  // The copy serves who comes next, too.
  expect(await readWithoutWaiting(proxy, readSecondPage)).toBe('Seite 2');
  // Three calls: the document once, then the copy twice.
  expect(asked).toEqual([proxy, asked[1], asked[1]]);
  documentStore.getState().remove(id);
});
