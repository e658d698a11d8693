/**
 * Reads one section of a file's list of objects, as a table or as a stream. It forgives nothing: where readers would
 * begin to guess, and each in its own way, it fails.
 */

import {
  decodePDFRawStream,
  PDFArray,
  PDFDict,
  PDFName,
  PDFNumber,
  type PDFObject,
  PDFRawStream,
  type PDFRef,
} from '@cantoo/pdf-lib';
import { decodeLatin1, indexOfText } from '../../formats/bytes.ts';
import { undoRowFilters } from '../resources/row-filters.ts';

/** `ref` is the object's own reference, without which nothing is decrypted. `end` may lie behind blanks that follow it. */
export type ReadObject = (offset: number, ref?: PDFRef) => { object: PDFObject; end: number };

/** Where an object stands: in the file, or in an object stream. Null for a free number. */
export type Entry = { offset: number; generation: number } | { container: number; index: number } | null;

export interface Section {
  entries: Map<number, Entry>;
  trailer: PDFDict;
  isStream: boolean;
  /** Offsets of the section itself, of its trailer, and of the end of both. */
  start: number;
  trailerStart: number;
  end: number;
}

/** `what` is for whoever debugs; people only learn that something was appended. */
export function demand(condition: unknown, what: string): asserts condition {
  if (!condition) throw new Error(what);
}

/** "12 0 obj" at that offset, and where the object itself begins. */
export function headerAt(bytes: Uint8Array, offset: number) {
  const found = /^(\s*)(\d+)\s+(\d+)\s*obj/.exec(decodeLatin1(bytes.subarray(offset, offset + 48)));
  demand(found, `no object at ${offset}`);
  const [header, blanks, number, generation] = found;
  return { number: +number, generation: +generation, start: offset + blanks.length, body: offset + header.length };
}

/** A whole number that stands in the dictionary itself. */
export function directInteger(dict: PDFDict, key: string): number | undefined {
  const value = dict.get(PDFName.of(key));
  if (value === undefined) return undefined;
  demand(value instanceof PDFNumber && Number.isSafeInteger(value.asNumber()), `${key} is no number`);
  return value.asNumber();
}

function directIntegers(dict: PDFDict, key: string): number[] | undefined {
  const value = dict.get(PDFName.of(key));
  if (value === undefined) return undefined;
  demand(value instanceof PDFArray, `${key} is no list`);
  return value.asArray().map((item) => {
    demand(item instanceof PDFNumber && Number.isSafeInteger(item.asNumber()) && item.asNumber() >= 0, key);
    return item.asNumber();
  });
}

function addEntry(entries: Map<number, Entry>, number: number, entry: Entry): void {
  demand(!entries.has(number) && (number > 0 || entry === null), `object ${number} is listed wrongly`);
  entries.set(number, entry);
}

function readTable(text: string, base: number): Map<number, Entry> {
  const entries = new Map<number, Entry>();
  const words = text.match(/[^ \t\r\n\f]+/g) ?? [];
  let at = 1;
  const integer = () => {
    demand(/^\d{1,10}$/.test(words[at] ?? ''), 'damaged table');
    return Number(words[at++]);
  };
  while (at < words.length) {
    const [first, count] = [integer(), integer()];
    for (let index = 0; index < count; index++) {
      const [offset, generation, kind] = [integer(), integer(), words[at++]];
      demand(kind === 'n' || kind === 'f', 'damaged table');
      // Readers take this for a table that should have begun at 0, and renumber it.
      demand(!(first === 1 && index === 0 && kind === 'f'), 'table begins at 1');
      addEntry(entries, first + index, kind === 'n' && offset > 0 ? { offset: base + offset, generation } : null);
    }
  }
  return entries;
}

/** The library inflates a stream, but leaves its rows as differences to their neighbours. */
export function decodeListStream(stream: PDFRawStream): Uint8Array {
  const data = decodePDFRawStream(stream).decode();
  const given = stream.dict.get(PDFName.of('DecodeParms'));
  const parameters = given instanceof PDFArray && given.size() === 1 ? given.get(0) : given;
  demand(!['F', 'DP'].some((key) => stream.dict.has(PDFName.of(key))), 'short names');
  if (parameters === undefined) return data;
  demand(parameters instanceof PDFDict, 'unknown parameters');
  const predictor = directInteger(parameters, 'Predictor') ?? 1;
  if (predictor === 1) return data;
  const columns = directInteger(parameters, 'Columns') ?? 1;
  const bits = (directInteger(parameters, 'Colors') ?? 1) * (directInteger(parameters, 'BitsPerComponent') ?? 8);
  demand(predictor >= 10 && predictor <= 15 && bits === 8 && columns > 0, 'unknown predictor');
  const rows = undoRowFilters(data, columns, 1);
  demand(rows, 'unknown predictor');
  return rows;
}

function readStream(stream: PDFRawStream, base: number): Map<number, Entry> {
  const widths = directIntegers(stream.dict, 'W');
  demand(widths?.length === 3 && widths[1] > 0, 'damaged list');
  const runs = directIntegers(stream.dict, 'Index') ?? [0, directInteger(stream.dict, 'Size') ?? 0];
  const data = decodeListStream(stream);
  let at = 0;
  const field = (width: number) => {
    demand(at + width <= data.length, 'list too short');
    let value = 0;
    for (const end = at + width; at < end; at++) value = value * 256 + data[at];
    demand(value < 2 ** 31, 'number too large');
    return value;
  };
  const entries = new Map<number, Entry>();
  demand(runs.length % 2 === 0, 'damaged list');
  for (let run = 0; run < runs.length; run += 2) {
    for (let index = 0; index < runs[run + 1]; index++) {
      const [type, place, detail] = [widths[0] ? field(widths[0]) : 1, field(widths[1]), field(widths[2])];
      demand(type <= 2, 'unknown entry');
      const inFile = type === 1 && place > 0 ? { offset: base + place, generation: detail } : null;
      addEntry(entries, runs[run] + index, type === 2 ? { container: place, index: detail } : inFile);
    }
  }
  return entries;
}

/** `base` is where the file's offsets count from: some files have bytes before their header. */
export function readSection(bytes: Uint8Array, read: ReadObject, offset: number, base: number): Section {
  if (/^\s*xref\s/.test(decodeLatin1(bytes.subarray(offset, offset + 16)))) {
    const keyword = indexOfText(bytes, 'trailer', offset);
    demand(keyword > 0, 'no trailer');
    const entries = readTable(decodeLatin1(bytes.subarray(offset, keyword)), base);
    const trailerStart = keyword + 'trailer'.length;
    const { object, end } = read(trailerStart);
    demand(object instanceof PDFDict, 'no trailer');
    return { entries, trailer: object, isStream: false, start: offset, trailerStart, end };
  }
  const { start, body } = headerAt(bytes, offset);
  const { object, end } = read(body);
  demand(object instanceof PDFRawStream && object.dict.get(PDFName.Type) === PDFName.of('XRef'), 'no list');
  return { entries: readStream(object, base), trailer: object.dict, isStream: true, start, trailerStart: body, end };
}

/** The section at `first` and all that it leads to, newest first; what a table hides from old readers follows it. */
export function readSections(first: number, sectionAt: (offset: number) => Section): Section[] {
  const sections: Section[] = [];
  const offsets = new Set([first]);
  for (const offset of offsets) {
    const section = sectionAt(offset);
    sections.push(section);
    for (const key of section.isStream ? ['Prev'] : ['XRefStm', 'Prev']) {
      const next = directInteger(section.trailer, key);
      if (next) offsets.add(next);
    }
  }
  return sections;
}
