/** The text that the bytes of a PDF or FDF string stand for. */

import { pdfDocEncodingDecode, utf16Decode } from '@cantoo/pdf-lib';

/** UTF-16 with its byte-order mark, else the PDF standard's own encoding: Latin-1 with "€" and curly quotes. */
export function decodeTextBytes(bytes: Uint8Array): string {
  const isUtf16 = bytes[0] === 0xfe && bytes[1] === 0xff;
  return isUtf16 ? utf16Decode(bytes.subarray(0, bytes.length & ~1)) : pdfDocEncodingDecode(bytes);
}
