/** Encrypts every text and every stream of a document. Nothing readable is left but names, numbers and references. */

import {
  PDFArray,
  type PDFContext,
  PDFDict,
  PDFHexString,
  PDFName,
  type PDFRef,
  PDFStream,
  PDFString,
} from '@cantoo/pdf-lib';
import { platformCrypto } from '../../crypto/platform.ts';
import { concatBytes } from '../../formats/bytes.ts';
import { namedCipher, takeCryptFilter } from '../library/crypt-filter.ts';
import { breathe } from '../pause.ts';

/** One text or stream, and the object it stands in: older encryptions have a key for each object. */
export interface PlainPiece {
  ref: PDFRef;
  bytes: Uint8Array;
}

export type EncryptPieces = (pieces: readonly PlainPiece[]) => Promise<Uint8Array[]> | Uint8Array[];

const BLOCK = 16;
/** Some browsers encrypt at once, in the window's own time. */
const BATCH_BYTES = 1_000_000;

function paddedLength(length: number): number {
  return length + BLOCK - (length % BLOCK);
}

/**
 * AES-256 with one key for the whole file; each piece begins with its own start value. Pieces are joined and go through
 * the platform's cipher together, because a call for each of many thousand short texts takes seconds: a random block
 * before each piece becomes, encrypted, its start value.
 */
export function aes256Pieces(fileKey: Uint8Array): EncryptPieces {
  return async (pieces) => {
    const key = await platformCrypto().importKey('raw', fileKey.slice(), 'AES-CBC', false, ['encrypt']);
    const encrypted: Uint8Array[] = [];
    for (let from = 0; from < pieces.length; ) {
      await breathe();
      const parts: Uint8Array[] = [];
      const lengths: number[] = [];
      let size = 0;
      while (from < pieces.length && (size === 0 || size + pieces[from].bytes.length < BATCH_BYTES)) {
        const { bytes } = pieces[from++];
        const length = paddedLength(bytes.length);
        const padding = length - bytes.length;
        parts.push(crypto.getRandomValues(new Uint8Array(BLOCK)), bytes, new Uint8Array(padding).fill(padding));
        lengths.push(BLOCK + length);
        size += BLOCK + length;
      }
      const iv = crypto.getRandomValues(new Uint8Array(BLOCK));
      const result = new Uint8Array(
        await platformCrypto().encrypt({ name: 'AES-CBC', iv }, key, concatBytes(...parts)),
      );
      let start = 0;
      for (const length of lengths) {
        encrypted.push(result.subarray(start, start + length));
        start += length;
      }
    }
    return encrypted;
  };
}

interface Target extends PlainPiece {
  replace(encrypted: Uint8Array): void;
}

const isText = (value: unknown): value is PDFString | PDFHexString =>
  value instanceof PDFString || value instanceof PDFHexString;

/** Encrypts the given objects in place; all of the document's when none are given. */
export async function encryptObjects(
  context: PDFContext,
  encrypt: EncryptPieces,
  refs: Iterable<PDFRef> = context.enumerateIndirectObjects().map(([ref]) => ref),
): Promise<void> {
  const targets: Target[] = [];
  const seen = new Set<PDFDict | PDFArray>();

  const visit = (ref: PDFRef, value: unknown, put: (text: PDFHexString) => void): void => {
    if (isText(value)) {
      targets.push({ ref, bytes: value.asBytes(), replace: (bytes) => put(PDFHexString.fromBytes(bytes)) });
    } else if (value instanceof PDFArray) {
      if (seen.has(value)) return;
      seen.add(value);
      for (let index = 0; index < value.size(); index++) {
        visit(ref, value.get(index), (text) => value.set(index, text));
      }
    } else if (value instanceof PDFDict) {
      if (seen.has(value)) return;
      seen.add(value);
      const isSignature = value.has(PDFName.of('ByteRange'));
      for (const [key, entry] of value.entries()) {
        if (!(isSignature && key === PDFName.Contents)) visit(ref, entry, (text) => value.set(key, text));
      }
    }
  };

  for (const ref of refs) {
    const object = context.lookup(ref);
    if (!(object instanceof PDFStream)) {
      visit(ref, object, (text) => context.assign(ref, text));
      continue;
    }
    const type = object.dict.get(PDFName.Type);
    if (type === PDFName.of('XRef') || type === PDFName.of('ObjStm')) continue;
    // The stream may still have to add its filter and length to the dictionary.
    object.updateDict();
    // Some files say of a stream that it isn't encrypted, and readers would take that at its word.
    if (namedCipher(object.dict) === PDFName.of('Identity')) takeCryptFilter(object.dict);
    targets.push({ ref, bytes: object.getContents(), replace: (bytes) => object.updateContents(bytes) });
    visit(ref, object.dict, () => {});
  }

  const encrypted = await encrypt(targets);
  for (const [index, target] of targets.entries()) target.replace(encrypted[index]);
}
