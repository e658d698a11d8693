/**
 * Mends what the PDF library loses or does slowly. Importing this file is enough; every module that loads or saves
 * documents does. Each repair says what goes wrong without it.
 */

import {
  PDFContext,
  PDFDict,
  PDFHexString,
  PDFName,
  PDFNumber,
  type PDFObject,
  PDFParser,
  PDFRawStream,
  PDFRef,
  type PDFString,
} from '@cantoo/pdf-lib';
import './library/cross-ref-repair.ts';
import './library/writing-repairs.ts';
import { takeCryptFilter } from './library/crypt-filter.ts';
import { mendPageTree } from './library/page-tree-repair.ts';
import { endOfStream, readLengthObjects } from './library/stream-end.ts';

interface Cipher {
  decryptBlock(bytes: Uint8Array, last: boolean): Uint8Array;
}

interface CipherTransform {
  decryptBytes(bytes: Uint8Array): Uint8Array;
  StreamCipherConstructor?: () => Cipher;
}

/** Decrypts a file while it is read; made by the library for passwords, by the caller for certificates. */
export interface CipherSource {
  encryptionKey: Uint8Array;
  createCipherTransform(objectNumber: number, generation: number): CipherTransform;
  /** False when the XMP packet stands in the clear. */
  encryptMetadata?: boolean;
  /** The library's ciphers by name, and the name of the one for attachments. */
  cf?: PDFDict;
  eff?: PDFName;
  buildCipherConstructor?: (
    ciphers: PDFDict | undefined,
    name: PDFName,
    objectNumber: number,
    generation: number,
    key: Uint8Array,
  ) => () => Cipher;
}

/** The library's own parser with the fields and steps that the repairs take part in. */
interface Parser {
  readonly bytes: { readonly bytes: Uint8Array; offset(): number; moveTo(offset: number): void };
  readonly context: PDFContext;
  cryptoFactory?: CipherSource;
  cipher?: CipherSource;
  lastDict?: PDFDict;
  lengths?: Map<string, number[]>;
  parseDocument(): Promise<PDFContext>;
  parseString(ref?: PDFRef): PDFString | PDFHexString;
  parseHexString(ref?: PDFRef): PDFHexString;
  parseDict(ref?: PDFRef): PDFDict;
  parseDictOrStream(ref?: PDFRef): PDFObject;
  findEndOfStreamFallback(start: unknown): number;
}

const parser = PDFParser.prototype as unknown as Parser;
const { parseDocument, parseString, parseHexString, parseDict, parseDictOrStream, findEndOfStreamFallback } = parser;

export interface Encryption {
  cipher: CipherSource;
  /** The trailer's Encrypt entry, which the library drops from a decrypted document. */
  entry: PDFObject;
}

const encryptions = new WeakMap<PDFContext, Encryption>();

/** How the file was encrypted that this document was read from, for changes that are appended to it. */
export function encryptionOf(context: PDFContext): Encryption | undefined {
  return encryptions.get(context);
}

// The library itself no longer decrypts: the steps below do, each with the cipher meant for it.
parser.parseDocument = async function (this: Parser) {
  this.cipher = this.cryptoFactory;
  this.cryptoFactory = undefined;
  const context = await parseDocument.call(this);
  const { trailerInfo } = context;
  if (this.cipher && trailerInfo.Encrypt) {
    encryptions.set(context, { cipher: this.cipher, entry: trailerInfo.Encrypt });
  }
  // Newer encryption needs no file id, but the library refuses to decrypt without one.
  if (trailerInfo.Encrypt && !trailerInfo.ID) trailerInfo.ID = context.obj([PDFHexString.of(''), PDFHexString.of('')]);
  mendPageTree(context);
  return context;
};

