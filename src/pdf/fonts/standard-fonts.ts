/** Standard fonts for new text, in the style of the text beside it. */

import { type PDFDocument, type PDFFont, StandardFonts } from '@cantoo/pdf-lib';
import { readXmpText } from '../catalog-metadata.ts';
import { dictOf, entryAt } from '../objects/dict-entries.ts';
import { appFontWeight, embedAppFont } from './app-font.ts';
import { embedSubset } from './embed-subset.ts';
import type { FontInfo } from './font-info.ts';
import { lookalikeFile } from './lookalikes.ts';

export type FontFamily = 'sans' | 'serif' | 'mono';

export interface FontStyle {
  family: FontFamily;
  bold: boolean;
  italic: boolean;
}

/** Regular, bold, italic and bold italic. */
const STANDARD_FONT_FAMILIES: Record<FontFamily, readonly StandardFonts[]> = {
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
const claims = new WeakMap<PDFDocument, boolean>();

/** PDF/A, PDF/UA and PDF/X forbid fonts that aren't embedded. */
function mustEmbedFonts(document: PDFDocument): boolean {
  const info = dictOf(document.context.lookup(document.context.trailerInfo.Info));
  const must =
    claims.get(document) ??
    (entryAt(info, 'GTS_PDFXVersion') !== undefined ||
      /pdf(?:a|ua)id:part|GTS_PDFXVersion/.test(readXmpText(document)));
  claims.set(document, must);
  return must;
}

/** For a document that is only about to say that it follows one of these. */
export function requireEmbeddedFonts(document: PDFDocument): void {
  claims.set(document, true);
}

const standardName = ({ family, bold, italic }: FontStyle) =>
  STANDARD_FONT_FAMILIES[family][(bold ? 1 : 0) + (italic ? 2 : 0)];

async function embedFile(document: PDFDocument, file: string): Promise<PDFFont> {
  const { loadFontFile } = await import('./substitute-files.ts');
  return embedSubset(document, file, () => loadFontFile(file));
}

/** As wide as the standard font, and with Greek, Cyrillic and all Latin letters. */
async function embedSubstitute(document: PDFDocument, style: FontStyle): Promise<PDFFont> {
  const { substituteFontFor } = await import('./substitute-files.ts');
  return embedFile(document, substituteFontFor(standardName(style))!.file);
}

async function standardFont(document: PDFDocument, style: FontStyle): Promise<PDFFont> {
  if (mustEmbedFonts(document)) return embedSubstitute(document, style);
  const name = standardName(style);
  const fonts = embedded.get(document) ?? new Map<StandardFonts, PDFFont>();
  embedded.set(document, fonts);
  const font = fonts.get(name) ?? document.embedStandardFont(name);
  fonts.set(name, font);
  return font;
}

const hasLetters = (font: PDFFont, text: string) => canEncode(font, text.replace(/\s/g, ' '));

/** The standard font of the style, or the program's own font when that lacks a character. One object per document. */
export async function embedStandardFont(document: PDFDocument, style: FontStyle, text: string): Promise<PDFFont> {
  const font = await standardFont(document, style);
  return hasLetters(font, text) ? font : embedAppFont(document, style.bold ? 'bold' : 'regular');
}

/**
 * For letters among others: they keep their style even where the standard font lacks one of them. `typeface` is what
 * the others are in; Courier is far lighter than most of its kind.
 */
export async function embedMatchingFont(
  document: PDFDocument,
  style: FontStyle,
  text: string,
  typeface = '',
): Promise<PDFFont> {
  const weight = appFontWeight(typeface);
  if (weight && !style.italic) {
    const bold = weight === 'regular' ? 'bold' : weight;
    const font = await embedAppFont(document, style.bold ? bold : 'regular');
    if (hasLetters(font, text)) return font;
  }
  const file = lookalikeFile(typeface, style);
  // Where its file can't be had, the standard font does, which needs none.
  const lookalike = file && (await embedFile(document, file).catch(() => undefined));
  if (lookalike && hasLetters(lookalike, text)) return lookalike;
  const isDarker = style.family === 'mono' && typeface !== '' && !/courier|nimbusmon/i.test(typeface);
  for (const embed of isDarker ? [embedSubstitute] : [standardFont, embedSubstitute]) {
    const font = await embed(document, style);
    if (hasLetters(font, text)) return font;
  }
  return embedStandardFont(document, style, text);
}
