/** A font without shapes: what stands behind a picture of text, so that it can be found and copied. */

import { type PDFContext, type PDFRef, PDFString } from '@cantoo/pdf-lib';
import { emptyFontFile } from './empty-font-file.ts';

/** From the first to the last such letter, with the signs and numbers between them. */
const RIGHT_TO_LEFT =
  /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc](?:[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\s\p{P}\p{N}]*[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc])?/gu;

/** Readers of PDF expect the letters from left to right as they stand on the page, and turn them round again. */
function inVisualOrder(text: string): string {
  return text.replace(RIGHT_TO_LEFT, (part) => (part.match(/\p{N}+|./gsu) ?? []).reverse().join(''));
}

/** Codes that no letter has; they stand for signs beyond the first 65,536. */
const FIRST_FREE = 0xd800;
const MOST_FREE = 0x800;

const hex = (code: number) => code.toString(16).padStart(4, '0');

/** For the `CIDToGIDMap`: the first glyph is the sign for missing letters. */
export const secondGlyphForAll = () => new Uint8Array(2 * 0x10000).map((_, at) => at % 2);

export class InvisibleLetters {
  private readonly context: PDFContext;
  private readonly map: PDFRef;
  private ref: PDFRef | undefined;
  /** Signs such as emoji, in the order of their codes. */
  private readonly signs: string[] = [];

  constructor(context: PDFContext) {
    this.context = context;
    this.map = context.nextRef();
  }

  private codeOf(letter: string): number {
    if (letter.length === 1) return letter.charCodeAt(0);
    let index = this.signs.indexOf(letter);
    if (index < 0 && this.signs.length < MOST_FREE) {
      index = this.signs.push(letter) - 1;
      this.writeMap();
    }
    return index < 0 ? 0xfffd : FIRST_FREE + index;
  }

  /** Hexadecimal digits for a text operator. */
  encode(text: string): string {
    return Array.from(inVisualOrder(text), (letter) => hex(this.codeOf(letter))).join('');
  }

  /** From codes to letters, in blocks of a hundred as the format asks for. */
  private writeMap(): void {
    const own = Array.from({ length: 256 }, (_, high) => high * 256)
      .filter((start) => start < FIRST_FREE || start >= FIRST_FREE + MOST_FREE)
      .map((start) => `<${hex(start)}> <${hex(start + 255)}> <${hex(start)}>`);
    const signs = this.signs.map((sign, index) => {
      const code = hex(FIRST_FREE + index);
      return `<${code}> <${code}> <${hex(sign.charCodeAt(0))}${hex(sign.charCodeAt(1))}>`;
    });
    const ranges = [...own, ...signs];
    let blocks = '';
    for (let from = 0; from < ranges.length; from += 100) {
      const part = ranges.slice(from, from + 100);
      blocks += `${part.length} beginbfrange\n${part.join('\n')}\nendbfrange\n`;
    }
    const map = `/CIDInit /ProcSet findresource begin 12 dict begin begincmap
/CMapName /Letters def /CMapType 2 def
1 begincodespacerange <0000> <ffff> endcodespacerange
${blocks}endcmap CMapName currentdict /CMap defineresource pop end end`;
    this.context.assign(this.map, this.context.flateStream(map));
  }

  /** It has a file although it shows nothing: PDF/A and PDF/X are refused for a document with a font that has none. */
  font(): PDFRef {
    if (this.ref) return this.ref;
    const { context } = this;
    const name = 'ParvelaLetters';
    this.writeMap();
    const file = emptyFontFile();
    const descriptor = context.register(
      context.obj({
        Type: 'FontDescriptor',
        FontName: name,
        Flags: 4,
        FontBBox: [0, -200, 1000, 1000],
        ItalicAngle: 0,
        Ascent: 1000,
        Descent: -200,
        CapHeight: 1000,
        StemV: 80,
        FontFile2: context.register(context.flateStream(file, { Length1: file.length })),
      }),
    );
    const descendant = context.obj({
      Type: 'Font',
      Subtype: 'CIDFontType2',
      BaseFont: name,
      CIDSystemInfo: { Registry: PDFString.of('Adobe'), Ordering: PDFString.of('Identity'), Supplement: 0 },
      CIDToGIDMap: context.register(context.flateStream(secondGlyphForAll())),
      FontDescriptor: descriptor,
      DW: 1000,
    });
    this.ref = context.register(
      context.obj({
        Type: 'Font',
        Subtype: 'Type0',
        BaseFont: name,
        Encoding: 'Identity-H',
        DescendantFonts: [context.register(descendant)],
        ToUnicode: this.map,
      }),
    );
    return this.ref;
  }
}
