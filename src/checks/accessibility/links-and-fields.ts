/** The links and form fields of a document, and which of them assistive tools can't name. */

import type { PDFDict, PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { inherited } from '../../forms/fields/form-fields.ts';
import { ANNOT_FLAGS, annotFlags } from '../../pdf/annotations/annotation-look.ts';
import { cropRect } from '../../pdf/geometry/crop-rect.ts';
import { normalizeRect } from '../../pdf/geometry/rect.ts';
import { flattenNumberTree, resolveDict } from '../../pdf/object-readers.ts';
import { dictAt, dictsAt, entryAt, hasName, numberArray, numberAt } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { type FormField, formFields } from '../../validation/signature-fields.ts';
import { statedText, textAt } from '../catalog-readers.ts';

export interface LinkFieldCounts {
  links: number;
  linksWithoutText: number;
  /** Those among them whose text consists of blanks, which satisfies PDF/UA. */
  linksWithBlankText: number;
  fields: number;
  fieldsWithoutTooltip: number;
  fieldsWithBlankTooltip: number;
  /** Counted from 1. */
  pagesWithAnnotsWithoutTabs: number[];
}

export const annotationsOf = (page: PDFPage): PDFDict[] => dictsAt(page.node, 'Annots');

/** Gives the tag that an annotation belongs to. */
export function annotationElements(doc: PDFDocument): (annotation: PDFDict) => PDFDict | undefined {
  const parents = flattenNumberTree(doc, dictAt(dictAt(doc.catalog, 'StructTreeRoot'), 'ParentTree'));
  return (annotation) => resolveDict(doc, parents.get(numberAt(annotation, 'StructParent') ?? Number.NaN));
}

/** Hidden, or outside of what is shown of the page: nothing to read there. */
export function isOutOfSight(page: PDFPage, annotation: PDFDict): boolean {
  if (annotFlags(annotation) & ANNOT_FLAGS.hidden) return true;
  const corners = numberArray(entryAt(annotation, 'Rect'), 4);
  if (!corners) return false;
  const [x1, y1, x2, y2] = normalizeRect(corners);
  const [left, bottom, right, top] = cropRect(page);
  return x2 <= left || x1 >= right || y2 <= bottom || y1 >= top;
}

export function listLinks(doc: PDFDocument): PDFDict[] {
  return doc
    .getPages()
    .flatMap(annotationsOf)
    .filter((annotation) => hasName(annotation, 'Subtype', 'Link'));
}

/** What a link without a description of its own is called. */
export function describeLink(link: PDFDict): string {
  const address = textAt(dictAt(link, 'A'), 'URI');
  return address ? `Link zu ${address}` : 'Verweis innerhalb des Dokuments';
}

/** Not through the library's form, which adds one where there is none and drops XFA data. */
export function listTerminalFields(doc: PDFDocument): FormField[] {
  return formFields(doc).filter(({ terminal }) => terminal);
}

/** A field has its own description, or each of its boxes in sight has one in the tags. */
function fieldsWithoutDescription(doc: PDFDocument, fields: readonly FormField[]): FormField[] {
  const unnamed = fields.filter(({ dict }) => !textAt(dict, 'TU'));
  if (unnamed.length === 0) return [];
  const elementOf = annotationElements(doc);
  const unseen = new Set(
    doc.getPages().flatMap((page) => annotationsOf(page).filter((one) => isOutOfSight(page, one))),
  );
  return unnamed.filter(({ widgets }) =>
    widgets.some(({ dict }) => !unseen.has(dict) && !textAt(elementOf(dict), 'Alt')),
  );
}

/** Boxes on the pages that neither their field nor their tag describes. The form doesn't list all of them. */
export function boxesWithoutDescription(doc: PDFDocument): PDFDict[] {
  const elementOf = annotationElements(doc);
  const isNameless = (box: PDFDict) => !decodePdfText(inherited(box, 'TU')).trim() && !textAt(elementOf(box), 'Alt');
  return doc
    .getPages()
    .flatMap((page) =>
      annotationsOf(page).filter(
        (one) => hasName(one, 'Subtype', 'Widget') && !isOutOfSight(page, one) && isNameless(one),
      ),
    );
}

export function countLinksAndFields(doc: PDFDocument): LinkFieldCounts {
  const links = doc
    .getPages()
    .flatMap((page) =>
      annotationsOf(page).filter((one) => hasName(one, 'Subtype', 'Link') && !isOutOfSight(page, one)),
    );
  const fields = listTerminalFields(doc);
  const nameless = fieldsWithoutDescription(doc, fields);
  const unnamed = links.filter((link) => !textAt(link, 'Contents'));
  return {
    links: links.length,
    linksWithoutText: unnamed.length,
    linksWithBlankText: unnamed.filter((link) => statedText(link, 'Contents')).length,
    fields: fields.length,
    fieldsWithoutTooltip: nameless.length,
    fieldsWithBlankTooltip: nameless.filter(({ dict }) => statedText(dict, 'TU')).length,
    pagesWithAnnotsWithoutTabs: doc
      .getPages()
      .flatMap((page, index) =>
        annotationsOf(page).length > 0 && !hasName(page.node, 'Tabs', 'S') ? [index + 1] : [],
      ),
  };
}
