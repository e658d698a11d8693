/*
 * Checks that a drawing on a page listed twice in the page tree lands on the first listing alone.
 * The file is built with the double entry, parted, drawn on through takeUpDrawing and then read
 * back page by page.
 */
import { PDFName, PDFNumber } from '@cantoo/pdf-lib';
import { AnnotationEditorType } from 'pdfjs-dist';
import { expect, test } from 'vitest';
import { openRenderDocument } from '../../../pdf/render-document.ts';
import { A5, makePages, openTestDocument } from '../../../viewer/view-fixture.tsx';
import { getDocument } from '../../../workspace/documents/document-store.ts';
import { currentBytes, takeUpDrawing } from '../../../workspace/documents/edit-document.ts';
import { partListedPages } from './part-listed-pages.ts';

test('a stroke on a page that the file lists twice stands on that one alone', async () => {
  const bytes = await makePages([A5], ({ catalog }) => {
    const tree = catalog.Pages();
    // The same reference a second time, so both entries are one page object. Count has to follow,
    // or the tree would still claim one page.
    tree.Kids().push(tree.Kids().get(0));
    tree.set(PDFName.of('Count'), PDFNumber.of(2));
  });
  const { id } = await openTestDocument(bytes);
  await partListedPages(id);
  expect(getDocument(id)).toMatchObject({ dirty: false, undo: [] });

  const line = [40, 40, 90, 90];
  await takeUpDrawing(id, {
    annotationType: AnnotationEditorType.INK,
    pageIndex: 0,
    rect: [39, 39, 91, 91],
    rotation: 0,
    color: [0, 0, 0],
    opacity: 1,
    thickness: 1,
    paths: { lines: [[Number.NaN, Number.NaN, Number.NaN, Number.NaN, 40, 40, ...line, 90, 90]], points: [line] },
  });
  const written = await openRenderDocument(await currentBytes(getDocument(id)!));
  const counts = await Promise.all(
    [1, 2].map(async (page) => (await (await written.getPage(page)).getAnnotations()).length),
  );
  // Without the parting both numbers would show the same page, and the stroke would be counted on
  // each: 1 and 1.
  expect(counts).toEqual([1, 0]);
});
