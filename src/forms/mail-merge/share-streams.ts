/** Copies of one form bring the same pictures, fonts and page contents again and again. The target keeps each once. */

import { PDFArray, PDFDict, type PDFDocument, type PDFObject, PDFRawStream, PDFRef, PDFStream } from '@cantoo/pdf-lib';
import { bytesEqual } from '../../formats/bytes.ts';
import { groupBy } from '../../formats/group-by.ts';
import { hasName } from '../../pdf/objects/dict-entries.ts';

function redirect(object: PDFObject | undefined, twins: ReadonlyMap<PDFObject, PDFRef>): void {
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

/** Equal for objects that may stand for each other, apart from a stream's bytes. Nothing for what has an identity. */
function keyOf(object: PDFObject | undefined): string | undefined {
  if (object instanceof PDFRawStream) {
    const { contents, dict } = object;
    let sum = 0;
    for (let at = 0; at < contents.length; at += 1 + (contents.length >> 8)) sum = (sum * 31 + contents[at]) | 0;
    return `${contents.length} ${sum} ${dict}`;
  }
  // Colour spaces and lists of widths; a list that begins with a reference may be a page's annotations.
  if (object instanceof PDFArray)
    return object.size() > 0 && !(object.get(0) instanceof PDFRef) ? String(object) : undefined;
  const isFont = object instanceof PDFDict && ['Font', 'FontDescriptor'].some((type) => hasName(object, 'Type', type));
  return isFont ? String(object) : undefined;
}

/** Gives a function to call after each insertion: it replaces the objects added since by equal earlier ones. */
export function streamSharer({ context }: PDFDocument): () => void {
  const known = new Map<string | undefined, PDFRef[]>();
  let seen = context.largestObjectNumber;
  const twinOf = (ref: PDFRef) => {
    const object = context.lookup(ref);
    const isEqual = (other: PDFRef) =>
      !(object instanceof PDFRawStream) ||
      bytesEqual(object.contents, (context.lookup(other) as PDFRawStream).contents);
    return known.get(keyOf(object))?.find(isEqual);
  };
  return () => {
    let added = Array.from({ length: context.largestObjectNumber - seen }, (_, index) => PDFRef.of(seen + 1 + index));
    seen = context.largestObjectNumber;
    // A picture equals its twin only once its mask and its colour space have been replaced.
    for (;;) {
      const twins = new Map<PDFObject, PDFRef>();
      for (const ref of added) {
        const twin = twinOf(ref);
        if (!twin) continue;
        twins.set(ref, twin);
        context.delete(ref);
      }
      if (twins.size === 0) break;
      added = added.filter((ref) => !twins.has(ref));
      for (const ref of added) redirect(context.lookup(ref), twins);
    }
    for (const [key, refs] of groupBy(added, (ref) => keyOf(context.lookup(ref)))) {
      if (key) known.set(key, [...(known.get(key) ?? []), ...refs]);
    }
  };
}
