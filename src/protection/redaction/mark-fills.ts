/** The colour and the text that a mark asks for, drawn over the black of the page's picture. */

import type { PDFFont } from '@cantoo/pdf-lib';
import { formatPdfNumber } from '../../pdf/content/content-write.ts';
import { rotatedPlacement } from '../../pdf/drawing/page-placement.ts';
import { canEncode } from '../../pdf/fonts/standard-fonts.ts';
import { drawableText } from '../../pdf/typesetting/typesetter.ts';
import { outlineOperators, type RedactionMark } from './redaction-marks.ts';
import { slantedFrame } from './slanted-text.ts';

const numbers = (...values: number[]) => values.map(formatPdfNumber).join(' ');

type Frame = ReturnType<typeof slantedFrame>;

/** In the middle of the area. */
function overlayOperators(text: string, { x, y, width, height, rotate }: Frame, font: PDFFont): string {
  const unitWidth = font.widthOfTextAtSize(text, 1);
  const size = Math.max(3, Math.min(0.7 * height, (0.92 * width) / Math.max(0.01, unitWidth)));
  const [along, up] = [(width - unitWidth * size) / 2, (height - 0.7 * size) / 2];
  const [cos, sin] = [Math.cos, Math.sin].map((part) => part((rotate * Math.PI) / 180));
  const matrix = numbers(cos, sin, -sin, cos, x + along * cos - up * sin, y + along * sin + up * cos);
  return `BT 0 Tr /F0 ${numbers(size)} Tf ${matrix} Tm ${font.encodeText(text)} Tj ET`;
}

/** Marks of other programs may ask for a text that the font can't write; boxes in its place would tell nobody anything. */
function writableText(text: string, font: PDFFont): string {
  const characters = [...drawableText(text.normalize('NFC'))];
  return characters.filter((character) => canEncode(font, character)).join('');
}

/** `font` has to be listed as F0. */
export function fillOperators(mark: RedactionMark, rotation: number, font: PDFFont): string[] {
  const { rects, slanted, fill } = mark;
  const overlay = writableText(mark.overlay, font).trim();
  if (!overlay && fill.every((part) => part === 0)) return [];
  const isDark = 0.299 * fill[0] + 0.587 * fill[1] + 0.114 * fill[2] < 0.5;
  return outlineOperators(mark).flatMap((outline, index) => {
    const corners = slanted[index];
    // Upright on the page as it is shown, or along the text.
    const frame = corners ? slantedFrame(corners) : rotatedPlacement(rects[index], rotation);
    return [
      `q ${numbers(...fill)} rg ${outline} f Q`,
      ...(overlay ? [`q ${isDark ? 1 : 0} g ${overlayOperators(overlay, frame, font)} Q`] : []),
    ];
  });
}
