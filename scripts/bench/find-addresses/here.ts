/*
 * Opens a document of 300 pages and finds its addresses. Generating the bytes is left to prepare,
 * so a run covers both opening and searching.
 */
import { addressesOfDocument } from '../../../src/annotations/links/web-addresses.ts';
import { openRenderDocument } from '../../../src/pdf/render-document.ts';
import { longDocument } from '../first-page/document.ts';

export async function prepare() {
  const bytes = await longDocument();
  return async () => {
    const proxy = await openRenderDocument(bytes);
    await addressesOfDocument(proxy);
    // A timer's task comes after the awaiting caller has read the clock, so closing isn't counted.
    setTimeout(() => proxy.loadingTask.destroy());
  };
}
