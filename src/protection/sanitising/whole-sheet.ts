/** A page small and in gray with all that its crop hides, for who looks at many of them. */

import type { PDFPage } from '@cantoo/pdf-lib';
import type { PDFWorker } from 'pdfjs-dist';
import { bareJpeg, decodeSmaller } from '../../pages/compress/decode-jpeg.ts';
import { readImage } from '../../pages/compress/recompressible-images.ts';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { findImagePlacements, imageXObjectSizes } from '../../pdf/content/image-placements.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { copyPages } from '../../pdf/copying/copy-pages.ts';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { sheetRect } from '../../pdf/geometry/crop-rect.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { deleteEntries, dictAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { type GrayImage, grayRows, renderGrayByLongSide } from '../../pdf/raster/gray-page.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { pageResources } from '../../pdf/resources/stream-content.ts';

/** Pixels of the longer side. */
const LOOK = 900;
/** Of the pixels that are looked at. Scans of a common resolution are then unpacked in a quarter of their size. */
const ENOUGH = 0.9;

export interface WholeSheet {
  image: GrayImage;
  /** Pixels per point. */
  scale: number;
  toPixel: (point: Point) => Point;
}

/**
 * The photos of a page alone. A scan is hardly ever more, and browsers unpack a photo small in a fraction of the time
 * that drawing the page takes. Undefined for a page with pictures of other kinds.
 */
export async function photosOf(page: PDFPage): Promise<WholeSheet | undefined> {
  const ops = parseContentOps(readPageContent(page.doc, page));
  const placements = findImagePlacements(ops, imageXObjectSizes(page));
  const isAll = placements.length === ops.filter(({ operator }) => operator === 'Do' || operator === 'BI').length;
  const objects = dictAt(pageResources(page), 'XObject');
  const photos = placements.flatMap(({ name, matrix }) => {
    const photo = name === null ? undefined : readImage(page.doc, objects?.get(pdfName(name)));
    return photo?.kind === 'jpeg' ? { photo, matrix } : [];
  });
  if (!isAll || photos.length < placements.length) return undefined;

  const [x1, y1, x2, y2] = sheetRect(page);
  const scale = LOOK / Math.max(x2 - x1, y2 - y1);
  const [width, height] = [Math.ceil((x2 - x1) * scale), Math.ceil((y2 - y1) * scale)];
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) return undefined;
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, width, height);
  for (const { photo, matrix } of photos) {
    const [a, b, c, d, e, f] = matrix;
    const pixels = (x: number, y: number) => ENOUGH * scale * Math.hypot(x, y);
    const jpeg = bareJpeg(photo.stream.contents);
    const picture =
      (await decodeSmaller(jpeg, { width: pixels(a, b), height: pixels(c, d) }).catch(() => undefined)) ??
      (await createImageBitmap(new Blob([jpeg.bytes], { type: 'image/jpeg' })));
    context.setTransform(a * scale, -b * scale, -c * scale, d * scale, (c + e - x1) * scale, (y2 - d - f) * scale);
    context.drawImage(picture, 0, 0, 1, 1);
    picture.close();
  }
  const image = { data: grayRows(context, width, 0, height), width, height };
  canvas.width = 0;
  return { image, scale, toPixel: ([x, y]) => [(x - x1) * scale, (y2 - y) * scale] };
}

/** As the rendering engine has it, with everything on it. */
export async function drawSheet(page: PDFPage, worker: PDFWorker): Promise<WholeSheet> {
  const alone = await createPdf();
  const [copy] = await copyPages(alone, page.doc, [page.doc.getPages().indexOf(page)]);
  deleteEntries(copy.node, 'CropBox', 'Rotate', 'Annots', 'UserUnit');
  alone.addPage(copy);
  const proxy = await openRenderDocument(await savePdf(alone), { xfa: false, worker });
  try {
    const { image, viewport } = await renderGrayByLongSide(proxy, 1, LOOK);
    const toPixel = ([x, y]: Point): Point => {
      const [across, down] = viewport.convertToViewportPoint(x, y);
      return [across, down];
    };
    return { image, scale: viewport.scale, toPixel };
  } finally {
    await proxy.loadingTask.destroy();
  }
}
