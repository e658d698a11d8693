/**
 * The pages of a dynamic XFA form are drawn from the form's own description. The pages that the PDF has as well say
 * "please wait" to other programs; nobody would see what is put there.
 */

import { type PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { resolveObject } from '../object-readers.ts';

export const ONLY_FIELDS = 'In einem dynamischen XFA-Formular lassen sich nur die Felder ausfüllen.';

function pagesAsText(doc: PDFDocument): string {
  const parts = doc.getPages().flatMap(({ ref, node }) => [ref, node, resolveObject(doc, node.get(PDFName.Annots))]);
  return parts.join(' ');
}

/** The same change, which fails with a sentence to read as soon as it touches a page. */
export function keepingPages(change: (doc: PDFDocument) => unknown): (doc: PDFDocument) => Promise<void> {
  return async (doc) => {
    const before = pagesAsText(doc);
    await change(doc);
    if (pagesAsText(doc) !== before) throw new Error(ONLY_FIELDS);
  };
}
