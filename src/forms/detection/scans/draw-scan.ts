/** Draws a scanned page, so that places to write on can be looked for in its picture. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import type { Matrix } from '../../../pdf/geometry/matrix.ts';
import { withPageCanvas } from '../../../pdf/raster/page-canvas.ts';
import type { DrawnScan } from './scanned-page.ts';

const DOTS_PER_INCH = 200;
/** Some scans call each of their pixels a point. */
const MOST_PIXELS = 8_000_000;

export async function drawScan(
  proxy: PDFDocumentProxy,
  pageNumber: number,
  { withoutText = false } = {},
): Promise<DrawnScan> {
  const page = await proxy.getPage(pageNumber);
  const options = { scale: DOTS_PER_INCH / 72, maxPixels: MOST_PIXELS, annotations: false, smooth: true, withoutText };
  return withPageCanvas(page, options, ({ canvas, context, viewport }) => ({
    pixels: context.getImageData(0, 0, canvas.width, canvas.height),
    matrix: viewport.transform as unknown as Matrix,
    scale: viewport.scale,
  }));
}
