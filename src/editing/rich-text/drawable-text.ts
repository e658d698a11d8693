/** Typed and pasted text holds more than fonts can draw. A font says nothing of that: it draws "?" or an empty box. */

import type { PDFFont } from '@cantoo/pdf-lib';
import { canEncode } from '../../pdf/fonts/standard-fonts.ts';

/** With whole umlauts, plain blanks and line feeds, and without the signs that nobody sees. */
export function drawableText(text: string): string {
  return text
    .replace(/\p{Default_Ignorable_Code_Point}/gu, '')
    .normalize('NFC')
    .replace(/\r\n?|[\v\f\u2028\u2029]/g, '\n')
    .replaceAll('\t', '    ')
    .replace(/[^\S\n\u00a0]/g, ' ');
}

export const missingCharacter = (character: string) =>
  `Das Zeichen „${character}“ fehlt in den Schriften des Programms.`;

export function assertDrawable(font: PDFFont, text: string): void {
  for (const character of text) {
    if (character !== '\n' && !canEncode(font, character)) throw new Error(missingCharacter(character));
  }
}
