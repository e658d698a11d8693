/** Browsers draw the bullets of the lists that they print, which no text tells of: without them, the items run together. */

import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { readPaintedBoxes } from '../../pdf/content/painted-boxes.ts';
import { withDrawnBullets } from '../../pdf/text/drawn-bullets.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';

/** Chromium and what builds on it, and programs that turn pages of the web into files. */
const BROWSERS = /^(?:Skia|Qt)\b/;

const printed = new WeakMap<PDFDocumentProxy, Promise<boolean>>();

/** Others write their bullets, and looking for drawn ones takes about as long as showing the page. */
function isPrintedByBrowser(proxy: PDFDocumentProxy): Promise<boolean> {
  let known = printed.get(proxy);
  if (!known) {
    known = proxy.getMetadata().then(
      ({ info }) => BROWSERS.test((info as { Producer?: string }).Producer ?? ''),
      () => false,
    );
    printed.set(proxy, known);
  }
  return known;
}

export async function withPrintedBullets(
  items: readonly PageTextItem[],
  page: PDFPageProxy,
  proxy: PDFDocumentProxy,
): Promise<readonly PageTextItem[]> {
  if (items.length === 0 || !(await isPrintedByBrowser(proxy))) return items;
  const { shapes } = await readPaintedBoxes(page, [1, 0, 0, 1, 0, 0]);
  return withDrawnBullets(items, shapes);
}