function decryptText(source: Parser, ref: PDFRef | undefined, text: PDFString | PDFHexString) {
  if (!source.cipher || !ref) return text;
  const transform = source.cipher.createCipherTransform(ref.objectNumber, ref.generationNumber);
  const bytes = text.asBytes();
  const plain = transform.decryptBytes(bytes);
  // Some programs leave texts in the clear. AES gives whole blocks of 16 bytes, other ciphers keep the length.
  if (bytes.length % 16 !== 0 && plain.length !== bytes.length) return text;
  // As hex: a decrypted bracket or backslash in a literal string would break the whole dictionary.
  return PDFHexString.fromBytes(plain);
}

parser.parseString = function (this: Parser, ref) {
  return decryptText(this, ref, parseString.call(this, ref));
};

parser.parseHexString = function (this: Parser, ref) {
  return decryptText(this, ref, parseHexString.call(this, ref)) as PDFHexString;
};

parser.parseDict = function (this: Parser, ref) {
  const dict = parseDict.call(this, ref);
  this.lastDict = dict;
  return dict;
};

const isType = (dict: PDFDict, type: string) => dict.get(PDFName.of('Type')) === PDFName.of(type);

/** Most streams share one cipher; attachments may have their own, and any stream may name one itself. */
function decryptStream({ dict, contents }: PDFRawStream, ref: PDFRef, cipher: CipherSource): Uint8Array {
  if (isType(dict, 'Metadata') && cipher.encryptMetadata === false) return contents;
  const { objectNumber, generationNumber } = ref;
  const named = takeCryptFilter(dict) ?? (isType(dict, 'EmbeddedFile') ? cipher.eff : undefined);
  if (named === PDFName.of('Identity')) return contents;
  if (named && cipher.buildCipherConstructor) {
    const { cf, encryptionKey } = cipher;
    const create = cipher.buildCipherConstructor(cf, named, objectNumber, generationNumber, encryptionKey);
    return create().decryptBlock(contents, true);
  }
  const transform = cipher.createCipherTransform(objectNumber, generationNumber);
  return transform.StreamCipherConstructor?.().decryptBlock(contents, true) ?? transform.decryptBytes(contents);
}

parser.parseDictOrStream = function (this: Parser, ref) {
  const start = this.bytes.offset();
  const object = parseDictOrStream.call(this, ref);
  const { cipher } = this;
  if (!cipher || !ref) return object;

  const readAgainInTheClear = () => {
    const end = this.bytes.offset();
    this.bytes.moveTo(start);
    const clear = parseDictOrStream.call(this, undefined);
    this.bytes.moveTo(end);
    return clear;
  };
  if (object instanceof PDFRawStream) {
    // Cross-reference streams never are encrypted; reading them as if they were loses Info and ID.
    if (isType(object.dict, 'XRef')) return readAgainInTheClear();
    return PDFRawStream.of(object.dict, decryptStream(object, ref, cipher));
  }
  // The signature itself is the one text that is never encrypted.
  const contents = PDFName.of('Contents');
  if (object instanceof PDFDict && object.has(PDFName.of('ByteRange')) && object.has(contents)) {
    const clear = readAgainInTheClear();
    if (clear instanceof PDFDict) object.set(contents, clear.get(contents)!);
  }
  return object;
};

// Streams whose length stands elsewhere: the library counts the word "stream" in their text as a new stream and
// swallows every object up to the end of the file.
parser.findEndOfStreamFallback = function (this: Parser, start) {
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
  if (!end) return findEndOfStreamFallback.call(this, start);
  this.bytes.moveTo(end.next);
  return end.data;
};

const changeLists = new WeakMap<PDFContext, Set<PDFObject>>();

/** From now on the context notes every dictionary, array and stream that is changed. */
export function noteChanges(context: PDFContext): Set<PDFObject> {
  const changed = new Set<PDFObject>();
  changeLists.set(context, changed);
  return changed;
}

const { registerObjectChange } = PDFContext.prototype;

// The library searches the whole document for the place of each changed dictionary.
PDFContext.prototype.registerObjectChange = function (this: PDFContext, object) {
  const changed = changeLists.get(this);
  if (changed) changed.add(object);
  else registerObjectChange.call(this, object);
};
