/** Looks for places for entries on every page of a document, in its drawing or in the picture of a scan. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { listPageImages } from '../../pdf/content/image-placements.ts';
import { boundingBox, type Rect } from '../../pdf/geometry/rect.ts';
import { breathe } from '../../pdf/pause.ts';
import { measuredTextItems } from '../../pdf/text/measured-text-items.ts';
import { type PageTextItem, pageTextItems } from '../../pdf/text/page-text-items.ts';
import type { RunContext } from '../../ui/use-run.ts';
import { fieldRects } from '../fields/field-style.ts';
import { fieldNameSet } from '../fields/form-fields.ts';
import { onlyBlankPlaces } from './blank-places.ts';
import { type DetectedField, detectFields, detectFieldsOn, nameOfFind } from './detect-fields.ts';
import { drawScan } from './scans/draw-scan.ts';
import { readScan } from './scans/scanned-page.ts';
import { boxArea } from './word-boxes.ts';

/** Of the page's height: where headers and footers stand. */
const RIM_SHARE = 0.15;
/** Of the page: pictures of a form are this large. */
const SCAN_SHARE = 0.3;

/** A logo on a letter is no scan. */
function isPicture(doc: PDFDocument, pageIndex: number): boolean {
  const { width, height } = doc.getPage(pageIndex).getMediaBox();
  const areas = listPageImages(doc, pageIndex).map(({ corners }) => boxArea(boundingBox(corners)));
  return areas.reduce((sum, area) => sum + area, 0) > SCAN_SHARE * width * height;
}

/** The names are given later. */
async function detectOnScan(proxy: PDFDocumentProxy, pageIndex: number, items: readonly PageTextItem[]) {
  const { page, toPage } = readScan(await drawScan(proxy, pageIndex + 1), items);
  return detectFieldsOn(page, new Set()).map((field) => ({ ...field, rect: toPage(field.rect), page: pageIndex }));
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
    const shown = await proxy.getPage(pageIndex + 1);
    const drawn = detectFields(doc, pageIndex, await pageTextItems(shown), new Set());
    // Recognised words bring a scan's underscores with them, but neither its lines nor its boxes.
    const scanned = isPicture(doc, pageIndex)
      ? await detectOnScan(proxy, pageIndex, await measuredTextItems(shown))
      : [];
    const finds = scanned.length > drawn.length ? scanned : await onlyBlankPlaces(proxy, pageIndex + 1, drawn);
    const taken = fieldRects(page);
    found.push(...finds.filter(({ rect }) => !taken.some((other) => sharesMostOfOne(rect, other))));
  }
  const usedNames = fieldNameSet(doc);
  return withoutPageRules(found, pages).map((field) => ({ ...field, name: nameOfFind(field, usedNames) }));
}
