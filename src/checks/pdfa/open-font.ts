/** A font that a document shows, together with what its embedded file says. */

import { PDFArray, type PDFDict, type PDFDocument, PDFStream } from '@cantoo/pdf-lib';
import { readCodeMap } from '../../pdf/fonts/code-map.ts';
import { readFontFile } from '../../pdf/fonts/files/font-file.ts';
import type { HeldGlyphs } from '../../pdf/fonts/files/held-glyphs.ts';
import { readTables } from '../../pdf/fonts/files/true-type-font.ts';
import { readTrueTypeGlyphs, type TrueTypeGlyphs } from '../../pdf/fonts/files/true-type-glyphs.ts';
import { type FontInfo, readSimpleFont, readType0Font } from '../../pdf/fonts/font-info.ts';
import type { ShownFont } from '../../pdf/fonts/shown-fonts.ts';
import { dictAt, dictsAt, entryAt, hasName, numberAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';

export interface OpenFont extends ShownFont {
  /** Of a composite font the one below it, else the font itself. */
  inner: PDFDict;
  descriptor: PDFDict;
  info: FontInfo;
  held: HeldGlyphs;
  /** Only for a file with TrueType outlines. */
  file?: { bytes: Uint8Array; glyphs: TrueTypeGlyphs };
}

/** Strict readers don't guess which codes the list of widths is for. */
export function statesWidths(font: PDFDict): boolean {
  const widths = entryAt(font, 'Widths');
  const span = (numberAt(font, 'LastChar') ?? Number.NaN) - (numberAt(font, 'FirstChar') ?? Number.NaN) + 1;
  return widths instanceof PDFArray && widths.size() === span;
}

/** How the letters' numbers lead to the glyphs of a font file; readers take any other entry for "Identity". */
export function leadsToGlyphs(inner: PDFDict): boolean {
  return hasName(inner, 'CIDToGIDMap', 'Identity') || entryAt(inner, 'CIDToGIDMap') instanceof PDFStream;
}

/** Undefined for a font without a file. */
export function openFont(doc: PDFDocument, shown: ShownFont): OpenFont | undefined {
  const { font } = shown;
  const inner = dictsAt(font, 'DescendantFonts')[0] ?? font;
  const descriptor = dictAt(inner, 'FontDescriptor');
  const held = readFontFile(doc, descriptor);
  if (!descriptor || !held) return undefined;
  const info = inner === font ? readSimpleFont(doc, font) : readType0Font(doc, font);
  const open = { ...shown, inner, descriptor, info, held };
  const bytes = tryDecodeStream(doc, descriptor.get(pdfName('FontFile2')));
  if (!bytes || readTables(bytes).has('CFF ')) return open;
  return { ...open, file: { bytes, glyphs: readTrueTypeGlyphs(bytes) } };
}

/** By the numbers of the file's glyphs, or the CIDs of a compact one. */
export function compositeGlyph(doc: PDFDocument, { font, inner }: OpenFont): (code: number) => number {
  const codes = readCodeMap(doc, entryAt(font, 'Encoding'));
  const stored = entryAt(inner, 'CIDToGIDMap');
  const map = stored instanceof PDFStream ? tryDecodeStream(doc, stored) : undefined;
  return (code) => {
    const id = codes.glyph(code);
    return map ? map[2 * id] * 256 + map[2 * id + 1] || 0 : id;
  };
}
