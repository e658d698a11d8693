/** Shortens the library's hottest paths: every edit reads all names, references and object streams. */

import { PDFDict, PDFName, PDFObjectStreamParser, PDFRawStream, PDFRef, PDFXRefStreamParser } from '@cantoo/pdf-lib';
import { encodeLatin1 } from '../../formats/bytes.ts';
import { inflate } from '../../formats/deflate.ts';
import { type ObjectParser, objectParser } from './parser.ts';
import { patch } from './patch.ts';
import { decryptStream } from './stream-decryption.ts';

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

const [FILTER, PARAMETERS, INDEX, PREVIOUS] = ['Filter', 'DecodeParms', 'Index', 'Prev'].map(PDFName.of);
const REF_ENDING = encodeLatin1(' 0 R');

const isDigit = (byte: number) => byte >= 0x30 && byte <= 0x39;

/** Reads a reference that is written as nearly all are, "12 0 R"; anything else is left for the library. */
export function readPlainRef({ bytes: stream }: ObjectParser): PDFRef | undefined {
  const { bytes } = stream;
  const start = stream.offset();
  let [at, number] = [start, 0];
  for (; isDigit(bytes[at]); at++) number = number * 10 + bytes[at] - 0x30;
  if (at === start || at - start > 9) return undefined;
  for (let index = 0; index < REF_ENDING.length; index++) if (bytes[at++] !== REF_ENDING[index]) return undefined;
  stream.moveTo(at);
  return PDFRef.of(number);
}

function withoutFilter({ dict }: PDFRawStream, contents: Uint8Array): PDFRawStream {
  const entries = dict.asMap();
  entries.delete(FILTER);
  return PDFRawStream.of(PDFDict.fromMapWithContext(entries, dict.context), contents);
}

/** The stream without its filter, or as it is when only the library can unpack it. */
async function unpacked(stream: PDFRawStream): Promise<PDFRawStream> {
  await decryptStream(stream);
  const { dict, contents } = stream;
  const isPlain = dict.get(FILTER) === PDFName.FlateDecode && !dict.has(PARAMETERS);
  const bytes = isPlain && (await inflate(contents).catch(() => undefined));
  return bytes ? withoutFilter(stream, bytes) : stream;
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

/** The list of a later change, which tells what it has deleted. Undefined where it is damaged. */
function readLaterList(read: typeof PDFXRefStreamParser.forStream, stream: PDFRawStream) {
  if (!stream.dict.has(PREVIOUS)) return undefined;
  try {
    return read(stream);
  } catch {
    return undefined;
  }
}

// The library unpacks and reads the whole list of objects, of which only the trailer is needed.
patch(PDFXRefStreamParser, 'forStream', (original) => (stream) => {
  const later = readLaterList(original, stream);
  if (later) return later;
  const trailer = withoutFilter(stream, new Uint8Array());
  trailer.dict.set(INDEX, stream.dict.context.obj([]));
  return original(trailer);
});
