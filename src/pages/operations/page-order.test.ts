/*
 * Checks moving, reordering, turning and inserting pages, and how a list of pages reads as text.
 * Most cases build a small document of numbered pages, change it in place and read the order, size
 * or rotation back, some of them again after reopening.
 */
import { PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf } from '../../pdf/document.ts';
import { describePageList } from '../page-texts.ts';
import { numberedPages, pageOrder, reopened } from '../pages-fixture.ts';
import { insertBlankPage, movePages, reorderPages, rotatePages } from './page-order.ts';

// The target counts in the order before the move, and 5 means the end. The moved pages keep their
// document order, not that of the list: 4 and 2 arrive as 2, 4.
test.each([
  [[0, 1], 4, [2, 3, 0, 1, 4]],
  [[1, 0], 5, [2, 3, 4, 0, 1]],
  [[4, 2], 0, [2, 4, 0, 1, 3]],
])('pages %j moved before %i', async (pages, target, order) => {
  const doc = await numberedPages(5);
  movePages(doc, pages, target);
  expect(pageOrder(doc)).toEqual(order);
  expect(pageOrder(await reopened(doc))).toEqual(order);
});

// One list is too short, one repeats a page, one names a page beyond the end. The document must
// stay as it was after the error.
test.each([[[0, 1]], [[0, 1, 1]], [[0, 1, 3]]])('%j is no order of three pages', async (order) => {
  const doc = await numberedPages(3);
  expect(() => reorderPages(doc, order)).toThrow('jede Seite genau einmal');
  expect(pageOrder(doc)).toEqual([0, 1, 2]);
});

test('pages keep what they inherited, and a new page inherits no turn', async () => {
  const doc = await numberedPages(2);
  // Set on the root of the page tree, the turn reaches both pages by inheritance: page 0 gets 90 -
  // 180 = -90, read as 270.
  doc.catalog.Pages().set(PDFName.Rotate, doc.context.obj(90));
  insertBlankPage(doc, 2);
  rotatePages(doc, [0], -180);
  const pages = (await reopened(doc)).getPages();
  expect(pages.map((page) => page.getRotation().angle)).toEqual([270, 90, 0]);
  expect(pages[2].getSize()).toEqual({ width: 300, height: 201 });
});

test('a page with an odd turn, which readers show upright, is turned from there', async () => {
  const doc = await numberedPages(1);
  doc.getPage(0).node.set(PDFName.Rotate, doc.context.obj(45));
  rotatePages(doc, [0], 90);
  expect(doc.getPage(0).getRotation().angle).toBe(90);
});

test('a blank page is as large as the one it comes before, or A4', async () => {
  const [doc, empty] = [await numberedPages(3), await createPdf()];
  insertBlankPage(doc, 1);
  insertBlankPage(empty, 0);
  expect(pageOrder(doc)).toEqual([0, 1, 1, 2]);
  doc.getPage(3).setCropBox(10, 20, 100, 150);
  // With no page behind it, the new page takes its size from the crop box of the last one.
  insertBlankPage(doc, 4);
  expect(doc.getPage(4).getSize()).toEqual({ width: 100, height: 150 });
  expect(empty.getPage(0).getWidth()).toBe(595.28);
});

test.each([
  [[4, 0, 1, 2], 'Seiten 1-3, 5'],
  [[0], 'Seite 1'],
  [Array.from({ length: 90 }, (_, index) => 2 * index), '90 Seiten'],
])('%j reads "%s"', (pages, text) => expect(describePageList(pages)).toBe(text));
