/** A font as the layout needs it: every word is shaped once for its width and once for its codes. */

import type { PDFFont } from '@cantoo/pdf-lib';

/** Hardly any two are alike in a long table, and their digits look the same in each: no need to shape them. */
const NUMBER = /^[\d.,]{2,}$/;

export class Typeface {
  readonly font: PDFFont;
  private readonly widths = new Map<string, number>();
  private readonly codes = new Map<string, string>();
  private readonly characters: Set<number>;

  constructor(font: PDFFont) {
    this.font = font;
    this.characters = new Set(font.getCharacterSet());
  }

  /** At size 1. */
  width(text: string): number {
    if (NUMBER.test(text)) {
      let sum = 0;
      for (const digit of text) sum += this.width(digit);
      return sum;
    }
    let width = this.widths.get(text);
    if (width === undefined) {
      width = text ? this.font.widthOfTextAtSize(text, 1) : 0;
      this.widths.set(text, width);
    }
    return width;
  }

  /** Hexadecimal digits for a text operator. */
  encode(text: string): string {
    if (NUMBER.test(text)) return Array.from(text, (digit) => this.encode(digit)).join('');
    let codes = this.codes.get(text);
    if (codes === undefined) {
      codes = text ? this.font.encodeText(text).asString() : '';
      this.codes.set(text, codes);
    }
    return codes;
  }

  has(character: string): boolean {
    return this.characters.has(character.codePointAt(0)!);
  }
}
