/** Writes other widths into a Type 1 file, or fewer glyphs. Their programs are encrypted one by one, and all of them once more. */

import { decodeLatin1, encodeLatin1, joinBytes } from '../../../formats/bytes.ts';
import { GLYPH_KEY, type1Cipher, WHOLE_KEY } from './type1-cipher.ts';
import { type1Parts } from './type1-parts.ts';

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

/** The glyphs in the decrypted part, with what tells where each program stands. */
const GLYPHS = /\/([\w.]+) +(\d+) +(RD|-\|) /g;

/** What `rewrite` makes of the decrypted part takes its place. The file comes out in the usual, binary way. */
function rewriteType1(
  file: Uint8Array,
  rewrite: (plain: Uint8Array, text: string) => Uint8Array[] | undefined,
): Type1File | undefined {
  const found = type1Parts(file);
  if (!found) return undefined;
  const { opening, secret, closing } = found;
  const plain = type1Cipher(secret, WHOLE_KEY, 'decrypt');
  const text = decodeLatin1(plain);
  const end = text.indexOf('closefile');
  if (end < 0) return undefined;
  const secretEnd = Math.min(end + 'closefile'.length + 1, plain.length);
  const parts = rewrite(plain.subarray(0, secretEnd), text);
  if (!parts) return undefined;
  const whole = type1Cipher(joinBytes(parts), WHOLE_KEY, 'encrypt');
  const rest = joinBytes([secret.subarray(secretEnd), closing]);
  return { bytes: joinBytes([opening, whole, rest]), lengths: [opening.length, whole.length, rest.length] };
}

/** By glyph name, in the units of the file. */
export function changeType1Widths(bytes: Uint8Array, widths: ReadonlyMap<string, number>): Type1File | undefined {
  return rewriteType1(bytes, (plain, text) => {
    const random = Number(/\/lenIV\s+(\d+)/.exec(text)?.[1] ?? 4);
    const parts: Uint8Array[] = [];
    let done = 0;
    for (const { 0: head, 1: name, 2: length, 3: mark, index } of text.matchAll(GLYPHS)) {
      const width = widths.get(name);
      if (width === undefined || index < done) continue;
      const from = index + head.length;
      const program = withWidth(plain.subarray(from, from + Number(length)), random, width);
      if (!program) return undefined;
      parts.push(plain.subarray(done, index), encodeLatin1(`/${name} ${program.length} ${mark} `), program);
      done = from + Number(length);
    }
    return [...parts, plain.subarray(done)];
  });
}

/** Without the glyphs that `isKept` doesn't want, and without their names. */
export function dropType1Glyphs(bytes: Uint8Array, isKept: (name: string) => boolean): Type1File | undefined {
  const changed = rewriteType1(bytes, (plain, text) => {
    const parts: Uint8Array[] = [];
    let done = 0;
    for (const { 0: head, 1: name, 2: length, index } of text.matchAll(GLYPHS)) {
      if (name === '.notdef' || isKept(name) || index < done) continue;
      const programEnd = index + head.length + Number(length);
      const closing = /^ ?(?:ND|\|-|noaccess def)\s+/.exec(text.slice(programEnd, programEnd + 20));
      if (!closing) return undefined;
      parts.push(plain.subarray(done, index));
      done = programEnd + closing[0].length;
    }
    return [...parts, plain.subarray(done)];
  });
  if (!changed) return undefined;
  const [start, ...others] = changed.lengths;
  const opening = decodeLatin1(changed.bytes.subarray(0, start));
  const codes = opening.replace(/dup\s+\d+\s*\/([\w.]+)\s+put\s*/g, (entry, name) => (isKept(name) ? entry : ''));
  return { bytes: joinBytes([encodeLatin1(codes), changed.bytes.subarray(start)]), lengths: [codes.length, ...others] };
}
