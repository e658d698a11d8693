/** A page as shown, in gray: what comparing pages and looking for their content, boxes and lines work on. */

import type { PageViewport, PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { type PageCanvas, withPageCanvas } from './page-canvas.ts';

export interface GrayImage {
  /** One byte per pixel, 0 for black, row by row from the top left. */
  data: Uint8Array;
  width: number;
  height: number;
}

/** From the row `top` to the one before `bottom`. */
export function grayRows(context: PageCanvas['context'], width: number, top: number, bottom: number): Uint8Array {
  const rgba = context.getImageData(0, top, width, bottom - top).data;
  const data = new Uint8Array(width * (bottom - top));
  for (let pixel = 0, at = 0; pixel < data.length; pixel++, at += 4) {
    data[pixel] = (299 * rgba[at] + 587 * rgba[at + 1] + 114 * rgba[at + 2]) / 1000;
  }
  return data;
}

const toGray = ({ canvas: { width, height }, context }: PageCanvas): GrayImage => ({
  data: grayRows(context, width, 0, height),
  width,
  height,
});

/** The darkest of a pixel's three colours: in gray, yellow ink is almost white. */
export function toDarkest({ canvas: { width, height }, context }: PageCanvas): GrayImage {
  const rgba = context.getImageData(0, 0, width, height).data;
  const data = new Uint8Array(width * height);
  for (let pixel = 0, at = 0; pixel < data.length; pixel++, at += 4) {
    data[pixel] = Math.min(rgba[at], rgba[at + 1], rgba[at + 2]);
  }
  return { data, width, height };
}

/** The sides are rounded up. The viewport turns the image's pixels back into points. */
export async function renderGrayByLongSide(
  proxy: PDFDocumentProxy,
  pageNumber: number,
  longSide: number,
  read = toGray,
): Promise<{ image: GrayImage; viewport: PageViewport; page: PDFPageProxy }> {
  const page = await proxy.getPage(pageNumber);
  return withPageCanvas(page, { longSide }, (drawn) => ({ image: read(drawn), viewport: drawn.viewport, page }));
}

/** The sides are rounded to the nearest pixel. */
export async function renderGrayByWidth(
  proxy: PDFDocumentProxy,
  pageNumber: number,
  width: number,
): Promise<GrayImage> {
  return withPageCanvas(await proxy.getPage(pageNumber), { width, rounding: 'nearest' }, toGray);
}

/** Pixels of what every device can draw on; larger pages are drawn at a smaller scale. */
const MOST_PIXELS = 16_000_000;

/** `scale` is in pixels per point. */
export async function renderGrayByScale(
  proxy: PDFDocumentProxy,
  pageNumber: number,
  scale: number,
): Promise<GrayImage> {
  const options = { scale, maxPixels: MOST_PIXELS, rounding: 'nearest' } as const;
  return withPageCanvas(await proxy.getPage(pageNumber), options, toGray);
}
