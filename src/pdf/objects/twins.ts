/** Objects that are alike, so that a file needs to hold only one of them. */

import { PDFArray, PDFDict, type PDFObject, PDFRawStream, type PDFRef, PDFStream } from '@cantoo/pdf-lib';

/** Puts each reference's twin in its place, at any depth of the object. */
export function redirect(object: PDFObject | undefined, twins: ReadonlyMap<PDFObject, PDFRef>): void {
  if (object instanceof PDFStream) redirect(object.dict, twins);
  else if (object instanceof PDFDict) {
    for (const [key, value] of object.entries()) {
      if (twins.has(value)) object.set(key, twins.get(value)!);
      else redirect(value, twins);
    }
  } else if (object instanceof PDFArray) {
    for (const [index, value] of object.asArray().entries()) {
      if (twins.has(value)) object.set(index, twins.get(value)!);
      else redirect(value, twins);
    }
  }
}

/** Equal for objects that may stand for each other, apart from a stream's bytes. */
export function keyOf(object: PDFObject): string {
  if (!(object instanceof PDFRawStream)) return String(object);
  const { contents, dict } = object;
  let sum = 0;
  for (let at = 0; at < contents.length; at += 1 + (contents.length >> 8)) sum = (sum * 31 + contents[at]) | 0;
  return `stream ${contents.length} ${sum} ${dict}`;
}
