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
import { dictAt, dictOf, entryAt, flagAt, hasName, itemsOf } from '../pdf/objects/dict-entries.ts';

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

/** A string as it stands: the standards take one of blanks for a text, and a name for none. */
export function statedText(dict: PDFDict | undefined, key: string): string | undefined {
  const value = entryAt(dict, key);
  return value instanceof PDFString || value instanceof PDFHexString ? value.decodeText() : undefined;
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

/** The element's own attribute objects, then those of the classes that it belongs to. */
function structAttributes(doc: PDFDocument, element: PDFDict): PDFDict[] {
  const listed = (value: PDFObject | undefined) => (value instanceof PDFArray ? itemsOf(value) : [value]);
  const classes = dictAt(dictAt(doc.catalog, 'StructTreeRoot'), 'ClassMap');
  const ofClasses = listed(entryAt(element, 'C')).flatMap((name) =>
    name instanceof PDFName ? listed(entryAt(classes, name.decodeText())) : [],
  );
  return [...listed(entryAt(element, 'A')), ...ofClasses].map(dictOf).filter((dict) => dict !== undefined);
}

/** The first value that one of the element's attributes has under `key`, of those for `owner` if there is one. */
export function readStructAttribute(
  doc: PDFDocument,
  element: PDFDict,
  key: string,
  owner?: 'Table' | 'PrintField',
): PDFObject | undefined {
  for (const attributes of structAttributes(doc, element)) {
    const value = !owner || hasName(attributes, 'O', owner) ? entryAt(attributes, key) : undefined;
    if (value) return value;
  }
  return undefined;
}

export function infoDictionary(doc: PDFDocument) {
  return resolveDict(doc, doc.context.trailerInfo.Info);
}
