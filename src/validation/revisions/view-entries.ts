/** Reads entries of dictionaries as they stand in one view of a document. */

import { PDFArray, PDFDict, PDFName, type PDFObject } from '@cantoo/pdf-lib';
import { demand } from './cross-references.ts';
import type { ObjectView } from './revision.ts';

export function nameAt(view: ObjectView, dict: PDFDict, key: string): string | undefined {
  const value = view.resolve(dict.get(PDFName.of(key)));
  return value instanceof PDFName ? value.decodeText() : undefined;
}

export function dictOf(view: ObjectView, value: PDFObject | undefined): PDFDict | undefined {
  const object = view.resolve(value);
  return object instanceof PDFDict ? object : undefined;
}

export function itemsOf(view: ObjectView, value: PDFObject | undefined): PDFObject[] {
  const list = view.resolve(value);
  demand(list === undefined || list instanceof PDFArray, 'no list');
  return list?.asArray() ?? [];
}
