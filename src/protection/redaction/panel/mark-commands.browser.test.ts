/*
 * Runs the marking commands on real documents in the store and reads the marks back with
 * `redactionMarksOf`. One test carries an unfinished edit over to a second document, the other
 * marks a selection across three pages.
 */
import { afterEach, expect, test } from 'vitest';
import { numberedPages } from '../../../pages/pages-fixture.ts';
import { savePdf } from '../../../pdf/document.ts';
import type { Quad } from '../../../pdf/geometry/quad.ts';
import { pageTextItems } from '../../../pdf/text/page-text-items.ts';
import { closedDrafts } from '../../../workspace/documents/closed-drafts.ts';
import { documentStore, getDocument } from '../../../workspace/documents/document-store.ts';
import { reopenDrafts, writeDrafts } from '../../../workspace/documents/open-drafts.ts';
import { openDocumentBytes } from '../../../workspace/files/open-document.ts';
import { markPlaces, markSelection, redactionMarksOf } from './mark-commands.ts';

// The store outlives a test, so its documents are removed before the next one.
afterEach(() => documentStore.setState({ docs: [], active: null }));

test('a mark whose edit a crash has ended is set again where the letters stand', async () => {
  const bytes = await savePdf(await numberedPages(2));
  // The same file opened twice: the first document is the one whose edit gets cut off, the second
  // stands for it after the restart.
  const [id, again] = [await openDocumentBytes('Akte.pdf', bytes), await openDocumentBytes('Akte.pdf', bytes)];
  const rect: [number, number, number, number] = [20, 30, 80, 60];
  // Not awaited, since the draft is only kept while the edit is being written.
  const marking = markPlaces(id!, 'Text markieren', Promise.resolve([{ page: 2, rect }]), { reason: 'Datenschutz' });
  await expect.poll(() => closedDrafts(id!, 0)).toHaveLength(1);
  // The clone stands for a stored copy: the record has to be plain data, without functions or
  // promises.
  reopenDrafts(again!, {}, structuredClone(closedDrafts(id!, 0)));
  await Promise.all([marking, writeDrafts(again!)]);
  const { rows } = await redactionMarksOf(getDocument(again!)!);
  expect(rows).toMatchObject([{ pageNumber: 2, reason: 'Datenschutz', rect }]);
});

test('a page that a selection runs over without having been drawn is marked whole', async () => {
  const doc = await numberedPages(3);
  doc.getPage(1).drawText('Käthe Groß', { x: 50, y: 150 });
  const id = (await openDocumentBytes('Akte.pdf', await savePdf(doc)))!;
  const line: Quad = [20, 60, 80, 60, 20, 30, 80, 30];
  // Empty quads stand for the page that was never drawn, which has no letters to select.
  const parts = [1, 2, 3].map((page) => ({ page, quads: page === 2 ? [] : [line] }));
  await markSelection(id, 'Text markieren', parts, { reason: '' });
  const { proxy } = getDocument(id)!;
  const [{ transform, width }] = await pageTextItems(await proxy.getPage(2));
  const { rows } = await redactionMarksOf(getDocument(id)!);
  expect(rows.map(({ pageNumber }) => pageNumber)).toEqual([1, 2, 3]);
  // The mark has to enclose the first text item from its start to its end. `y` is the baseline, so
  // the top must lie truly above it.
  const [left, bottom, right, top] = rows[1].rect;
  const [x, y] = transform.slice(4);
  expect([left <= x, bottom <= y, right >= x + width, top > y]).toEqual(Array(4).fill(true));
});
