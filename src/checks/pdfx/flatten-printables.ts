/** In a file for the print shop, every mark that prints is part of its page. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { isPrintableAnnot, pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { flattenPageAnnots } from '../../pdf/annotations/flatten-annotations.ts';
import { deleteEntries, hasName } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { eraseAnnotations } from '../../protection/sanitising/erase-annotations.ts';
import { fixFieldAppearances } from '../pdfa/fixed-fields.ts';

/**
 * Gives the number of comments and fields drawn. When a field prints the whole form goes, and its fields that don't
 * print go without being drawn.
 */
export async function flattenPrintables(doc: PDFDocument, leaveAlone?: (annot: PDFDict) => boolean): Promise<number> {
  await fixFieldAppearances(doc);
  const widgets = doc
    .getPages()
    .flatMap(pageAnnots)
    .filter((annot) => hasName(annot, 'Subtype', 'Widget'));
  let count = 0;
  for (const page of doc.getPages()) {
    count += flattenPageAnnots(doc, page, leaveAlone);
    await breathe();
  }
  if (widgets.some(isPrintableAnnot)) {
    // Tags would still hold them, with their values.
    eraseAnnotations(doc, widgets);
    deleteEntries(doc.catalog, 'AcroForm');
  }
  return count;
}
