/**
 * The second number of a reference tells which use of an object's number it means. Some programs write a wrong one into
 * references or before objects. Readers show such a page, yet the library finds nothing there, and the next save would
 * drop it.
 */

import { PDFArray, type PDFContext, PDFDict, type PDFObject, PDFRef, PDFStream } from '@cantoo/pdf-lib';
import type { Entry } from './cross-references.ts';
import { privateMember } from './patch.ts';

const mentions = new WeakMap<PDFContext, Set<PDFRef>>();

/** For each reference that is read. */
export function noteGeneration(context: PDFContext, ref: PDFRef): void {
  if (ref.generationNumber === 0) return;
  const noted = mentions.get(context) ?? new Set();
  mentions.set(context, noted.add(ref));
}

function replaceRefs(value: PDFObject, right: ReadonlyMap<PDFObject, PDFRef>): void {
  if (value instanceof PDFStream) replaceRefs(value.dict, right);
  const entries = value instanceof PDFArray ? value.asArray().entries() : value instanceof PDFDict && value.entries();
  for (const [key, entry] of entries || []) {
    const ref = right.get(entry);
    if (!ref) replaceRefs(entry, right);
    else if (value instanceof PDFArray) value.set(key as number, ref);
    else if (value instanceof PDFDict) value.set(key as Parameters<PDFDict['set']>[0], ref);
  }
}

/** What names an earlier use of a number stays without an object: that one was deleted. */
export function mendGenerations(context: PDFContext, readList: () => Map<number, Entry> | undefined): void {
  const objects = privateMember<Map<PDFRef, PDFObject>>(context, 'indirectObjects');
  const later = [...objects.keys()].filter(({ generationNumber }) => generationNumber > 0);
  const list = later.length > 0 ? readList() : undefined;
  for (const ref of later) {
    const entry = list?.get(ref.objectNumber);
    const listed = entry && 'offset' in entry ? PDFRef.of(ref.objectNumber, entry.generation) : ref;
    if (context.lookup(listed)) continue;
    context.assign(listed, context.lookup(ref)!);
    context.delete(ref);
  }
  const right = new Map<PDFObject, PDFRef>();
  for (const ref of mentions.get(context) ?? []) {
    if (context.lookup(ref)) continue;
    for (let generation = ref.generationNumber - 1; generation >= 0 && !right.has(ref); generation--) {
      const earlier = PDFRef.of(ref.objectNumber, generation);
      if (context.lookup(earlier)) right.set(ref, earlier);
    }
  }
  if (right.size > 0) for (const object of objects.values()) replaceRefs(object, right);
}
