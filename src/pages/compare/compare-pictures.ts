/** Compares two versions as they look, one pair of pages at a time. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { renderGrayByWidth } from '../../pdf/raster/gray-page.ts';
import { encodePixels } from '../../pdf/raster/pixels.ts';
import type { Pair } from './compare-versions.ts';
import { diffGrayImages } from './picture-diff.ts';

const DIFF_RENDER_WIDTH = 640;
/** Up to this share of differing pixels two pages count as the same. */
const NOISE = 0.0003;

export interface PageDifference {
  page: number;
  /** The share of pixels that differ. */
  changed: number;
  /** The version that alone has this page. */
  only?: 'old' | 'new';
  /** Absent for pages that look the same. */
  picture?: { url: string; width: number; height: number };
}

async function grayPage(proxy: PDFDocumentProxy, pageNumber: number) {
  if (pageNumber > proxy.numPages) return undefined;
  const image = await renderGrayByWidth(proxy, pageNumber, DIFF_RENDER_WIDTH);
  (await proxy.getPage(pageNumber)).cleanup();
  return image;
}

/** The pictures' addresses hold until the signal is aborted. */
export async function comparePictures(
  versions: Pair<PDFDocumentProxy>,
  signal: AbortSignal,
  onPage: (difference: PageDifference) => void,
): Promise<void> {
  for (let page = 1; versions.some(({ numPages }) => page <= numPages); page++) {
    const [before, after] = await Promise.all(versions.map((proxy) => grayPage(proxy, page)));
    const only = !after ? 'old' : !before ? 'new' : undefined;
    const diff = diffGrayImages(before, after);
    const changed = only ? 1 : diff.changed;
    const png = changed > NOISE ? await encodePixels(diff, 'image/png') : undefined;
    signal.throwIfAborted();
    const { width, height } = diff;
    const url = png && URL.createObjectURL(new Blob([png], { type: 'image/png' }));
    if (url) signal.addEventListener('abort', () => URL.revokeObjectURL(url));
    onPage({ page, changed, only, picture: url ? { url, width, height } : undefined });
  }
}
