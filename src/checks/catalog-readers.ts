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
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { decodeLatin1 } from '../formats/bytes.ts';
import { readXmpText } from '../pdf/catalog-metadata.ts';
import { resolveDict, resolveObject, resolveText } from '../pdf/object-readers.ts';
import { dictAt, entryAt, flagAt } from '../pdf/objects/dict-entries.ts';
import { type PageTextItem, pageTextItems } from '../pdf/text/page-text-items.ts';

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

/** Enough to keep the engine busy, and few enough to let the pages in view get their turn. */
const PAGES_AT_ONCE = 8;

/** The text items of every page, by page index. */
export async function readAllTextItems(
  doc: PDFDocumentProxy,
  signal?: AbortSignal,
): Promise<(readonly PageTextItem[])[]> {
  const pages: (readonly PageTextItem[])[] = [];
  let next = 0;
  const readOn = async () => {
    while (next < doc.numPages) {
      signal?.throwIfAborted();
      const index = next++;
      pages[index] = await pageTextItems(await doc.getPage(index + 1));
    }
  };
  await Promise.all(Array.from({ length: PAGES_AT_ONCE }, readOn));
  return pages;
}

/** The numbers of the pages that are only an image: fewer than three characters of text. */
export async function findPagesWithoutText(doc: PDFDocumentProxy, signal?: AbortSignal): Promise<number[]> {
  return (await readAllTextItems(doc, signal)).flatMap((items, index) =>
    items.reduce((sum, item) => sum + item.str.trim().length, 0) < 3 ? [index + 1] : [],
  );
}
