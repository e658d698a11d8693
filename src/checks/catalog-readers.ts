/** What the checks and the document properties read from the catalog and the structure tree. */

import { PDFArray, PDFBool, type PDFDict, type PDFDocument, PDFName, type PDFObject } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { decodeLatin1 } from '../formats/bytes.ts';
import { readXmpText } from '../pdf/catalog-metadata.ts';
import { resolveDict, resolveObject, resolveText } from '../pdf/object-readers.ts';
import { pageTextItems } from '../pdf/text/page-text-items.ts';

export { readXmpText };

export function readDocumentLanguage(doc: PDFDocument): string | undefined {
  return resolveText(doc, doc.catalog.get(PDFName.of('Lang')));
}

export function readDisplayDocTitle(doc: PDFDocument): boolean {
  const preferences = resolveDict(doc, doc.catalog.get(PDFName.of('ViewerPreferences')));
  return resolveObject(doc, preferences?.get(PDFName.of('DisplayDocTitle'))) === PDFBool.True;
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

/** The numbers of the pages that are only an image: fewer than three characters of text. */
export async function findPagesWithoutText(doc: PDFDocumentProxy): Promise<number[]> {
  const found: number[] = [];
  for (let number = 1; number <= doc.numPages; number++) {
    const items = await pageTextItems(await doc.getPage(number));
    const characters = items.reduce((sum, item) => sum + item.str.trim().length, 0);
    if (characters < 3) found.push(number);
  }
  return found;
}
