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
/** The first byte of a text in UTF-16. */
const LEAST_OF_MARK = 0xfe;

export function decodePlainText(bytes: Uint8Array): string {
  const text = bytes[0] >= LEAST_OF_MARK ? '' : decodeLatin1(bytes);
  if (!DOS_WORD.test(text)) return decodeTextFile(bytes);
  return text.replace(/[\x80-\xff]/g, (sign) => DOS_SIGNS[sign.charCodeAt(0) - 0x80]);
}
