/** Text beyond the visible part of a page. Nobody sees it, and everybody can bring it back. */

import type { PDFDict, PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { glyphOrigin, isBlankGlyph, pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import { findPlacedForms } from '../../pdf/content/placed-forms.ts';
import { interpretTextRuns } from '../../pdf/content/text-runs.ts';
import { pageFontResolver } from '../../pdf/fonts/font-lookup.ts';
import { cropRect } from '../../pdf/geometry/crop-rect.ts';
import { invertMatrix, transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, growRect, type Rect } from '../../pdf/geometry/rect.ts';
import { MAX_FORM_DEPTH, pageResources, resourcesOf, tryDecodeStream } from '../../pdf/resources/stream-content.ts';

export const CROPPED_TEXT_WARNING =
  'Auf zugeschnittenen Seiten steht noch Text außerhalb des sichtbaren Teils. Wer die Datei bekommt, kann ihn wieder zeigen. „Auf Papiergröße bringen“ unter „Seiten organisieren“ entfernt ihn.';

/** In points; letters on the edge still show in part. */
const MARGIN = 12;

export function isCropped({ node }: PDFPage): boolean {
  return !!node.CropBox() && `${node.CropBox()}` !== `${node.MediaBox()}`;
}

function hasTextBeyond(
  page: PDFPage,
  content: Uint8Array,
  resources: PDFDict | undefined,
  part: Rect,
  depth = 0,
): boolean {
  const ops = parseContentOps(content);
  const [x1, y1, x2, y2] = part;
  const runs = interpretTextRuns(ops, pageFontResolver(page.doc, page, resources));
  const isBeyond = pageGlyphs({ content, ops, runs }).some((glyph) => {
    const [x, y] = glyphOrigin(glyph);
    return !isBlankGlyph(glyph) && (x < x1 || x > x2 || y < y1 || y > y2);
  });
  if (isBeyond || depth > MAX_FORM_DEPTH) return isBeyond;
  return findPlacedForms(resources, ops).some(({ form, matrix }) => {
    const inner = tryDecodeStream(page.doc, form);
    const corners = cornersOf(part).map((corner) => transformPoint(invertMatrix(matrix), corner));
    return !!inner && hasTextBeyond(page, inner, resourcesOf(form.dict, resources), boundingRect(corners), depth + 1);
  });
}

export function hasCroppedText(doc: PDFDocument): boolean {
  return doc.getPages().some((page) => {
    try {
      const part = growRect(cropRect(page), MARGIN);
      return isCropped(page) && hasTextBeyond(page, readPageContent(doc, page), pageResources(page), part);
    } catch {
      // None of a page that can't be read.
      return false;
    }
  });
}
