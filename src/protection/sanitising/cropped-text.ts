/** Text beyond the visible part of a page. Nobody sees it, and everybody can bring it back. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { glyphOrigin, isBlankGlyph, pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { cropRect } from '../../pdf/geometry/crop-rect.ts';
import { growRect } from '../../pdf/geometry/rect.ts';

export const CROPPED_TEXT_WARNING =
  'Auf zugeschnittenen Seiten steht noch Text außerhalb des sichtbaren Teils. Wer die Datei bekommt, kann ihn wieder zeigen. Er geht erst, wenn auf der Seite etwas geschwärzt wird.';

/** In points; letters on the edge still show in part. */
const MARGIN = 12;

/** None of a page that can't be read. */
function glyphsOf(doc: PDFDocument, page: PDFPage) {
  try {
    return pageGlyphs(readPageRuns(doc, page));
  } catch {
    return [];
  }
}

export function isCropped({ node }: PDFPage): boolean {
  return !!node.CropBox() && `${node.CropBox()}` !== `${node.MediaBox()}`;
}

export function hasCroppedText(doc: PDFDocument): boolean {
  return doc.getPages().some((page) => {
    if (!isCropped(page)) return false;
    const [x1, y1, x2, y2] = growRect(cropRect(page), MARGIN);
    return glyphsOf(doc, page).some((glyph) => {
      const [x, y] = glyphOrigin(glyph);
      return !isBlankGlyph(glyph) && (x < x1 || x > x2 || y < y1 || y > y2);
    });
  });
}
