/** The two fonts of text that lies unseen over a picture: the program's as F0, and as F1 one for all it has no letters for. */

import type { PDFDocument, PDFFont, PDFRef } from '@cantoo/pdf-lib';
import { InvisibleLetters } from './invisible-letters.ts';
import { Typeface } from './typeface.ts';

type FontName = 'F0' | 'F1';

export class InvisibleFonts {
  private readonly typeface: Typeface;
  private readonly foreign: InvisibleLetters;

  constructor(doc: PDFDocument, font: PDFFont) {
    this.typeface = new Typeface(font);
    this.foreign = new InvisibleLetters(doc.context);
  }

  ref(name: FontName): PDFRef {
    return name === 'F0' ? this.typeface.font.ref : this.foreign.font();
  }

  /** Letter by letter: shaping every line anew would take longer than drawing the page. The width is at size 1. */
  encode(written: string): { name: FontName; codes: string; width: number } {
    const text = written.normalize('NFC').replace(/[\ufb00-\ufb06]/g, (joined) => joined.normalize('NFKC'));
    let codes = '';
    let width = 0;
    for (const letter of text) {
      if (!this.typeface.has(letter)) return { name: 'F1', codes: this.foreign.encode(text), width: [...text].length };
      codes += this.typeface.encode(letter);
      width += this.typeface.width(letter);
    }
    return { name: 'F0', codes, width };
  }
}
