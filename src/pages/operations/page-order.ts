/** Which pages a document has, in which order and turned how. */

import { degrees, type PDFDocument, PDFName, PDFNumber, PDFPage, PDFPageLeaf, PDFRef } from '@cantoo/pdf-lib';
import { pageRotation } from '../../pdf/drawing/page-placement.ts';
import { A4_SIZE } from '../../pdf/geometry/page-size.ts';
import { forgetPageList } from '../../pdf/library/private-members.ts';
import {
  NO_LABEL,
  type PageLabel,
  placeLabel,
  readPageLabels,
  writePageLabels,
} from '../../pdf/outline/page-labels.ts';
import { visibleSize } from '../format/page-boxes.ts';
import { pageRun } from '../page-range.ts';
import { orderTagsOf } from './order-tags.ts';

const INHERITED = PDFPageLeaf.InheritableEntries.map((key) => PDFName.of(key));

/**
 * Makes these the document's pages, all directly below the root of the page tree. Their labels go with them; `labels`
 * has those of new pages.
 */
export function setPageList(
  doc: PDFDocument,
  pages: readonly PDFPage[],
  labels: ReadonlyMap<PDFRef, PageLabel> = new Map(),
): void {
  const labelsBefore = readPageLabels(doc);
  const pagesBefore = doc.getPages();
  const root = doc.catalog.Pages();
  const entry = doc.catalog.get(PDFName.of('Pages'));
  const rootRef = entry instanceof PDFRef ? entry : doc.context.register(root);
  doc.catalog.set(PDFName.of('Pages'), rootRef);
  for (const { node } of pagesBefore) {
    for (const key of INHERITED) {
      const value = !node.has(key) && node.getInheritableAttribute(key);
      if (value) node.set(key, value);
    }
  }
  // New pages that have none of their own would be turned or cropped by these.
  root.delete(PDFName.Rotate);
  root.delete(PDFName.CropBox);
  for (const { node } of pages) node.setParent(rootRef);
  root.set(PDFName.of('Kids'), doc.context.obj(pages.map(({ ref }) => ref)));
  root.set(PDFName.of('Count'), PDFNumber.of(pages.length));
  forgetPageList(doc);
  if (!labelsBefore && labels.size === 0) return;
  const known = new Map(pagesBefore.map(({ ref }, index) => [ref, labelsBefore?.[index] ?? placeLabel(index)]));
  writePageLabels(
    doc,
    pages.map(({ ref }) => labels.get(ref) ?? known.get(ref) ?? NO_LABEL),
  );
}

/** `order` names every page once, by its present index. */
export function reorderPages(doc: PDFDocument, order: readonly number[]): void {
  const pages = doc.getPages();
  if (order.length !== pages.length || new Set(order).size !== pages.length || order.some((index) => !pages[index])) {
    throw new Error('Die neue Reihenfolge muss jede Seite genau einmal enthalten.');
  }
  setPageList(
    doc,
    order.map((index) => pages[index]),
  );
}

/** The order in which the moved pages stand as one block before the page that is now at `target`. */
export function movedOrder(pageCount: number, pageIndices: readonly number[], target: number): number[] {
  const moved = new Set(pageIndices);
  const rest = pageRun(0, pageCount).filter((index) => !moved.has(index));
  return [
    ...rest.filter((index) => index < target),
    ...[...moved].sort((a, b) => a - b),
    ...rest.filter((index) => index >= target),
  ];
}

export function movePages(doc: PDFDocument, pageIndices: readonly number[], target: number): void {
  const moved = pageIndices.map((index) => doc.getPage(index).ref);
  reorderPages(doc, movedOrder(doc.getPageCount(), pageIndices, target));
  orderTagsOf(doc, moved);
}

/** `turn` is in degrees with the clock. */
export function rotatePages(doc: PDFDocument, pageIndices: readonly number[], turn: number): void {
  for (const index of pageIndices) {
    const page = doc.getPage(index);
    page.setRotation(degrees((((pageRotation(page) + turn) % 360) + 360) % 360));
  }
}

/** Without a size it is as large as the page that it comes before, or as the last one, is seen. */
export function insertBlankPage(doc: PDFDocument, at: number, size?: readonly [width: number, height: number]): void {
  const pages = doc.getPages();
  const model = size ? undefined : pages[Math.min(at, pages.length - 1)];
  const page = PDFPage.create(doc);
  page.setSize(...(model ? visibleSize(model) : (size ?? A4_SIZE)));
  setPageList(doc, pages.toSpliced(at, 0, page));
}
