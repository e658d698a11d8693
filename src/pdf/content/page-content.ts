/** The whole content of a page as bytes: read, changed in places, written back. */

import {
  decodePDFRawStream,
  PDFArray,
  PDFContentStream,
  type PDFDocument,
  PDFName,
  type PDFObject,
  type PDFPage,
  PDFRawStream,
} from '@cantoo/pdf-lib';
import { unzlibSync } from 'fflate';
import { concatBytes } from '../../formats/bytes.ts';
import { entryAt, hasName, itemsOf } from '../objects/dict-entries.ts';
import { PdfError } from '../pdf-error.ts';
import { isRegularByte } from './content-lexer.ts';
import { type ContentOp, parseContentOps } from './content-ops.ts';
import { SHORT_FILTER_NAMES } from './short-filter-names.ts';

const CRYPT = PDFName.of('Crypt');
const LF = 10;
const SPACE = 32;
const encoder = new TextEncoder();

export interface ContentEdit {
  /** Byte range to replace; an empty range inserts. */
  start: number;
  end: number;
  text: string;
}

/**
 * The library knows only the full names, and not the step that says how a stream is encrypted: what is read here is
 * plain already.
 */
function withKnownFilters(stream: PDFRawStream): PDFRawStream {
  const stored = entryAt(stream.dict, 'Filter');
  const filters = stored instanceof PDFArray ? itemsOf(stored) : [stored];
  const full = filters.map((filter) => filter instanceof PDFName && SHORT_FILTER_NAMES.get(filter.decodeText()));
  const isKept = filters.map((filter) => filter !== CRYPT);
  if (!full.some(Boolean) && isKept.every(Boolean)) return stream;
  const names = full.map((name, index) => (name ? PDFName.of(name) : filters[index]));
  const parameters = entryAt(stream.dict, 'DecodeParms');
  const settings = parameters instanceof PDFArray ? itemsOf(parameters) : [parameters];
  const dict = stream.dict.clone();
  const { context } = dict;
  dict.set(PDFName.of('Filter'), context.obj(names.filter((_, index) => isKept[index])));
  dict.set(
    PDFName.of('DecodeParms'),
    context.obj(names.map((_, index) => settings[index] ?? null).filter((_, index) => isKept[index])),
  );
  return PDFRawStream.of(dict, stream.contents);
}

const SMALL_STREAM = 16_000;
const scratch = new Uint8Array(16 * SMALL_STREAM);

/**
 * The library grows its buffer step by step, which takes longer than unpacking an ordinary page. The next call
 * overwrites what this one gives.
 */
function inflateSmall({ dict, contents }: PDFRawStream): Uint8Array | undefined {
  if (contents.length > SMALL_STREAM || !hasName(dict, 'Filter', 'FlateDecode') || entryAt(dict, 'DecodeParms'))
    return undefined;
  try {
    const { length } = unzlibSync(contents, { out: scratch });
    return length < scratch.length ? scratch.subarray(0, length) : undefined;
  } catch {
    // The library puts up with more damage.
    return undefined;
  }
}

/** The decoded bytes of a stream or of a reference to one; null for anything else. */
export function decodeStreamBytes(document: PDFDocument, value: PDFObject | undefined): Uint8Array | null {
  const stream = document.context.lookup(value);
  // Reading the encoded bytes of a stream that is still being drawn into would freeze it as it is now.
  if (stream instanceof PDFContentStream) return stream.getUnencodedContents();
  if (!(stream instanceof PDFRawStream)) return null;
  // Some programs name a filter for nothing at all, which none of them can unpack.
  if (stream.contents.length === 0) return new Uint8Array();
  const small = inflateSmall(stream);
  if (small) return small.slice();
  try {
    return decodePDFRawStream(withKnownFilters(stream)).decode();
  } catch (cause) {
    throw new PdfError('damaged', 'Ein Teil der Datei ist beschädigt und lässt sich nicht lesen.', { cause });
  }
}

const [OPENING, CLOSING] = encoder.encode('()');
const PROBE = encoder.encode('\nprobe');

/** Some programs cut the content anywhere, and a line feed there would become a letter of the text. */
function endsInString(content: Uint8Array): boolean {
  if (content.lastIndexOf(OPENING) <= content.lastIndexOf(CLOSING)) return false;
  return parseContentOps(concatBytes(content, PROBE)).at(-1)?.operator !== 'probe';
}

/** Readers put up with a text that begins in one stream and ends in the next; archives don't. */
export function hasTornText(document: PDFDocument, page: PDFPage): boolean {
  const parts = itemsOf(document.context.lookup(page.node.get(PDFName.Contents)));
  try {
    return parts.slice(0, -1).some((part) => endsInString(decodeStreamBytes(document, part) ?? new Uint8Array()));
  } catch {
    // What can't be unpacked is no text.
    return false;
  }
}

/** All content streams of the page in order, each followed by a line feed unless a text goes on in the next. */
export function readPageContent(document: PDFDocument, page: PDFPage): Uint8Array {
  const contents = document.context.lookup(page.node.get(PDFName.Contents));
  const streams = contents instanceof PDFArray ? itemsOf(contents) : [contents];
  const only = streams.length === 1 && streams[0] instanceof PDFRawStream && inflateSmall(streams[0]);
  const parts = only
    ? [only]
    : streams.map((part) => decodeStreamBytes(document, part)).filter((part) => part !== null);
  const content = new Uint8Array(parts.reduce((length, part) => length + part.length + 1, 0));
  let offset = 0;
  // Behind the last part that ended outside a text.
  let start = 0;
  for (const [index, part] of parts.entries()) {
    content.set(part, offset);
    offset += part.length;
    if (index < parts.length - 1 && endsInString(content.subarray(start, offset))) continue;
    content[offset++] = LF;
    start = offset;
  }
  return content.subarray(0, offset);
}

