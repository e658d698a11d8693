/** The links and form fields of a document, and which of them assistive tools can't name. */

import type { PDFDict, PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { dictAt, dictsAt, hasName } from '../../pdf/objects/dict-entries.ts';
import { type FormField, formFields } from '../../validation/signature-fields.ts';
import { textAt } from '../catalog-readers.ts';

export interface LinkFieldCounts {
  links: number;
  linksWithoutText: number;
  fields: number;
  fieldsWithoutTooltip: number;
  /** Counted from 1. */
  pagesWithAnnotsWithoutTabs: number[];
}

export const annotationsOf = (page: PDFPage): PDFDict[] => dictsAt(page.node, 'Annots');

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

export function countLinksAndFields(doc: PDFDocument): LinkFieldCounts {
  const links = listLinks(doc);
  const fields = listTerminalFields(doc);
  return {
    links: links.length,
    linksWithoutText: links.filter((link) => !textAt(link, 'Contents')).length,
    fields: fields.length,
    fieldsWithoutTooltip: fields.filter(({ dict }) => !textAt(dict, 'TU')).length,
    pagesWithAnnotsWithoutTabs: doc
      .getPages()
      .flatMap((page, index) =>
        annotationsOf(page).length > 0 && !hasName(page.node, 'Tabs', 'S') ? [index + 1] : [],
      ),
  };
}
