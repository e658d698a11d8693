/** What a file's bytes tell without reading the document: the keys that no compression may hide. */

import { decodeLatin1 } from '../../formats/bytes.ts';
import { breathe } from '../../pdf/pause.ts';

/** `key` begins with a slash, as every name in a PDF does. */
function* placesOfKey(bytes: Uint8Array, key: string): Generator<number> {
  const wanted = new TextEncoder().encode(key);
  const last = wanted.length - 1;
  // How far the key can lie behind each byte: most bytes of a scan are never looked at.
  const steps = new Uint8Array(256).fill(wanted.length);
  for (let i = 0; i < last; i++) steps[wanted[i]] = last - i;
  const next = (from: number) => {
    let at = from;
    while (
      at < bytes.length &&
      !(bytes[at] === wanted[last] && wanted.every((byte, i) => bytes[at - last + i] === byte))
    )
      at += steps[bytes[at]];
    return at;
  };
  for (let at = next(last); at < bytes.length; at = next(at + wanted.length)) yield at - last;
}

export function containsKey(bytes: Uint8Array, key: string): boolean {
  return !placesOfKey(bytes, key).next().done;
}

/** Bytes between two pauses. */
const PIECE = 4 * 1024 * 1024;

/** The same without holding the window over a large file. */
export async function findKey(bytes: Uint8Array, key: string): Promise<boolean> {
  for (let start = 0; start < bytes.length; start += PIECE) {
    if (containsKey(bytes.subarray(start, start + PIECE + key.length - 1), key)) return true;
    await breathe();
  }
  return false;
}

const BYTE_RANGE = '/ByteRange';

/** By the memory, which undo holds as another object. */
const byteRanges = new WeakMap<ArrayBufferLike, number>();

function countByteRanges(bytes: Uint8Array): number {
  const { buffer, length } = bytes;
  const isWhole = length === buffer.byteLength;
  const count = (isWhole ? byteRanges.get(buffer) : undefined) ?? [...placesOfKey(bytes, BYTE_RANGE)].length;
  if (isWhole) byteRanges.set(buffer, count);
  return count;
}

/** For a document that views are about to show: they ask for its signatures at once, while the window waits. */
export async function lookForSignatures(bytes: Uint8Array): Promise<void> {
  if (!byteRanges.has(bytes.buffer) && !(await findKey(bytes, BYTE_RANGE))) byteRanges.set(bytes.buffer, 0);
}

/** True when the file carries a signature of any kind: each names the bytes that it covers. */
export function hasByteRange(bytes: Uint8Array): boolean {
  return countByteRanges(bytes) > 0;
}

/** True when somebody signed the file. The usage rights of many forms are a signature too, but nobody's word. */
export function isSigned(bytes: Uint8Array): boolean {
  if (!hasByteRange(bytes)) return false;
  const usageRights = [...placesOfKey(bytes, '/TransformMethod')].filter((at) =>
    /^\/TransformMethod\s*\/UR3?\b/.test(decodeLatin1(bytes.subarray(at, at + 32))),
  );
  return countByteRanges(bytes) > usageRights.length;
}

/** Bytes at the end of a file that hold its trailer. */
const TRAILER = 2048;

/** LibreOffice can put the text document into its PDF, named only in the trailer, which no rewritten file keeps. */
export const holdsTextDocument = (bytes: Uint8Array) => containsKey(bytes.subarray(-TRAILER), '/AdditionalStreams');
