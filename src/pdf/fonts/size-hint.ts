/**
 * Some readers can't tell how large the letters of a font are that draws its own, and judge by the width of its "m". The
 * program's fonts have one for them, which shows nothing: else a word with a wide letter like "Ö" would fall apart.
 */

import type { PDFDocument, PDFRef } from '@cantoo/pdf-lib';

/** Thousandths of the size. */
const WIDTH = 600;

/** For the code before the font's first letter. */
export const SIZE_HINT = { name: 'm', width: WIDTH } as const;

export const sizeHintGlyph = ({ context }: PDFDocument): PDFRef =>
  context.register(context.flateStream(`${WIDTH} 0 0 0 0 0 d1`));