/** Replaces the page's content. What the library draws afterwards is added behind it, in the page's initial state. */
export function writePageContent(document: PDFDocument, page: PDFPage, content: Uint8Array): void {
  setContentStream(page, document.context.flateStream(content));
}

/** The same for content that is a stream already. */
export function setContentStream(page: PDFPage, stream: PDFRawStream): void {
  const { context } = page.doc;
  page.node.set(PDFName.Contents, context.obj([context.register(stream)]));
  // The library would go on drawing into the stream just removed, and wraps content in q … Q only once per page.
  Object.assign(page, { contentStream: undefined, contentStreamRef: undefined });
  Object.assign(page.node, { normalized: false, autoNormalizeCTM: true });
}

/**
 * Makes the page ready for drawing with the library: whatever state its content leaves behind doesn't reach what comes
 * next. Unlike the library's own wrapper this adds no level to content that is closed already, however often it is done.
 * `replacement` becomes the page's content first.
 */
export function preparePageDrawing(document: PDFDocument, page: PDFPage, replacement?: Uint8Array): void {
  const content = replacement ?? readPageContent(document, page);
  const isolated = isolateContent(content);
  if (replacement || isolated !== content) writePageContent(document, page, isolated);
  Object.assign(page.node, { autoNormalizeCTM: false });
}

/**
 * The bytes with all edits made. Ranges that overlap are all removed, their texts follow each other. Where two tokens
 * would run together at a seam, as in `cm` and `q`, a blank parts them.
 */
export function spliceContent(content: Uint8Array, edits: readonly ContentEdit[]): Uint8Array {
  // A character takes at most three bytes, and each edit has two seams.
  const result = new Uint8Array(edits.reduce((room, { text }) => room + 3 * text.length + 2, content.length));
  let length = 0;
  const part = (next: number) => {
    if (length > 0 && isRegularByte(result[length - 1]) && isRegularByte(next)) result[length++] = SPACE;
  };
  const keep = (start: number, end: number) => {
    if (start >= end) return;
    part(content[start]);
    result.set(content.subarray(start, end), length);
    length += end - start;
  };
  const insert = (text: string) => {
    if (!text) return;
    part(Math.min(text.charCodeAt(0), 0x80));
    // Calling the encoder costs more than copying the few letters that most edits have.
    let at = 0;
    for (; at < text.length && text.charCodeAt(at) < 0x80; at++) result[length++] = text.charCodeAt(at);
    if (at < text.length) length += encoder.encodeInto(text.slice(at), result.subarray(length)).written;
  };
  let position = 0;
  for (const edit of edits.toSorted((a, b) => a.start - b.start)) {
    keep(position, Math.min(edit.start, content.length));
    insert(edit.text);
    position = Math.max(position, edit.end);
  }
  keep(position, content.length);
  return result.subarray(0, length);
}

/** The content closed off from the operators, which are added behind it. */
export function isolateAndAppend(content: Uint8Array, operators: string): Uint8Array {
  return concatBytes(isolateContent(content), new TextEncoder().encode(`${operators}\n`));
}

/** Operators that leave no trace in the graphics state when they stand outside every q … Q. */
const TRACELESS = new Set(
  'q Q BT ET Td Tm T* Tj TJ BMC BDC EMC MP DP Do BI sh re m l c v y h S s f F f* B B* b b* n BX EX'.split(' '),
);

/**
 * Content that leaves the graphics state as it found it: wrapped in q … Q, with what it left open closed and without
 * a Q that has no q. Content that is closed already comes back as it is, so that repeated edits don't pile up levels.
 */
export function isolateContent(content: Uint8Array): Uint8Array {
  const strayRestores: ContentOp[] = [];
  const open: ('Q' | 'EMC' | 'ET')[] = [];
  let saved = 0;
  let leavesTrace = false;
  for (const op of parseContentOps(content)) {
    const { operator } = op;
    if (operator === 'q') {
      open.push('Q');
      saved++;
    } else if (operator === 'BMC' || operator === 'BDC') open.push('EMC');
    else if (operator === 'BT') open.push('ET');
    else if (operator === 'Q' || operator === 'EMC' || operator === 'ET') {
      const index = open.lastIndexOf(operator);
      if (index >= 0) open.splice(index, 1);
      if (operator === 'Q' && saved > 0) saved--;
      else if (operator === 'Q') strayRestores.push(op);
    } else if (saved === 0 && !TRACELESS.has(operator)) leavesTrace = true;
  }
  if (!leavesTrace && open.length === 0) return content;
  // Alone a stray Q does nothing; inside the wrapper it would end it.
  const edits = strayRestores.map(({ start, end }) => ({ start, end, text: '' }));
  const closing = [...open.reverse(), 'Q'].join('\n');
  return concatBytes(
    new TextEncoder().encode('q\n'),
    edits.length ? spliceContent(content, edits) : content,
    new TextEncoder().encode(`\n${closing}\n`),
  );
}
