/** A document of 300 pages with 2,000 notes, every fourth of them a reply. */

import { PDFDocument, type PDFRef, PDFString } from '@cantoo/pdf-lib';
import { longDocument } from '../first-page/document.ts';

export const COMMENTS = 2000;

export async function commentedDocument(): Promise<Uint8Array> {
  const doc = await PDFDocument.load(await longDocument());
  // Still holds the note before while the next one is built, which is what a reply needs to point
  // to.
  let last: PDFRef | undefined;
  for (let index = 0; index < COMMENTS; index++) {
    const note = doc.context.obj({
      Subtype: 'Text',
      Rect: [20, 100 + (index % 20) * 30, 42, 122 + (index % 20) * 30],
      C: [1, 0.8, 0.2],
      T: PDFString.of('Anna Berger'),
      M: PDFString.fromDate(new Date()),
      Contents: PDFString.of(`Bitte Absatz ${index + 1} noch einmal ansehen.`),
      IRT: index % 4 === 3 ? last : undefined,
    });
    last = doc.context.register(note);
    // Four notes in a row share a page, so the reply at index 3 lies on the page of note 2. The
    // 500 groups go round the 300 pages: index 1200 is back on page 0.
    doc.getPage(Math.floor(index / 4) % doc.getPageCount()).node.addAnnot(last);
  }
  return doc.save();
}
