/** Decrypts a file while it is read, in place of the library: each text and stream with the cipher meant for it. */

import {
  PDFArray,
  type PDFContext,
  PDFDict,
  PDFHexString,
  PDFName,
  PDFNumber,
  type PDFObject,
  PDFParser,
  PDFRawStream,
  type PDFRef,
  type PDFString,
} from '@cantoo/pdf-lib';
import { PdfError } from '../pdf-error.ts';
import { takeCryptFilter } from './crypt-filter.ts';
import { type FileParser, fileParser } from './parser.ts';
import { patch } from './patch.ts';
import { type CreateCipher, decryptLater, decryptStreams } from './stream-decryption.ts';

interface CipherTransform {
  decryptBytes(bytes: Uint8Array): Uint8Array;
  StreamCipherConstructor?: CreateCipher;
}

/** Decrypts a file while it is read; made by the library for passwords, by the caller for certificates. */
export interface CipherSource {
  encryptionKey: Uint8Array;
  /** The V of the Encrypt dictionary. */
  algorithm?: number;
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
  ) => CreateCipher;
}

interface Parser extends FileParser {
  cryptoFactory?: CipherSource;
  cipher?: CipherSource;
  /** The streams that are decrypted together once the file is read; undefined where single objects are read. */
  encrypted?: PDFRawStream[];
}

const parser: Parser = fileParser;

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

/** For a copy of the document. */
export function copyEncryption(from: PDFContext, to: PDFContext): void {
  const encryption = encryptions.get(from);
  if (encryption) encryptions.set(to, encryption);
}

/** Crypt filters take a short key as padded with zeros; the library uses it as it is. */
function padKey(cipher: CipherSource): void {
  if (cipher.algorithm !== 4 || cipher.encryptionKey.length >= 16) return;
  const padded = new Uint8Array(16);
  padded.set(cipher.encryptionKey);
  cipher.encryptionKey = padded;
}

/** No key is shorter than this many bits. */
const SHORTEST_KEY = 40;

/** Some programs give the key's length in bytes, which the library takes for bits and refuses. */
function stateKeyInBits(context: PDFContext): void {
  const encrypt = context.lookup(context.trailerInfo.Encrypt);
  if (!(encrypt instanceof PDFDict)) return;
  const length = encrypt.lookup(PDFName.of('Length'));
  if (length instanceof PDFNumber && length.asNumber() > 0 && length.asNumber() < SHORTEST_KEY)
    encrypt.set(PDFName.of('Length'), PDFNumber.of(8 * length.asNumber()));
}

patch(
  parser,
  'parseDocument',
  (parseDocument) =>
    async function (this: Parser) {
      this.cipher = this.cryptoFactory;
      this.cryptoFactory = undefined;
      if (this.cipher) padKey(this.cipher);
      this.encrypted = [];
      const context = await parseDocument.call(this);
      await decryptStreams(this.encrypted);
      const { trailerInfo } = context;
      stateKeyInBits(context);
      if (this.cipher && trailerInfo.Encrypt) {
        encryptions.set(context, { cipher: this.cipher, entry: trailerInfo.Encrypt });
      }
      // Newer encryption needs no file id, but the library refuses to decrypt without one.
      if (trailerInfo.Encrypt && !trailerInfo.ID)
        trailerInfo.ID = context.obj([PDFHexString.of(''), PDFHexString.of('')]);
      return context;
    },
);

const LOST_END = 'Dieser verschlüsselten Datei fehlt das Ende. Ohne dieses lässt sie sich nicht öffnen.';

const describesEncryption = (object: PDFObject) =>
  object instanceof PDFDict &&
  ['Filter', 'V'].every((key) => object.has(PDFName.of(key))) &&
  ['U', 'CF', 'Recipients'].some((key) => object.has(PDFName.of(key)));

function firstFilter({ dict }: PDFRawStream): PDFObject | undefined {
  const filter = dict.get(PDFName.of('Filter'));
  return filter instanceof PDFArray ? filter.asArray()[0] : filter;
}

/**
 * What is packed begins with a checksum of two bytes; page content, descriptions and colour profiles with signs of ASCII.
 * Encrypted, hardly any does.
 */
