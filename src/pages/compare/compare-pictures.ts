/** Compares two versions as they look, one pair of pages at a time. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { renderGrayByScale, renderGrayByWidth } from '../../pdf/raster/gray-page.ts';
import { encodePixels } from '../../pdf/raster/pixels.ts';
import type { Pair } from './compare-versions.ts';
import { hasOtherSign } from './other-sign.ts';
import type { PagePair } from './page-pairs.ts';
import { diffGrayImages } from './picture-diff.ts';

const DIFF_RENDER_WIDTH = 640;
/** Points. Larger pages are drawn larger, or a door that moved on a plan would be a few pixels. */
const A4_HEIGHT = 842;
/** That of A0. */
const LARGEST = 4;
/** Up to this share of differing pixels two pages count as the same, unless a sign is another one. */
const NOISE = 0.0003;
/** Pixels per point at which a 6 and an 8 in small type can be told apart. */
const CLOSE_LOOK = 3.2;

export interface PageDifference {
  pages: PagePair;
  /** The share of pixels that differ. */
  changed: number;
  /** The version that alone has this page. */
  only?: 'old' | 'new';
  /** Absent for pages that look the same. */
  picture?: { url: string; width: number; height: number };
}

/** How many times larger than a sheet of A4 the page is, but not less than once. */
async function enlargement(proxy: PDFDocumentProxy, pageNumber?: number): Promise<number> {
  if (!pageNumber) return 1;
  const { width, height } = (await proxy.getPage(pageNumber)).getViewport({ scale: 1 });
  return Math.max(1, Math.max(width, height) / A4_HEIGHT);
}

async function grayPage(proxy: PDFDocumentProxy, pageNumber: number | undefined, width: number) {
  if (!pageNumber) return undefined;
  const image = await renderGrayByWidth(proxy, pageNumber, width);
  (await proxy.getPage(pageNumber)).cleanup();
  return image;
}

/** Gives the difference of pages that look the same at first, when a sign on them is another one. */
async function lookClosely(versions: Pair<PDFDocumentProxy>, pages: PagePair) {
  const [before, after] = await Promise.all(
    versions.map(async (proxy, version) => {
      const pageNumber = pages[version]!;
      const image = await renderGrayByScale(proxy, pageNumber, CLOSE_LOOK);
      (await proxy.getPage(pageNumber)).cleanup();
      return image;
    }),
  );
  return hasOtherSign(before, after) ? diffGrayImages(before, after) : undefined;
}

/** The pictures' addresses hold until the signal is aborted. */
export async function comparePictures(
  versions: Pair<PDFDocumentProxy>,
  pairs: readonly PagePair[],
  signal: AbortSignal,
  onPage: (difference: PageDifference) => void,
): Promise<void> {
  for (const pages of pairs) {
    const enlargements = await Promise.all(versions.map((proxy, at) => enlargement(proxy, pages[at])));
    const factor = Math.min(LARGEST, Math.max(...enlargements));
    const drawnWidth = Math.round(factor * DIFF_RENDER_WIDTH);
    const [before, after] = await Promise.all(versions.map((proxy, at) => grayPage(proxy, pages[at], drawnWidth)));
    const only = !after ? 'old' : !before ? 'new' : undefined;
    const diff = diffGrayImages(before, after);
    const changed = only ? 1 : diff.changed;
    const differs = changed * factor ** 2 > NOISE;
    const shown = differs ? diff : diff.isSame ? undefined : await lookClosely(versions, pages);
    const png = shown && (await encodePixels(shown, 'image/png'));
    signal.throwIfAborted();
    const { width, height } = shown ?? diff;
    const url = png && URL.createObjectURL(new Blob([png], { type: 'image/png' }));
    if (url) signal.addEventListener('abort', () => URL.revokeObjectURL(url));
    onPage({ pages, changed, only, picture: url ? { url, width, height } : undefined });
  }
}
