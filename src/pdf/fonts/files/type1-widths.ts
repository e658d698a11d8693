/** Writes other widths into a Type 1 file. Their glyphs are encrypted one by one, and all of them once more. */

import { decodeLatin1, encodeLatin1 } from '../../../formats/bytes.ts';
import { GLYPH_KEY, type1Cipher, WHOLE_KEY } from './type1-cipher.ts';

/** The operator that states a glyph's left edge and width. */
const STATE_WIDTH = 13;

/** As glyph programs write it. */
const largeNumber = (value: number) => [255, value >> 24, value >> 16, value >> 8, value].map((byte) => byte & 255);

/** Undefined for a program that begins in another way. */
function withWidth(program: Uint8Array, random: number, width: number): Uint8Array | undefined {
  const plain = type1Cipher(program, GLYPH_KEY, 'decrypt');
  let at = random;
  const skipNumber = () => {
    const start = at;
    at += plain[at] === 255 ? 5 : plain[at] >= 247 ? 2 : 1;
    return plain[start] >= 32;
  };
  const isUsual = skipNumber();
  const widthAt = at;
  if (!isUsual || !skipNumber() || plain[at] !== STATE_WIDTH) return undefined;
  const changed = [...plain.subarray(0, widthAt), ...largeNumber(Math.round(width)), ...plain.subarray(at)];
  return type1Cipher(Uint8Array.from(changed), GLYPH_KEY, 'encrypt');
}

interface Type1File {
  bytes: Uint8Array;
  /** How long the readable beginning, the encrypted part and the rest are. */
  lengths: [number, number, number];
}

/** By glyph name, in the units of the file. Undefined for a file that isn't written in the usual, binary way. */
export function changeType1Widths(bytes: Uint8Array, widths: ReadonlyMap<string, number>): Type1File | undefined {
  const opening = /eexec[\r\n\t ]+/.exec(decodeLatin1(bytes));
  const start = opening && opening.index + opening[0].length;
  if (!start || bytes[0] === 0x80 || /^[\da-f]{8}/i.test(decodeLatin1(bytes.subarray(start, start + 8))))
    return undefined;
  const plain = type1Cipher(bytes.subarray(start), WHOLE_KEY, 'decrypt');
  const text = decodeLatin1(plain);
  const end = text.indexOf('closefile');
  if (end < 0) return undefined;
  const random = Number(/\/lenIV\s+(\d+)/.exec(text)?.[1] ?? 4);
  const parts: Uint8Array[] = [];
  let done = 0;
  for (const { 0: head, 1: name, 2: length, 3: mark, index } of text.matchAll(/\/([\w.]+) +(\d+) +(RD|-\|) /g)) {
    const width = widths.get(name);
    if (width === undefined || index < done) continue;
    const from = index + head.length;
    const program = withWidth(plain.subarray(from, from + Number(length)), random, width);
    if (!program) return undefined;
    parts.push(plain.subarray(done, index), encodeLatin1(`/${name} ${program.length} ${mark} `), program);
    done = from + Number(length);
  }
  const secretEnd = Math.min(end + 'closefile'.length + 1, plain.length);
  parts.push(plain.subarray(done, secretEnd));
  const whole = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0));
  let to = 0;
  for (const part of parts) {
    whole.set(part, to);
    to += part.length;
  }
  const rest = bytes.subarray(start + secretEnd);
  const file = new Uint8Array(start + whole.length + rest.length);
  file.set(bytes.subarray(0, start));
  file.set(type1Cipher(whole, WHOLE_KEY, 'encrypt'), start);
  file.set(rest, start + whole.length);
  return { bytes: file, lengths: [start, whole.length, rest.length] };
}
