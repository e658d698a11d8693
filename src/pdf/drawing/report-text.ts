/** What the program's own pages share: paper, ink and line breaks. */

import { type PDFFont, rgb } from '@cantoo/pdf-lib';
import { letterMeasure } from '../fonts/letter-widths.ts';
import { wrapText } from '../text/wrap-text.ts';

/** Width and height in points. */
export const A4_SIZE: [width: number, height: number] = [595.28, 841.89];

export const TEXT_COLOR = rgb(24 / 255, 34 / 255, 54 / 255);

export function wrapTextToWidth(text: string, font: PDFFont, size: number, maxWidth: number): string[] {
  return wrapText(text, letterMeasure(font), maxWidth / size);
}
