/**
 * What an edit needs to know of a page's font: how wide each code is, and which codes show a text. The encoder gives
 * null whenever the result could show missing or wrong glyphs; another font is taken then.
 */

import {
  PDFArray,
  PDFDict,
  type PDFDocument,
  PDFName,
  PDFNumber,
  type PDFObject,
  StandardFontEmbedder,
} from '@cantoo/pdf-lib';
import { decodePdfText } from '../pdf-strings.ts';
import { readCodeMap } from './code-map.ts';
import { GLYPH_CODE_POINTS, glyphCodePoint, hasFontFile, STANDARD_GLYPHS, WIN_ANSI_GLYPHS } from './glyph-tables.ts';
import { standardFontWidths } from './standard-metrics.ts';
import { readToUnicodeMap } from './to-unicode.ts';

interface FontStyleGuess {
  serif: boolean;
  monospace: boolean;
  bold: boolean;
  italic: boolean;
}

export interface FontInfo extends FontStyleGuess {
  /** Composite fonts: codes are two bytes, big-endian. */
  twoByte: boolean;
  /** False when the widths are only guesses; text can't be taken out then without moving what follows. */
  measurable: boolean;
  /** In thousandths of text space. */
  width(code: number): number;
  /** The code bytes that show the text, or null when this font can't. */
  encode(text: string): Uint8Array | null;
  /** With its subset prefix; "" when missing. */
  baseFont: string;
}

const FIXED_PITCH = 1;
const SERIF = 2;
const SYMBOLIC = 4;
const ITALIC = 64;
const FORCE_BOLD = 1 << 18;

export function isSubsetFontName(name: string): boolean {
  return /^[A-Z]{6}\+/.test(name);
}

export function nameText(value: PDFObject | undefined): string {
  return value instanceof PDFName ? value.decodeText() : '';
}

export function numberOrUndefined(value: PDFObject | undefined): number | undefined {
  return value instanceof PDFNumber ? value.asNumber() : undefined;
}

function entry(dict: PDFDict | undefined, key: string): PDFObject | undefined {
  return dict?.lookup(PDFName.of(key));
}

function dictOf(value: PDFObject | undefined): PDFDict | undefined {
  return value instanceof PDFDict ? value : undefined;
}

export function guessFontStyle(baseFont: string, descriptor?: PDFDict): FontStyleGuess {
  const flags = numberOrUndefined(entry(descriptor, 'Flags')) ?? 0;
  const name = (isSubsetFontName(baseFont) ? baseFont.slice(7) : baseFont).toLowerCase();
  const serifName = /times|serif(?!-?sans)|georgia|garamond|cambria|palatino|minion|book antiqua/;
  return {
    serif: Boolean(flags & SERIF) || (serifName.test(name) && !name.includes('sans')),
    monospace: Boolean(flags & FIXED_PITCH) || /courier|mono|consol/.test(name),
    bold: Boolean(flags & FORCE_BOLD) || /bold|black|heavy|demi/.test(name),
    italic: Boolean(flags & ITALIC) || /italic|oblique/.test(name),
  };
}

/** Fonts whose codes stand for signs, whatever letters they are typed with. */
const SIGN_FONTS = /symbol|dingbats|wingdings|webdings/i;

