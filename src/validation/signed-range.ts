/** What a signature covers, taken from the file's bytes as they are written and never from a parsed copy. */

import { PDFArray, PDFDict, type PDFDocument, PDFHexString, PDFName, type PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { bytesEqual, concatBytes, decodeLatin1, fromHex } from '../formats/bytes.ts';
import { headerAt } from '../pdf/library/cross-references.ts';
import { encryptionOf } from '../pdf/library/decryption-repairs.ts';
import { objectReader } from '../pdf/library/single-objects.ts';
import { resolveObject } from '../pdf/object-readers.ts';
import { OBJECT_HEADER } from './revisions/plain-update.ts';
import { arrayNumbers } from './signature-fields.ts';

export interface SignedRange {
  /** What stands in the gap between the two signed pieces, with its padding. */
  container: Uint8Array;
  /** The signature's dictionary as it was signed, whatever later revisions made of it. */
  dict: PDFDict;
  coversWholeFile: boolean;
  /** A copy of both pieces. */
  signedBytes(): Uint8Array;
}

/** Viewers look for a file's end in its last 1024 bytes. Blanks that push it out of there make them guess. */
const MAX_TRAILING_BLANKS = 900;
/** How far before the gap, and how many headers back, the signature's own object may begin. */
const SEARCH = { bytes: 1 << 18, headers: 8 };

export const isBlank = (byte: number) =>
  byte === 32 || byte === 10 || byte === 13 || byte === 9 || byte === 12 || byte === 0;

export function onlyBlanksFollow(bytes: Uint8Array, offset: number): boolean {
  return bytes.length - offset <= MAX_TRAILING_BLANKS && bytes.subarray(offset).every(isBlank);
}

export const byteRangeOf = (doc: PDFDocument, dict: PDFDict) => arrayNumbers(doc, dict.get(PDFName.of('ByteRange')));

/** The signature's dictionary may stand inside its field, and that inside the form. */
function dictsIn(object: PDFObject): PDFDict[] {
  if (object instanceof PDFArray) return object.asArray().flatMap(dictsIn);
  return object instanceof PDFDict ? [object, ...object.values().flatMap(dictsIn)] : [];
}

/** The dictionaries of the object in which the gap lies. */
function dictsAround(doc: PDFDocument, signed: Uint8Array, gapStart: number, gapEnd: number): PDFDict[] {
  const from = Math.max(0, gapStart - SEARCH.bytes);
  const headers = [...decodeLatin1(signed.subarray(from, gapStart)).matchAll(OBJECT_HEADER)];
  const read = objectReader(signed, encryptionOf(doc.context)?.cipher);
  for (const { index } of headers.slice(-SEARCH.headers).reverse()) {
    try {
      const { number, generation, body } = headerAt(signed, from + index);
      const { object, end } = read(body, PDFRef.of(number, generation));
      if (end >= gapEnd) return dictsIn(object);
    } catch {
      // Only a text that looks like the start of an object.
    }
  }
  return [];
}

/** Undefined when the range is damaged or isn't this signature's. */
export function readSignedRange(bytes: Uint8Array, doc: PDFDocument, value: PDFDict): SignedRange | undefined {
  const range = byteRangeOf(doc, value);
  const [start, gapStart, gapEnd, rest] = range;
  if (range.length !== 4 || !range.every(Number.isSafeInteger)) return undefined;
  if (start !== 0 || gapStart <= 0 || gapEnd <= gapStart || rest < 0 || gapEnd + rest > bytes.length) return undefined;
  const signed = bytes.subarray(0, gapEnd + rest);

  // Nothing in the gap is signed, so nothing but the signature may stand there.
  const gap = decodeLatin1(bytes.subarray(gapStart, gapEnd));
  if (gap[0] !== '<' || gap.at(-1) !== '>' || /[^0-9a-f\0\t\n\f\r ]/i.test(gap.slice(1, -1))) return undefined;
  const container = fromHex(gap);

  const isThisSignature = (dict: PDFDict) => {
    const contents = resolveObject(doc, dict.get(PDFName.of('Contents')));
    return (
      contents instanceof PDFHexString &&
      bytesEqual(fromHex(contents.asString()), container) &&
      byteRangeOf(doc, dict).join() === range.join()
    );
  };
  if (!isThisSignature(value)) return undefined;
  // The signer must have signed this very range: else any bytes they ever signed could be wrapped into a document.
  const coversWholeFile = onlyBlanksFollow(bytes, signed.length);
  const dict = coversWholeFile ? value : dictsAround(doc, signed, gapStart, gapEnd).find(isThisSignature);
  const signedBytes = () => concatBytes(signed.subarray(0, gapStart), signed.subarray(gapEnd));
  return dict && { container, dict, coversWholeFile, signedBytes };
}
