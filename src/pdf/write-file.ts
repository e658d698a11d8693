/**
 * Writes a whole file with object streams, in half the library's time and without stopping the window. It neither
 * encrypts nor appends, and leaves the document as it is.
 */

import {
  PDFCatalog,
  type PDFContext,
  PDFDict,
  PDFHeader,
  PDFInvalidObject,
  PDFName,
  type PDFObject,
  PDFPageLeaf,
  PDFPageTree,
  PDFRawStream,
  PDFRef,
  PDFStream,
} from '@cantoo/pdf-lib';
import { encodeLatin1 } from '../formats/bytes.ts';
import { noteViews } from '../formats/copied-ranges.ts';
import { deflate } from '../formats/deflate.ts';
import { breathe, isPauseDue } from './pause.ts';

type Numbered = [ref: PDFRef, object: PDFObject];

/** A row of the file's list: an object at a byte offset, or the `index`th of the object stream with that number. */
interface Place {
  number: number;
  kind: typeof FREE | typeof IN_FILE | typeof IN_STREAM;
  at: number;
  /** The generation, for an object in the file. */
  index: number;
}

const [FREE, IN_FILE, IN_STREAM] = [0, 1, 2] as const;

/** Readers unpack a whole stream to get at one of its objects. */
const OBJECTS_PER_STREAM = 400;
/** Compressing fewer bytes takes as long as the rest of a small file, and gains next to nothing. */
const WORTH_COMPRESSING = 512;

const LINE_FEED = 10;
const SIGNATURE = PDFName.of('Sig');
const OBJECT_END = encodeLatin1('\nendobj\n');
/** Bytes that follow a stream's contents. */
const STREAM_END = '\nendstream'.length;

/** Signatures must be found among the bytes; catalog and pages stay outside so that a reader starts quickly. */
function staysOutside([ref, object]: Numbered): boolean {
  if (ref.generationNumber !== 0) return true;
  if (!(object instanceof PDFDict)) return object instanceof PDFStream || object instanceof PDFInvalidObject;
  const isFrame = object instanceof PDFCatalog || object instanceof PDFPageTree || object instanceof PDFPageLeaf;
  return isFrame || object.lookup(PDFName.Type) === SIGNATURE;
}

async function packedStream(context: PDFContext, bytes: Uint8Array, entries: object): Promise<PDFStream> {
  if (bytes.length < WORTH_COMPRESSING) return context.stream(bytes, { ...entries });
  await breathe();
  return context.stream(await deflate(bytes), { ...entries, Filter: 'FlateDecode' });
}

function objectStream(context: PDFContext, objects: readonly Numbered[]): Promise<PDFStream> {
  let contents = '';
  let size = 0;
  for (const [ref, object] of objects) {
    contents += `${ref.objectNumber} ${size} `;
    size += object.sizeInBytes() + 1;
  }
  const bytes = new Uint8Array(contents.length + size);
  bytes.set(encodeLatin1(contents));
  let at = contents.length;
  for (const [, object] of objects) {
    at += object.copyBytesInto(bytes, at);
    bytes[at++] = LINE_FEED;
  }
  return packedStream(context, bytes, { Type: 'ObjStm', N: objects.length, First: contents.length });
}

/** The list of all objects, which is the trailer too. */
function crossRefStream(context: PDFContext, places: Place[]): Promise<PDFStream> {
  places.sort((a, b) => a.number - b.number);
  const highest = places.reduce((most, { at }) => Math.max(most, at), 0);
  const width = Math.ceil(highest.toString(16).length / 2);
  const rows = new Uint8Array(places.length * (width + 3));
  const sections: number[] = [];
  let end = 0;
  let next = -1;
  for (const { number, kind, at, index } of places) {
    if (number === next) sections[sections.length - 1]++;
    else sections.push(number, 1);
    next = number + 1;
    rows[end] = kind;
    for (let digit = width, rest = at; digit > 0; digit--, rest = Math.floor(rest / 256))
      rows[end + digit] = rest % 256;
    end += width + 1;
    rows[end++] = index >> 8;
    rows[end++] = index & 0xff;
  }
  const { Root, Info, ID } = context.trailerInfo;
  return packedStream(context, rows, { Type: 'XRef', Size: next, Root, Info, ID, W: [1, width, 2], Index: sections });
}

/** Object streams came with version 1.5. */
const headerOf = ({ header }: PDFContext) =>
  Number(header.getVersionString()) >= 1.5 ? header : PDFHeader.forVersion(1, 7);

/** For a document that went through `prepareForSaving`. */
export async function writeWithObjectStreams(context: PDFContext): Promise<Uint8Array> {
  const header = headerOf(context);
  const places: Place[] = [{ number: 0, kind: FREE, at: 0, index: 0xffff }];
  const written: { start: Uint8Array; object: PDFObject }[] = [];
  let size = header.sizeInBytes() + 1;
  const place = (ref: PDFRef) =>
    places.push({ number: ref.objectNumber, kind: IN_FILE, at: size, index: ref.generationNumber });
  const add = (ref: PDFRef, object: PDFObject) => {
    const start = encodeLatin1(`${ref.objectNumber} ${ref.generationNumber} obj\n`);
    written.push({ start, object });
    size += start.length + object.sizeInBytes() + OBJECT_END.length;
  };

  await breathe();
  const inside: Numbered[] = [];
  for (const numbered of context.enumerateIndirectObjects()) {
    if (staysOutside(numbered)) {
      place(numbered[0]);
      add(...numbered);
      // What was drawn is compressed when its size is asked for.
      if (isPauseDue()) await breathe();
    } else inside.push(numbered);
  }

  let number = context.largestObjectNumber;
  for (let first = 0; first < inside.length; first += OBJECTS_PER_STREAM) {
    const objects = inside.slice(first, first + OBJECTS_PER_STREAM);
    const ref = PDFRef.of(++number);
    for (const [index, [{ objectNumber }]] of objects.entries()) {
      places.push({ number: objectNumber, kind: IN_STREAM, at: number, index });
    }
    place(ref);
    add(ref, await objectStream(context, objects));
  }

  const listRef = PDFRef.of(++number);
  const ending = encodeLatin1(`startxref\n${size}\n%%EOF\n`);
  place(listRef);
  add(listRef, await crossRefStream(context, places));

  const file = new Uint8Array(size + ending.length);
  let at = header.copyBytesInto(file, 0);
  file[at++] = LINE_FEED;
  const streams: { at: number; view: Uint8Array }[] = [];
  for (const { start, object } of written) {
    file.set(start, at);
    at += start.length + object.copyBytesInto(file, at + start.length);
    if (object instanceof PDFRawStream) {
      streams.push({ at: at - STREAM_END - object.contents.length, view: object.contents });
    }
    file.set(OBJECT_END, at);
    at += OBJECT_END.length;
    if (isPauseDue()) await breathe();
  }
  file.set(ending, at);
  noteViews(file, streams);
  return file;
}
