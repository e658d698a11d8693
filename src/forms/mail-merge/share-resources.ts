/** Copies of one form bring the same pictures, fonts and page contents again and again. The target keeps each once. */

import {
  PDFArray,
  PDFDict,
  type PDFDocument,
  type PDFObject,
  type PDFPage,
  PDFRawStream,
  PDFRef,
  PDFStream,
} from '@cantoo/pdf-lib';
import { bytesEqual } from '../../formats/bytes.ts';
import { groupBy } from '../../formats/group-by.ts';
import { lentFont } from '../../pdf/fonts/embed-subset.ts';
import { hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { keyOf, redirect } from '../../pdf/objects/twins.ts';

/** Two that look alike are still two: pages, layers, annotations. */
const hasIdentity = (dict: PDFDict) =>
  dict.has(pdfName('Rect')) || ['Page', 'OCG'].some((type) => hasName(dict, 'Type', type));

/** Everything that the pages are drawn from, down to a picture's colour space and a stream's length. */
function drawingRefs({ context }: PDFDocument, pages: readonly PDFPage[]): PDFRef[] {
  const refs = new Set<PDFRef>();
  const open = pages.flatMap(({ node }) => [node.get(pdfName('Resources')), node.get(pdfName('Contents'))]);
  while (open.length > 0) {
    const entry = open.pop();
    const object = context.lookup(entry);
    if (!object || refs.has(entry as PDFRef) || (object instanceof PDFDict && hasIdentity(object))) continue;
    if (entry instanceof PDFRef) refs.add(entry);
    const holder = object instanceof PDFStream ? object.dict : object;
    const values = holder instanceof PDFDict ? holder.values() : holder instanceof PDFArray ? holder.asArray() : [];
    for (const value of values) open.push(value);
  }
  return [...refs];
}

/** Gives a function to call with the pages of each insertion: it replaces what they bring by equal earlier objects. */
export function resourceSharer(target: PDFDocument): (pages: readonly PDFPage[]) => void {
  const { context } = target;
  const known = new Map<string, PDFRef[]>();
  let seen = context.largestObjectNumber;
  const twinOf = (object: PDFObject) => {
    const isEqual = (other: PDFRef) =>
      !(object instanceof PDFRawStream) ||
      bytesEqual(object.contents, (context.lookup(other) as PDFRawStream).contents);
    return lentFont(object) ?? known.get(keyOf(object))?.find(isEqual);
  };
  return (pages) => {
    const added = Array.from({ length: context.largestObjectNumber - seen }, (_, index) => PDFRef.of(seen + 1 + index));
    let own = drawingRefs(target, pages).filter(({ objectNumber }) => objectNumber > seen);
    seen = context.largestObjectNumber;
    // A picture equals its twin only once its mask and its colour space have been replaced.
    for (;;) {
      const twins = new Map<PDFObject, PDFRef>();
      for (const ref of own) {
        const twin = twinOf(context.lookup(ref)!);
        if (!twin) continue;
        twins.set(ref, twin);
        context.delete(ref);
      }
      if (twins.size === 0) break;
      own = own.filter((ref) => !twins.has(ref));
      for (const ref of added) redirect(context.lookup(ref), twins);
    }
    for (const [key, refs] of groupBy(own, (ref) => keyOf(context.lookup(ref)!))) {
      known.set(key, [...(known.get(key) ?? []), ...refs]);
    }
  };
}
