/** The text a page draws, with everything needed to change it. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { pdfDocumentCache } from '../document-cache.ts';
import { pageFontResolver } from '../fonts/font-lookup.ts';
import { type ContentOp, parseContentOps } from './content-ops.ts';
import { hideCoveredRuns } from './covered-text.ts';
import { readPageContent } from './page-content.ts';
import { readPageLook } from './page-look.ts';
import { interpretTextRuns, type TextRun } from './text-runs.ts';

export interface PageRuns {
  content: Uint8Array;
  ops: ContentOp[];
  runs: TextRun[];
}

export function readPageRuns(document: PDFDocument, page: PDFPage): PageRuns {
  const content = readPageContent(document, page);
  const ops = parseContentOps(content);
  const fonts = pageFontResolver(document, page);
  const runs = interpretTextRuns(ops, fonts, undefined, readPageLook(document, page));
  return { content, ops, runs: hideCoveredRuns(page, ops, runs) };
}

const pagesOfBytes = new WeakMap<Uint8Array, Map<number, Promise<PageRuns>>>();

/** For everything that only looks at a page (0-based): read once per bytes object. */
export function loadPageRuns(bytes: Uint8Array, pageIndex: number, password?: string): Promise<PageRuns> {
  let pages = pagesOfBytes.get(bytes);
  if (!pages) {
    pages = new Map();
    pagesOfBytes.set(bytes, pages);
  }
  const known = pages.get(pageIndex);
  if (known) return known;
  const reading = pdfDocumentCache(bytes, password).then((document) =>
    readPageRuns(document, document.getPage(pageIndex)),
  );
  pages.set(pageIndex, reading);
  // A try with a wrong password must not answer for the next one.
  reading.catch(() => pages.delete(pageIndex));
  return reading;
}
