/** Standard fonts for new text, in the style of the text beside it. */

import { type PDFDocument, type PDFFont, StandardFonts } from '@cantoo/pdf-lib';
import { embedAppFont } from './app-font.ts';
import type { FontInfo } from './font-info.ts';

export type FontFamily = 'sans' | 'serif' | 'mono';

export interface FontStyle {
  family: FontFamily;
  bold: boolean;
  italic: boolean;
}

/** Regular, bold, italic and bold italic. */
export const STANDARD_FONT_FAMILIES: Record<FontFamily, readonly StandardFonts[]> = {
  sans: [
    StandardFonts.Helvetica,
    StandardFonts.HelveticaBold,
    StandardFonts.HelveticaOblique,
    StandardFonts.HelveticaBoldOblique,
  ],
  serif: [
    StandardFonts.TimesRoman,
    StandardFonts.TimesRomanBold,
    StandardFonts.TimesRomanItalic,
    StandardFonts.TimesRomanBoldItalic,
  ],
  mono: [
    StandardFonts.Courier,
    StandardFonts.CourierBold,
    StandardFonts.CourierOblique,
    StandardFonts.CourierBoldOblique,
  ],
};

export function standardFontStyle(info: FontInfo | null | undefined): FontStyle {
  const family = info?.monospace ? 'mono' : info?.serif ? 'serif' : 'sans';
  return { family, bold: info?.bold ?? false, italic: info?.italic ?? false };
}

const characterSets = new WeakMap<PDFFont, Set<number>>();

/** A standard font writes "?" for what it lacks and reports nothing, so this has to be asked first. */
export function canEncode(font: PDFFont, text: string): boolean {
  let characters = characterSets.get(font);
  if (!characters) {
    characters = new Set(font.getCharacterSet());
    characterSets.set(font, characters);
  }
  for (const character of text) if (!characters.has(character.codePointAt(0) ?? 0)) return false;
  return true;
}

const embedded = new WeakMap<PDFDocument, Map<StandardFonts, PDFFont>>();

/** The standard font of the style, or the program's own font when that lacks a character. One object per document. */
export async function embedStandardFont(document: PDFDocument, style: FontStyle, text: string): Promise<PDFFont> {
  const name = STANDARD_FONT_FAMILIES[style.family][(style.bold ? 1 : 0) + (style.italic ? 2 : 0)];
  let fonts = embedded.get(document);
  if (!fonts) {
    fonts = new Map();
    embedded.set(document, fonts);
  }
  let font = fonts.get(name);
  if (!font) {
    font = document.embedStandardFont(name);
    fonts.set(name, font);
  }
  return canEncode(font, text.replace(/\s/g, ' ')) ? font : embedAppFont(document, style.bold ? 'bold' : 'regular');
}
