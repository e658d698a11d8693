/**
 * Embedded fonts as archives want them: each code that is shown leads to a glyph by the standard's own way, and the PDF
 * and the font file give it the same width. Readers find most glyphs anyway, so what is mended looks as before.
 */

import { PDFArray, PDFDict, type PDFDocument, PDFName, PDFNumber, type PDFObject, PDFStream } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { readCodeMap } from '../../pdf/fonts/code-map.ts';
import { isWithoutLetters } from '../../pdf/fonts/files/compact-font.ts';
import { changeCompactWidths } from '../../pdf/fonts/files/compact-widths.ts';
import { macRomanCode } from '../../pdf/fonts/files/true-type-font.ts';
import { changeTrueType, type TrueTypeGlyphs } from '../../pdf/fonts/files/true-type-glyphs.ts';
import { changeType1Widths } from '../../pdf/fonts/files/type1-widths.ts';
import { glyphCodePoint } from '../../pdf/fonts/glyph-tables.ts';
import { findShownFonts, type ShownFont } from '../../pdf/fonts/shown-fonts.ts';
import { readCodeTexts, writeToUnicode } from '../../pdf/fonts/to-unicode.ts';
import {
  deleteEntries,
  dictAt,
  dictsAt,
  entryAt,
  hasName,
  itemsOf,
  nameAt,
  numberAt,
  pdfName,
} from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { emptyFontFile } from '../../pdf/typesetting/empty-font-file.ts';
import { secondGlyphForAll } from '../../pdf/typesetting/invisible-letters.ts';
import { describeFont } from '../font-usage.ts';
import { changeCodeMap, hasSoundCodeMap, mendCodeMap } from './mend-code-map.ts';
import { hasSoundLetters, mendDrawnFont } from './mend-drawn-font.ts';
import { compositeGlyph, leadsToGlyphs, type OpenFont, openFont, statesWidths } from './open-font.ts';
import { hasRightGlyphList } from './rules/glyph-lists.ts';

/** Thousandths of the size. */
const WIDTH_TOLERANCE = 1;
const [SYMBOLIC, NONSYMBOLIC] = [4, 32];
const SPACE = 32;

const isSymbolic = ({ descriptor }: OpenFont) => ((numberAt(descriptor, 'Flags') ?? 0) & SYMBOLIC) !== 0;

/** The standard's list of names, not the way to write any letter by its number. */
const isListedName = (name: PDFObject | undefined) =>
  !(name instanceof PDFName) ||
  name === pdfName('.notdef') ||
  (glyphCodePoint(name.decodeText()) !== undefined && !/^u(ni)?[\dA-F]{4,6}$/.test(name.decodeText()));

/** The way from codes to glyphs must be one that the standard names. */
function hasPlainEncoding(open: OpenFont, { maps }: TrueTypeGlyphs, part: number): boolean {
  const encoding = entryAt(open.font, 'Encoding');
  if (isSymbolic(open)) {
    const isClear = part > 3 ? maps.has('1,0') : maps.size === 1;
    return !encoding && (isClear || (part > 1 && maps.has('3,0')));
  }
  const named = dictAt(open.font, 'Encoding') ? nameAt(dictAt(open.font, 'Encoding'), 'BaseEncoding') : undefined;
  const base = named ?? nameAt(open.font, 'Encoding') ?? '';
  const differences = entryAt(dictAt(open.font, 'Encoding'), 'Differences');
  return (
    ['WinAnsiEncoding', 'MacRomanEncoding'].includes(base) &&
    (part > 3 ? maps.has('3,1') || maps.has('1,0') : maps.size > Number(maps.has('3,0'))) &&
    (!differences || (part > 1 && maps.has('3,1') && itemsOf(differences).every(isListedName)))
  );
}

/** Where the standard's list of names has another sign than the one that most fonts mean. */
const LISTED_OTHERWISE: ReadonlyMap<string, number> = new Map([
  ['Delta', 0x2206],
  ['Omega', 0x2126],
]);

