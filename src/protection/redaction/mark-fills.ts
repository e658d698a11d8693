/** The colour and the text that a mark asks for, drawn over the black of the page's picture. */

import type { PDFFont } from '@cantoo/pdf-lib';
import { formatPdfNumber } from '../../pdf/content/content-write.ts';
import { rotatedPlacement } from '../../pdf/drawing/page-placement.ts';
import { canEncode } from '../../pdf/fonts/standard-fonts.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import { drawableText } from '../../pdf/typesetting/typesetter.ts';
import { type RedactionMark, rectOperator } from './redaction-marks.ts';

const numbers = (...values: number[]) => values.map(formatPdfNumber).join(' ');

/** In the middle of the area, upright on the page as it is shown. */
function overlayOperators(text: string, area: Rect, rotation: number, font: PDFFont): string {
  const { x, y, width, height, rotate } = rotatedPlacement(area, rotation);
  const unitWidth = font.widthOfTextAtSize(text, 1);
  const size = Math.max(3, Math.min(0.7 * height, (0.92 * width) / Math.max(0.01, unitWidth)));
  const [along, up] = [(width - unitWidth * size) / 2, (height - 0.7 * size) / 2];
  const [cos, sin] = [Math.cos, Math.sin].map((part) => Math.round(part((rotate * Math.PI) / 180)));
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
  const { rects, fill } = mark;
  const overlay = writableText(mark.overlay, font).trim();
  if (!overlay && fill.every((part) => part === 0)) return [];
  const isDark = 0.299 * fill[0] + 0.587 * fill[1] + 0.114 * fill[2] < 0.5;
  return rects.flatMap((rect) => [
    `q ${numbers(...fill)} rg ${rectOperator(rect)} f Q`,
    ...(overlay ? [`q ${isDark ? 1 : 0} g ${overlayOperators(overlay, rect, rotation, font)} Q`] : []),
  ]);
}
