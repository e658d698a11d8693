/** Reads entries of dictionaries as they stand in one view of a document. */

import { PDFArray, PDFDict, PDFName, type PDFObject } from '@cantoo/pdf-lib';
import { demand } from '../../pdf/library/cross-references.ts';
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

/** Deeper trees are malformed. */
const MAX_DEPTH = 50;

/** The entry of a field or widget, or that of the nearest field above which has one. */
export function inheritedIn(view: ObjectView, field: PDFDict, key: string): PDFObject | undefined {
  let node: PDFDict | undefined = field;
  for (let depth = 0; node && depth < MAX_DEPTH; depth++, node = dictOf(view, node.get(PDFName.of('Parent')))) {
    const value = node.get(PDFName.of(key));
    if (value) return value;
  }
  return undefined;
}
