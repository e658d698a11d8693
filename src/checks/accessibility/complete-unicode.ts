/** Gives fonts the map from codes to text that screen readers go by, as far as their files tell what the codes show. */

import { type PDFDict, type PDFDocument, PDFName, PDFStream } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { readCodeMap } from '../../pdf/fonts/code-map.ts';
import { fontDifferences, readSimpleFont, readType0Font } from '../../pdf/fonts/font-info.ts';
import { glyphCodePoint } from '../../pdf/fonts/glyph-tables.ts';
import { findShownFonts, type ShownFont } from '../../pdf/fonts/shown-fonts.ts';
import { signCodePoint } from '../../pdf/fonts/sign-names.ts';
import { texLetter } from '../../pdf/fonts/tex-letters.ts';
import { readCodeTexts, writeToUnicode } from '../../pdf/fonts/to-unicode.ts';
import { dictAt, dictsAt, entryAt, hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { describeFont } from '../font-usage.ts';
import { compositeGlyph, openFont } from '../pdfa/open-font.ts';
import { KNOWN_COLLECTIONS, NO_TEXT, NUMBERED_NAME } from './readable-fonts.ts';

/** The first character that the file's map for Unicode gives each glyph. */
function charactersOfGlyphs(find: (map: string, code: number) => number): Map<number, string> {
  const characters = new Map<number, string>();
  for (let code = 0xfffd; code >= 32; code--) {
    const glyph = code >= 0xd800 && code < 0xf900 ? 0 : find('3,1', code);
    if (glyph > 0) characters.set(glyph, String.fromCharCode(code));
  }
  return characters;
}

/** Browsers draw the letters of some fonts themselves, and this box where no font had one. */
const MISSING_LETTER = 'g0';

/** What the font file says of a code that the PDF says nothing about. */
function textFinder(doc: PDFDocument, shown: ShownFont): (code: number) => string | undefined {
  const open = openFont(doc, shown);
  const { font } = shown;
  const isSimple = dictsAt(font, 'DescendantFonts').length === 0;
  const info = isSimple ? readSimpleFont(doc, font) : undefined;
  const characters = open?.file ? charactersOfGlyphs(open.file.glyphs.find) : undefined;
  const glyphOf = open && !isSimple ? compositeGlyph(doc, open) : undefined;
  const drawnNames = hasName(font, 'Subtype', 'Type3') ? fontDifferences(font) : new Map<number, string>();
  return (code) => {
    const letter = texLetter(code, drawnNames);
    if (letter) return letter;
    if (drawnNames.get(code) === MISSING_LETTER) return '\ufffd';
    const name = info?.glyphName?.(code);
    const codePoint = name ? (glyphCodePoint(name) ?? signCodePoint(name)) : undefined;
    if (codePoint !== undefined) return String.fromCodePoint(codePoint);
    return characters?.get(glyphOf?.(code) ?? open?.held.glyphOfCode?.(code, name) ?? 0);
  };
}

/** Strict readers lose letters of a map that isn't closed, has a bracket in its name or announces another number of them. */
function isCarelessMap(doc: PDFDocument, font: PDFDict): boolean {
  const map = decodeLatin1(tryDecodeStream(doc, font.get(pdfName('ToUnicode'))) ?? new Uint8Array());
  if (map && !map.includes('defineresource')) return true;
  const head = map.slice(0, map.indexOf('begincodespacerange'));
  const lists = [...map.matchAll(/(\d+)\s+beginbf(char|range)([\s\S]*?)endbf/g)].map(([, count, kind, list]) => {
    const numbers = list.replace(/\[[^\]]*\]/g, '<').match(/</g)?.length ?? 0;
    return { count: Number(count), found: numbers / (kind === 'char' ? 2 : 3) };
  });
  return /\/[^\s<>()[\]{}/%]+[>)]/.test(head) || lists.some(({ count, found }) => count !== found);
}

/**
 * Only the last byte may differ within a range. The text layers of many scanners name all codes in one, and strict readers
 * then miss dashes, quotation marks and the euro sign.
 */