function codePointOf({ info }: OpenFont, code: number): number | undefined {
  const name = info.glyphName?.(code) ?? '';
  return LISTED_OTHERWISE.get(name) ?? glyphCodePoint(name);
}

/** By the standard's rules, which are stricter than those of readers. */
function simpleGlyph(open: OpenFont, { maps, find }: TrueTypeGlyphs, code: number): number {
  if (!isSymbolic(open)) {
    const codePoint = codePointOf(open, code);
    return codePoint === undefined ? 0 : find('3,1', codePoint) || find('1,0', macRomanCode(codePoint));
  }
  if (!maps.has('3,0')) return find('1,0', code);
  return [0xf000, 0, 0xf100, 0xf200].map((page) => find('3,0', page + code)).find((glyph) => glyph > 0) ?? 0;
}

/** The glyph of each code, 0 where there is none. */
function glyphFinder(doc: PDFDocument, open: OpenFont): (code: number) => number {
  const { file, font, inner } = open;
  if (inner !== font) {
    const [codes, glyphOf] = [readCodeMap(doc, entryAt(font, 'Encoding')), compositeGlyph(doc, open)];
    // The first place is for the sign of missing letters, even where the file has another one there.
    return (code) => (codes.glyph(code) > 0 ? glyphOf(code) : 0);
  }
  return (code) => (file ? simpleGlyph(open, file.glyphs, code) : 0);
}

/** In thousandths; undefined for a glyph that isn't there. */
function widthFinder(doc: PDFDocument, open: OpenFont): (code: number) => number | undefined {
  const { file, font, inner, held, info } = open;
  const glyphOf = glyphFinder(doc, open);
  if (file) {
    return (code) => {
      const glyph = glyphOf(code);
      return glyph > 0 && glyph < file.glyphs.count ? file.glyphs.width(glyph) : undefined;
    };
  }
  if (inner !== font) return (code) => (glyphOf(code) > 0 ? held.widthOfGlyph?.(glyphOf(code)) : undefined);
  return (code) => held.widthOfName?.(info.glyphName?.(code) ?? (code === SPACE ? 'space' : ''));
}

/** Which glyphs East Asian character maps and vertical text lead to isn't known here, so they aren't judged. */
const isReadable = (doc: PDFDocument, { font, inner }: OpenFont) =>
  inner === font || readCodeMap(doc, entryAt(font, 'Encoding')).known;

/** What kinds of fonts the file may belong to. Readers look into it instead, and so do without. */
const KINDS_OF_FILES: Record<string, readonly string[]> = {
  FontFile: ['Type1', 'MMType1'],
  FontFile2: ['TrueType', 'CIDFontType2'],
};

/** The kind that the font should have, by the file that it brings. */
function misstatedKind(font: PDFDict, descriptor: PDFDict | undefined): string | undefined {
  // The same letters, packed tighter.
  const isCompact = hasName(dictAt(descriptor, 'FontFile3'), 'Subtype', 'Type1C');
  const key = isCompact ? 'FontFile' : Object.keys(KINDS_OF_FILES).find((name) => entryAt(descriptor, name));
  const kind = nameAt(font, 'Subtype') ?? '';
  return key && !KINDS_OF_FILES[key].includes(kind)
    ? KINDS_OF_FILES[key].find((one) => one.startsWith('CID') === kind.startsWith('CID'))
    : undefined;
}

