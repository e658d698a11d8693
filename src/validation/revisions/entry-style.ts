/** Tells whether what stands in a field can be read in the style that its dictionary, or the form's, asks readers for. */

import { type PDFDict, PDFName, PDFNumber } from '@cantoo/pdf-lib';
import { fontSizeOf, textColorOf } from '../../forms/fields/field-style.ts';
import { colorToRgb } from '../../pdf/content/text-runs.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import type { ObjectView } from './revision.ts';
import { dictOf, itemsOf } from './view-entries.ts';

/** In points. */
const SMALLEST = 2;
/** Of the way from black to white, between letters and their ground. */
const LEAST_CONTRAST = 0.2;

const SPACES = { 1: 'gray', 3: 'rgb', 4: 'cmyk' } as const;

/** Without a colour that of paper. */
function brightness(color: readonly number[]): number {
  const space = SPACES[color.length as keyof typeof SPACES];
  const [red, green, blue] = space ? colorToRgb({ space, values: color }) : [1, 1, 1];
  return 0.3 * red + 0.59 * green + 0.11 * blue;
}

export function isLegible(view: ObjectView, dict: PDFDict): boolean {
  const style = decodePdfText(view.resolve(dict.get(PDFName.of('DA'))));
  const ground = itemsOf(view, dictOf(view, dict.get(PDFName.of('MK')))?.get(PDFName.of('BG'))).map((item) => {
    const part = view.resolve(item);
    return part instanceof PDFNumber ? part.asNumber() : 0;
  });
  // 0 lets the text adapt to the field.
  const size = fontSizeOf(style) || SMALLEST;
  return size >= SMALLEST && Math.abs(brightness(textColorOf(style)) - brightness(ground)) >= LEAST_CONTRAST;
}
