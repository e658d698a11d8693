/** Looks at pages as they are drawn: which are blank, and where the content of one lies. */

import { OPS, type PageViewport, type PDFDocumentProxy, type PDFPageProxy } from 'pdfjs-dist';
import { boundingRect, cornersOf, growRect, type Rect } from '../../pdf/geometry/rect.ts';
import { POINTS_PER_MM } from '../../pdf/geometry/units.ts';
import { renderGrayByLongSide, toDarkest } from '../../pdf/raster/gray-page.ts';
import { readTextContent } from '../../pdf/text/page-text-items.ts';
import { isPageInView, pixelsPerPoint } from '../../viewer/registry.ts';
import { findContentBox, isPlainImage, isWritten } from './page-ink.ts';
import { findMarks } from './scan-marks.ts';

const PICTURES = new Set([
  OPS.paintImageXObject,
  OPS.paintImageMaskXObject,
  OPS.paintInlineImageXObject,
  OPS.paintInlineImageXObjectGroup,
  OPS.paintImageXObjectRepeat,
  OPS.paintImageMaskXObjectGroup,
  OPS.paintImageMaskXObjectRepeat,
]);

/** Pixels of the longer side: a first look, and one that shows a pencil stroke. */
const [QUICK_LOOK, CLOSE_LOOK] = [160, 1200];

const perMillimetre = (viewport: PageViewport) => pixelsPerPoint(viewport) * POINTS_PER_MM;

/** The engine would keep the unpacked scans of all pages. */
function letGo(proxy: PDFDocumentProxy, pageNumber: number, page: PDFPageProxy): void {
  if (!isPageInView(proxy, pageNumber)) page.cleanup();
}

/** Fields, comments and places to sign; a link alone is nothing to see. */
async function annotationRects(page: PDFPageProxy): Promise<Rect[]> {
  const annotations: { subtype?: string; rect: Rect }[] = await page.getAnnotations({ intent: 'any' });
  return annotations.filter(({ subtype }) => !['Link', 'Popup'].includes(subtype ?? '')).map(({ rect }) => rect);
}

async function isBlank(proxy: PDFDocumentProxy, pageNumber: number, page: PDFPageProxy): Promise<boolean> {
  const { items } = await readTextContent(page);
  if (items.some(({ str }) => str.trim()) || (await annotationRects(page)).length > 0) return false;
  if (isWritten((await renderGrayByLongSide(proxy, pageNumber, QUICK_LOOK)).image)) return false;
  const { image, viewport } = await renderGrayByLongSide(proxy, pageNumber, CLOSE_LOOK, toDarkest);
  const { fnArray } = await page.getOperatorList();
  // Only scans have dust.
  if (!fnArray.some((operator) => PICTURES.has(operator))) return isPlainImage(image);
  return findMarks(image, perMillimetre(viewport)).length === 0;
}

/** Gives indices; `progress` gets the number of each page that is done. */
export async function findBlankPages(
  proxy: PDFDocumentProxy,
  progress?: (pageNumber: number) => void,
): Promise<number[]> {
  const blank: number[] = [];
  for (let pageNumber = 1; pageNumber <= proxy.numPages; pageNumber++) {
    const page = await proxy.getPage(pageNumber);
    if (await isBlank(proxy, pageNumber, page)) blank.push(pageNumber - 1);
    letGo(proxy, pageNumber, page);
    progress?.(pageNumber);
  }
  return blank;
}

/** In points of the page, `margin` wider on every side, with all fields and comments; null for an empty page. */
export async function detectContentBox(proxy: PDFDocumentProxy, pageNumber: number, margin = 6): Promise<Rect | null> {
  const { image, viewport, page } = await renderGrayByLongSide(proxy, pageNumber, 900);
  const rects = await annotationRects(page);
  letGo(proxy, pageNumber, page);
  const box = findContentBox(image);
  const scale = perMillimetre(viewport);
  // A pencil stroke is too faint for the box; what lies in it is measured more coarsely.
  const isInside = ([x1, y1, x2, y2]: Rect) =>
    !!box && x1 > box[0] - scale && y1 > box[1] - scale && x2 < box[2] + scale && y2 < box[3] + scale;
  const inked = [...(box ? [box] : []), ...findMarks(image, scale).filter((mark) => !isInside(mark))];
  const corners = inked.flatMap(([x1, y1, x2, y2]) => [
    viewport.convertToPdfPoint(x1, y1) as [number, number],
    viewport.convertToPdfPoint(x2, y2) as [number, number],
  ]);
  corners.push(...rects.flatMap(cornersOf));
  return corners.length > 0 ? growRect(boundingRect(corners), margin) : null;
}
