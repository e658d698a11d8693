/** Looks for places for entries on every page of a document, in its drawing or in the picture of a scan. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { listPageImages } from '../../pdf/content/image-placements.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import { POINTS_PER_INCH } from '../../pdf/geometry/units.ts';
import { breathe } from '../../pdf/pause.ts';
import { grayOf } from '../../pdf/raster/gray-page.ts';
import { withPageCanvas } from '../../pdf/raster/page-canvas.ts';
import { straighten } from '../../pdf/raster/straighten.ts';
import { pageTextItems } from '../../pdf/text/page-text-items.ts';
import type { RunContext } from '../../ui/use-run.ts';
import { fieldRects } from '../fields/field-style.ts';
import { fieldNameSet } from '../fields/form-fields.ts';
import { type DetectedField, detectFields, nameOfFind } from './detect-fields.ts';
import type { ScannedPage } from './form-page.ts';
import { readScanShapes } from './scan-shapes.ts';

const PIXELS_PER_POINT = 150 / POINTS_PER_INCH;
/** Some scans call each of their pixels a point. */
const LONGEST_SIDE = 4000;
/** In degrees. With more, a long line drifts out of its cells. */
const LEAST_SLANT = 0.1;
/** Of the page's height: where headers and footers stand. */
const RIM_SHARE = 0.15;

async function readScannedPage(proxy: PDFDocumentProxy, pageNumber: number): Promise<ScannedPage> {
  const page = await proxy.getPage(pageNumber);
  const { width, height } = page.getViewport({ scale: PIXELS_PER_POINT });
  const longSide = Math.min(LONGEST_SIDE, Math.round(Math.max(width, height)));
  const { pixels, viewport } = await withPageCanvas(
    page,
    { longSide, annotations: false, smooth: true },
    ({ canvas, context, viewport }) => ({
      pixels: context.getImageData(0, 0, canvas.width, canvas.height),
      viewport,
    }),
  );
  const straight = straighten(pixels, LEAST_SLANT);
  const picture = grayOf(straight.pixels);
  const { scale } = viewport;
  const toPage = (x: number, y: number) =>
    viewport.convertToPdfPoint(...straight.toSlanted(x * scale, picture.height - y * scale)) as [number, number];
  const [corner, right, above] = [toPage(0, 0), toPage(1, 0), toPage(0, 1)];
  return {
    ...readScanShapes(picture, scale),
    toPage: [
      right[0] - corner[0],
      right[1] - corner[1],
      above[0] - corner[0],
      above[1] - corner[1],
      corner[0],
      corner[1],
    ],
    width: picture.width / scale,
    height: picture.height / scale,
  };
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
      finds = detectFields(doc, pageIndex, items, new Set(), await readScannedPage(proxy, pageIndex + 1));
    }
    const taken = fieldRects(page);
    found.push(...finds.filter(({ rect }) => !taken.some((other) => sharesMostOfOne(rect, other))));
  }
  const usedNames = fieldNameSet(doc);
  return withoutPageRules(found, pages).map((field) => ({ ...field, name: nameOfFind(field, usedNames) }));
}
