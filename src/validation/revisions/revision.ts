/**
 * A file as it stood at the end of one of its revisions, read as viewers read it: by its lists of objects. The object
 * library knows only the last state of a file, and in an earlier one can't see a revision that only points
 * to a page that lay hidden in the signed bytes.
 */

import { type PDFDict, PDFName, PDFNull, type PDFObject, PDFRawStream, PDFRef } from '@cantoo/pdf-lib';
import { decodeLatin1, indexOfText, lastIndexOfText } from '../../formats/bytes.ts';
import {
  decodeListStream,
  demand,
  directInteger,
  type Entry,
  headerAt,
  type ReadObject,
  readSection,
  readSections,
  type Section,
} from '../../pdf/library/cross-references.ts';
import type { CipherSource } from '../../pdf/library/decryption-repairs.ts';
import { objectReader } from '../../pdf/library/single-objects.ts';

/** One way to see a document's objects. */
export interface ObjectView {
  trailer(key: 'Root' | 'Info'): PDFObject | undefined;
  /** Follows one reference. Undefined for an object that is missing or null. */
  resolve(value: PDFObject | undefined): PDFObject | undefined;
}

interface StoredObject {
  object: PDFObject;
  /** As it is written, in the file or in its unpacked object stream. */
  source: Uint8Array;
  /** Where it, or its object stream, begins and ends in the file. */
  start: number;
  end: number;
}

/** Reads each section and object once, for all revisions of a file. */
export class RevisionReader {
  private readonly read: ReadObject;
  private readonly base: number;
  private readonly sections = new Map<number, Section>();
  private readonly objects = new Map<number, StoredObject & { number: number; generation: number }>();
  private readonly containers = new Map<PDFObject, (index: number, number: number) => StoredObject>();

  constructor(
    readonly bytes: Uint8Array,
    cipher?: CipherSource,
  ) {
    this.read = objectReader(bytes, cipher);
    this.base = Math.max(0, indexOfText(bytes.subarray(0, 1024), '%PDF-'));
  }

  /** The file as it was when it ended at `end`. */
  revision(end: number): Revision {
    const keyword = lastIndexOfText(this.bytes.subarray(0, end), 'startxref');
    const last = /^startxref\s+(\d+)\s/.exec(decodeLatin1(this.bytes.subarray(keyword, Math.min(end, keyword + 64))));
    demand(last, 'no list of objects');
    const sections = readSections(Number(last[1]), (offset) => {
      const section = this.sections.get(offset) ?? readSection(this.bytes, this.read, this.base + offset, this.base);
      this.sections.set(offset, section);
      demand(section.end <= end, 'a list lies behind its revision');
      return section;
    });
    return new Revision(this, sections, end);
  }

  objectAt(offset: number) {
    let stored = this.objects.get(offset);
    if (!stored) {
      const { number, generation, start, body } = headerAt(this.bytes, offset);
      const { object, end } = this.read(body, PDFRef.of(number, generation));
      stored = { number, generation, object, source: this.bytes.subarray(body, end), start, end };
      this.objects.set(offset, stored);
    }
    return stored;
  }

  objectIn(container: StoredObject, index: number, number: number): StoredObject {
    const member = this.containers.get(container.object) ?? openContainer(container);
    this.containers.set(container.object, member);
    return member(index, number);
  }
}

function openContainer({ object: stream, start, end }: StoredObject) {
  demand(stream instanceof PDFRawStream, 'no object stream');
  const data = decodeListStream(stream);
  const first = directInteger(stream.dict, 'First') ?? 0;
  const count = directInteger(stream.dict, 'N') ?? 0;
  const head = decodeLatin1(data.subarray(0, first));
  demand(/^[\d\s]*$/.test(head), 'damaged object stream');
  const pairs = (head.match(/\d+/g) ?? []).map(Number);
  const members: StoredObject[] = [];
  return (index: number, number: number) => {
    demand(index < count && pairs[2 * index] === number, `object ${number} isn't where it is listed`);
    if (!members[index]) {
      const next = index + 1 < count ? first + pairs[2 * index + 3] : data.length;
      const source = data.subarray(first + pairs[2 * index + 1], next);
      members[index] = { object: objectReader(source)(0).object, source, start, end };
    }
    return members[index];
  };
}

export class Revision implements ObjectView {
  readonly entries = new Map<number, Entry>();
  /** Some viewers ignore the objects from this number on. */
  readonly size: number;

  constructor(
    private readonly reader: RevisionReader,
    /** Newest first. */
    readonly sections: readonly Section[],
    readonly end: number,
  ) {
    for (const section of sections.toReversed()) {
      for (const [number, entry] of section.entries) this.entries.set(number, entry);
    }
    this.size = directInteger(this.newestTrailer, 'Size') ?? 0;
  }

  get newestTrailer(): PDFDict {
    return this.sections[0].trailer;
  }

  trailer(key: string): PDFObject | undefined {
    return this.newestTrailer.get(PDFName.of(key));
  }

  stored(number: number): StoredObject | undefined {
    const entry = this.entries.get(number);
    if (!entry) return undefined;
    if ('container' in entry) {
      const outer = this.entries.get(entry.container);
      demand(outer && 'offset' in outer, 'no object stream');
      return this.reader.objectIn(this.stored(entry.container)!, entry.index, number);
    }
    const stored = this.reader.objectAt(entry.offset);
    demand(stored.number === number && stored.generation === entry.generation, `another object in place of ${number}`);
    // A stream whose length reaches past the signed bytes takes in whatever is appended.
    demand(stored.end <= this.end, `object ${number} reaches past its revision`);
    return stored;
  }

  resolve(value: PDFObject | undefined): PDFObject | undefined {
    let object = value;
    if (value instanceof PDFRef) {
      const entry = this.entries.get(value.objectNumber);
      const generation = entry && 'offset' in entry ? entry.generation : 0;
      demand(!entry || (generation === value.generationNumber && value.objectNumber < this.size), `${value} is unsure`);
      object = this.stored(value.objectNumber)?.object;
    }
    return object === PDFNull ? undefined : object;
  }
}
