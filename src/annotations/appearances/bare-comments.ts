/** Draws the comments that came without a drawing. */

import { PDFDict, type PDFDocument, type PDFPage, PDFStream } from '@cantoo/pdf-lib';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { normalizeRect } from '../../pdf/geometry/rect.ts';
import { dictAt, entryAt, nameAt, numberArray, pdfName } from '../../pdf/objects/dict-entries.ts';
import { drawBareSign } from './bare-signs.ts';
import { drawLikeReaders } from './left-to-readers.ts';
import { NOTE_SIZE } from './note-and-caret.ts';
import { redrawAnnotation } from './redraw.ts';

/** Some boxes only name their states and hold no drawing for any. */
export function hasAppearance(annot: PDFDict): boolean {
  const drawing = entryAt(dictAt(annot, 'AP'), 'N');
  if (!(drawing instanceof PDFDict)) return drawing instanceof PDFStream;
  return drawing.keys().some((state) => drawing.lookup(state) instanceof PDFStream);
}

/** Readers make up a look for comments that have none. Kinds that the program can't draw stay without, and all but `kinds`. */
export async function drawBareComments(doc: PDFDocument, page: PDFPage, kinds?: readonly string[]): Promise<void> {
  for (const annot of pageAnnots(page)) {
    const rect = numberArray(entryAt(annot, 'Rect'), 4);
    const kind = nameAt(annot, 'Subtype') ?? '';
    if (kind === 'Widget' || kinds?.includes(kind) === false || hasAppearance(annot) || !rect) continue;
    if (kind === 'Text') {
      // Readers show an icon of one size in the corner, whether the rectangle is empty or covers the page.
      const [left, , , top] = normalizeRect(rect);
      annot.set(pdfName('Rect'), doc.context.obj([left, top - NOTE_SIZE, left + NOTE_SIZE, top]));
    }
    await redrawAnnotation(doc, annot, page);
    if (!hasAppearance(annot)) drawLikeReaders(doc, annot);
    if (!hasAppearance(annot)) await drawBareSign(doc, annot);
  }
}
