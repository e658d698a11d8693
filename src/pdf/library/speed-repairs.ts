/** Shortens the library's hottest paths: every edit reads all names, references and object streams. */

import { PDFDict, PDFName, PDFObjectStreamParser, PDFRawStream, PDFRef } from '@cantoo/pdf-lib';
import { inflate } from '../../formats/deflate.ts';
import { type ObjectParser, objectParser } from './parser.ts';
import { patch } from './patch.ts';

const names = new Map<string, PDFName>();

// The library runs a regular expression before it looks for a name it knows.
patch(PDFName, 'of', (original) => (text) => {
  let name = names.get(text);
  if (!name) {
    name = original(text);
    names.set(text, name);
  }
  return name;
});

const refs = new Map<number, PDFRef>();

// The library builds a text of each reference to look for it.
patch(PDFRef, 'of', (original) => (number, generation = 0) => {
  if (generation !== 0) return original(number, generation);
  let ref = refs.get(number);
  if (!ref) {
    ref = original(number);
    refs.set(number, ref);
  }
  return ref;
});

const SLASH = 0x2f;
const HASH = 0x23;
const ENDS_NAME = new Uint8Array(256);
for (const character of '\0\t\n\f\r ()<>[]{}/%') ENDS_NAME[character.charCodeAt(0)] = 1;

// Few names hold an escape; only those go the library's slow way.
patch(
  objectParser,
  'parseName',
  (original) =>
    function (this: ObjectParser) {
      const { bytes } = this.bytes;
      let at = this.bytes.offset();
      if (bytes[at] !== SLASH) return original.call(this);
      let text = '';
      for (at++; at < bytes.length && !ENDS_NAME[bytes[at]]; at++) {
        if (bytes[at] === HASH) return original.call(this);
        text += String.fromCharCode(bytes[at]);
      }
      this.bytes.moveTo(at);
      return PDFName.of(text);
    },
);

const [FILTER, PARAMETERS] = ['Filter', 'DecodeParms'].map(PDFName.of);

/** The stream without its filter, or as it is when only the library can unpack it. */
async function unpacked(stream: PDFRawStream): Promise<PDFRawStream> {
  const { dict, contents } = stream;
  const isPlain = dict.get(FILTER) === PDFName.FlateDecode && !dict.has(PARAMETERS);
  const bytes = isPlain && (await inflate(contents).catch(() => undefined));
  if (!bytes) return stream;
  const entries = dict.asMap();
  entries.delete(FILTER);
  return PDFRawStream.of(PDFDict.fromMapWithContext(entries, dict.context), bytes);
}

// The library unpacks object streams in script, which takes longer than reading their objects.
patch(
  PDFObjectStreamParser,
  'forStream',
  (original) => (stream, shouldWait) =>
    ({
      parseIntoContext: async () => original(await unpacked(stream), shouldWait).parseIntoContext(),
    }) as PDFObjectStreamParser,
);