function isSound(doc: PDFDocument, open: OpenFont, part: number): boolean {
  if (open.drawn.size > 0 && misstatedKind(open.inner, open.descriptor)) return false;
  if (open.drawn.size > 0 && hasName(open.inner, 'Subtype', 'CIDFontType2') && !leadsToGlyphs(open.inner)) return false;
  if (open.drawn.size > 0 && open.inner === open.font && !statesWidths(open.font)) return false;
  if (part > 1 && !hasRightGlyphList(doc, open, part)) return false;
  if (!isReadable(doc, open)) return true;
  if (open.file && open.inner === open.font && !hasPlainEncoding(open, open.file.glyphs, part)) return false;
  if (part === 1 && !hasRightGlyphList(doc, open, part)) return false;
  const widthOf = widthFinder(doc, open);
  // The sign for missing letters may never be shown on purpose.
  if ([...open.drawn, ...open.hidden].some((code) => open.info.glyphName?.(code) === '.notdef')) return false;
  // Checkers take the first code of such a font for that sign, whatever its map says.
  if (part > 1 && open.file && open.inner === open.font && isSymbolic(open) && open.drawn.has(0)) return false;
  const shown = open.inner === open.font || part === 1 ? open.drawn : [...open.drawn, ...open.hidden];
  // The first part says nothing about the sign for missing letters in composite fonts.
  const glyphOf = part === 1 && open.inner !== open.font ? glyphFinder(doc, open) : undefined;
  return [...shown].every((code) => {
    if (glyphOf?.(code) === 0) return true;
    const width = widthOf(code);
    if (width === undefined) return false;
    if (!open.drawn.has(code)) return true;
    const stated = open.info.width(code);
    // Where the file doesn't tell the width, nothing contradicts the PDF's.
    return ![width, width - (open.held.widthDoubt ?? 0)].some((one) => Math.abs(one - stated) > WIDTH_TOLERANCE);
  });
}

/** Gives the font a file of its own, since others may use the old one as it is. */
function replaceFile(
  doc: PDFDocument,
  { inner, descriptor }: OpenFont,
  bytes: Uint8Array,
  key = 'FontFile2',
  entries: Record<string, number | string> = { Length1: bytes.length },
): PDFDict {
  const own = descriptor.clone();
  own.set(pdfName(key), doc.context.register(doc.context.flateStream(bytes, entries)));
  inner.set(pdfName('FontDescriptor'), doc.context.register(own));
  return own;
}

/** The width that the PDF gives each glyph; undefined when it gives one glyph several. */
function wantedWidths<Glyph>(
  { drawn, info }: OpenFont,
  glyphOf: (code: number) => Glyph,
): Map<Glyph, number> | undefined {
  const widths = new Map<Glyph, number>();
  for (const code of drawn) {
    const [glyph, width] = [glyphOf(code), info.width(code)];
    if (Math.abs((widths.get(glyph) ?? width) - width) > WIDTH_TOLERANCE) return undefined;
    widths.set(glyph, width);
  }
  return widths;
}

/**
 * Where a font lacks a letter, readers show an empty box. Archives forbid to show that glyph, but not one that looks the
 * same: one for each width that the PDF gives such letters.
 */
class MissingSigns {
  private readonly widths: number[] = [];

  constructor(private readonly file: NonNullable<OpenFont['file']>) {}

  glyphFor(width: number): number {
    if (!this.widths.includes(width)) this.widths.push(width);
    return this.file.glyphs.count + 1 + this.widths.indexOf(width);
  }

  /** How many glyphs the file then has. */
  get count(): number {
    return this.file.glyphs.count + 1 + this.widths.length;
  }
}

/** A file without most of its letters is damaged, and readers may look for them elsewhere. */
const isFew = (missing: number, { drawn, hidden }: OpenFont) => missing <= (drawn.size + hidden.size) / 2;

const UNKNOWN_LETTER = '\ufffd';

