/** Text and pictures beyond the visible part of a page. Nobody sees them, and everybody can bring them back. */

import type { PDFDict, PDFPage } from '@cantoo/pdf-lib';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { glyphOrigin, isBlankGlyph, pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import { findPlacedForms } from '../../pdf/content/placed-forms.ts';
import { interpretTextRuns } from '../../pdf/content/text-runs.ts';
import { pageFontResolver } from '../../pdf/fonts/font-lookup.ts';
import { cropRect, intersection, shortSide } from '../../pdf/geometry/crop-rect.ts';
import { invertMatrix, type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, growRect, type Rect } from '../../pdf/geometry/rect.ts';
import { breathe } from '../../pdf/pause.ts';
import { MAX_FORM_DEPTH, pageResources, resourcesOf, tryDecodeStream } from '../../pdf/resources/stream-content.ts';

export const CROPPED_TEXT_WARNING =
  'Auf zugeschnittenen Seiten steht noch Text außerhalb des sichtbaren Teils. Wer die Datei bekommt, kann ihn wieder zeigen. „Auf Papiergröße bringen“ unter „Seiten organisieren“ entfernt ihn.';

export const CROPPED_PICTURE_WARNING =
  'Auf zugeschnittenen Seiten stecken Scans oder Fotos noch ganz in der Datei. Wer sie bekommt, kann auch den weggeschnittenen Teil zeigen. „Auf Papiergröße bringen“ unter „Seiten organisieren“ entfernt ihn.';

/** In points. */
const MARGIN = 1;
/** Of capitals, as a share of the text's size. */
const HEIGHT = 0.7;

/**
 * A crop box that repeats the media box cuts nothing off. The two are compared as written, since
 * equal arrays may still be different objects.
 */
export function isCropped({ node }: PDFPage): boolean {
  return !!node.CropBox() && `${node.CropBox()}` !== `${node.MediaBox()}`;
}

/**
 * Looks through the content's own glyphs first, then calls itself for each form placed in it. The
 * visible part must be in the coordinates of the content it is passed with.
 */
function hasTextBeyond(
  page: PDFPage,
  content: Uint8Array,
  resources: PDFDict | undefined,
  part: Rect,
  depth = 0,
): boolean {
  const ops = parseContentOps(content);
  const runs = interpretTextRuns(ops, pageFontResolver(page.doc, page, resources));
  const isBeyond = pageGlyphs({ content, ops, runs }).some((glyph) => {
    const [x, y] = glyphOrigin(glyph);
    const [across, up] = glyph.run.dir;
    const [, , c, d] = glyph.matrix;
    const end: Point = [x + across * glyph.width, y + up * glyph.width];
    // The box spans the glyph's advance and the height of a capital. With upright text of size 10
    // and a part that starts at 249, a baseline at 240 reaches up to 247 and is beyond; one at 245
    // reaches 252 and still shows.
    const room = boundingRect([[x, y], end, [x + HEIGHT * c, y + HEIGHT * d]]);
    // Letters on the edge still show in part.
    return !isBlankGlyph(glyph) && shortSide(intersection(room, part)) < 0;
  });
  // Forms are opened only if no glyph was found so far. The depth limit ends the recursion when a
  // form draws itself.
  if (isBeyond || depth > MAX_FORM_DEPTH) return isBeyond;
  return findPlacedForms(resources, ops).some(({ form, matrix }) => {
    const inner = tryDecodeStream(page.doc, form);
    // Takes the visible part back into the form's own coordinates: in a form drawn at double size,
    // a width of 600 becomes 300. For a turned form the rectangle around the corners is larger
    // than the part, so text close to the edge may count as visible.
    const corners = cornersOf(part).map((corner) => transformPoint(invertMatrix(matrix), corner));
    return !!inner && hasTextBeyond(page, inner, resourcesOf(form.dict, resources), boundingRect(corners), depth + 1);
  });
}

function hasCroppedText(page: PDFPage): boolean {
  try {
    return hasTextBeyond(page, readPageContent(page.doc, page), pageResources(page), growRect(cropRect(page), MARGIN));
  } catch {
    // None of a page that can't be read.
    return false;
  }
}

/** What people should know before pages go out; nothing when all that was cropped away is blank. */
export async function croppedWarning(going: readonly PDFPage[], signal?: AbortSignal): Promise<string | undefined> {
  const pages = going.filter(isCropped);
  for (const page of pages) {
    // The signal can only fire while this function waits, so it is checked after the pause and
    // before the next page is read.
    await breathe();
    signal?.throwIfAborted();
    if (hasCroppedText(page)) return CROPPED_TEXT_WARNING;
  }
  // Leaves before the import, so the code for pictures is loaded only when a page is cropped and
  // no text was found beyond it.
  if (pages.length === 0) return undefined;
  const { hasCroppedPicture } = await import('./cropped-pictures.ts');
  return (await hasCroppedPicture(pages, signal)) ? CROPPED_PICTURE_WARNING : undefined;
}
