/** Measures text letter by letter, as the PDF library draws it: its own measuring takes seconds for a thousand lines. */

import type { PDFFont } from '@cantoo/pdf-lib';

type Measure = (text: string) => number;

const measures = new WeakMap<PDFFont, Measure>();

/** Widths at size 1. */
export function letterMeasure(font: PDFFont): Measure {
  const known = measures.get(font);
  if (known) return known;
  const widths = new Map<string, number>();
  const widthOf = (letter: string) => {
    let width = widths.get(letter);
    if (width === undefined) {
      width = font.widthOfTextAtSize(letter, 1);
      widths.set(letter, width);
    }
    return width;
  };
  const measure = (text: string) => {
    let sum = 0;
    for (const letter of text) sum += widthOf(letter);
    return sum;
  };
  measures.set(font, measure);
  return measure;
}