function isPlain(stream: PDFRawStream): boolean {
  const { contents } = stream;
  if (!firstFilter(stream)) return contents.subarray(0, 16).every((byte) => byte < 128);
  return (contents[0] & 15) === 8 && (256 * contents[0] + contents[1]) % 31 === 0;
}

function seemsEncrypted(objects: readonly PDFObject[]): boolean {
  const streams = objects.filter((object) => object instanceof PDFRawStream);
  const known = streams.filter((stream) => [undefined, PDFName.FlateDecode].includes(firstFilter(stream) as PDFName));
  return known.length > 0 && !known.some(isPlain);
}

// Only the end of a file says that it is encrypted. Without it, all pages would be blank, and saved so.
patch(
  parser,
  'maybeRecoverRoot',
  (original) =>
    function (this: Parser) {
      if (!this.context.trailerInfo.Root) {
        const objects = this.context.enumerateIndirectObjects().map(([, object]) => object);
        if (objects.some(describesEncryption) || seemsEncrypted(objects)) throw new PdfError('encryption', LOST_END);
      }
      original.call(this);
    },
);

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

patch(
  parser,
  'parseString',
  (parseString) =>
    function (this: Parser, ref) {
      return decryptText(this, ref, parseString.call(this, ref));
    },
);

patch(
  parser,
  'parseHexString',
  (parseHexString) =>
    function (this: Parser, ref) {
      return decryptText(this, ref, parseHexString.call(this, ref)) as PDFHexString;
    },
);

const isType = (dict: PDFDict, type: string) => dict.get(PDFName.of('Type')) === PDFName.of(type);

/** The first ciphers encrypt everything, for which the library says the same as for a packet in the clear. */
const hasClearMetadata = ({ algorithm = 4, encryptMetadata }: CipherSource) =>
  algorithm >= 4 && encryptMetadata === false;

/** Most streams share one cipher; attachments may have their own, and any stream may name one or none itself. */
function streamCipher({ dict }: PDFRawStream, ref: PDFRef, cipher: CipherSource): CreateCipher | undefined {
  // Also where it only says that the stream stands in the clear: left in, it would keep the stream from being read.
  const filter = takeCryptFilter(dict);
  if (isType(dict, 'Metadata') && hasClearMetadata(cipher)) return undefined;
  const { objectNumber, generationNumber } = ref;
  const named = filter ?? (isType(dict, 'EmbeddedFile') ? cipher.eff : undefined);
  if (named === PDFName.of('Identity')) return undefined;
  if (named && cipher.buildCipherConstructor) {
    const { cf, encryptionKey } = cipher;
    return cipher.buildCipherConstructor(cf, named, objectNumber, generationNumber, encryptionKey);
  }
  const transform = cipher.createCipherTransform(objectNumber, generationNumber);
  return transform.StreamCipherConstructor ?? (() => ({ decryptBlock: (bytes) => transform.decryptBytes(bytes) }));
}

patch(
  parser,
  'parseDictOrStream',
  (parseDictOrStream) =>
    function (this: Parser, ref) {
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
        const create = streamCipher(object, ref, cipher);
        const stream = PDFRawStream.of(object.dict, object.contents);
        if (create && this.encrypted && decryptLater(stream, create)) this.encrypted.push(stream);
        else if (create) stream.contents = create().decryptBlock(stream.contents, true);
        return stream;
      }
      // The signature itself is the one text that is never encrypted.
      const contents = PDFName.of('Contents');
      if (object instanceof PDFDict && object.has(PDFName.of('ByteRange')) && object.has(contents)) {
        const clear = readAgainInTheClear();
        if (clear instanceof PDFDict) object.set(contents, clear.get(contents)!);
      }
      return object;
    },
);

/** Reads a file's objects; with a cipher, decrypted by it. */
export function parseObjects(bytes: Uint8Array, cipher?: CipherSource): Promise<PDFContext> {
  // The library names a class of its own here, but calls no more than what a CipherSource has.
  const factory = cipher as unknown as Parameters<typeof PDFParser.forBytesWithOptions>[5];
  return PDFParser.forBytesWithOptions(bytes, Number.POSITIVE_INFINITY, false, false, false, factory).parseDocument();
}
