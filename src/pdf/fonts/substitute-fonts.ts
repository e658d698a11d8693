/** Gives standard fonts that aren't embedded a font file. The dictionaries change in place, so all content stays. */

import { type PDFDict, type PDFDocument, type PDFRef, PDFStream } from '@cantoo/pdf-lib';
import { deflate } from '../../formats/deflate.ts';
import { dictsAt, entryAt, hasName, nameAt, pdfName } from '../objects/dict-entries.ts';
import { walkDicts } from '../objects/walk-dicts.ts';
import { embedSignFont } from './embed-sign-font.ts';
import { fontDifferences, fontEncodingMap } from './font-info.ts';
import { glyphCodePoint, hasFontFile, WIN_ANSI_GLYPHS, WIN_ANSI_SHOWN } from './glyph-tables.ts';
import { signFontOf } from './standard-metrics.ts';
import { withoutSubsetTag } from './subset-tag.ts';
import { loadFontFile, type SubstituteFont, substituteFontFor } from './substitute-files.ts';

export interface FontSubstitution {
  from: string;
  /** The substitute's PostScript name. */
  to: string;
}

/** The kinds of font whose codes name glyphs. */
export const SIMPLE_FONT_TYPES = ['Type1', 'TrueType', 'MMType1'];

async function openFontFile(file: string) {
  const [fontkit, bytes] = await Promise.all([import('@cantoo/fontkit'), loadFontFile(file)]);
  // The platform packs several times faster than the library.
  const packed = deflate(bytes);
  const font = fontkit.create(bytes as never) as import('@cantoo/fontkit').Font;
  return { font, length: bytes.length, packed: await packed };
}

type FontFile = Awaited<ReturnType<typeof openFontFile>>;

/** Kept, because an action converts one file after the other. */
const openedFiles = new Map<string, FontFile>();

function collectFontDicts(doc: PDFDocument): Set<PDFDict> {
  const fonts = new Set<PDFDict>();
  walkDicts(doc, (dict) => {
    if (hasName(dict, 'Type', 'Font')) fonts.add(dict);
    else if (!(entryAt(dict, 'Font') instanceof PDFStream)) for (const font of dictsAt(dict, 'Font')) fonts.add(font);
  });
  return fonts;
}

function addDescriptor(doc: PDFDocument, { family, bold, italic }: SubstituteFont, file: FontFile): PDFRef {
  const { context } = doc;
  const { font } = file;
  const scaled = (value: number) => Math.round((value * 1000) / font.unitsPerEm);
  const { minX, minY, maxX, maxY } = font.bbox;
  return context.register(
    context.obj({
      Type: 'FontDescriptor',
      FontName: font.postscriptName,
      Flags: 32 + { Sans: 0, Serif: 2, Mono: 1 }[family] + (italic ? 64 : 0),
      FontBBox: [minX, minY, maxX, maxY].map(scaled),
      ItalicAngle: font.italicAngle,
      Ascent: scaled(font.ascent),
      Descent: scaled(font.descent),
      CapHeight: scaled(font.capHeight),
      StemV: bold ? 140 : 80,
      FontFile2: context.register(context.stream(file.packed, { Filter: 'FlateDecode', Length1: file.length })),
    }),
  );
}

/** WinAnsi with differences, and the substitute's widths: a TrueType font of PDF/A may have no other. */
function encodingEntries({ context }: PDFDocument, dict: PDFDict, { font }: FontFile) {
  const glyphs = fontEncodingMap(dict);
  const own = fontDifferences(dict);
  const differences: (number | ReturnType<typeof pdfName>)[] = [];
  const widths = new Map<number, number>();
  let following = -1;
  for (let code = 0; code < 256; code++) {
    // What the old font left open gets the new encoding's letter: a form may be filled in with it later.
    const name = glyphs.get(code) ?? WIN_ANSI_GLYPHS.get(code);
    const codePoint = name ? glyphCodePoint(name, font) : undefined;
    if (!name || codePoint === undefined) continue;
    const advance = font.hasGlyphForCodePoint(codePoint) ? font.glyphForCodePoint(codePoint)!.advanceWidth : 0;
    widths.set(code, Math.round((advance * 1000) / font.unitsPerEm));
    if (name === WIN_ANSI_SHOWN.get(code) && (name === WIN_ANSI_GLYPHS.get(code) || !own.has(code))) continue;
    if (code !== following) differences.push(code);
    differences.push(pdfName(name));
    following = code + 1;
  }
  // Typesetting programs put ligatures and accents below the blank.
  const FirstChar = Math.min(32, ...widths.keys());
  const LastChar = Math.max(32, ...widths.keys());
  const BaseEncoding = 'WinAnsiEncoding';
  const encoding = { Type: 'Encoding', BaseEncoding, Differences: differences };
  return {
    // An object of its own: fonts share the file, and some checkers tell encodings apart by their objects alone.
    Encoding: differences.length > 0 ? context.register(context.obj(encoding)) : BaseEncoding,
    FirstChar,
    LastChar,
    Widths: Array.from({ length: LastChar - FirstChar + 1 }, (_, index) => widths.get(FirstChar + index) ?? 0),
  };
}

/** Gives each replaced name once. Every substitute lies in the document once, however many fonts use it. */
export async function embedSubstituteFonts(doc: PDFDocument): Promise<FontSubstitution[]> {
  // Fonts that were only just drawn with aren't objects yet.
  await doc.flush();
  const descriptors = new Map<FontFile, PDFRef>();
  const signDescriptors = new Map<string, PDFRef>();
  const replaced = new Map<string, string>();
  for (const dict of collectFontDicts(doc)) {
    if (!SIMPLE_FONT_TYPES.includes(nameAt(dict, 'Subtype') ?? '') || hasFontFile(dict)) continue;
    const from = withoutSubsetTag(nameAt(dict, 'BaseFont') ?? '');
    const signs = signFontOf(from);
    if (signs) replaced.set(from, await embedSignFont(doc, dict, signs, signDescriptors));
    const substitute = substituteFontFor(from);
    if (!substitute) continue;
    const file = openedFiles.get(substitute.file) ?? (await openFontFile(substitute.file));
    openedFiles.set(substitute.file, file);
    if (!descriptors.has(file)) descriptors.set(file, addDescriptor(doc, substitute, file));
    const entries = doc.context.obj({
      ...encodingEntries(doc, dict, file),
      Type: 'Font',
      Subtype: 'TrueType',
      BaseFont: file.font.postscriptName,
      FontDescriptor: descriptors.get(file),
    });
    for (const [key, value] of entries.entries()) dict.set(key, value);
    replaced.set(from, file.font.postscriptName!);
  }
  return Array.from(replaced, ([from, to]) => ({ from, to }));
}
