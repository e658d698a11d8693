/** Puts something behind the end of a file, which may be large. */

import { breathe } from '../pdf/pause.ts';
import { noteCopied, stateOf } from './copied-ranges.ts';

/** Bytes between two pauses. */
const PIECE = 4 * 1024 * 1024;

export async function appendBytes(file: Uint8Array, end: Uint8Array): Promise<Uint8Array> {
  const { length } = file;
  const joined = new Uint8Array(length + end.length);
  for (let at = 0; at < length; at += PIECE) {
    joined.set(file.subarray(at, at + PIECE), at);
    await breathe();
  }
  joined.set(end, length);
  noteCopied(joined, stateOf(file), [{ at: 0, from: 0, length }]);
  return joined;
}
