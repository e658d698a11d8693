/** One change to everything that some pages draw, made in a copy of the document. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { readPageContent, setContentStream } from '../pdf/content/page-content.ts';
import { breathe } from '../pdf/pause.ts';
import { rewriteForms } from '../pdf/resources/stream-content.ts';

export const TEXT_SHOW_OPERATORS = new Set(['Tj', 'TJ', "'", '"']);

/** `rewrite` gives the same bytes to leave them. Content that can't be decoded stays. True when something changed. */
export async function rewriteContent(
  doc: PDFDocument,
  pages: readonly PDFPage[],
  rewrite: (content: Uint8Array) => Uint8Array,
  signal?: AbortSignal,
): Promise<boolean> {
  let isChanged = false;
  const changeOf = (content: Uint8Array) => {
    const rewritten = rewrite(content);
    if (rewritten === content) return undefined;
    isChanged = true;
    return rewritten;
  };
  for (const page of pages) {
    try {
      const content = changeOf(readPageContent(doc, page));
      // The copy only lives as long as the export, which isn't worth compressing it.
      if (content) setContentStream(page, doc.context.stream(content));
    } catch (error) {
      console.warn(error);
    }
    await breathe();
    signal?.throwIfAborted();
  }
  rewriteForms(doc, changeOf, pages);
  return isChanged;
}
