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
import { decodeStreamBytes } from '../content/page-content.ts';
import { dictAt, dictOf, entryAt, numberAt } from '../objects/dict-entries.ts';
import { decodePdfText } from '../pdf-strings.ts';
import { readCodeMap } from './code-map.ts';
import { readDrawnOutline } from './drawn-glyphs.ts';
import { readFontFile } from './files/font-file.ts';
import type { Outline } from './files/program-outlines.ts';
import { type FontStyleGuess, guessFontStyle } from './font-style.ts';
import { GLYPH_CODE_POINTS, glyphCodePoint, STANDARD_GLYPHS, WIN_ANSI_GLYPHS, WIN_ANSI_SHOWN } from './glyph-tables.ts';
import { standardFontWidths } from './standard-metrics.ts';
import { hasSubsetTag } from './subset-tag.ts';
import { readCodeTexts, readToUnicodeMap } from './to-unicode.ts';

export interface FontInfo extends FontStyleGuess {
  /** Composite fonts: codes are two bytes, big-endian. */
  twoByte: boolean;
  /** False when the widths are only guesses; text can't be taken out then without moving what follows. */
  measurable: boolean;
  /** In thousandths of text space. */
  width(code: number): number;
  /** The code bytes that show the text, or null when this font can't. */
  encode(text: string): Uint8Array | null;
  /** The shape that the file has for a code, in thousandths of the size. */
  outline?(code: number): Outline | undefined;
  /** The style that the font file itself states. */
  fileStyle?(): { bold: boolean; italic: boolean } | undefined;
  /** The heights of small letters and of capitals that the file states, in thousandths of the size. */
  xHeight?: number;
  capHeight?: number;
  /** The text that a code shows; `undefined` where the file doesn't say. */
  decode(code: number): string | undefined;
  /** What a simple font calls the glyph of a code. */
  glyphName?(code: number): string | undefined;
  /** Type 3: the file draws the glyphs itself, at a scale of its own and sometimes upside down. */
  drawnByFile?: boolean;
  /** With its subset prefix; "" when missing. */
  baseFont: string;
}

const SYMBOLIC = 4;

/** Reads when first asked: most who look at a font only measure with it. */
function once<T>(read: () => T): () => T {
  let result: { value: T } | undefined;
  return () => {
    result ??= { value: read() };
    return result.value;
  };
}

function nameText(value: PDFObject | undefined): string {
  return value instanceof PDFName ? value.decodeText() : '';
}

function numberOrUndefined(value: PDFObject | undefined): number | undefined {
  return value instanceof PDFNumber ? value.asNumber() : undefined;
}

/** Fonts whose codes stand for signs, whatever letters they are typed with. */
const SIGN_FONTS = /symbol|dingbats|wingdings|webdings/i;

/** TeX's fonts for the euro say that it is an "e" or "¤". The engine is told the same when its worker is copied. */
function euroCode(baseFont: string): number | undefined {
  if (/\bTeX-fey/.test(baseFont)) return 101;
  return /\bMarVoSym/.test(baseFont) ? 164 : undefined;
}

