/** Looks beneath what was laid on a scan after a signature. Without recognised text only the picture tells if a price stood there. */

import type { PDFPageProxy } from 'pdfjs-dist';
import { normalizeRect, type Rect } from '../../pdf/geometry/rect.ts';
import { grayRows } from '../../pdf/raster/gray-page.ts';
import { type PageCanvas, withPageCanvas } from '../../pdf/raster/page-canvas.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';

export interface ScanCover {
  pageNumber: number;
  /** On the page, in PDF units. */
  areas: readonly Rect[];
}

/** Pixels per point: digits keep their strokes, and dust fades. */
const SCALE = 2;
const MOST_PIXELS = 16_000_000;
/** In points: lines to write on and their dots are lower than any digit, and no digit has less ink. */
const LOWEST_DIGIT = 4.5;
const LEAST_INK = 5;
/** Of the paper's brightness. */
const INK = 0.6;
/** Of a row or a column; more is a ruled line. */
const RULED = 0.6;

const countOf = (pixels: readonly boolean[]) => pixels.filter(Boolean).length;

/** `scale`: pixels per point. */
function showsWriting(gray: Uint8Array, width: number, scale: number): boolean {
  const height = Math.floor(gray.length / width);
  const paper = Uint8Array.from(gray).sort()[Math.floor(gray.length * 0.8)];
  const isInk = (x: number, y: number) => gray[y * width + x] < paper * INK;
  const range = (length: number) => Array.from({ length }, (_, at) => at);
  const columns = range(width).filter((x) => countOf(range(height).map((y) => isInk(x, y))) < RULED * height);
  const rows = range(height).map((y) => countOf(columns.map((x) => isInk(x, y))));
  let [ink, run] = [0, 0];
  return rows.some((dark) => {
    const isWritten = dark > 0 && dark < RULED * width;
    [ink, run] = isWritten ? [ink + dark, run + 1] : [0, 0];
    return run >= LOWEST_DIGIT * scale && ink >= LEAST_INK * scale ** 2;
  });
}

function hidesWriting({ canvas, context, viewport }: PageCanvas, [ax, ay, bx, by]: Rect): boolean {
  const corners = [viewport.convertToViewportPoint(ax, ay), viewport.convertToViewportPoint(bx, by)];
  const [x1, y1, x2, y2] = normalizeRect(corners.flat() as Rect).map(Math.round);
  const [left, top] = [Math.max(0, x1), Math.max(0, y1)];
  const [right, bottom] = [Math.min(canvas.width, x2), Math.min(canvas.height, y2)];
  if (right - left < 2 || bottom - top < 2) return false;
  const rows = grayRows(context, canvas.width, top, bottom);
  const cut = new Uint8Array((right - left) * (bottom - top));
  for (let y = 0; y < bottom - top; y++) {
    cut.set(rows.subarray(y * canvas.width + left, y * canvas.width + right), y * (right - left));
  }
  return showsWriting(cut, right - left, viewport.scale);
}

/** Those that hide something written. */
export async function coversOfWriting(
  bytes: Uint8Array,
  covers: readonly ScanCover[],
  password?: string,
): Promise<Set<ScanCover>> {
  const proxy = await openRenderDocument(bytes, { password });
  const found = new Set<ScanCover>();
  const look = (page: PDFPageProxy, here: readonly ScanCover[]) =>
    withPageCanvas(page, { scale: SCALE, maxPixels: MOST_PIXELS, annotations: false }, (drawn) => {
      for (const cover of here) if (cover.areas.some((area) => hidesWriting(drawn, area))) found.add(cover);
    });
  try {
    for (const pageNumber of new Set(covers.map((cover) => cover.pageNumber))) {
      await look(
        await proxy.getPage(pageNumber),
        covers.filter((cover) => cover.pageNumber === pageNumber),
      );
    }
  } finally {
    await proxy.loadingTask.destroy();
  }
  return found;
}
