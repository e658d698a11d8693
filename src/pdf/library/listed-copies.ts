/**
 * A number may stand in a file several times: programs append changes, take them back, and attach other files in the
 * clear. The library takes the last object that it comes across, yet readers show the one that the file's list names. So
 * a withdrawn draft would be back after the next save.
 */

import { type PDFContext, PDFInvalidObject, PDFName, type PDFObject, type PDFRef } from '@cantoo/pdf-lib';
import { findLastSection } from '../last-section.ts';
import { type Entry, headerAt, readSection, readSections, type Section } from './cross-references.ts';
import { type FileParser, fileParser } from './parser.ts';
import { patch } from './patch.ts';

interface Copy {
  object: PDFObject;
  /** Where it, or the object stream that holds it, begins in the file. */
  place: number;
}

interface Parser extends FileParser {
  /** Where the object that is being read begins. */
  place?: number;
}

const parser: Parser = fileParser;

patch(
  parser,
  'parseIndirectObject',
  (original) =>
    function (this: Parser) {
      this.place = this.bytes.offset();
      return original.call(this);
    },
);

const XREF_STREAM = PDFName.of('XRefStm');

/** By number; null for a free one. */
function listedPlaces(sections: readonly Section[]): Map<number, Entry> {
  const places = new Map<number, Entry>();
  let hidden = new Set<number>();
  for (const { entries, trailer } of sections) {
    const free = new Set<number>();
    for (const [number, entry] of entries) {
      if (places.has(number) && !hidden.has(number)) continue;
      places.set(number, entry);
      if (!entry) free.add(number);
    }
    hidden = trailer.has(XREF_STREAM) ? free : new Set();
  }
  return places;
}

/** Undefined where readers have to search the file as well. */
export function readPlaces(file: FileParser): Map<number, Entry> | undefined {
  const { bytes } = file.bytes;
  const last = findLastSection(bytes);
  if (!last) return undefined;
  const read = (offset: number) => {
    file.bytes.moveTo(offset);
    return { object: file.parseObject(), end: file.bytes.offset() };
  };
  try {
    return listedPlaces(readSections(last.offset, (offset) => readSection(bytes, read, last.base + offset, last.base)));
  } catch {
    return undefined;
  }
}

function placeOf(bytes: Uint8Array, places: Map<number, Entry>, { objectNumber }: PDFRef): number | undefined {
  const entry = places.get(objectNumber);
  const holder = entry && 'container' in entry ? places.get(entry.container) : entry;
  if (!holder || !('offset' in holder)) return undefined;
  try {
    return headerAt(bytes, holder.offset).start;
  } catch {
    return undefined;
  }
}

const passedOver = new WeakMap<PDFContext, Map<PDFRef, PDFObject>>();

/** The last object with this number, which programs show that search the file. Undefined where the document has it. */
export function unlistedCopy(context: PDFContext, ref: PDFRef): PDFObject | undefined {
  return passedOver.get(context)?.get(ref);
}

/** Notes while a file is read which of its numbers stand there again or are called free. Gives what ends the notes. */
export function noteCopies(file: FileParser): () => void {
  const { context } = file;
  const { assign, delete: drop } = context;
  const places = new Map<PDFRef, number>();
  const copies = new Map<PDFRef, Copy[]>();
  const keep = (ref: PDFRef) => {
    const object = context.lookup(ref);
    const place = places.get(ref);
    if (!object || place === undefined || object instanceof PDFInvalidObject) return;
    const others = copies.get(ref);
    if (others) others.push({ object, place });
    else copies.set(ref, [{ object, place }]);
  };
  context.assign = (ref, object) => {
    if (places.has(ref)) keep(ref);
    places.set(ref, (file as Parser).place ?? 0);
    assign.call(context, ref, object);
  };
  context.delete = (ref) => {
    keep(ref);
    return drop.call(context, ref);
  };
  return () => {
    for (const name of ['assign', 'delete']) Reflect.deleteProperty(context, name);
    const listed = copies.size > 0 ? readPlaces(file) : undefined;
    if (!listed) return;
    const unlisted = new Map<PDFRef, PDFObject>();
    for (const [ref, earlier] of copies) {
      const place = placeOf(file.bytes.bytes, listed, ref);
      if (place === undefined || (context.lookup(ref) && places.get(ref) === place)) continue;
      const copy = earlier.findLast((one) => one.place === place);
      if (!copy) continue;
      const last = context.lookup(ref);
      if (last) unlisted.set(ref, last);
      context.assign(ref, copy.object);
    }
    passedOver.set(context, unlisted);
  };
}
