/** Takes out of embedded TrueType fonts the letters that the document never shows: most of a whole font's size. */

import {
  PDFDict,
  type PDFDocument,
  PDFName,
  PDFNumber,
  type PDFObject,
  PDFRawStream,
  PDFRef,
  PDFStream,
} from '@cantoo/pdf-lib';
import { deflate } from '../../../formats/deflate.ts';
import { readPdfAPart, readXmpText } from '../../catalog-metadata.ts';
import { appearanceStreams } from '../../content/unused-resources.ts';
import {
  deleteEntries,
  dictAt,
  dictsAt,
  entryAt,
  hasName,
  itemsOf,
  nameAt,
  pdfName,
} from '../../objects/dict-entries.ts';
import { walkDicts } from '../../objects/walk-dicts.ts';
import { breathe } from '../../pause.ts';
import { tryDecodeStream } from '../../resources/stream-content.ts';
import { subsetTrueType } from '../files/subset-true-type.ts';
import { codesOfCharacter, glyphsOfCodes, macRomanCodePoint, symbolCodes } from '../files/true-type-font.ts';
import { GLYPH_CODE_POINTS, glyphCodePoint, STANDARD_GLYPHS, WIN_ANSI_GLYPHS } from '../glyph-tables.ts';
import { hasSubsetTag } from '../subset-tag.ts';
import { findShownCodes, type ShownCodes } from './shown-codes.ts';

/** Subsets made by other programs are mostly smaller; looking for more to gain would take longer than it's worth. */
const WORTH_CUTTING = 20_000;
const WORTH_IT = 0.95;
const SPACE = 32;
const ALL_CODES = Array.from({ length: 256 }, (_, code) => code);

export interface FontUse {
  font: PDFDict;
  /** Of a composite font the one below it, else the font itself. */
  inner: PDFDict;
  /** What content calls it. */
  names: Set<PDFName>;
  /** Fields are filled in with it, so it keeps all letters that it can show. */
  isTypedIn: boolean;
}

export const descriptorOf = ({ inner }: FontUse) => dictAt(inner, 'FontDescriptor');

/** The fonts of the form and of what its fields show. */
function fontsOfFields(doc: PDFDocument): Set<PDFObject | undefined> {
  const resources = [dictAt(dictAt(doc.catalog, 'AcroForm'), 'DR')];
  walkDicts(doc, (dict) => {
    if (!hasName(dict, 'Subtype', 'Widget')) return;
    for (const look of appearanceStreams(doc, dict)) resources.push(dictAt(look.dict, 'Resources'));
  });
  return new Set(resources.flatMap((held) => dictsAt(held, 'Font')));
}

/** Every font that some content can name. */
export function findFontUses(doc: PDFDocument): FontUse[] {
  const uses = new Map<PDFDict, FontUse>();
  const typedIn = fontsOfFields(doc);
  walkDicts(doc, (resources) => {
    const fonts = entryAt(resources, 'Font');
    if (!(fonts instanceof PDFDict)) return;
    for (const name of fonts.keys()) {
      const font = fonts.lookup(name);
      if (!(font instanceof PDFDict)) continue;
      const inner = dictsAt(font, 'DescendantFonts')[0] ?? font;
      const use = uses.get(font) ?? { font, inner, names: new Set(), isTypedIn: typedIn.has(font) };
      uses.set(font, use);
      use.names.add(name);
    }
  });
  return [...uses.values()];
}

/** By TrueType file: everything that shows text with it. */
export function usesByFile(uses: readonly FontUse[]): Map<PDFRef, FontUse[]> {
  const files = new Map<PDFRef, FontUse[]>();
  for (const use of uses) {
    const file = descriptorOf(use)?.get(pdfName('FontFile2'));
    if (file instanceof PDFRef) files.set(file, [...(files.get(file) ?? []), use]);
  }
  return files;
}

/** Glyph names by code, as far as the font states them. */
function statedNames(font: PDFDict): Map<number, string> {
  const names = new Map<number, string>();
  let code = 0;
  for (const item of itemsOf(entryAt(dictAt(font, 'Encoding'), 'Differences'))) {
    if (item instanceof PDFNumber) code = item.asNumber();
    else if (item instanceof PDFName) names.set(code++, item.decodeText());
  }
  return names;
}

const usualCodePoints = (code: number) => [
  ...[WIN_ANSI_GLYPHS, STANDARD_GLYPHS].flatMap((names) => GLYPH_CODE_POINTS.get(names.get(code) ?? '') ?? []),
  macRomanCodePoint(code),
];

