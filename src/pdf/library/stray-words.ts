/**
 * Reads objects with stray words in them, as readers do: some programs write "/BaseFont /Times New Roman", "/C [NaN NaN
 * NaN]" or "1e-7". The library would read no such object, and copied pages would lose the font with all its text, or the
 * comment.
 */

import {
  PDFCatalog,
  PDFDict,
  PDFName,
  PDFNull,
  PDFNumber,
  type PDFObject,
  PDFPageLeaf,
  PDFPageTree,
} from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { type ObjectParser, objectParser } from './parser.ts';
import { patch } from './patch.ts';

const [SLASH, GREATER, SMALL_E, LARGE_E] = [0x2f, 0x3e, 0x65, 0x45];
/** Lists, dictionaries, texts and names. */
const STARTS_MORE = new Set([...'[<(/'].map((character) => character.charCodeAt(0)));
/** Bytes. */
const LONGEST_WORD = 100;

const TYPE = PDFName.of('Type');
const CLASSES = new Map<PDFObject | undefined, { fromMapWithContext: typeof PDFDict.fromMapWithContext }>([
  [PDFName.of('Catalog'), PDFCatalog],
  [PDFName.of('Pages'), PDFPageTree],
  [PDFName.of('Page'), PDFPageLeaf],
]);

/** Fails for what is no word, and for one that only stands behind an object: its end is missing. */
function readStrayWord({ bytes: stream }: ObjectParser): string {
  const start = stream.offset();
  const text = decodeLatin1(stream.bytes.subarray(start, start + LONGEST_WORD));
  const word = /^[^\0\s()<>[\]{}/%]+/.exec(text)?.[0];
  if (!word || /^(endobj|endstream|stream|obj)/.test(word)) throw new Error(`No word at byte ${start}`);
  stream.moveTo(start + word.length);
  return word;
}

patch(
  objectParser,
  'parseObject',
  (original) =>
    function (this: ObjectParser, ref) {
      this.skipWhitespaceAndComments();
      const start = this.bytes.offset();
      if (STARTS_MORE.has(this.bytes.bytes[start])) return original.call(this, ref);
      try {
        return original.call(this, ref);
      } catch {
        this.bytes.moveTo(start);
        // "--5" is a number to readers. Any other word keeps its place, or the rest of a list would mean something else.
        const number = Number.parseFloat(readStrayWord(this).replace(/^-+/, '-'));
        return Number.isFinite(number) ? PDFNumber.of(number) : PDFNull;
      }
    },
);

patch(
  objectParser,
  'parseNumberOrRef',
  (original) =>
    function (this: ObjectParser) {
      const value = original.call(this);
      const { bytes } = this.bytes;
      const end = this.bytes.offset();
      if (bytes[end] !== SMALL_E && bytes[end] !== LARGE_E) return value;
      const exponent = /^[\d.](e[-+]?\d+)/i.exec(decodeLatin1(bytes.subarray(end - 1, end + LONGEST_WORD)))?.[1];
      if (!exponent) return value;
      this.bytes.moveTo(end + exponent.length);
      return PDFNumber.of(Number(`${value}${exponent}`));
    },
);

patch(
  objectParser,
  'parseDict',
  () =>
    function (this: ObjectParser, ref) {
      const stream = this.bytes;
      const { bytes } = stream;
      const entries = new Map<PDFName, PDFObject>();
      stream.moveTo(stream.offset() + 2);
      this.skipWhitespaceAndComments();
      for (let at = stream.offset(); bytes[at] !== GREATER || bytes[at + 1] !== GREATER; at = stream.offset()) {
        if (bytes[at] === SLASH) entries.set(this.parseName(), this.parseObject(ref));
        // The key before it took the next key for its missing value.
        else if (STARTS_MORE.has(bytes[at])) this.parseObject(ref);
        else readStrayWord(this);
        this.skipWhitespaceAndComments();
      }
      stream.moveTo(stream.offset() + 2);
      return (CLASSES.get(entries.get(TYPE)) ?? PDFDict).fromMapWithContext(entries, this.context);
    },
);
