/** Text with letters that the program's type lacks: laid out like any other text. */

import { type PDFDocument, type PDFFont, PDFHexString, PDFName, type PDFOperator, type PDFRef } from '@cantoo/pdf-lib';
import { canEncode } from '../fonts/standard-fonts.ts';
import type { Rgb } from '../geometry/colors.ts';
import { foreignWidth } from './foreign-text.ts';
import type { DrawingArea } from './page-ink.ts';
import { Typesetter } from './typesetter.ts';

interface SetText {
  encoded: PDFHexString;
  x: number;
  y: number;
}

/** Collects what is drawn, and the fonts and pictures that this takes. */
class Drawing implements DrawingArea {
  readonly operators: PDFOperator[] = [];
  readonly resources = { Font: {} as Record<string, PDFRef>, XObject: {} as Record<string, PDFRef> };
  readonly node = {
    newFontDictionary: (tag: string, ref: PDFRef) => this.name('Font', tag, ref),
    newXObject: (tag: string, ref: PDFRef) => this.name('XObject', tag, ref),
  };

  private name(kind: 'Font' | 'XObject', tag: string, ref: PDFRef): PDFName {
    const name = tag + Object.keys(this.resources[kind]).length;
    this.resources[kind][name] = ref;
    return PDFName.of(name);
  }

  pushOperators(...operators: PDFOperator[]): void {
    this.operators.push(...operators);
  }
}

export class MixedText {
  /** For the layout: what it encodes, only `draw` can show. */
  readonly font: PDFFont;
  private readonly setter: Typesetter;
  private readonly texts = new WeakMap<PDFHexString, string>();

  private constructor(doc: PDFDocument, font: PDFFont) {
    this.setter = new Typesetter(doc, font, font);
    const encode = (text: string) => {
      const encoded = PDFHexString.of('');
      this.texts.set(encoded, text);
      return encoded;
    };
    this.font = Object.create(font, {
      encodeText: { value: encode },
      widthOfTextAtSize: { value: (text: string, size: number) => this.width(text) * size },
    });
  }

  private static readonly known = new WeakMap<PDFFont, MixedText>();

  /** Undefined where there are no fonts of a device. The document holds each letter's picture once. */
  static with(doc: PDFDocument, font: PDFFont): MixedText | undefined {
    const known = MixedText.known.get(font);
    if (known || foreignWidth('A', false) === undefined) return known;
    const made = new MixedText(doc, font);
    MixedText.known.set(font, made);
    return made;
  }

  private tokens(text: string, size: number) {
    return this.setter.tokens([{ text }], size);
  }

  /** With the blanks at its end. */
  private width(text: string): number {
    return this.tokens(text, 1).reduce((sum, { width, space }) => sum + width + space, 0);
  }

  draw(lines: readonly SetText[], size: number, color: Rgb): Pick<Drawing, 'operators' | 'resources'> {
    const drawing = new Drawing();
    this.drawOn(drawing, lines, size, color);
    return drawing;
  }

  drawOn(area: DrawingArea, lines: readonly SetText[], size: number, color: Rgb): void {
    this.setter.page = area;
    for (const { encoded, x, y } of lines) {
      this.setter.showTokens(this.tokens(this.texts.get(encoded) ?? '', size), x, y, size, color);
    }
  }
}

/** With the device's fonts for letters that the typeface lacks; undefined where there are none. */
export function typeFor(
  doc: PDFDocument,
  font: PDFFont,
  text: string,
): { font: PDFFont; mixed?: MixedText } | undefined {
  if (canEncode(font, text.replace(/\s/g, ' '))) return { font };
  const mixed = MixedText.with(doc, font);
  return mixed && { font: mixed.font, mixed };
}
