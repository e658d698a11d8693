/** Pictures inside content, which the walk over all objects doesn't meet: PDF/A wants them unsmoothed too. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../../formats/bytes.ts';
import { inlineImageHeadEnd, parseContentOps } from '../../../pdf/content/content-ops.ts';
import { readPageContent, spliceContent, writePageContent } from '../../../pdf/content/page-content.ts';
import { breathe } from '../../../pdf/pause.ts';
import { innerContents } from '../../../pdf/resources/inner-contents.ts';
import { replaceStreamContent, tryDecodeStream } from '../../../pdf/resources/stream-content.ts';

const SMOOTHED = /(?<=\/I(?:nterpolate)?\s+)true/;

/** Undefined when nothing changes. */
function unsmoothed(content: Uint8Array | undefined): Uint8Array | undefined {
  // Far quicker than reading all operations, which hardly any page needs.
  if (!content || !SMOOTHED.test(decodeLatin1(content))) return undefined;
  const edits = parseContentOps(content).flatMap((op) => {
    const end = op.operator === 'BI' ? inlineImageHeadEnd(content, op) : undefined;
    const found = SMOOTHED.exec(decodeLatin1(content.subarray(op.start, end ?? op.start)));
    if (!found) return [];
    const start = op.start + found.index;
    return [{ start, end: start + found[0].length, text: 'false' }];
  });
  return edits.length > 0 ? spliceContent(content, edits) : undefined;
}

export async function unsmoothInlineImages(doc: PDFDocument): Promise<void> {
  for (const page of doc.getPages()) {
    const content = unsmoothed(readPageContent(doc, page));
    if (content) writePageContent(doc, page, content);
    await breathe();
  }
  for (const { ref, stream } of innerContents(doc)) {
    const content = unsmoothed(tryDecodeStream(doc, stream));
    if (content) replaceStreamContent(doc, ref, stream, content);
    await breathe();
  }
}
