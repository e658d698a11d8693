/** The picture of a page, as large as the sheet that was scanned. The page may be smaller or larger than that. */

import type { PDFPageProxy } from 'pdfjs-dist';
import { withPageCanvas } from '../../pdf/raster/page-canvas.ts';
import { drawForPrint, SMALL_SIDE } from './print-size.ts';

/** Dots per inch in which the print of a small page can be measured. */
const FINE = 300;

interface SheetOptions {
  /** Small pages get finer pictures. */
  dotsPerInch: number;
  maxPixels: number;
  /** In degrees, instead of the page's own. */
  rotation?: number;
  signal?: AbortSignal;
}

const longerSideOf = (page: PDFPageProxy) => {
  const { width, height } = page.getViewport({ scale: 1 });
  return Math.max(width, height);
};

/** The sheet taken for `enlarged` times as large as the page. */
export async function drawEnlarged(page: PDFPageProxy, { dotsPerInch, ...options }: SheetOptions, enlarged: number) {
  const scale = (enlarged * dotsPerInch) / 72;
  return withPageCanvas(
    page,
    { ...options, scale, annotations: false, smooth: true },
    ({ canvas, context, viewport }) => ({
      pixels: context.getImageData(0, 0, canvas.width, canvas.height),
      viewport,
      enlarged,
    }),
  );
}

/** As it is seen, without its comments and fields. The sheet is `enlarged` times as large as the page. */
export function drawSheet(page: PDFPageProxy, options: SheetOptions) {
  const longerSide = longerSideOf(page);
  const dotsPerInch = longerSide > SMALL_SIDE ? options.dotsPerInch : Math.max(FINE, options.dotsPerInch);
  return drawForPrint(longerSide, (enlarged) => drawEnlarged(page, { ...options, dotsPerInch }, enlarged));
}

/** How many times as large as its page the scanned sheet is, so that a picture of the page stays readable. At least 1. */
export async function sheetEnlargement(page: PDFPageProxy, maxPixels: number): Promise<number> {
  if (longerSideOf(page) > SMALL_SIDE) return 1;
  return (await drawSheet(page, { dotsPerInch: FINE, maxPixels })).enlarged;
}
