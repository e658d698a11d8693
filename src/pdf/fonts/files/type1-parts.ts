/** Type 1 files are stored whole, in segments with headers, or with their secret part in hexadecimal digits. */

import { decodeLatin1, joinBytes } from '../../../formats/bytes.ts';

const SEGMENT = 0x80;
const SEGMENT_HEADER = 6;
/** Kinds of segments: one of these holds text or bytes, anything else ends the file. */
const HELD = [1, 2];

function withoutHeaders(file: Uint8Array): Uint8Array {
  const view = new DataView(file.buffer, file.byteOffset, file.length);
  const parts: Uint8Array[] = [];
  for (let at = 0; at + SEGMENT_HEADER <= file.length && file[at] === SEGMENT && HELD.includes(file[at + 1]); ) {
    const start = at + SEGMENT_HEADER;
    at = start + view.getUint32(at + 2, true);
    parts.push(file.subarray(start, at));
  }
  return joinBytes(parts);
}

interface Type1Parts {
  /** With the white space before the encrypted part. */
  opening: Uint8Array;
  /** As bytes; what follows the encrypted part may stand at its end. */
  secret: Uint8Array;
  closing: Uint8Array;
}

export function type1Parts(file: Uint8Array): Type1Parts | undefined {
  const bytes = file[0] === SEGMENT ? withoutHeaders(file) : file;
  const text = decodeLatin1(bytes);
  const command = /eexec[\r\n\t ]+/.exec(text);
  if (!command) return undefined;
  const start = command.index + command[0].length;
  const opening = bytes.subarray(0, start);
  if (!/^[\da-f]{8}/i.test(text.slice(start, start + 8)))
    return { opening, secret: bytes.subarray(start), closing: new Uint8Array() };
  const length = text.slice(start).search(/\s0{64}[0\s]*cleartomark/);
  const end = length < 0 ? bytes.length : start + length;
  const digits = text.slice(start, end).match(/[\da-f]{2}/gi) ?? [];
  const secret = Uint8Array.from(digits, (pair) => Number.parseInt(pair, 16));
  return { opening, secret, closing: bytes.subarray(end) };
}