export function readSimpleFont(document: PDFDocument, font: PDFDict): FontInfo {
  const baseFont = nameText(entryAt(font, 'BaseFont'));
  const descriptor = dictAt(font, 'FontDescriptor');
  const type = nameText(entryAt(font, 'Subtype'));
  const encoding = entryAt(font, 'Encoding');
  const widths = entryAt(font, 'Widths');
  const subset = hasSubsetTag(baseFont);

  const firstChar = numberAt(font, 'FirstChar') ?? 0;
  const listed =
    widths instanceof PDFArray
      ? Array.from({ length: widths.size() }, (_, index) => numberOrUndefined(widths.lookup(index)) ?? 0)
      : undefined;
  const missingWidth = numberAt(descriptor, 'MissingWidth') ?? 0;
  const standardWidths = once(() => standardFontWidths(baseFont, fontEncodingMap(font)));
  const isCourier = /courier/i.test(baseFont);
  const unlisted = listed ? () => missingWidth : (standardWidths() ?? (() => (isCourier ? 600 : 520)));
  const fontMatrix = entryAt(font, 'FontMatrix');
  const scale = type === 'Type3' ? 1000 * ((fontMatrix instanceof PDFArray && firstNumber(fontMatrix)) || 0.001) : 1;

  const toUnicode = once(() => readToUnicodeMap(document, font));
  const codeTexts = once(() => readCodeTexts(document, font));
  const file = once(() => readFontFile(document, descriptor));
  const isSymbolic = ((numberAt(descriptor, 'Flags') ?? 0) & SYMBOLIC) !== 0;
  const names = once(() => {
    const hasOwnCodes = type === 'Type3' || SIGN_FONTS.test(baseFont) || (isSymbolic && type === 'TrueType');
    return glyphsByCode(encoding, file()?.encoding ?? (hasOwnCodes ? new Map() : defaultGlyphs(type)));
  });
  const encodeByName = nameEncoder(encoding, type);
  const listedCodes = once(() => findSubsetCodes(encoding, descriptor, listed, firstChar));
  const euro = euroCode(baseFont);
  const decode = (code: number) => (code === euro ? '€' : (codeTexts()?.get(code) ?? glyphText(names().get(code))));
  /** The codes that the PDF itself names come first: of the others it may list the widths of a different encoding. */
  const namedCodes = once(() => [...glyphsByCode(encoding, new Map()), ...names()]);
  /** What the file holds needs no other proof, but a map of characters that says otherwise wins. */
  const encodeInFile = (character: string) =>
    namedCodes().find(([code, name]) => glyphText(name) === character && decode(code) === character)?.[0];
  const encodeUnmapped = (character: string) => {
    if (SIGN_FONTS.test(baseFont)) return undefined;
    if (file()) return encodeInFile(character);
    if (!subset) return encodeByName(character);
    return toUnicode() ? undefined : listedCodes().get(character);
  };

  /** Some programs give the letters that they don't use one filler width. */
  const filler = once(() => {
    const controls = listed && firstChar < 16 ? listed.slice(Math.max(0, 1 - firstChar), 31 - firstChar) : [];
    const isFilled = controls.length > 10 && controls.every((width) => width === controls[0]);
    return isFilled && listed?.some((width) => width > 0 && width !== controls[0]) ? controls[0] : undefined;
  });
  const isRealWidth = (width: number, code: number, character: string) => {
    if (width === filler() && /\p{L}/u.test(character)) return false;
    const real = standardWidths()?.(code);
    return width > 0 && (!real || Math.abs(width / real - 1) < 0.25);
  };

  const codeOf = (character: string): number | undefined => {
    if (euro) return character === '€' ? euro : undefined;
    const mapped = toUnicode()?.get(character);
    const code = mapped?.length === 1 ? mapped[0] : encodeUnmapped(character);
    if (code === undefined) return undefined;
    const hasWidth = !listed || isRealWidth(listed[code - firstChar], code, character) || character === ' ';
    const isMappedBlank = character === ' ' && mapped !== undefined;
    return hasWidth && (isMappedBlank || (file()?.drawsCode(code, names().get(code)) ?? true)) ? code : undefined;
  };

  return {
    ...guessFontStyle(baseFont, descriptor),
    baseFont,
    twoByte: false,
    measurable: Boolean(listed || isCourier || standardWidths()),
    drawnByFile: type === 'Type3',
    outline: (code) =>
      type === 'Type3'
        ? readDrawnOutline(document, font, names().get(code))
        : file()?.outlineOfCode?.(code, names().get(code)),
    fileStyle: () => file()?.style,
    xHeight: numberAt(descriptor, 'XHeight'),
    capHeight: numberAt(descriptor, 'CapHeight'),
    decode,
    glyphName: (code) => names().get(code),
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
  const glyphList = decodePdfText(entryAt(descriptor, 'CharSet'));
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

/** Ligatures and variants are named after their letters: "ffi", "f_t", "a.sc". */
function glyphText(name: string | undefined): string | undefined {
  if (!name) return undefined;
  if (/^ff[il]?$/.test(name)) return name;
  const codePoints = name
    .replace(/\..*/, '')
    .split('_')
    .map((part) => glyphCodePoint(part) ?? Number.NaN);
  return codePoints.every((codePoint) => codePoint <= 0x10ffff) ? String.fromCodePoint(...codePoints) : undefined;
}

function firstNumber(array: PDFArray): number | undefined {
  return array.size() > 0 ? numberOrUndefined(array.lookup(0)) : undefined;
}

/** Characters to codes by the font's declared encoding alone, where that says for sure what a code shows. */
function nameEncoder(encoding: PDFObject | undefined, type: string): (character: string) => number | undefined {
  const name = nameText(encoding);
  if (encoding && name !== 'WinAnsiEncoding') return () => undefined;
  if (encoding) return winAnsiCode;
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

const defaultGlyphs = (type: string) => (type === 'TrueType' ? WIN_ANSI_GLYPHS : STANDARD_GLYPHS);

/** The glyph names of a simple font by code. */
export function fontEncodingMap(font: PDFDict): ReadonlyMap<number, string> {
  return glyphsByCode(entryAt(font, 'Encoding'), defaultGlyphs(nameText(entryAt(font, 'Subtype'))));
}

/** The glyph names that the font itself gives some of its codes. */
export function fontDifferences(font: PDFDict): ReadonlyMap<number, string> {
  return differencesIn(entryAt(font, 'Encoding'));
}

/** Glyph names by code; `own` is what codes show that the file says nothing about. */
function glyphsByCode(encoding: PDFObject | undefined, own: ReadonlyMap<number, string>): ReadonlyMap<number, string> {
  const base =
    namedEncoding(nameText(encoding instanceof PDFDict ? entryAt(encoding, 'BaseEncoding') : encoding)) ?? own;
  const differences = differencesIn(encoding);
  return differences.size > 0 ? new Map([...base, ...differences]) : base;
}

function differencesIn(encoding: PDFObject | undefined): Map<number, string> {
  const glyphs = new Map<number, string>();
  const differences = encoding instanceof PDFDict ? entryAt(encoding, 'Differences') : undefined;
  if (!(differences instanceof PDFArray)) return glyphs;
  let code = 0;
  for (let index = 0; index < differences.size(); index++) {
    const value = differences.lookup(index);
    if (value instanceof PDFNumber) code = value.asNumber();
    else glyphs.set(code++, nameText(value));
  }
  return glyphs;
}

function namedEncoding(name: string): ReadonlyMap<number, string> | undefined {
  if (name === 'WinAnsiEncoding') return WIN_ANSI_SHOWN;
  if (name === 'StandardEncoding') return STANDARD_GLYPHS;
  return name === 'MacRomanEncoding' ? macRomanGlyphs() : undefined;
}

function macRomanGlyphs(): ReadonlyMap<number, string> {
  const names = new Map([...GLYPH_CODE_POINTS].map(([name, codePoint]) => [String.fromCodePoint(codePoint), name]));
  const characters = new TextDecoder('macintosh').decode(Uint8Array.from({ length: 224 }, (_, index) => index + 32));
  return new Map(Array.from(characters, (character, index) => [index + 32, names.get(character) ?? '']));
}

export function readType0Font(document: PDFDocument, font: PDFDict): FontInfo {
  const baseFont = nameText(entryAt(font, 'BaseFont'));
  const descendants = entryAt(font, 'DescendantFonts');
  const descendant = dictOf(
    descendants instanceof PDFArray && descendants.size() > 0 ? descendants.lookup(0) : undefined,
  );
  const defaultWidth = numberAt(descendant, 'DW') ?? 1000;
  const widths = readCompositeWidths(entryAt(descendant, 'W'), defaultWidth);
  const codes = readCodeMap(document, entryAt(font, 'Encoding'));
  const codeLength = codes.twoByte ? 2 : 1;
  const descriptor = dictAt(descendant, 'FontDescriptor');
  const toUnicode = once(() => readToUnicodeMap(document, font));
  const codeTexts = once(() => readCodeTexts(document, font));
  const file = once(() => readFontFile(document, descriptor));
  const glyphNumbers = once(() => readGlyphNumbers(document, descendant));
  const glyphOf = (code: number) => {
    const cid = codes.glyph(code);
    const numbers = glyphNumbers();
    return numbers ? numbers[2 * cid] * 256 + numbers[2 * cid + 1] : cid;
  };
  const draws = (code: Uint8Array) =>
    file()?.drawsGlyph(glyphOf(code.reduce((sum, byte) => sum * 256 + byte, 0))) ?? true;
  return {
    ...guessFontStyle(baseFont, descriptor),
    baseFont,
    twoByte: codes.twoByte,
    measurable: codes.known,
    width: (code) => widths.get(codes.glyph(code)) ?? defaultWidth,
    outline: (code) => file()?.outlineOfGlyph?.(glyphOf(code)),
    fileStyle: () => file()?.style,
    xHeight: numberAt(descriptor, 'XHeight'),
    capHeight: numberAt(descriptor, 'CapHeight'),
    decode: (code) => codeTexts()?.get(code),
    encode: (text) => {
      const bytes: number[] = [];
      for (const character of text) {
        const code = toUnicode()?.get(character);
        if (code?.length !== codeLength || (character !== ' ' && !draws(code))) return null;
        bytes.push(...code);
      }
      return Uint8Array.from(bytes);
    },
  };
}

/** Two bytes for each CID; null where the CIDs are the glyph numbers. */
function readGlyphNumbers(document: PDFDocument, descendant: PDFDict | undefined): Uint8Array | null {
  try {
    return decodeStreamBytes(document, entryAt(descendant, 'CIDToGIDMap'));
  } catch {
    return new Uint8Array();
  }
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
    const width = numberOrUndefined(list.lookup(index + 2)) ?? defaultWidth;
    for (let code = first; code <= last; code++) widths.set(code, width);
    filled += last - first + 1;
    index += 3;
  }
  return widths;
}
