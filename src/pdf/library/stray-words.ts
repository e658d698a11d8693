/**
 * Reads dictionaries with stray words in them, as readers do: some programs write "/BaseFont /Times New Roman". The
 * library would read no such object, and copied pages would lose the font and all its text.
 */

import { PDFCatalog, PDFDict, PDFName, type PDFObject, PDFPageLeaf, PDFPageTree } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { type ObjectParser, objectParser } from './parser.ts';
import { patch } from './patch.ts';

const [SLASH, GREATER] = [0x2f, 0x3e];
/** Bytes. */
const LONGEST_WORD = 100;

const TYPE = PDFName.of('Type');
const CLASSES = new Map<PDFObject | undefined, { fromMapWithContext: typeof PDFDict.fromMapWithContext }>([
  [PDFName.of('Catalog'), PDFCatalog],
  [PDFName.of('Pages'), PDFPageTree],
  [PDFName.of('Page'), PDFPageLeaf],
]);

/** Fails for what is no word, and for one that only stands behind a dictionary: its end is missing. */
function skipStrayWord({ bytes: stream }: ObjectParser): void {
  const start = stream.offset();
  const text = decodeLatin1(stream.bytes.subarray(start, start + LONGEST_WORD));
  const word = /^[^\0\s()<>[\]{}/%]+/.exec(text)?.[0];
  if (!word || /^(endobj|endstream|stream|obj)/.test(word)) throw new Error(`A key is missing at byte ${start}`);
  stream.moveTo(start + word.length);
}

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
        else skipStrayWord(this);
        this.skipWhitespaceAndComments();
      }
      stream.moveTo(stream.offset() + 2);
      return (CLASSES.get(entries.get(TYPE)) ?? PDFDict).fromMapWithContext(entries, this.context);
    },
);
