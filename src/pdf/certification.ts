/** What the person who certified a document still lets others change in it. */

import { type PDFDict, type PDFDocument, PDFName, PDFNumber } from '@cantoo/pdf-lib';
import { resolveDict, resolveItems, resolveObject, resolveText } from './object-readers.ts';

/** A certified document allows nothing, filling in and signing, or comments as well. */
export const ALLOWS = { nothing: 1, filling: 2, comments: 3 };

/** One of `ALLOWS`; undefined when the signature certifies nothing. */
export function changesAllowedBy(doc: PDFDocument, signature: PDFDict | undefined): number | undefined {
  const references = resolveItems(doc, signature?.get(PDFName.of('Reference'))).map((item) => resolveDict(doc, item));
  const certifying = references.find(
    (reference) => resolveText(doc, reference?.get(PDFName.of('TransformMethod'))) === 'DocMDP',
  );
  if (!certifying) return undefined;
  const level = resolveObject(
    doc,
    resolveDict(doc, certifying.get(PDFName.of('TransformParams')))?.get(PDFName.of('P')),
  );
  return level instanceof PDFNumber ? level.asNumber() : ALLOWS.filling;
}

/** Of the whole document, by the signature that its catalog names. */
export function allowedChanges(doc: PDFDocument): number | undefined {
  const permissions = resolveDict(doc, doc.catalog.get(PDFName.of('Perms')));
  return changesAllowedBy(doc, resolveDict(doc, permissions?.get(PDFName.of('DocMDP'))));
}
