/** Changes the contents of pages and of everything that is drawn on them. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { type ContentEdit, readPageContent, spliceContent, writePageContent } from '../../pdf/content/page-content.ts';
import { breathe } from '../../pdf/pause.ts';
import { innerContents } from '../../pdf/resources/inner-contents.ts';
import { replaceStreamContent, tryDecodeStream } from '../../pdf/resources/stream-content.ts';

/**
 * Positions in the edits count within the very bytes that editsFor was given, so it must work on
 * that content alone and keep no offsets from one call to the next.
 */
export async function changeContents(
  doc: PDFDocument,
  editsFor: (content: Uint8Array) => readonly ContentEdit[],
): Promise<void> {
  // A stream that can't be decoded and one without edits both give undefined. Neither loop then
  // writes, so untouched content keeps its stored form.
  const changed = (content: Uint8Array | undefined) => {
    const edits = content ? editsFor(content) : [];
    return edits.length > 0 ? spliceContent(content!, edits) : undefined;
  };
  for (const page of doc.getPages()) {
    const content = changed(readPageContent(doc, page));
    if (content) writePageContent(doc, page, content);
    await breathe();
  }
  for (const { ref, stream } of innerContents(doc)) {
    const content = changed(tryDecodeStream(doc, stream));
    if (content) replaceStreamContent(doc, ref, stream, content);
    await breathe();
  }
}
