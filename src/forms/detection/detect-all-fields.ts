/** Looks for places for entries on every page of a document, in its drawing or in the picture of a scan. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { listPageImages } from '../../pdf/content/image-placements.ts';
import { boundingBox, type Rect } from '../../pdf/geometry/rect.ts';
import { POINTS_PER_INCH } from '../../pdf/geometry/units.ts';
import { breathe } from '../../pdf/pause.ts';
import { renderGrayByLongSide } from '../../pdf/raster/gray-page.ts';
import { pageTextItems } from '../../pdf/text/page-text-items.ts';
import type { BoxesAndSegments } from '../../pdf/text/rulings.ts';
import type { RunContext } from '../../ui/use-run.ts';
import { fieldRects } from '../fields/field-style.ts';
import { fieldNameSet } from '../fields/form-fields.ts';
import { type DetectedField, detectFields, nameOfFind } from './detect-fields.ts';
import { findRasterBoxes } from './raster-boxes.ts';

const PIXELS_PER_POINT = 100 / POINTS_PER_INCH;
/** Some scans call each of their pixels a point. */
const LONGEST_SIDE = 4000;
/** Of the page's height: where headers and footers stand. */
const RIM_SHARE = 0.15;

/** In the page's own space; the picture shows it cropped and turned. */
async function scannedShapes(proxy: PDFDocumentProxy, pageNumber: number): Promise<BoxesAndSegments> {
  const { width, height } = (await proxy.getPage(pageNumber)).getViewport({ scale: PIXELS_PER_POINT });
  const longSide = Math.min(LONGEST_SIDE, Math.round(Math.max(width, height)));
  const { image, viewport } = await renderGrayByLongSide(proxy, pageNumber, longSide);
  const { scale } = viewport;
  const toPage = (x: number, y: number) =>
    viewport.convertToPdfPoint(x * scale, image.height - y * scale) as [number, number];
  const onPage = <Shape extends BoxesAndSegments['segments'][number]>(shape: Shape): Shape => ({
    ...shape,
    ...boundingBox([toPage(shape.x1, shape.y1), toPage(shape.x2, shape.y2)]),
  });
  const { boxes, segments } = findRasterBoxes(image, scale, image.height / scale);
  return { boxes: boxes.map(onPage), segments: segments.map(onPage) };
}

function sharesMostOfOne(a: Rect, b: Rect): boolean {
  const area = ([x1, y1, x2, y2]: Rect) => Math.max(0, x2 - x1) * Math.max(0, y2 - y1);
  const shared = area([Math.max(a[0], b[0]), Math.max(a[1], b[1]), Math.min(a[2], b[2]), Math.min(a[3], b[3])]);
  return shared > Math.min(area(a), area(b)) / 2;
}

/** Lines above the footer or below the header of every page. */
function withoutPageRules(found: readonly DetectedField[], pages: readonly PDFPage[]): DetectedField[] {
  const keyOf = ({ rect }: DetectedField) => rect.map((place) => Math.round(place / 2)).join(' ');
  const isOnRim = ({ page, rect, reason }: DetectedField) => {
    const { y, height } = pages[page].getMediaBox();
    return reason === 'Schreiblinie' && (rect[1] - y < RIM_SHARE * height || rect[1] - y > (1 - RIM_SHARE) * height);
  };
  const counts = new Map<string, number>();
  for (const field of found.filter(isOnRim)) counts.set(keyOf(field), (counts.get(keyOf(field)) ?? 0) + 1);
  const fewest = Math.max(3, pages.length / 4);
  return found.filter((field) => !isOnRim(field) || counts.get(keyOf(field))! < fewest);
}

/** `doc` and `proxy` are the same file. Places that have a field already are left out. */
export async function detectAllFields(
  doc: PDFDocument,
  proxy: PDFDocumentProxy,
  { signal, report }: Partial<RunContext> = {},
): Promise<DetectedField[]> {
  const found: DetectedField[] = [];
  const pages = doc.getPages();
  for (const [pageIndex, page] of pages.entries()) {
    await breathe();
    signal?.throwIfAborted();
    report?.(pageIndex / pages.length, `Seite ${pageIndex + 1} von ${pages.length}`);
    const items = await pageTextItems(await proxy.getPage(pageIndex + 1));
    let finds = detectFields(doc, pageIndex, items, new Set());
    if (finds.length === 0 && listPageImages(doc, pageIndex).length > 0) {
      finds = detectFields(doc, pageIndex, items, new Set(), await scannedShapes(proxy, pageIndex + 1));
    }
    const taken = fieldRects(page);
    found.push(...finds.filter(({ rect }) => !taken.some((other) => sharesMostOfOne(rect, other))));
  }
  const usedNames = fieldNameSet(doc);
  return withoutPageRules(found, pages).map((field) => ({ ...field, name: nameOfFind(field, usedNames) }));
}
