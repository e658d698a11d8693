/** Annotations and form fields leave the file together with everything that belongs to them. */

import { PDFArray, PDFDict, type PDFDocument } from '@cantoo/pdf-lib';
import { groupBy } from '../../formats/group-by.ts';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { deleteEntries, dictAt, dictsAt, entryAt, hasName, itemsOf, pdfName } from '../../pdf/objects/dict-entries.ts';
import { eraseObjects } from './erase-objects.ts';

export const allAnnots = (doc: PDFDocument): PDFDict[] => doc.getPages().flatMap(pageAnnots);

/** The annotations with their popups, their replies and the replies to those. */
function withFollowers(doc: PDFDocument, annots: readonly PDFDict[]): Set<PDFDict> {
  const followers = groupBy(allAnnots(doc), (annot) =>
    dictAt(annot, hasName(annot, 'Subtype', 'Popup') ? 'Parent' : 'IRT'),
  );
  const found = new Set(annots);
  for (const annot of found) {
    for (const follower of [dictAt(annot, 'Popup'), ...(followers.get(annot) ?? [])]) if (follower) found.add(follower);
  }
  return found;
}

/** Every field and widget of the form with the field above it, read from the raw tree so that odd forms count too. */
export function fieldParents(doc: PDFDocument): Map<PDFDict, PDFDict | undefined> {
  const parents = new Map<PDFDict, PDFDict | undefined>();
  for (const field of dictsAt(dictAt(doc.catalog, 'AcroForm'), 'Fields')) parents.set(field, undefined);
  for (const [field] of parents)
    for (const kid of dictsAt(field, 'Kids')) if (!parents.has(kid)) parents.set(kid, field);
  return parents;
}

/** A field holds the value of its widgets, so it goes with the last of them. */
function addEmptiedFields(doc: PDFDocument, gone: Set<PDFDict>): void {
  const parents = fieldParents(doc);
  for (const dict of gone) {
    if (hasName(dict, 'Subtype', 'Popup')) continue;
    const parent = parents.get(dict) ?? dictAt(dict, 'Parent');
    if (!parent || !(parent.has(pdfName('T')) || parents.has(parent))) continue;
    if (dictsAt(parent, 'Kids').every((kid) => gone.has(kid))) gone.add(parent);
    else dropExportValue(parent, dict);
  }
}

/** The export values of a group of buttons stand in the order of its widgets. */
function dropExportValue(field: PDFDict, widget: PDFDict): void {
  const [values, kids] = [entryAt(field, 'Opt'), entryAt(field, 'Kids')];
  if (!hasName(field, 'FT', 'Btn') || !(values instanceof PDFArray) || !(kids instanceof PDFArray)) return;
  const index = itemsOf(kids).indexOf(widget);
  if (index < 0 || values.size() !== kids.size()) return;
  values.remove(index);
  kids.remove(index);
}

/** Widgets and fields may be among them. */
export function eraseAnnotations(doc: PDFDocument, annots: readonly PDFDict[]): void {
  if (annots.length === 0) return;
  const gone = withFollowers(doc, annots);
  addEmptiedFields(doc, gone);
  // The catalog names a certifying signature once more, and keeps the signers' certificates.
  const signatures = [...gone].map((dict) => entryAt(dict, 'V')).filter((value) => value instanceof PDFDict);
  if (signatures.length > 0) deleteEntries(doc.catalog, 'DSS');
  eraseObjects(doc, [...gone, ...signatures]);
}
