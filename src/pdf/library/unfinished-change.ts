/** Some programs append each change to the file. Where that broke off, readers show the file as it was before. */

import { decodeLatin1, indexOfText, lastIndexOfText } from '../../formats/bytes.ts';

const START = 'startxref';
const OBJECT = /\b\d+\s+\d+\s+obj\b/;

/**
 * The file up to its last finished change, or the same bytes when nothing broke off. Without this, half an object would
 * take the place of the whole one before it.
 */
export function withoutUnfinishedChange(bytes: Uint8Array): Uint8Array {
  const at = lastIndexOfText(bytes, START);
  if (at < 0) return bytes;
  const [ending, offset] = /^startxref\s+(\d+)\s*(%%EOF)?/.exec(decodeLatin1(bytes.subarray(at, at + 64))) ?? [''];
  const section = Number(offset);
  // Points to nothing or ahead: the rest of the file belongs to it.
  if (!(section > 0 && section < at)) return bytes;
  const end = at + ending.length;
  if (end + 8 > bytes.length || !OBJECT.test(decodeLatin1(bytes.subarray(end, end + 1024)))) return bytes;
  if (!/^\s*(xref\b|\d+\s+\d+\s+obj\b)/.test(decodeLatin1(bytes.subarray(section, section + 40)))) return bytes;
  // A file made for the web begins with a list of the first page's objects only.
  const isFirst = indexOfText(bytes, START) === at;
  if (isFirst && decodeLatin1(bytes.subarray(0, 1024)).includes('/Linearized')) return bytes;
  return bytes.subarray(0, end);
}
