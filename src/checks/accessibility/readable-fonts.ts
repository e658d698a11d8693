/** What reading aloud and strict readers want of a font, beyond sound letters. Marking a document mends it. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { ShownFont } from '../../pdf/fonts/shown-fonts.ts';
import { readCodeTexts } from '../../pdf/fonts/to-unicode.ts';
import { entryAt, hasName } from '../../pdf/objects/dict-entries.ts';
import { openFont } from '../pdfa/open-font.ts';

/** These can't stand for anything. */
export const NO_TEXT = /^$|[\0\ufeff\ufffe]/;

export function isReadable(doc: PDFDocument, shown: ShownFont): boolean {
  const { font, drawn, hidden } = shown;
  const texts = readCodeTexts(doc, font);
  const isClear = (code: number) => !texts?.get(code) || !NO_TEXT.test(texts.get(code)!);
  if (![...drawn, ...hidden].every(isClear)) return false;
  if (hasName(font, 'Subtype', 'Type3')) return true;
  const open = openFont(doc, shown);
  // One that isn't in the file is for others to find.
  if (!open) return true;
  return !open.file || !hasName(open.inner, 'Subtype', 'CIDFontType2') || !!entryAt(open.inner, 'CIDToGIDMap');
}