/** Undefined when a letter may be found in a way that isn't known here. */
function glyphsOfSimpleFont(file: Uint8Array, { font, isTypedIn }: FontUse, shown: Iterable<number>) {
  const names = statedNames(font);
  const glyphs = new Set<number>();
  for (const code of isTypedIn ? ALL_CODES : shown) {
    const name = names.get(code);
    const stated = name === undefined ? undefined : glyphCodePoint(name);
    const byName = stated === undefined ? [] : glyphsOfCodes(file, codesOfCharacter(stated));
    const byCode = glyphsOfCodes(file, [...symbolCodes(code), ...usualCodePoints(code).flatMap(codesOfCharacter)]);
    const found = name === undefined ? byCode : byName;
    if (found.length === 0 && code > SPACE && !isTypedIn) return undefined;
    for (const glyph of [...byName, ...byCode]) glyphs.add(glyph);
  }
  return glyphs;
}

function glyphsOfCompositeFont(doc: PDFDocument, { font, inner, isTypedIn }: FontUse, shown: Iterable<number>) {
  if (isTypedIn || !/^Identity-[HV]$/.test(nameAt(font, 'Encoding') ?? '')) return undefined;
  const stored = entryAt(inner, 'CIDToGIDMap');
  if (!(stored instanceof PDFStream)) return [...shown];
  const map = tryDecodeStream(doc, stored);
  return map && [...shown].map((code) => map[2 * code] * 256 + map[2 * code + 1] || 0);
}

/** Six capitals that no other font of the file has. */
const tagFor = ({ objectNumber }: PDFRef) =>
  Array.from({ length: 6 }, (_, digit) => String.fromCharCode(65 + (Math.floor(objectNumber / 26 ** digit) % 26))).join(
    '',
  );

/** Says that letters are missing, so that nobody sets new text in the font. */
function markAsSubset(uses: readonly FontUse[], ref: PDFRef): void {
  const dicts = new Set(uses.flatMap((use) => [use.font, use.inner, descriptorOf(use)!]));
  for (const dict of dicts) {
    const key = dict.has(pdfName('FontName')) ? 'FontName' : 'BaseFont';
    const name = nameAt(dict, key);
    if (name && !hasSubsetTag(name)) dict.set(pdfName(key), PDFName.of(`${tagFor(ref)}+${name}`));
    // Lists of what the file held before.
    deleteEntries(dict, 'CIDSet', 'CharSet');
  }
}

/** Gives the number of fonts that got smaller. `only` holds PostScript names. */
export async function subsetFonts(doc: PDFDocument, only?: ReadonlySet<string>): Promise<number> {
  // PDF/A-1 wants a list of the letters in each subset.
  if (readPdfAPart(readXmpText(doc)) === '1') return 0;
  const files = [...usesByFile(findFontUses(doc))].flatMap(([ref, uses]) => {
    const stream = doc.context.lookup(ref);
    if (only && !only.has(nameAt(descriptorOf(uses[0]), 'FontName') ?? '')) return [];
    return stream instanceof PDFRawStream && stream.contents.length > WORTH_CUTTING ? [{ ref, uses, stream }] : [];
  });
  if (files.length === 0) return 0;
  const codesOf = await findShownCodes(doc).catch(() => undefined);
  if (!codesOf) return 0;
  let count = 0;
  for (const { ref, uses, stream } of files) {
    await breathe();
    const file = tryDecodeStream(doc, stream);
    const smaller = file && cutFont(doc, file, uses, codesOf)?.bytes;
    if (!smaller) continue;
    const packed = await deflate(smaller);
    if (packed.length >= WORTH_IT * stream.contents.length) continue;
    const dict = doc.context.obj({ Length1: smaller.length, Filter: 'FlateDecode' });
    doc.context.assign(ref, PDFRawStream.of(dict, packed));
    if (!uses.some(({ isTypedIn }) => isTypedIn)) markAsSubset(uses, ref);
    count++;
  }
  return count;
}

/** Undefined where it isn't certain which glyphs are shown, or the file is damaged. */
export function cutFont(doc: PDFDocument, file: Uint8Array, uses: readonly FontUse[], codesOf: ShownCodes) {
  const glyphs = new Set<number>();
  try {
    for (const use of uses) {
      const codes = [...use.names].flatMap(codesOf);
      const used =
        use.inner === use.font
          ? glyphsOfSimpleFont(file, use, new Set(codes.flatMap(({ single }) => [...single])))
          : glyphsOfCompositeFont(doc, use, new Set(codes.flatMap(({ double }) => [...double])));
      if (!used) return undefined;
      for (const glyph of used) glyphs.add(glyph);
    }
    return { bytes: subsetTrueType(file, glyphs, !uses.some(({ inner, font }) => inner === font)), glyphs };
  } catch {
    // Readers put up with more damage than can be mended here.
    return undefined;
  }
}
