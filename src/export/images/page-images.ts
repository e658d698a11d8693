/** One page as a picture file, or as a page of a TIFF file. */

import type { PDFPageProxy } from 'pdfjs-dist';
import { POINTS_PER_INCH } from '../../pdf/geometry/units.ts';
import { breathe } from '../../pdf/pause.ts';
import { encodeCanvas, type PageCanvas, withPageCanvas } from '../../pdf/raster/page-canvas.ts';
import type { TiffPage } from './tiff.ts';

const JPEG_QUALITY = 0.88;
/** Deflated in one go, a page at 300 dpi would block the window. */
const PIXELS_PER_BAND = 200_000;

export function renderPageImage(
  page: PDFPageProxy,
  dpi: number,
  type: 'image/png' | 'image/jpeg',
  signal?: AbortSignal,
): Promise<Uint8Array> {
  // Page sizes are in points, so 150 dpi gives 150 / 72, about 2.08 pixels per point.
  const scale = dpi / POINTS_PER_INCH;
  return withPageCanvas(page, { scale, signal }, ({ canvas }) => encodeCanvas(canvas, type, JPEG_QUALITY));
}

/**
 * Reads the canvas band by band, in whole rows. A page of 2480 × 3508 pixels gives 81 rows per
 * band and 44 bands, the last with 25 rows.
 */
function rgbBands({ canvas: { width, height }, context }: PageCanvas): ReadableStream<BufferSource> {
  const rows = Math.ceil(PIXELS_PER_BAND / width);
  let top = 0;
  return new ReadableStream({
    // Isn't called again before its promise settles, so `top` moves on by one band at a time.
    async pull(bands) {
      await breathe();
      const rgba = context.getImageData(0, top, width, Math.min(rows, height - top)).data;
      const rgb = new Uint8Array((rgba.length / 4) * 3);
      // Drops the alpha byte: four bytes are read for three written.
      for (let from = 0, to = 0; to < rgb.length; from += 4, to += 3) {
        rgb[to] = rgba[from];
        rgb[to + 1] = rgba[from + 1];
        rgb[to + 2] = rgba[from + 2];
      }
      bands.enqueue(rgb);
      top += rows;
      if (top >= height) bands.close();
    },
  });
}

/**
 * The stream still reads from the canvas while it is compressed, so the blob is awaited inside the
 * callback.
 */
export function renderTiffPage(page: PDFPageProxy, dpi: number, signal?: AbortSignal): Promise<TiffPage> {
  return withPageCanvas(page, { scale: dpi / POINTS_PER_INCH, signal }, async (drawn) => ({
    width: drawn.canvas.width,
    height: drawn.canvas.height,
    dpi: drawn.viewport.scale * POINTS_PER_INCH,
    data: await new Response(rgbBands(drawn).pipeThrough(new CompressionStream('deflate'))).blob(),
  }));
}
