/** 50 pages full of text, each with one area marked for redaction. */

import { PDFDocument } from '@cantoo/pdf-lib';
import { longDocument } from '../first-page/document.ts';

const PAGES = 50;
/**
 * Left, bottom, right and top in points from the lower left corner: an area of 140 × 20.
 */
export const AREA = [120, 620, 260, 640];

export async function markedDocument(): Promise<Uint8Array> {
  const source = await PDFDocument.load(await longDocument());
  const doc = await PDFDocument.create();
  for (const page of await doc.copyPages(source, source.getPageIndices().slice(0, PAGES))) {
    // The mark is only an annotation, so the text under it is still in the file.
    doc.addPage(page).node.addAnnot(doc.context.register(doc.context.obj({ Subtype: 'Redact', Rect: AREA })));
  }
  return doc.save();
}
