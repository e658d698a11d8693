/** Whether a file finds its objects by a single plain table, and so has none inside other objects. */

import { decodeLatin1, lastIndexOfText } from '../../formats/bytes.ts';

export function hasOnlyTable(bytes: Uint8Array): boolean {
  const at = lastIndexOfText(bytes, 'startxref');
  const trailer = lastIndexOfText(bytes, 'trailer');
  if (at < 0 || trailer < 0 || trailer > at) return false;
  const table = Number(/^startxref\s+(\d+)/.exec(decodeLatin1(bytes.subarray(at, at + 64)))?.[1]);
  if (!(table < trailer) || !/^\s*xref\b/.test(decodeLatin1(bytes.subarray(table, table + 40)))) return false;
  return !/\/(Prev|XRefStm)\b/.test(decodeLatin1(bytes.subarray(trailer, at)));
}