/** Leads the codes without a letter in a composite font to signs of their own. Gives whether there are any. */
function showMissingSigns(doc: PDFDocument, open: OpenFont, file: NonNullable<OpenFont['file']>): boolean {
  const { font, inner, info, drawn, hidden } = open;
  const glyphOf = glyphFinder(doc, open);
  const missing = [...new Set([...drawn, ...hidden])].filter((code) => glyphOf(code) === 0);
  // Where numbers and glyphs differ, there may be no free number.
  if (missing.length === 0 || !isFew(missing.length, open) || entryAt(inner, 'CIDToGIDMap') instanceof PDFStream)
    return false;
  const signs = new MissingSigns(file);
  const codes = new Map(missing.map((code) => [code, signs.glyphFor(info.width(code))]));
  const widths = new Map(missing.map((code) => [codes.get(code)!, info.width(code)]));
  const texts = new Map(readCodeTexts(doc, font));
  for (const code of missing) if (!texts.get(code)?.replace('\0', '')) texts.set(code, UNKNOWN_LETTER);
  changeCodeMap(doc, font, codes);
  replaceFile(doc, open, changeTrueType(file.bytes, { widths, least: signs.count }));
  const listed = [...widths].flatMap(([glyph, width]) => [doc.context.obj(glyph), doc.context.obj([width])]);
  inner.set(pdfName('W'), doc.context.obj([...itemsOf(entryAt(inner, 'W')), ...listed]));
  font.set(pdfName('ToUnicode'), writeToUnicode(doc, texts, 4));
  return true;
}

/** Names that only count the glyphs. Readers then go by the code. */
const IS_NUMBERED = /^(c|char|cid|g|gid|glyph|index|x)\d+$/i;

/** 0 where the file's maps disagree, as readers then do too. */
function glyphByCode({ find }: TrueTypeGlyphs, code: number): number {
  const glyphs = [find('1,0', code), find('3,1', code), find('3,0', 0xf000 + code)];
  const found = new Set(glyphs.filter((glyph) => glyph > 0));
  return found.size === 1 ? [...found][0] : 0;
}

/** Reaches every glyph by its code alone, as fonts of signs do. What the codes mean then stands in a map of its own. */
function listCodes(doc: PDFDocument, open: OpenFont, file: NonNullable<OpenFont['file']>): void {
  const { font, held, info, drawn } = open;
  const codes = new Map<number, number>();
  const texts = new Map<number, string>();
  const signs = new MissingSigns(file);
  let missing = 0;
  for (let code = 0; code < 256; code++) {
    const name = info.glyphName?.(code);
    const text = info.decode(code);
    // Readers know more names of glyphs; by its code alone it could become another letter, and isn't known to be missing.
    const isKnown = !name || glyphCodePoint(name) !== undefined;
    // Half of a letter in two bytes means nothing, and the glyph that files keep for it counts as missing.
    const isNothing = code === 0 && !name && (text ?? '').replace('\0', '') === '';
    const isCounted = !isKnown && IS_NUMBERED.test(name) && !file.glyphs.hasNames;
    const ofName = isKnown && !isNothing ? held.glyphOfCode?.(code, name) : 0;
    const ofFile = isCounted ? glyphByCode(file.glyphs, code) : ofName;
    const isMissing = isKnown && !ofFile && text !== ' ' && drawn.has(code) && !file.glyphs.hasNames;
    if (isMissing) missing++;
    const ofBlank = text === ' ' && drawn.has(code) ? file.glyphs.count : 0;
    const glyph = ofFile || (isMissing ? signs.glyphFor(info.width(code)) : ofBlank);
    if (glyph > 0) codes.set(code, glyph);
    if (glyph > 0 && text) texts.set(code, text);
  }
  const widths = wantedWidths(open, (code) => codes.get(code) ?? 0);
  if (!widths || !isFew(missing, open) || ![...drawn].every((code) => codes.has(code))) return;
  const own = replaceFile(doc, open, changeTrueType(file.bytes, { widths, codes }));
  own.set(pdfName('Flags'), doc.context.obj(((numberAt(own, 'Flags') ?? 0) | SYMBOLIC) & ~NONSYMBOLIC));
  if (!entryAt(font, 'ToUnicode') && texts.size > 0) font.set(pdfName('ToUnicode'), writeToUnicode(doc, texts, 2));
  deleteEntries(font, 'Encoding');
}

