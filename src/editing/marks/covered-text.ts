/** Whether texts along the edges would be written over some that the pages have there already. */

import type { PageViewport, PDFDocumentProxy } from 'pdfjs-dist';
import { type PageTextItem, pageTextItems } from '../../pdf/text/page-text-items.ts';
import { MARK_SLOTS } from './mark-tables.ts';
import type { HeaderFooterOptions } from './page-marks.ts';
import { alignedX } from './stamp-text.ts';

/** In points from the upper left corner of the page as seen. */
type Box = [left: number, top: number, right: number, bottom: number];

/** What is to be written, as in the options for headers and footers. */
export type EdgeTexts = Pick<HeaderFooterOptions, 'header' | 'footer' | 'size' | 'margin' | 'pages'>;

/** Width of a letter and height above the baseline, as shares of the size. */
const LETTER = 0.55;
const ASCENT = 0.8;

const overlap = (a: Box, b: Box) => a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3];

function boxOfItem({ transform: [a, b, c, d, x, y], width, height }: PageTextItem, viewport: PageViewport): Box {
  const [along, up] = [width / (Math.hypot(a, b) || 1), (height * ASCENT) / (Math.hypot(c, d) || 1)];
  const [x0, y0] = viewport.convertToViewportPoint(x, y);
  const [x1, y1] = viewport.convertToViewportPoint(x + a * along + c * up, y + b * along + d * up);
  return [Math.min(x0, x1), Math.min(y0, y1), Math.max(x0, x1), Math.max(y0, y1)];
}

function boxesOfMarks(options: EdgeTexts, { width, height }: PageViewport): Box[] {
  const { size, margin } = options;
  return (['header', 'footer'] as const).flatMap((edge) =>
    MARK_SLOTS.flatMap((slot): Box[] => {
      // Placeholders are about as long as what they stand for.
      const length = options[edge][slot].trim().length * LETTER * size;
      const left = alignedX(slot, length, width, margin);
      const top = edge === 'header' ? margin : height - margin - ASCENT * size;
      return length > 0 ? [[left, top, left + length, top + ASCENT * size]] : [];
    }),
  );
}

/** The first such page, counted from 0. */
export async function findCoveredPage(
  proxy: PDFDocumentProxy,
  options: EdgeTexts,
  signal: AbortSignal,
): Promise<number | undefined> {
  const pages = options.pages ?? Array.from({ length: proxy.numPages }, (_, index) => index);
  for (const index of pages) {
    const page = await proxy.getPage(index + 1);
    const viewport = page.getViewport({ scale: 1 });
    const marks = boxesOfMarks(options, viewport);
    const items = marks.length > 0 ? await pageTextItems(page) : [];
    signal.throwIfAborted();
    const isCovered = (item: PageTextItem) =>
      item.str.trim() !== '' && marks.some((mark) => overlap(mark, boxOfItem(item, viewport)));
    if (items.some(isCovered)) return index;
  }
  return undefined;
}
