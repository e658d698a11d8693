/** Makes the library read the damaged files that readers show, without a copy of their streams or a frozen window. */

import {
  PDFContext,
  type PDFDict,
  PDFHeader,
  PDFHexString,
  PDFName,
  PDFNumber,
  PDFObjectParser,
  PDFRef,
  PDFString,
} from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { breathe, isPauseDue } from '../pause.ts';
import { decodeTextBytes } from '../text-bytes.ts';
import './cut-off-streams.ts';
import './deleted-objects.ts';
import { mendGenerations, noteGeneration } from './generations.ts';
import { noteCopies, readPlaces } from './listed-copies.ts';
import { hasOnlyTable } from './only-table.ts';
import { mendPageTree } from './page-tree-repair.ts';
import { type ByteStream, type FileParser, fileParser, type ObjectParser, objectParser } from './parser.ts';
import { patch, privateMember } from './patch.ts';
import { undoRowDifferences } from './row-differences.ts';
import { readPlainRef } from './speed-repairs.ts';
import { endOfStream, readLengthObjects } from './stream-end.ts';
import './stray-words.ts';
import { withoutUnfinishedChange } from './unfinished-change.ts';

interface Parser extends FileParser {
  lastDict?: PDFDict;
  lengths?: Map<string, number[]>;
  hasOnlyTable?: boolean;
}

const parser: Parser = fileParser;

const textAt = ({ bytes }: ByteStream, start: number) => decodeLatin1(bytes.subarray(start, start + 1024));

// The library needs a header, and would take one from a PDF that is only attached.
patch(
  parser,
  'parseHeader',
  (original) =>
    function (this: Parser) {
      if (/%PDF-\d+\.\d/.test(textAt(this.bytes, 0))) return original.call(this);
      this.skipJibberish();
      return PDFHeader.forVersion(1, 7);
    },
);

/** The number of the object whose word "obj" is next; else nothing. */
function objectBefore(stream: ByteStream): string {
  const at = stream.offset();
  if (!textAt(stream, at).startsWith('obj')) return '';
  return /\d+\s+\d+\s+$/.exec(decodeLatin1(stream.bytes.subarray(Math.max(0, at - 40), at)))?.[0] ?? '';
}

// The library finds objects by reading the file from its start, yet gives up over the lists and numbers it doesn't use.
for (const step of ['maybeParseCrossRefSection', 'maybeParseTrailerDict', 'maybeParseTrailer'] as const) {
  patch(
    parser,
    step,
    (original) =>
      function (this: Parser) {
        const start = this.bytes.offset();
        try {
          const part = original.call(this);
          // Where a list of objects broke off, the library takes the number of the object behind it for one more entry.
          const swallowed = part ? objectBefore(this.bytes) : '';
          this.bytes.moveTo(this.bytes.offset() - swallowed.length);
          return part;
        } catch (error) {
          // Read as if it weren't encrypted, the file would be saved as garbage.
          if (!this.context.trailerInfo.Encrypt && textAt(this.bytes, start).includes('/Encrypt')) throw error;
          this.bytes.moveTo(start + textAt(this.bytes, start).search(/xref|trailer|$/) + 1);
          return undefined;
        }
      },
  );
}

const isDigit = (byte: number | undefined) => byte !== undefined && byte >= 0x30 && byte <= 0x39;

// Between objects the library tries every letter as the start of one, and each try throws. In a signature that was cut
// off it would read the same thousands of zeros again from each of them.
patch(
  parser,
  'matchIndirectObjectHeader',
  (original) =>
    function (this: Parser) {
      const offset = this.bytes.offset();
      const [before, byte] = [this.bytes.bytes[offset - 1], this.bytes.bytes[offset]];
      return isDigit(byte) && !isDigit(before) && original.call(this);
    },
);

patch(
  parser,
  'parseIndirectObject',
  (original) =>
    function (this: Parser) {
      return isPauseDue() ? breathe().then(() => original.call(this)) : original.call(this);
    },
);

// Ghostscript breaks bookmarks off in the middle of their titles when it writes a file for the web. The library would
// take everything up to the next end of an object for one, and the object that really ends there would be lost.
patch(
  parser,
  'tryToParseInvalidIndirectObject',
  (original) =>
    function (this: Parser) {
      const start = this.bytes.offset();
      const ref = original.call(this);
      const [text] = decodeLatin1(this.bytes.bytes.subarray(start, this.bytes.offset())).split('stream', 1);
      const body = text.indexOf('obj') + 3;
      const next = text.slice(body).search(/\d+ \d+ obj\b/);
      if (!ref || next < 0) return ref;
      this.context.delete(ref);
      this.bytes.moveTo(start + body + next);
      return undefined;
    },
);