export function readSimpleFont(document: PDFDocument, font: PDFDict): FontInfo {
  const baseFont = nameText(entry(font, 'BaseFont'));
  const descriptor = dictOf(entry(font, 'FontDescriptor'));
  const type = nameText(entry(font, 'Subtype'));
  const encoding = entry(font, 'Encoding');
  const widths = entry(font, 'Widths');
  const subset = isSubsetFontName(baseFont);

  const firstChar = numberOrUndefined(entry(font, 'FirstChar')) ?? 0;
  const listed =
    widths instanceof PDFArray
      ? Array.from({ length: widths.size() }, (_, index) => numberOrUndefined(widths.lookup(index)) ?? 0)
      : undefined;
  const missingWidth = numberOrUndefined(entry(descriptor, 'MissingWidth')) ?? 0;
  const ownGlyphs = type === 'TrueType' ? WIN_ANSI_GLYPHS : STANDARD_GLYPHS;
  const unlisted = listed
    ? () => missingWidth
    : (standardFontWidths(baseFont, glyphsByCode(encoding, ownGlyphs)) ??
      (() => (/courier/i.test(baseFont) ? 600 : 520)));
  const fontMatrix = entry(font, 'FontMatrix');
  const scale = type === 'Type3' ? 1000 * ((fontMatrix instanceof PDFArray && firstNumber(fontMatrix)) || 0.001) : 1;

  let toUnicode: ReturnType<typeof readToUnicodeMap> | undefined;
  const encodeByName = nameEncoder(encoding, type, baseFont, descriptor, hasFontFile(font));
  let subsetCodes: Map<string, number> | undefined;
  const encodeInSubset = (character: string) => {
    if (toUnicode || SIGN_FONTS.test(baseFont)) return undefined;
    subsetCodes ??= findSubsetCodes(encoding, descriptor, listed, firstChar);
    return subsetCodes.get(character);
  };

  const codeOf = (character: string): number | undefined => {
    if (toUnicode === undefined) toUnicode = readToUnicodeMap(document, font);
    const mapped = toUnicode?.get(character);
    const code = mapped?.length === 1 ? mapped[0] : subset ? encodeInSubset(character) : encodeByName(character);
    if (code === undefined) return undefined;
    const shown = !listed || listed[code - firstChar] > 0 || character === ' ';
    return shown ? code : undefined;
  };

  return {
    ...guessFontStyle(baseFont, descriptor),
    baseFont,
    twoByte: false,
    measurable: true,
    width: (code) => (listed?.[code - firstChar] ?? unlisted(code)) * scale,
    encode: (text) => {
      if (type === 'Type3') return null;
      const codes = Array.from(text, codeOf);
      return codes.includes(undefined) ? null : Uint8Array.from(codes as number[]);
    },
  };
}

/**
 * The letters of a subset without a map of characters, as far as the file proves that they are there: it lists their
 * glyph names, or gives a width to each letter that is there and 0 to the others.
 */
function findSubsetCodes(
  encoding: PDFObject | undefined,
  descriptor: PDFDict | undefined,
  widths: readonly number[] | undefined,
  firstChar: number,
): Map<string, number> {
  const glyphList = decodePdfText(entry(descriptor, 'CharSet'));
  const names = new Set(glyphList.split('/').map((name) => name.trim()));
  const isLetter = (code: number) => code > 32 && code < 127;
  const hasGaps = widths?.some((width, index) => width === 0 && isLetter(firstChar + index));
  const codes = new Map<string, number>();
  for (const [code, name] of glyphsByCode(encoding, new Map())) {
    const codePoint = glyphCodePoint(name);
    const present = glyphList ? names.has(name) : hasGaps && (widths?.[code - firstChar] ?? 0) > 0;
    if (codePoint && present && !codes.has(String.fromCodePoint(codePoint))) {
      codes.set(String.fromCodePoint(codePoint), code);
    }
  }
  return codes;
}

function firstNumber(array: PDFArray): number | undefined {
  return array.size() > 0 ? numberOrUndefined(array.lookup(0)) : undefined;
}

/** Characters to codes by the font's declared encoding alone, where that says for sure what a code shows. */
function nameEncoder(
  encoding: PDFObject | undefined,
  type: string,
  baseFont: string,
  descriptor: PDFDict | undefined,
  embedded: boolean,
): (character: string) => number | undefined {
  const name = nameText(encoding);
  if (SIGN_FONTS.test(baseFont) || (encoding && name !== 'WinAnsiEncoding')) return () => undefined;
  if (encoding) return winAnsiCode;
  // Without an encoding an embedded sign font shows whatever its file has at a code.
  const symbolic = ((numberOrUndefined(entry(descriptor, 'Flags')) ?? 0) & SYMBOLIC) !== 0;
  if (symbolic && embedded) return () => undefined;
  return type === 'TrueType' ? winAnsiCode : (character) => STANDARD_CODES.get(character);
}

const STANDARD_CODES = new Map(
  [...STANDARD_GLYPHS].map(([code, glyph]) => [String.fromCodePoint(GLYPH_CODE_POINTS.get(glyph) ?? 0), code]),
);

const winAnsi = StandardFontEmbedder.for('Helvetica' as Parameters<typeof StandardFontEmbedder.for>[0]).encoding;

