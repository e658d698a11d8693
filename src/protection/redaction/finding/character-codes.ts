/** Addresses, formatted text and scripts may write letters beyond ASCII as numbers; a search for words has to read them. */

import { decodeLatin1 } from '../../../formats/bytes.ts';

/** The accents of "&uuml;", "&eacute;" and the like, by the second part of the name. */
const ENTITY_ACCENTS: Record<string, string> = {
  uml: '\u0308',
  acute: '\u0301',
  grave: '\u0300',
  circ: '\u0302',
  tilde: '\u0303',
  cedil: '\u0327',
  caron: '\u030c',
};
const ENTITY = new RegExp(`&([a-z])(${Object.keys(ENTITY_ACCENTS).join('|')});`, 'gi');

/** "%C3%BC", or "%FC" in older addresses. */
function decodeBytes(codes: string): string {
  const bytes = Uint8Array.from(codes.slice(1).split('%'), (digits) => Number.parseInt(digits, 16));
  const text = new TextDecoder().decode(bytes);
  return text.includes('\uFFFD') ? decodeLatin1(bytes) : text;
}

export function withoutCharacterCodes(text: string): string {
  return text
    .replace(/(?:%[\dA-F]{2})+/gi, decodeBytes)
    .replace(ENTITY, (_, letter, accent) => `${letter}${ENTITY_ACCENTS[accent.toLowerCase()]}`.normalize('NFC'))
    .replaceAll('&szlig;', 'ß')
    .replace(/&#(\d{1,6});/g, (_, digits) => String.fromCodePoint(Number(digits)))
    .replace(/&#x([\dA-F]{1,5});|\\u([\dA-F]{4})|\\x([\dA-F]{2})/gi, (_, ...digits) =>
      String.fromCodePoint(Number.parseInt(digits.slice(0, 3).find(Boolean), 16)),
    );
}
