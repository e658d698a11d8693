/** Writes other widths into a file in the compact font format. The outlines stay as they are. */

import { joinBytes } from '../../../formats/bytes.ts';
import {
  CHAR_STRINGS,
  CHARSET,
  type CompactFont,
  ENCODING,
  openCompactFont,
  PART_OF_GLYPH,
  PARTS,
  PRIVATE,
} from './compact-font.ts';
import { compactGlyphWidth, type ProgramSurroundings } from './glyph-programs.ts';

/** How many bytes the number at `at` takes; 0 for an operator. */
function numberLength(program: Uint8Array, at: number): number {
  const byte = program[at];
  if (byte === 28) return 3;
  if (byte === 255) return 5;
  return byte >= 247 ? 2 : byte >= 32 ? 1 : 0;
}

/** As programs write a number with a fraction. */
function fixedNumber(value: number): Uint8Array {
  const bytes = new Uint8Array(5);
  bytes[0] = 255;
  new DataView(bytes.buffer).setInt32(1, Math.round(value * 65_536));
  return bytes;
}

const [CALL, GLOBAL_CALL, RETURN] = [10, 29, 11];
const MAX_CALLS = 10;

function subroutineNumber(program: Uint8Array, length: number): number {
  const [first, second, third] = program;
  if (length === 3) return ((second << 24) >> 16) | third;
  if (length === 1) return first - 139;
  return first < 251 ? (first - 247) * 256 + second + 108 : -(first - 251) * 256 - second - 108;
}

/** A program whose first number isn't the operand of a call: the width may be stated inside a subroutine. */
function unfolded(program: Uint8Array, around: ProgramSurroundings): Uint8Array | undefined {
  let open = program;
  for (let calls = 0; calls < MAX_CALLS; calls++) {
    const length = numberLength(open, 0);
    const operator = open[length];
    if (length === 0 || length === 5 || (operator !== CALL && operator !== GLOBAL_CALL)) return open;
    const number = subroutineNumber(open, length);
    const called = operator === CALL ? around.subroutine(number) : around.globalSubroutine(number);
    if (!called) return undefined;
    open = joinBytes([called.at(-1) === RETURN ? called.subarray(0, -1) : called, open.subarray(length + 1)]);
  }
  return undefined;
}

/** Undefined for a program that computes its width. */
function withWidth(program: Uint8Array, width: number, around: ProgramSurroundings): Uint8Array | undefined {
  const open = unfolded(program, around);
  if (!open) return undefined;
  // The two differ only where the program states a width.
  const stated = (nominalWidth: number) => compactGlyphWidth(open, { ...around, nominalWidth });
  if (stated(0) === undefined) return undefined;
  const isStated = stated(0) !== stated(1);
  const rest = open.subarray(isStated ? numberLength(open, 0) : 0);
  // Halfway between those who read the number behind the point and those who don't.
  const doubt = around.nominalWidth - Math.trunc(around.nominalWidth);
  return joinBytes([fixedNumber(width - around.nominalWidth + doubt / 2), rest]);
}

function writeIndex(items: readonly Uint8Array[]): Uint8Array {
  const size = 4;
  const head = new Uint8Array(3 + (items.length + 1) * size);
  const view = new DataView(head.buffer);
  view.setUint16(0, items.length);
  head[2] = size;
  let offset = 1;
  for (const [index, item] of [...items, new Uint8Array()].entries()) {
    view.setUint32(3 + index * size, offset);
    offset += item.length;
  }
  return joinBytes([head, ...items]);
}

const itemsOf = ({ count, item }: CompactFont['programs']) => Array.from({ length: count }, (_, index) => item(index));

/** Five bytes for whatever number, so that a dictionary's length doesn't depend on it. */
function longNumber(value: number): number[] {
  return [29, value >>> 24, (value >>> 16) & 255, (value >>> 8) & 255, value & 255];
}

/** A copy with other places; `place` gives the new operands of a key, or nothing for one that stays. */
function changeDictionary(data: Uint8Array, place: (key: number, last: number) => number | undefined): Uint8Array {
  const written: number[] = [];
  let operands: { bytes: Uint8Array; value: number }[] = [];
  for (let at = 0; at < data.length; ) {
    const start = at;
    const byte = data[at++];
    if (byte <= 21) {
      const key = byte === 12 ? 1200 + data[at++] : byte;
      const last = operands.at(-1);
      const placed = last && place(key, last.value);
      const kept = placed === undefined ? operands : operands.slice(0, -1);
      for (const { bytes } of kept) written.push(...bytes);
      written.push(...(placed === undefined ? [] : longNumber(placed)), ...data.subarray(start, at));
      operands = [];
      continue;
    }
    if (byte === 30) while ((data[at++] & 15) !== 15 && at < data.length);
    else at += byte === 29 ? 4 : byte === 28 ? 2 : byte >= 247 ? 1 : 0;
    const bytes = data.subarray(start, at);
    const view = new DataView(data.buffer, data.byteOffset + start);
    const value = byte === 29 ? view.getInt32(1) : byte === 30 ? 0 : subroutineNumber(bytes, bytes.length);
    operands.push({ bytes, value });
  }
  return Uint8Array.from(written);
}

/** Offsets up to here name a table that every reader has. */
const BUILT_IN: Record<number, number> = { [CHARSET]: 2, [ENCODING]: 1 };

/**
 * `widths` are in thousandths of the size, by glyph name or CID. Undefined where a glyph is missing or computes its
 * width.
 */
export function changeCompactWidths(
  bytes: Uint8Array,
  widths: ReadonlyMap<string | number, number>,
): Uint8Array | undefined {
  const font = openCompactFont(bytes);
  const programs = itemsOf(font.programs);
  for (const [name, width] of widths) {
    const glyph = font.isByCid || typeof name === 'string' ? font.glyphOf(name) : name;
    const part = glyph < 0 || glyph >= programs.length ? undefined : font.partOf(glyph);
    const changed =
      part === undefined ? undefined : withWidth(programs[glyph], width / font.scales[part], font.surroundings[part]);
    if (!changed) return undefined;
    programs[glyph] = changed;
  }

  // Everything behind the first dictionary moves by as much as that one grows; what is new follows at the end.
  const grown = writeIndex([changeDictionary(font.top.item(0), placeOf(0, 0, 0))]).length;
  const shift = grown - (font.top.end - font.top.start);
  const programsAt = bytes.length + shift;
  const written = writeIndex(programs);
  const partsAt = programsAt + written.length;
  const movePrivate = (key: number, last: number) => (key === PRIVATE ? last + shift : undefined);
  return joinBytes([
    bytes.subarray(0, font.top.start),
    writeIndex([changeDictionary(font.top.item(0), placeOf(shift, programsAt, partsAt))]),
    bytes.subarray(font.top.end, font.programs.start),
    // The old glyphs stay as blanks, which take no room when packed.
    new Uint8Array(font.programs.end - font.programs.start),
    bytes.subarray(font.programs.end),
    written,
    ...(font.parts ? [writeIndex(itemsOf(font.parts).map((part) => changeDictionary(part, movePrivate)))] : []),
  ]);
}

/** Where the tables that the first dictionary names stand after the change. */
const placeOf = (shift: number, programsAt: number, partsAt: number) => (key: number, last: number) => {
  if (key === CHAR_STRINGS) return programsAt;
  if (key === PARTS) return partsAt;
  const moves = [CHARSET, ENCODING, PRIVATE, PART_OF_GLYPH].includes(key) && last > (BUILT_IN[key] ?? 0);
  return moves ? last + shift : undefined;
};
