/**
 * The text of files that say nothing of their character set, such as lists and tables of addresses. Excel's "CSV (MS-DOS)"
 * and what the command line writes are in that of DOS.
 */

import { decodeLatin1 } from './bytes.ts';
import { decodeTextFile } from './text-decoding.ts';

/** The signs of the upper half. */
const DOS_SIGNS =
  'ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈ€ÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00ad±‗¾¶§÷¸°¨·¹³²■\u00a0';

/** An "ü", "ä" or "ö" within a word: in the sets of Windows these are quotation marks, or nothing. */
const DOS_WORD = /[a-z][\x81\x84\x94][a-z]/i;
/**
 * What betrays the sets of other countries and of a Macintosh: signs that here stand in no word, as in "Ayþe", "£ukasz" or
 * "MŸller". The first that fits counts.
 */
const FOREIGN_WORDS: readonly [set: string, word: RegExp][] = [
  ['windows-1251', /(?:(?![äöüßÄÖÜ])[\xc0-\xff]){4}/],
  ['windows-1254', /[A-Za-z][\xd0\xde\xf0\xfe]|(?<![A-Za-z\xc0-\xff])[\xdd\xde][a-z]/],
  ['windows-1250', /[a-z][\xb3\xb9\xbf][a-z\xc0-\xff]|\xa3[a-z\xf3]{2}|[a-z]\x9c[klmnpw]|\xf1[cdkst]/],
  ['macintosh', /[a-z][\x8a\x9f\xa7][a-z]|[b-df-hj-np-tv-z]\x9a[b-df-hj-np-tv-z]/i],
];
/** UTF-16 whose mark was left out: beside each plain letter stands an empty byte. */
const UNMARKED: readonly [set: string, start: RegExp][] = [
  ['utf-16le', /^(?:[^\0]\0){4}/],
  ['utf-16be', /^(?:\0[^\0]){4}/],
];
/** The first byte of a text in UTF-16. */
const LEAST_OF_MARK = 0xfe;

export function decodePlainText(bytes: Uint8Array): string {
  const text = bytes[0] >= LEAST_OF_MARK ? '' : decodeLatin1(bytes);
  const unmarked = UNMARKED.find(([, start]) => start.test(text))?.[0];
  if (unmarked) return new TextDecoder(unmarked).decode(bytes);
  if (!DOS_WORD.test(text)) {
    return decodeTextFile(bytes, FOREIGN_WORDS.find(([, word]) => word.test(text))?.[0]);
  }
  return text.replace(/[\x80-\xff]/g, (sign) => DOS_SIGNS[sign.charCodeAt(0) - 0x80]);
}
