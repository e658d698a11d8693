/** What reading aloud and strict readers want of a font, beyond sound letters. Marking a document mends it. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { fontDifferences, readSimpleFont } from '../../pdf/fonts/font-info.ts';
import { glyphCodePoint } from '../../pdf/fonts/glyph-tables.ts';
import type { ShownFont } from '../../pdf/fonts/shown-fonts.ts';
import { signCodePoint } from '../../pdf/fonts/sign-names.ts';
import { readCodeTexts } from '../../pdf/fonts/to-unicode.ts';
import { dictAt, dictsAt, entryAt, hasName, nameAt } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { openFont } from '../pdfa/open-font.ts';

/** These can't stand for anything. */
export const NO_TEXT = /^$|[\0\ufeff\ufffe]/;

/** Readers know what the numbers of these collections stand for. */
export const KNOWN_COLLECTIONS = /^(Japan1|Korea1|KR|GB1|CNS1)$/;

/** "uni00E4"; not all readers understand them. */
export const NUMBERED_NAME = /^u(ni)?[\dA-F]{4}/;

const isKnownName = (name: string) => (glyphCodePoint(name) ?? signCodePoint(name)) !== undefined;

/** For a font whose letters are drawings. */
export const hasNamedLetters = (font: PDFDict) =>
  hasName(font, 'Subtype', 'Type3') && [...fontDifferences(font).values()].every(isKnownName);

/** Tells for a code without a text of its own whether the font says in another way what it shows. */
function codeNamer(doc: PDFDocument, font: PDFDict): (code: number) => boolean {
  const [inner] = dictsAt(font, 'DescendantFonts');
  // The codes themselves are the text.
  if (nameAt(font, 'ToUnicode')?.startsWith('Identity')) return () => true;
  if (inner) {
    const encoding = nameAt(font, 'Encoding');
    const collection = decodePdfText(entryAt(dictAt(inner, 'CIDSystemInfo'), 'Ordering'));
    const isKnown = (encoding !== undefined && !encoding.startsWith('Identity')) || KNOWN_COLLECTIONS.test(collection);
    return () => isKnown;
  }
  const { glyphName } = readSimpleFont(doc, font);
  return (code) => {
    const name = glyphName?.(code);
    return !name || (isKnownName(name) && !NUMBERED_NAME.test(name));
  };
}

export function isReadable(doc: PDFDocument, shown: ShownFont): boolean {
  const { font, drawn, hidden } = shown;
  const texts = readCodeTexts(doc, font);
  const isNamed = codeNamer(doc, font);
  const isClear = (code: number) => (texts?.get(code) ? !NO_TEXT.test(texts.get(code)!) : isNamed(code));
  const codes = [...drawn, ...hidden];
  if (!codes.every(isClear)) return false;
  if (hasName(font, 'Subtype', 'Type3')) {
    const { glyphName } = readSimpleFont(doc, font);
    return !codes.some((code) => glyphName?.(code) === '.notdef');
  }
  const open = openFont(doc, shown);
  // One that isn't in the file is for others to find.
  if (!open) return true;
  return !open.file || !hasName(open.inner, 'Subtype', 'CIDFontType2') || !!entryAt(open.inner, 'CIDToGIDMap');
}