/** Some programs write one width for all glyphs and leave the true ones to the PDF. */
function mendType1Widths(doc: PDFDocument, open: OpenFont): void {
  const { font, inner, info, descriptor } = open;
  const bytes = (key: string) => tryDecodeStream(doc, descriptor.get(pdfName(key)));
  const glyphOf = glyphFinder(doc, open);
  const nameOf = (code: number) => info.glyphName?.(code) ?? (code === SPACE ? 'space' : '');
  const [type1, compact] = [bytes('FontFile'), bytes('FontFile3')];
  if (compact) {
    const widths = wantedWidths<string | number>(open, inner === font ? nameOf : glyphOf);
    const changed = widths && changeCompactWidths(compact, widths);
    const Subtype = nameAt(dictAt(descriptor, 'FontFile3'), 'Subtype') ?? 'Type1C';
    if (changed) replaceFile(doc, open, changed, 'FontFile3', { Subtype });
  } else if (type1) {
    const widths = wantedWidths(open, nameOf);
    const changed = widths && changeType1Widths(type1, widths);
    if (!changed) return;
    const [Length1, Length2, Length3] = changed.lengths;
    replaceFile(doc, open, changed.bytes, 'FontFile', { Length1, Length2, Length3 });
  }
}

const LAST_CID = 0xffff;

/**
 * Where it isn't known which glyphs are shown, all get the width that the PDF gives them. Gives whether that went well: a
 * glyph with two numbers, as East Asian fonts have them, follows the one that the PDF lists.
 */
function fitAllWidths(doc: PDFDocument, open: OpenFont): boolean {
  const { file, inner, info, descriptor } = open;
  const [glyphOf, widthOf] = [glyphFinder(doc, open), widthFinder(doc, open)];
  const unlisted = numberAt(inner, 'DW') ?? 1000;
  const widths = new Map<number, number>();
  let isChanged = false;
  for (let cid = 1; cid <= LAST_CID; cid++) {
    const own = widthOf(cid);
    if (own === undefined) continue;
    const [glyph, stated] = [glyphOf(cid), info.width(cid)];
    const known = widths.get(glyph) ?? unlisted;
    if (stated !== unlisted && known !== unlisted && Math.abs(known - stated) > WIDTH_TOLERANCE) return false;
    if (stated !== unlisted || !widths.has(glyph)) widths.set(glyph, stated);
    isChanged ||= Math.abs(own - stated) > WIDTH_TOLERANCE;
  }
  if (!isChanged) return true;
  if (file) {
    replaceFile(doc, open, changeTrueType(file.bytes, { widths }));
    return true;
  }
  const compact = tryDecodeStream(doc, descriptor.get(pdfName('FontFile3')));
  const changed = compact && changeCompactWidths(compact, widths);
  const Subtype = nameAt(dictAt(descriptor, 'FontFile3'), 'Subtype') ?? 'CIDFontType0C';
  if (changed) replaceFile(doc, open, changed, 'FontFile3', { Subtype });
  return changed !== undefined;
}

/** Recognised text over a scan is never seen, and often in a font that holds no letters at all. */
function emptyLetters(doc: PDFDocument, open: OpenFont): void {
  const { inner } = open;
  const own = replaceFile(doc, open, emptyFontFile());
  deleteEntries(own, 'FontFile', 'FontFile3');
  inner.set(pdfName('Subtype'), pdfName('CIDFontType2'));
  inner.set(pdfName('CIDToGIDMap'), doc.context.register(doc.context.flateStream(secondGlyphForAll())));
}

