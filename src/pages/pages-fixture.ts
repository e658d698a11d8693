/** For tests: pages that can be told apart by their width. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { createPdf, loadPdf, savePdf } from '../pdf/document.ts';
import type { OutlineNode } from '../pdf/outline/outline.ts';

const FIRST_WIDTH = 200;

export async function numberedPages(count: number): Promise<PDFDocument> {
  const doc = await createPdf();
  for (let index = 0; index < count; index++) doc.addPage([FIRST_WIDTH + index, 300]);
  return doc;
}

/** The indices that the pages had when they were made. */
export const pageOrder = (doc: PDFDocument) => doc.getPages().map((page) => page.getWidth() - FIRST_WIDTH);

export const reopened = async (doc: PDFDocument) => loadPdf(await savePdf(doc));

export function bookmark(title: string, page: number | undefined, children: OutlineNode[] = []): OutlineNode {
  return { title, target: page === undefined ? { kind: 'none' } : { kind: 'page', page }, children, open: false };
}
