/** The text of a file, whichever character set it was written in. */

import { decodeLatin1 } from './bytes.ts';

const BYTE_ORDER_MARKS: [encoding: string, ...mark: number[]][] = [
  ['utf-8', 0xef, 0xbb, 0xbf],
  ['utf-16le', 0xff, 0xfe],
  ['utf-16be', 0xfe, 0xff],
];

const DECLARED_IN_XML = /^\s*<\?xml\s[^>]{0,100}?encoding\s*=\s*["']([\w.:-]+)/;

function declaredDecoder(name: string | undefined): TextDecoder | undefined {
  try {
    const decoder = new TextDecoder(name);
    // UTF-8 is checked by the caller, and a declaration that could be read byte by byte is not in UTF-16.
    return decoder.encoding.startsWith('utf-') ? undefined : decoder;
  } catch {
    return undefined;
  }
}

const ONE_BYTE_SETS = /^(iso-8859|windows-125|macintosh)/;

function readUtf8(bytes: Uint8Array): string | undefined {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return undefined;
  }
}

/**
 * By the byte-order mark, else by the character set that the file declares, else as UTF-8, and where that doesn't fit
 * as the Windows encoding of older German files. Some programs declare Latin letters and write UTF-8: words such as
 * "MÃ¼nchen" are never meant.
 */
export function decodeTextFile(bytes: Uint8Array, declaredSet?: string): string {
  const marked = BYTE_ORDER_MARKS.find(([, ...mark]) => mark.every((byte, index) => bytes[index] === byte));
  const decoder = marked ? new TextDecoder(marked[0]) : declaredDecoder(declaredSet);
  if (decoder && (marked || !ONE_BYTE_SETS.test(decoder.encoding))) return decoder.decode(bytes);
  return readUtf8(bytes) ?? (decoder ?? new TextDecoder('windows-1252')).decode(bytes);
}

export function declaredXmlEncoding(bytes: Uint8Array): string | undefined {
  return DECLARED_IN_XML.exec(decodeLatin1(bytes.subarray(0, 200)))?.[1];
}

/** Also right for a file that may or may not be XML. Some programs fill up its last block with zeros, which no XML may hold. */
export function decodeXmlFile(bytes: Uint8Array): string {
  const text = decodeTextFile(bytes, declaredXmlEncoding(bytes));
  let end = text.length;
  while (text.charCodeAt(end - 1) === 0) end--;
  return text.slice(0, end);
}
