/** Saves a document of many pages without stopping the window. */

import { PDFArray, PDFContentStream, type PDFDocument } from '@cantoo/pdf-lib';
import { savePdf } from './document.ts';
import { breathe } from './pause.ts';

/** Pages keep what they once were compressed to; saving alone would compress all of them in one go. */
export async function savePdfInSteps(doc: PDFDocument): Promise<Uint8Array> {
  for (const page of doc.getPages()) {
    const contents = page.node.Contents();
    const streams =
      contents instanceof PDFArray ? contents.asArray().map((ref) => doc.context.lookup(ref)) : [contents];
    for (const stream of streams) if (stream instanceof PDFContentStream) stream.getContentsSize();
    await breathe();
  }
  return savePdf(doc);
}