function mend(doc: PDFDocument, open: OpenFont): void {
  const { file, font, inner } = open;
  const compact = tryDecodeStream(doc, open.descriptor.get(pdfName('FontFile3')));
  if (inner !== font && (open.drawn.size === 0 || (compact && isWithoutLetters(compact)))) {
    emptyLetters(doc, open);
    return;
  }
  if (!file) {
    mendType1Widths(doc, open);
    return;
  }
  const glyphOf = glyphFinder(doc, open);
  const areReached = [...open.drawn].every((code) => glyphOf(code) > 0 && glyphOf(code) < file.glyphs.count);
  const widths = areReached && wantedWidths(open, glyphOf);
  if (inner === font && !(areReached && hasPlainEncoding(open, file.glyphs, 2))) listCodes(doc, open, file);
  else if (widths) replaceFile(doc, open, changeTrueType(file.bytes, { widths }));
}

/** A file that stands under another key or kind than its own. */
function misplacedFile(doc: PDFDocument, descriptor: PDFDict | undefined, isComposite: boolean) {
  const key = ['FontFile', 'FontFile2', 'FontFile3'].find((name) => entryAt(descriptor, name));
  const bytes = key && tryDecodeStream(doc, descriptor!.get(pdfName(key)));
  const kind = bytes ? fontFileKind(bytes, isComposite) : undefined;
  const isPlaced = !kind || (kind.key === key && nameAt(dictAt(descriptor, key), 'Subtype') === kind.subtype);
  return isPlaced ? undefined : { key: key!, bytes: bytes!, kind };
}

/** Readers look into the file, whatever key it stands under; archives go by the key. */
function placeFontFile(doc: PDFDocument, descriptor: PDFDict | undefined, isComposite: boolean): void {
  const misplaced = misplacedFile(doc, descriptor, isComposite);
  if (!descriptor || !misplaced) return;
  const { key, bytes, kind } = misplaced;
  deleteEntries(descriptor, key);
  const entries = kind.subtype ? { Subtype: kind.subtype } : { Length1: bytes.length };
  descriptor.set(pdfName(kind.key), doc.context.register(doc.context.flateStream(bytes, entries)));
}

function fontFileKind(bytes: Uint8Array, isComposite: boolean): { key: string; subtype?: string } | undefined {
  const tag = decodeLatin1(bytes.subarray(0, 4));
  if (tag === 'OTTO') return { key: 'FontFile3', subtype: 'OpenType' };
  if (tag === '\0\x01\0\0' || tag === 'true') return { key: 'FontFile2' };
  if (tag.startsWith('\x01\0') && bytes[2] > 0)
    return { key: 'FontFile3', subtype: isComposite ? 'CIDFontType0C' : 'Type1C' };
  return undefined;
}

/** Checkers take no other letters in the names of fonts. */
function nameInAscii(dict: PDFDict | undefined, key: string): void {
  const name = nameAt(dict, key);
  if (name && /[^!-~]/.test(name))
    dict!.set(pdfName(key), pdfName(name.normalize('NFD').replace(/[^!-~]/g, '') || 'Schrift'));
}

/** The codes that the list of widths is for, as readers take it. */
function completeRange(font: PDFDict): void {
  const widths = entryAt(font, 'Widths');
  if (!(widths instanceof PDFArray) || widths.size() === 0) return;
  const first = numberAt(font, 'FirstChar') ?? 0;
  const last = first + widths.size() - 1;
  if (numberAt(font, 'FirstChar') === undefined) font.set(pdfName('FirstChar'), PDFNumber.of(first));
  if (numberAt(font, 'LastChar') !== last) font.set(pdfName('LastChar'), PDFNumber.of(last));
}

