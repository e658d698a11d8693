/** Finds out which glyphs a file in the compact font format (CFF) holds. */

import { decodeLatin1 } from '../../formats/bytes.ts';
import { STANDARD_GLYPHS } from './glyph-tables.ts';
import type { HeldGlyphs } from './held-glyphs.ts';

/** The format's own names: those of StandardEncoding, then the rest of the Latin letters. Expert glyphs are left out. */
const STANDARD_NAMES = [
  '.notdef',
  ...[...STANDARD_GLYPHS].sort(([a], [b]) => a - b).map(([, name]) => name),
  ...(
    'onesuperior logicalnot mu trademark Eth onehalf plusminus Thorn onequarter divide brokenbar degree thorn ' +
    'threequarters twosuperior registered minus eth multiply threesuperior copyright Aacute Acircumflex Adieresis ' +
    'Agrave Aring Atilde Ccedilla Eacute Ecircumflex Edieresis Egrave Iacute Icircumflex Idieresis Igrave Ntilde ' +
    'Oacute Ocircumflex Odieresis Ograve Otilde Scaron Uacute Ucircumflex Udieresis Ugrave Yacute Ydieresis Zcaron ' +
    'aacute acircumflex adieresis agrave aring atilde ccedilla eacute ecircumflex edieresis egrave iacute ' +
    'icircumflex idieresis igrave ntilde oacute ocircumflex odieresis ograve otilde scaron uacute ucircumflex ' +
    'udieresis ugrave yacute ydieresis zcaron'
  ).split(' '),
];
/**
 * A number from here on points into the file's own strings: 391 is the first of them, 392 the
 * second.
 */
const FIRST_OWN_NAME = 391;

/** Keys of the top dictionary. */
const CHARSET = 15;
const ENCODING = 16;
const CHAR_STRINGS = 17;
/**
 * A key of two bytes, 12 and then n, is filed as 1200 + n; this one is 12 30.
 */
const CID_SYSTEM = 1230;

export function readCompactFont(bytes: Uint8Array): HeldGlyphs {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  // An index is a count, the size of an offset, count + 1 offsets and the data. Offsets count from
  // 1, so `base` is the byte before the data: with two items and one-byte offsets at place 0,
  // `base` is 5 and the data begin at 6.
  const readIndex = (at: number) => {
    const count = view.getUint16(at);
    const size = view.getUint8(at + 2);
    const offset = (index: number) =>
      bytes.subarray(at + 3 + index * size, at + 3 + (index + 1) * size).reduce((sum, byte) => sum * 256 + byte, 0);
    const base = at + 2 + (count + 1) * size;
    const item = (index: number) => bytes.subarray(base + offset(index), base + offset(index + 1));
    return { count, item, end: count ? base + offset(count) : at + 2 };
  };
  // The header's third byte gives its length. The list of font names comes next and is only passed
  // over to reach the top dictionaries.
  const tops = readIndex(readIndex(bytes[2]).end);
  const strings = readIndex(tops.end);
  const top = readDictionary(tops.item(0));
  const programs = readIndex(top.get(CHAR_STRINGS) ?? bytes.length);
  const ids = readCharset(view, top.get(CHARSET) ?? 0, programs.count);
  const draws = (glyph: number) => glyph > 0 && glyph < programs.count && !isEmptyProgram(programs.item(glyph));
  // A font by CID has no names to look codes up by. A CID that isn't listed becomes -1, which
  // `draws` turns down.
  if (top.has(CID_SYSTEM)) return { drawsCode: () => false, drawsGlyph: (cid) => draws(ids.indexOf(cid)) };

  const names = ids.map((id) =>
    id < FIRST_OWN_NAME ? STANDARD_NAMES[id] : decodeLatin1(strings.item(id - FIRST_OWN_NAME)),
  );
  // 0 and 1 stand for encodings that the format defines; a larger number is a place in the file.
  const encodingAt = top.get(ENCODING) ?? 0;
  return {
    encoding: encodingAt > 1 ? readEncoding(bytes, encodingAt, names) : undefined,
    // A space has nothing to draw, so it is enough that the font lists it.
    drawsCode: (_, name) => (name === 'space' ? names.includes(name) : draws(names.indexOf(name ?? ''))),
    drawsGlyph: draws,
  };
}

const isCall = (byte: number) => byte === 10 || byte === 29;

/** A width at most, then the end. */
function isEmptyProgram(program: Uint8Array): boolean {
  // 14 ends a program. A call may lead to a subroutine that draws, so a program with one doesn't
  // count as empty.
  return program.length === 0 || (program.length <= 4 && program.at(-1) === 14 && !program.some(isCall));
}

/** The last operand of each key; real numbers count as 0. */
function readDictionary(data: Uint8Array): Map<number, number> {
  const entries = new Map<number, number>();
  let operand = 0;
  for (let at = 0; at < data.length; ) {
    const byte = data[at++];
    // Operands stand before their key: the bytes 247 0 17 read as the number 108, filed under key
    // 17.
    if (byte <= 21) entries.set(byte === 12 ? 1200 + data[at++] : byte, operand);
    else if (byte === 28) operand = data[at++] * 256 + data[at++];
    else if (byte === 29) operand = [0, 1, 2, 3].reduce((sum) => sum * 256 + data[at++], 0);
    else if (byte === 30) while (at < data.length && (data[at++] & 15) !== 15) operand = 0;
    else if (byte <= 246) operand = byte - 139;
    else operand = byte <= 250 ? (byte - 247) * 256 + data[at++] + 108 : -(byte - 251) * 256 - data[at++] - 108;
  }
  return entries;
}

/** The name's number, or the CID, of each glyph. */
function readCharset(view: DataView, start: number, count: number): number[] {
  if (start <= 2) return Array.from({ length: count }, (_, glyph) => glyph);
  const format = view.getUint8(start);
  const ids = [0];
  // Format 0 lists single ids; formats 1 and 2 add how many more follow, in one or two bytes. In
  // format 1 the bytes 0 34 2 give 34, 35 and 36.
  for (let at = start + 1; ids.length < count; at += 2 + format) {
    const more = format === 0 ? 0 : format === 1 ? view.getUint8(at + 2) : view.getUint16(at + 2);
    for (let step = 0; step <= more; step++) ids.push(view.getUint16(at) + step);
  }
  return ids;
}

function readEncoding(bytes: Uint8Array, start: number, names: readonly string[]): Map<number, string> {
  const hasRanges = (bytes[start] & 0x7f) === 1;
  const encoding = new Map<number, string>();
  // Glyph 0 has no entry in the table, so the first code belongs to glyph 1.
  let glyph = 1;
  for (let index = 0; index < bytes[start + 1]; index++) {
    const at = start + 2 + index * (hasRanges ? 2 : 1);
    for (let step = 0; step <= (hasRanges ? bytes[at + 1] : 0); step++) encoding.set(bytes[at] + step, names[glyph++]);
  }
  return encoding;
}
