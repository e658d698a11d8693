/** Some programs forget to say that their comments are printed. Whoever sees a comment expects it on paper too. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { ANNOT_FLAGS, pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { entryAt, nameAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { ANNOTATION_TYPE_LABELS } from '../comments/comment-item.ts';

/** Leaves alone what says that it isn't printed, and form fields, which often say so by saying nothing. */
export function flagForPrinting(doc: PDFDocument): void {
  for (const annot of doc.getPages().flatMap(pageAnnots)) {
    const isComment = Object.hasOwn(ANNOTATION_TYPE_LABELS, nameAt(annot, 'Subtype') ?? '');
    if (isComment && !entryAt(annot, 'F')) annot.set(pdfName('F'), doc.context.obj(ANNOT_FLAGS.print));
  }
}