const emptyParser = PDFObjectParser.forBytes(new Uint8Array(), PDFContext.create());

// Copies would hold every scan twice. So a stream's contents are a view into the file: never change or transfer them.
patch(
  Object.getPrototypeOf(privateMember<ByteStream>(emptyParser, 'bytes')) as ByteStream,
  'slice',
  () =>
    function (this: ByteStream, start, end) {
      return this.bytes.subarray(start, end);
    },
);

const TYPE = PDFName.of('Type');
const LISTS = ['ObjStm', 'XRef'].map((name) => PDFName.of(name));

// Programs that join files copy lists of objects that nobody reads any more. The library would put their objects in the
// place of those that have their numbers now.
patch(
  parser,
  'parseDict',
  (original) =>
    function (this: Parser, ref) {
      const dict = original.call(this, ref);
      if (this.hasOnlyTable && LISTS.some((list) => dict.get(TYPE) === list)) dict.delete(TYPE);
      this.lastDict = dict;
      return dict;
    },
);

// Streams whose length stands elsewhere: the library counts the word "stream" in their text as a new stream and
// swallows every object up to the end of the file.
patch(
  parser,
  'findEndOfStreamFallback',
  (original) =>
    function (this: Parser, start) {
      const from = this.bytes.offset();
      const { bytes } = this.bytes;
      const length = this.lastDict?.get(PDFName.of('Length'));
      let known: number[] = [];
      if (length instanceof PDFRef) {
        this.lengths ??= readLengthObjects(bytes);
        const parsed = this.context.lookup(length);
        known = this.lengths.get(`${length.objectNumber} ${length.generationNumber}`) ?? [];
        if (parsed instanceof PDFNumber) known = [parsed.asNumber(), ...known];
      }
      const end = endOfStream(bytes, from, known);
      if (!end) return original.call(this, start);
      this.bytes.moveTo(end.next);
      return end.data;
    },
);

/** New objects never get numbers this far above the old ones. */
const OUT_OF_REACH = 100_000;

type ReadContext = PDFContext & { highestMention?: number };

// A reference to an object that is missing would lead to the next new one.
patch(
  objectParser,
  'parseNumberOrRef',
  (original) =>
    function (this: ObjectParser) {
      const value = readPlainRef(this) ?? original.call(this);
      const context: ReadContext = this.context;
      if (!(value instanceof PDFRef)) return value;
      if (value.objectNumber > (context.highestMention ?? 0)) context.highestMention = value.objectNumber;
      noteGeneration(context, value);
      return value;
    },
);

patch(
  parser,
  'parseDocument',
  (original) =>
    async function (this: Parser) {
      const bytes = withoutUnfinishedChange(this.bytes.bytes);
      Object.assign(this.bytes, { bytes, length: bytes.length });
      this.hasOnlyTable = hasOnlyTable(bytes);
      const takeListedCopies = noteCopies(this);
      const context: ReadContext = await original.call(this);
      takeListedCopies();
      mendGenerations(context, () => readPlaces(this));
      await undoRowDifferences(context);
      const beyond = (context.highestMention ?? 0) - context.largestObjectNumber;
      if (beyond > 0 && beyond < OUT_OF_REACH) context.largestObjectNumber += Math.ceil(beyond);
      mendPageTree(context);
      return context;
    },
);

/** Bytes; far below what the library can't take. */
const LONG_TEXT = 50_000;

/** What the library takes the mark of UTF-8 for. */
const UTF8_MARK = 'ï»¿';

// The library fails over texts of a hundred thousand letters, and one such field would make a whole form unreadable. Nor
// does it know UTF-8, which texts may have since PDF 2.0.
for (const kind of [PDFString.prototype, PDFHexString.prototype]) {
  patch(
    kind as { decodeText(): string; asBytes(): Uint8Array; sizeInBytes(): number },
    'decodeText',
    (original) =>
      function (this: PDFString | PDFHexString) {
        const text = this.sizeInBytes() > LONG_TEXT ? undefined : original.call(this);
        return text === undefined || text.startsWith(UTF8_MARK) ? decodeTextBytes(this.asBytes()) : text;
      },
  );
}
