/** Puts the tables of a TrueType file together. */

import { encodeLatin1 } from '../../../formats/bytes.ts';

/**
 * Lays out a 12-byte header, a 16-byte entry per table and then the padded tables, in the order
 * given. The checksum of the whole file goes into `head` last, because it covers the directory and
 * all tables.
 */
const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.length);

function checksum(table: Uint8Array): number {
  const view = viewOf(table);
  let sum = 0;
  // Reads whole words, so the length must be a multiple of four; callers pass padded ranges.
  for (let at = 0; at < table.length; at += 4) sum = (sum + view.getUint32(at)) >>> 0;
  return sum;
}

/** Tables begin at multiples of four. */
export const paddedLength = (length: number) => (length + 3) & ~3;

export function writeTables(version: number, tables: readonly [string, Uint8Array][]): Uint8Array {
  const start = 12 + 16 * tables.length;
  const file = new Uint8Array(tables.reduce((size, [, table]) => size + paddedLength(table.length), start));
  const view = viewOf(file);
  // Ten tables give a power of 3, and so 128, 3 and 32 in the header.
  const power = Math.floor(Math.log2(tables.length));
  view.setUint32(0, version);
  view.setUint16(4, tables.length);
  view.setUint16(6, 16 << power);
  view.setUint16(8, power);
  view.setUint16(10, 16 * tables.length - (16 << power));
  let to = start;
  let headAt = 0;
  for (const [index, [tag, table]] of tables.entries()) {
    const entry = 12 + 16 * index;
    file.set(encodeLatin1(tag), entry);
    file.set(table, to);
    if (tag === 'head') {
      headAt = to;
      // The field must be zero while sums are taken; the caller's table stays as it was, since
      // only the copy is changed.
      view.setUint32(to + 8, 0);
    }
    view.setUint32(entry + 4, checksum(file.subarray(to, to + paddedLength(table.length))));
    view.setUint32(entry + 8, to);
    view.setUint32(entry + 12, table.length);
    to += paddedLength(table.length);
  }
  view.setUint32(headAt + 8, (0xb1b0afba - checksum(file)) >>> 0);
  return file;
}