function hasWideRange(doc: PDFDocument, font: PDFDict): boolean {
  const map = decodeLatin1(tryDecodeStream(doc, font.get(pdfName('ToUnicode'))) ?? new Uint8Array());
  return [...map.matchAll(/beginbfrange([\s\S]*?)endbfrange/g)].some(([, list]) =>
    Array.from(list.matchAll(/<([\dA-F]{2})[\dA-F]{2}>\s*<([\dA-F]{2})[\dA-F]{2}>\s*[<[]/gi)).some(
      ([, first, last]) => first.toLowerCase() !== last.toLowerCase(),
    ),
  );
}

const CONTROL_CHARACTER = /^[^\P{Cc}\t\n\r]$/u;
/** Fewer may be a hyphen or a blank. */
const FEWEST_NUMBERS = 4;

/** Some programs name the number of a glyph as its text, so that an A reads as "$" and a blank as nothing. */
function namesNumbers(stated: ReadonlyMap<number, string>, codes: readonly number[]): boolean {
  return codes.filter((code) => CONTROL_CHARACTER.test(stated.get(code) ?? '')).length >= FEWEST_NUMBERS;
}

function completeFont(doc: PDFDocument, shown: ShownFont): boolean {
  const { font, drawn, hidden } = shown;
  const [inner] = dictsAt(font, 'DescendantFonts');
  const codes = [...new Set([...drawn, ...hidden])];
  const named = readCodeTexts(doc, font) ?? new Map<number, string>();
  const isNumbered = namesNumbers(named, codes);
  const stated = isNumbered ? new Map<number, string>() : named;
  const collection = decodePdfText(entryAt(dictAt(inner, 'CIDSystemInfo'), 'Ordering'));
  const encoding = entryAt(font, 'Encoding');
  // Where codes differ in length, nobody here can tell them apart.
  if (encoding instanceof PDFStream && inner && !readCodeMap(doc, encoding).known) return false;
  const isNamed = encoding instanceof PDFName && !/^Identity/.test(encoding.decodeText());
  const info = inner ? readType0Font(doc, font) : readSimpleFont(doc, font);
  // Not all readers ask the font's file what its codes are called.
  const isSelfMade = !inner && stated.size === 0 && (!encoding || hasName(font, 'Subtype', 'Type3'));
  const isClear = (code: number) => {
    if (isSelfMade || isNumbered) return false;
    const text = stated.get(code);
    // The fonts for the euro say that it is a letter.
    if (text !== undefined) return !NO_TEXT.test(text) && info.decode(code) === text;
    if (inner) return isNamed || KNOWN_COLLECTIONS.test(collection);
    const name = info.glyphName?.(code) ?? '';
    return glyphCodePoint(name) !== undefined && !NUMBERED_NAME.test(name);
  };
  const open = codes.filter((code) => !isClear(code));
  const isWide = hasWideRange(doc, font);
  if (open.length === 0 && !isWide && !isCarelessMap(doc, font)) return true;
  const find = textFinder(doc, shown);
  // Such a range names thousands of codes that the font has no letters for.
  const kept = isWide ? codes.map((code) => [code, stated.get(code) ?? ''] as const) : [...stated];
  const texts = new Map(kept.filter(([, text]) => !NO_TEXT.test(text)));
  for (const code of open) {
    const text = (isNumbered ? undefined : info.decode(code)) ?? find(code);
    if (text && !NO_TEXT.test(text)) texts.set(code, text);
  }
  const isComplete = open.every((code) => texts.has(code));
  // Having a map at all says that the font can be read.
  if (isComplete || stated.size > 0) font.set(pdfName('ToUnicode'), writeToUnicode(doc, texts, inner ? 4 : 2));
  return isComplete;
}

/** Gives the names of the fonts with codes that stay without text. */
export async function completeUnicode(doc: PDFDocument): Promise<string[]> {
  const unclear = (await findShownFonts(doc)).filter((shown) => {
    try {
      return !completeFont(doc, shown);
    } catch {
      return true;
    }
  });
  return [...new Set(unclear.map(({ font }) => describeFont(doc, font).name))];
}