function winAnsiCode(character: string): number | undefined {
  const codePoint = character.codePointAt(0) ?? 0;
  return winAnsi.canEncodeUnicodeCodePoint(codePoint) ? winAnsi.encodeUnicodeCodePoint(codePoint).code : undefined;
}

/** Glyph names by code; `own` is what codes show that the file says nothing about. */
function glyphsByCode(encoding: PDFObject | undefined, own: ReadonlyMap<number, string>): ReadonlyMap<number, string> {
  const differences = encoding instanceof PDFDict ? entry(encoding, 'Differences') : undefined;
  const base = namedEncoding(nameText(encoding instanceof PDFDict ? entry(encoding, 'BaseEncoding') : encoding)) ?? own;
  if (!(differences instanceof PDFArray)) return base;
  const glyphs = new Map(base);
  let code = 0;
  for (let index = 0; index < differences.size(); index++) {
    const value = differences.lookup(index);
    if (value instanceof PDFNumber) code = value.asNumber();
    else glyphs.set(code++, nameText(value));
  }
  return glyphs;
}

function namedEncoding(name: string): ReadonlyMap<number, string> | undefined {
  if (name === 'WinAnsiEncoding') return WIN_ANSI_GLYPHS;
  if (name === 'StandardEncoding') return STANDARD_GLYPHS;
  return name === 'MacRomanEncoding' ? macRomanGlyphs() : undefined;
}

function macRomanGlyphs(): ReadonlyMap<number, string> {
  const names = new Map([...GLYPH_CODE_POINTS].map(([name, codePoint]) => [String.fromCodePoint(codePoint), name]));
  const characters = new TextDecoder('macintosh').decode(Uint8Array.from({ length: 224 }, (_, index) => index + 32));
  return new Map(Array.from(characters, (character, index) => [index + 32, names.get(character) ?? '']));
}

export function readType0Font(document: PDFDocument, font: PDFDict): FontInfo {
  const baseFont = nameText(entry(font, 'BaseFont'));
  const descendants = entry(font, 'DescendantFonts');
  const descendant = dictOf(
    descendants instanceof PDFArray && descendants.size() > 0 ? descendants.lookup(0) : undefined,
  );
  const defaultWidth = numberOrUndefined(entry(descendant, 'DW')) ?? 1000;
  const widths = readCompositeWidths(entry(descendant, 'W'), defaultWidth);
  const codes = readCodeMap(document, entry(font, 'Encoding'));
  const codeLength = codes.twoByte ? 2 : 1;
  let toUnicode: ReturnType<typeof readToUnicodeMap> | undefined;
  return {
    ...guessFontStyle(baseFont, dictOf(entry(descendant, 'FontDescriptor'))),
    baseFont,
    twoByte: codes.twoByte,
    measurable: codes.known,
    width: (code) => widths.get(codes.glyph(code)) ?? defaultWidth,
    encode: (text) => {
      if (toUnicode === undefined) toUnicode = readToUnicodeMap(document, font);
      const bytes: number[] = [];
      for (const character of text) {
        const code = toUnicode?.get(character);
        if (code?.length !== codeLength) return null;
        bytes.push(...code);
      }
      return Uint8Array.from(bytes);
    },
  };
}

const MAX_WIDTHS = 4 * 65_536;

/** `c [w w …]` for codes from c on, `first last w` for a range. */
function readCompositeWidths(list: PDFObject | undefined, defaultWidth: number): Map<number, number> {
  const widths = new Map<number, number>();
  if (!(list instanceof PDFArray)) return widths;
  let index = 0;
  let filled = 0;
  // More than a few times all codes there are is no font, only a way to stall the program.
  while (index + 1 < list.size() && filled < MAX_WIDTHS) {
    const first = numberOrUndefined(list.lookup(index));
    if (first === undefined) break;
    const next = list.lookup(index + 1);
    if (next instanceof PDFArray) {
      for (let k = 0; k < next.size(); k++) widths.set(first + k, numberOrUndefined(next.lookup(k)) ?? defaultWidth);
      index += 2;
      continue;
    }
    const last = Math.min(numberOrUndefined(next) ?? first, first + 65_535);
    const width = (index + 2 < list.size() && numberOrUndefined(list.lookup(index + 2))) || 0;
    for (let code = first; code <= last; code++) widths.set(code, width);
    filled += last - first + 1;
    index += 3;
  }
  return widths;
}
