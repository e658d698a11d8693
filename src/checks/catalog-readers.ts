/** What the checks and the document properties read from the catalog and the structure tree. */

import {
  PDFArray,
  PDFBool,
  type PDFDict,
  type PDFDocument,
  PDFHexString,
  PDFName,
  type PDFObject,
  PDFString,
} from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../formats/bytes.ts';
import { readXmpText } from '../pdf/catalog-metadata.ts';
import { resolveDict, resolveObject, resolveText } from '../pdf/object-readers.ts';
import { dictAt, entryAt, flagAt } from '../pdf/objects/dict-entries.ts';

export { readXmpText };

export function readDocumentLanguage(doc: PDFDocument): string | undefined {
  return resolveText(doc, doc.catalog.get(PDFName.of('Lang')));
}

/** As stored. The library's own getter adds an Info dictionary where there is none, and fails over a wrong type. */
export function readDocumentTitle(doc: PDFDocument): string {
  return textAt(resolveDict(doc, doc.context.trailerInfo.Info), 'Title') ?? '';
}

/** A string or name; one of blanks says nothing, and so counts as missing. */
export function textAt(dict: PDFDict | undefined, key: string): string | undefined {
  const value = entryAt(dict, key);
  const isText = value instanceof PDFString || value instanceof PDFHexString || value instanceof PDFName;
  const text = isText ? value.decodeText() : '';
  return text.trim() ? text : undefined;
}

export function readDisplayDocTitle(doc: PDFDocument): boolean {
  const preferences = resolveDict(doc, doc.catalog.get(PDFName.of('ViewerPreferences')));
  return resolveObject(doc, preferences?.get(PDFName.of('DisplayDocTitle'))) === PDFBool.True;
}

/** Has a structure tree and says so. */
export function isTagged({ catalog }: PDFDocument): boolean {
  return flagAt(dictAt(catalog, 'MarkInfo'), 'Marked') === true && dictAt(catalog, 'StructTreeRoot') !== undefined;
}

/** "1.7"; an empty text when the first 1024 bytes hold no header. */
export function readHeaderVersion(bytes: Uint8Array): string {
  return /%PDF-(\d\.\d)/.exec(decodeLatin1(bytes.subarray(0, 1024)))?.[1] ?? '';
}

/** The first value that one of the element's attribute objects holds under `key`, as stored. */
export function readStructAttribute(doc: PDFDocument, element: PDFDict, key: string): PDFObject | undefined {
  const attributes = resolveObject(doc, element.get(PDFName.of('A')));
  const entries = attributes instanceof PDFArray ? attributes.asArray() : [attributes];
  for (const entry of entries) {
    const value = resolveDict(doc, entry)?.get(PDFName.of(key));
    if (value) return value;
  }
  return undefined;
}

export function infoDictionary(doc: PDFDocument) {
  return resolveDict(doc, doc.context.trailerInfo.Info);
}
