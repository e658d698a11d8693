/** What the person who certified a document still lets others change in it. */

import { type PDFDict, type PDFDocument, PDFName, PDFNumber, type PDFObject } from '@cantoo/pdf-lib';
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

/** One of `ALLOWS`, for a signature field that locks the whole document once it is signed; else undefined. */
export function changesLeftBy(doc: PDFDocument, field: PDFDict): number | undefined {
  const level = resolveObject(doc, resolveDict(doc, field.get(PDFName.of('Lock')))?.get(PDFName.of('P')));
  return level instanceof PDFNumber ? level.asNumber() : undefined;
}

export function strictest(levels: readonly (number | undefined)[]): number | undefined {
  const given = levels.filter((level) => level !== undefined);
  return given.length > 0 ? Math.min(...given) : undefined;
}

/** Of a form's signed fields at every level. Damaged forms list a field below itself. */
function levelsOfFields(doc: PDFDocument, fields: PDFObject | undefined, seen = new Set<PDFDict>()) {
  const levels: (number | undefined)[] = [];
  for (const item of resolveItems(doc, fields)) {
    const field = resolveDict(doc, item);
    if (!field || seen.has(field)) continue;
    seen.add(field);
    if (resolveDict(doc, field.get(PDFName.of('V')))) levels.push(changesLeftBy(doc, field));
    levels.push(...levelsOfFields(doc, field.get(PDFName.of('Kids')), seen));
  }
  return levels;
}

/** Of the whole document, by the signature that its catalog names and by those that lock it. */
export function allowedChanges(doc: PDFDocument): number | undefined {
  const permissions = resolveDict(doc, doc.catalog.get(PDFName.of('Perms')));
  const form = resolveDict(doc, doc.catalog.get(PDFName.of('AcroForm')));
  return strictest([
    changesAllowedBy(doc, resolveDict(doc, permissions?.get(PDFName.of('DocMDP')))),
    ...levelsOfFields(doc, form?.get(PDFName.of('Fields'))),
  ]);
}
