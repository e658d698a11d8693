/**
 * The two places in a file that are filled after it is written: which bytes are signed, and the signature. Both are
 * patched in place, because another save would move what is signed.
 */

import { PDFHexString, PDFName } from '@cantoo/pdf-lib';
import { digestBytes, type HashName } from '../../crypto/digest.ts';
import { decodeLatin1, encodeLatin1, toHex } from '../../formats/bytes.ts';

/** Its message is shown as it stands. */
export class SigningError extends Error {
  override name = 'SigningError';
}

const SIGNATURE_MAX_BYTES = 16_384;
const GAP = 2 * SIGNATURE_MAX_BYTES + 2;
const WIDE_NUMBER = PDFName.of('**********');

export const PLACEHOLDERS = {
  ByteRange: [0, WIDE_NUMBER, WIDE_NUMBER, WIDE_NUMBER],
  Contents: PDFHexString.of('0'.repeat(2 * SIGNATURE_MAX_BYTES)),
};

const WRITTEN = new RegExp(
  String.raw`/ByteRange\s*(\[\s*0(?:\s+/\*{10}){3}\s*\])\s*/Contents\s*(<0{${GAP - 2}}>)`,
  'dg',
);

interface PreparedFile {
  /** Of all bytes but the signature's own place. */
  digest(hash: HashName): Promise<Uint8Array>;
  /** Gives the finished file. */
  fill(container: Uint8Array): Uint8Array;
}

/** Changes `file`, which holds the placeholders somewhere behind `appendedFrom`. */
export function prepareByteRange(file: Uint8Array, appendedFrom: number): PreparedFile {
  // The last one: objects that were there before come first, and may hold anything.
  const places = [...decodeLatin1(file.subarray(appendedFrom)).matchAll(WRITTEN)].at(-1)?.indices;
  if (!places) throw new SigningError('Der Platz für die Signatur wurde nicht gefunden.');
  const [[rangeStart, rangeEnd], [gapStart, gapEnd]] = [places[1]!, places[2]!].map((place) =>
    place.map((offset) => appendedFrom + offset),
  );
  const range = `${`[0 ${gapStart} ${gapEnd} ${file.length - gapEnd}`.padEnd(rangeEnd - rangeStart - 1)}]`;
  if (range.length > rangeEnd - rangeStart) throw new SigningError('Das Dokument ist zu groß zum Signieren.');
  file.set(encodeLatin1(range), rangeStart);

  return {
    async digest(hash) {
      // The short end moves over the gap and back, which spares a copy of the whole file.
      const end = file.slice(gapStart);
      file.copyWithin(gapStart, gapEnd);
      try {
        return await digestBytes(hash, file.subarray(0, file.length - GAP));
      } finally {
        file.set(end, gapStart);
      }
    },
    fill(container) {
      if (container.length > SIGNATURE_MAX_BYTES) {
        throw new SigningError('Die Zertifikatskette ist zu lang für den Platz der Signatur.');
      }
      file.set(encodeLatin1(toHex(container)), gapStart + 1);
      return file;
    },
  };
}
