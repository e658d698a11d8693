/** The text that the bytes of a PDF or FDF string stand for. */

import { pdfDocEncodingDecode } from '@cantoo/pdf-lib';

/** The library hands every letter to one call, which fails with a hundred thousand of them. */
const PIECE = 30_000;

/** UTF-16 or UTF-8 with its mark, else the PDF standard's own encoding: Latin-1 with "€" and curly quotes. */
export function decodeTextBytes(bytes: Uint8Array): string {
  if (bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf) return new TextDecoder().decode(bytes);
  const mark = bytes[0] * 256 + bytes[1];
  if (mark === 0xfeff || mark === 0xfffe) {
    return new TextDecoder(mark === 0xfeff ? 'utf-16be' : 'utf-16le').decode(bytes.subarray(0, bytes.length & ~1));
  }
  let text = '';
  for (let start = 0; start < bytes.length; start += PIECE) {
    text += pdfDocEncodingDecode(bytes.subarray(start, start + PIECE));
  }
  return text;
}