/** What follows from the rest of the font is written out; lists of its glyphs are optional, and often wrong. */
function completeEntries(doc: PDFDocument, font: PDFDict): void {
  const inner = dictsAt(font, 'DescendantFonts')[0] ?? font;
  completeRange(font);
  for (const dict of [font, inner]) dict.set(pdfName('Type'), pdfName('Font'));
  if (!nameAt(inner, 'BaseFont') && !hasName(inner, 'Subtype', 'Type3'))
    inner.set(pdfName('BaseFont'), pdfName(nameAt(dictAt(inner, 'FontDescriptor'), 'FontName') ?? 'Schrift'));
  for (const dict of [font, inner]) nameInAscii(dict, 'BaseFont');
  nameInAscii(dictAt(inner, 'FontDescriptor'), 'FontName');
  deleteEntries(dictAt(inner, 'FontDescriptor'), 'CIDSet', 'CharSet');
  placeFontFile(doc, dictAt(inner, 'FontDescriptor'), inner !== font);
  const kind = misstatedKind(inner, dictAt(inner, 'FontDescriptor'));
  if (kind) inner.set(pdfName('Subtype'), pdfName(kind));
  if (hasName(inner, 'Subtype', 'CIDFontType2') && !leadsToGlyphs(inner))
    inner.set(pdfName('CIDToGIDMap'), pdfName('Identity'));
  // Where fonts share a file, checkers tell their letters apart only by the object that holds the encoding.
  const encoding = font.get(pdfName('Encoding'));
  if (encoding instanceof PDFDict) font.set(pdfName('Encoding'), doc.context.register(encoding));
}

function isFaulty(doc: PDFDocument, shown: ShownFont, part = 2): boolean {
  if (hasName(shown.font, 'Subtype', 'Type3')) return !hasSoundLetters(doc, shown.font, shown.drawn, part);
  try {
    const open = openFont(doc, shown);
    // One that isn't in the file is for others to find.
    if (!open) return false;
    const misplaced = misplacedFile(doc, open.descriptor, open.inner !== shown.font);
    if (misplaced && misplaced.key === misplaced.kind.key) return true;
    return !(hasSoundCodeMap(doc, shown.font) && isSound(doc, open, part));
  } catch {
    return true;
  }
}

/**
 * The names of the fonts whose files lack a letter that is shown, or give it another width than the document. Others may
 * ask for more. `idle` is what nothing draws with.
 */
export async function faultyFonts(
  doc: PDFDocument,
  part: number,
  isGood: (shown: ShownFont) => boolean = () => true,
  idle: ReadonlySet<PDFObject> = new Set(),
): Promise<string[]> {
  const faulty: string[] = [];
  for (const shown of await findShownFonts(doc, idle)) {
    await breathe();
    if (idle.has(shown.font)) continue;
    if (isFaulty(doc, shown, part) || !isGood(shown)) faulty.push(describeFont(doc, shown.font).name);
  }
  return [...new Set(faulty)];
}

/** Gives whether all is well then. */
function mendFont(doc: PDFDocument, shown: ShownFont): boolean {
  const open = openFont(doc, shown);
  if (open && !isReadable(doc, open)) return fitAllWidths(doc, open) && !isFaulty(doc, shown);
  if (!isFaulty(doc, shown)) return open !== undefined || shown.drawn.size === 0;
  const isComplete = !open?.file || open.inner === shown.font || !showMissingSigns(doc, open, open.file);
  const changed = isComplete ? open : openFont(doc, shown);
  if (changed) mend(doc, changed);
  return !isFaulty(doc, shown);
}

/** Gives the names of the fonts that stay at fault. */
export async function mendFonts(doc: PDFDocument): Promise<string[]> {
  const faulty: string[] = [];
  for (const shown of await findShownFonts(doc)) {
    await breathe();
    const { font } = shown;
    completeEntries(doc, font);
    if (hasName(font, 'Subtype', 'Type3')) {
      mendDrawnFont(doc, font, shown.drawn);
      continue;
    }
    mendCodeMap(doc, font);
    try {
      if (mendFont(doc, shown)) continue;
    } catch {
      // Readers put up with more damage than can be mended here.
    }
    faulty.push(describeFont(doc, font).name);
  }
  return [...new Set(faulty)];
}
