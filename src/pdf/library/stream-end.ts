/** Finds where a stream ends when its dictionary doesn't say so itself. */

import { decodeLatin1 } from '../../formats/bytes.ts';

const keyword = (text: string) => new TextEncoder().encode(text);
const ENDSTREAM = keyword('endstream');
const ENDOBJ = keyword('endobj');
const OBJ = keyword('obj');
const TRAILER = keyword('trailer');
/** What can stand behind an object. In a stream's data, the word that closes one may stand by chance. */
const NEXT_PART = /^[\s\0]*(\d+\s+\d+\s+obj\b|xref|trailer|startxref|%%EOF|$)/;

const LINE_FEED = 10;
const CARRIAGE_RETURN = 13;

const isDigit = (byte: number) => byte >= 48 && byte <= 57;
const isBlank = (byte: number) => byte === 32 || (byte >= 9 && byte <= 13) || byte === 0;

function matches(bytes: Uint8Array, at: number, word: Uint8Array): boolean {
  for (let index = 0; index < word.length; index++) if (bytes[at + index] !== word[index]) return false;
  return true;
}

function find(bytes: Uint8Array, word: Uint8Array, from: number): number {
  for (let at = bytes.indexOf(word[0], from); at >= 0; at = bytes.indexOf(word[0], at + 1)) {
    if (matches(bytes, at, word)) return at;
  }
  return -1;
}

function skipBlanks(bytes: Uint8Array, at: number): number {
  let next = at;
  while (isBlank(bytes[next])) next++;
  return next;
}

/** Reads a number that ends before `end`, with blanks behind it, from its last digit on. */
function numberBefore(bytes: Uint8Array, end: number): { value: number; start: number } | null {
  let last = end;
  while (last > 0 && isBlank(bytes[last - 1])) last--;
  let start = last;
  while (start > 0 && isDigit(bytes[start - 1])) start--;
  return start === last ? null : { value: Number(String.fromCharCode(...bytes.subarray(start, last))), start };
}

/** All objects that are only a number, by "number generation". A changed object has several values. */
export function readLengthObjects(bytes: Uint8Array): Map<string, number[]> {
  const values = new Map<string, number[]>();
  for (let at = find(bytes, ENDOBJ, 0); at >= 0; at = find(bytes, ENDOBJ, at + ENDOBJ.length)) {
    const value = numberBefore(bytes, at);
    if (!value) continue;
    let end = value.start;
    while (end > 0 && isBlank(bytes[end - 1])) end--;
    if (!matches(bytes, end - OBJ.length, OBJ)) continue;
    const generation = numberBefore(bytes, end - OBJ.length);
    const number = generation && numberBefore(bytes, generation.start);
    if (!number) continue;
    const key = `${number.value} ${generation.value}`;
    values.set(key, [...(values.get(key) ?? []), value.value]);
  }
  return values;
}

function withoutLineEnd(bytes: Uint8Array, start: number, at: number): number {
  let data = at;
  if (data > start && bytes[data - 1] === LINE_FEED) data--;
  if (data > start && bytes[data - 1] === CARRIAGE_RETURN) data--;
  return data;
}

/** The end of an object whose stream nothing closes. A file that broke off may end with one. */
function endOfObject(bytes: Uint8Array, start: number, before: number): { data: number; next: number } | null {
  for (let at = find(bytes, ENDOBJ, start); at >= 0 && at < before; at = find(bytes, ENDOBJ, at + 1)) {
    const behind = decodeLatin1(bytes.subarray(at + ENDOBJ.length, at + ENDOBJ.length + 64));
    if (NEXT_PART.test(behind)) return { data: withoutLineEnd(bytes, start, at), next: at };
  }
  const isCutOff = before === bytes.length && find(bytes, TRAILER, start) < 0;
  return isCutOff ? { data: before, next: before } : null;
}

/**
 * The end of the stream's data and the place behind its closing keyword. A length that leads to that keyword is right;
 * without one, the first closing keyword counts that is followed by the end of an object.
 */
export function endOfStream(
  bytes: Uint8Array,
  start: number,
  lengths: readonly number[],
): { data: number; next: number } | null {
  for (const length of lengths) {
    const at = skipBlanks(bytes, start + length);
    if (matches(bytes, at, ENDSTREAM)) return { data: start + length, next: at + ENDSTREAM.length };
  }
  const first = find(bytes, ENDSTREAM, start);
  const open = endOfObject(bytes, start, first < 0 ? bytes.length : first);
  if (open) return open;
  for (let at = first; at >= 0; at = find(bytes, ENDSTREAM, at + 1)) {
    const next = at + ENDSTREAM.length;
    if (matches(bytes, skipBlanks(bytes, next), ENDOBJ)) return { data: withoutLineEnd(bytes, start, at), next };
  }
  return null;
}
