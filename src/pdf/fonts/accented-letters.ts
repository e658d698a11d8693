/**
 * Letters with accents for a font that lacks them, like "ä" in a file that was written in English. A font that draws its
 * own glyphs puts each together from the plain letter and an accent; to readers and to a search it is the whole letter.
 */

import type { PDFDocument, PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { formatPdfNumber } from '../content/content-write.ts';
import type { FontInfo } from './font-info.ts';
import { SIZE_HINT, sizeHintGlyph } from './size-hint.ts';
import { writeToUnicode } from './to-unicode.ts';

/** A glyph of another font. Lengths are in thousandths of the size. */
interface Part {
  font: PDFObject;
  /** As in a content stream, in hexadecimal digits. */
  code: string;
  width: number;
}

export interface AccentedLetter {
  character: string;
  letter: Part;
  accent: Part;
  /** How much the accent is made narrower and lower, and how far it is raised. */
  fit: readonly [across: number, up: number];
  rise: number;
}

const ACCENTS = new Map([
  ['\u0300', '`'],
  ['\u0301', '´'],
  ['\u0302', 'ˆ'],
  ['\u0303', '˜'],
  ['\u0308', '¨'],
]);

/** The plain letter and the accent that stands by itself; `undefined` for what isn't made of these. */
export function splitAccented(character: string): [letter: string, accent: string] | undefined {
  const [letter, mark, ...more] = Array.from(character.normalize('NFD'));
  const accent = ACCENTS.get(mark);
  // The dot of an "i" would have to go.
  return accent && more.length === 0 && !/[ij]/.test(letter) ? [letter, accent] : undefined;
}

const FIRST_CODE = 65;
/** Above the highest capital and below every descender. */
const BOUNDS = { below: -300, above: 1200, beside: 200 };

/** Readers and later edits learn from it which font the letters go with. */
function descriptorLike({ baseFont, serif, monospace, bold, italic }: FontInfo) {
  const flags = [monospace && 1, serif && 2, 32, italic && 64, bold && 1 << 18];
  return {
    Type: 'FontDescriptor',
    FontName: baseFont,
    Flags: flags.reduce<number>((sum, flag) => sum + Number(flag), 0),
    FontBBox: [0, BOUNDS.below, 1000, BOUNDS.above],
    ItalicAngle: italic ? -12 : 0,
    Ascent: 900,
    Descent: -250,
    CapHeight: 700,
    StemV: bold ? 140 : 80,
  };
}

/** `source` is the font of the plain letters. The new ones have the codes from 65 on, in their order. */
export function embedAccentedLetters(
  document: PDFDocument,
  source: FontInfo,
  letters: readonly AccentedLetter[],
): { font: PDFRef; codes: Map<string, number> } {
  const { context } = document;
  const hex = (character: string) => character.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0');
  const names = letters.map(({ character }) => `uni${hex(character)}`);
  const glyphs = letters.map(({ letter, accent, fit: [across, up], rise }, index) => {
    const { below, above, beside } = BOUNDS;
    const place = [across, 0, 0, up, (letter.width - across * accent.width) / 2, rise].map(formatPdfNumber).join(' ');
    const width = formatPdfNumber(letter.width);
    const drawing =
      `${width} 0 ${-beside} ${below} ${formatPdfNumber(letter.width + beside)} ${above} d1 ` +
      `BT /L${index} 1000 Tf <${letter.code}> Tj /A${index} 1000 Tf ${place} Tm <${accent.code}> Tj ET`;
    return [names[index], context.register(context.flateStream(drawing))];
  });
  const fonts = letters.flatMap(({ letter, accent }, index) => [
    [`L${index}`, letter.font],
    [`A${index}`, accent.font],
  ]);
  const codes = new Map(letters.map(({ character }, index) => [character, FIRST_CODE + index]));
  const font = context.obj({
    Type: 'Font',
    Subtype: 'Type3',
    BaseFont: source.baseFont,
    FontDescriptor: context.register(context.obj(descriptorLike(source))),
    FontBBox: [0, 0, 0, 0],
    FontMatrix: [0.001, 0, 0, 0.001, 0, 0],
    CharProcs: Object.fromEntries([[SIZE_HINT.name, sizeHintGlyph(document)], ...glyphs]),
    Encoding: { Type: 'Encoding', Differences: [FIRST_CODE - 1, SIZE_HINT.name, ...names] },
    FirstChar: FIRST_CODE - 1,
    LastChar: FIRST_CODE + letters.length - 1,
    Widths: [SIZE_HINT.width, ...letters.map(({ letter }) => letter.width)],
    Resources: { Font: Object.fromEntries(fonts) },
    ToUnicode: writeToUnicode(document, new Map(Array.from(codes, ([character, code]) => [code, character])), 2),
  } as never);
  return { font: context.register(font), codes };
}
