/**
 * Reads all pages of a view's document, so that each gets its own size. The engine's viewer doesn't do it here: it would
 * go on after an edit and give pages of the old state to the new document.
 */

import type { PDFPageProxy } from 'pdfjs-dist';
import { notify } from '../../ui/notify.ts';
import { getPageView, type PageView, type ViewerEntry } from '../registry.ts';

/** Longer documents get the sizes of pages only when these come into view. */
const LONGEST = 5000;
const PAGES_AT_ONCE = 250;

interface ReadablePage extends PageView {
  setPdfPage: (page: PDFPageProxy) => void;
}

/** The browser shows what was drawn only when the task that drew it has ended. */
async function firstPageShown({ viewer }: ViewerEntry): Promise<void> {
  await viewer.onePageRendered;
  await new Promise((resolve) => setTimeout(resolve));
}

/** Waits until the first page is shown, or until the timeout if that page is slow to draw. */
export async function waitForFirstPage(entry: ViewerEntry | undefined, timeoutMs: number): Promise<void> {
  const limit = new Promise((resolve) => setTimeout(resolve, timeoutMs));
  await Promise.race([entry && firstPageShown(entry), limit]);
}

/** The view's event bus tells with `pagesread` that all sizes are right. */
export function readPages(entry: ViewerEntry): void {
  const { viewer, eventBus } = entry;
  let hasReported = false;
  /** Once for a view: a damaged file often has many such pages. */
  const report = (sentence: string) => {
    if (!hasReported) notify.error(sentence);
    hasReported = true;
  };
  const reportUnreadable = (pageNumber: number) =>
    report(`Seite ${pageNumber} lässt sich nicht anzeigen. Die Datei ist dort beschädigt.`);
  eventBus.on('pagerendered', ({ pageNumber, error }: { pageNumber: number; error?: unknown }) => {
    if (error) reportUnreadable(pageNumber);
    // Set by a patch of the engine (`scripts/engine-streams.mjs`).
    else if (getPageView(entry, pageNumber)?.pdfPage?.commonObjs.has(`damaged-page-${pageNumber - 1}`))
      report(`Die Datei ist auf Seite ${pageNumber} beschädigt. Dort können Inhalte fehlen.`);
  });
  const readAll = async () => {
    const proxy = viewer.pdfDocument!;
    const isShown = () => viewer.pdfDocument === proxy;
    const readPage = async (number: number) => {
      const page = await proxy.getPage(number).catch(() => null);
      if (!isShown()) return;
      if (!page) return reportUnreadable(number);
      const view = getPageView(entry, number) as ReadablePage;
      if (!view.pdfPage) view.setPdfPage(page);
    };

    // What the person waits for comes first.
    await firstPageShown(entry);
    const last = viewer.pagesCount > LONGEST ? 1 : viewer.pagesCount;
    for (let next = 2; next <= last && isShown(); next += PAGES_AT_ONCE) {
      const count = Math.min(PAGES_AT_ONCE, last - next + 1);
      await Promise.all(Array.from({ length: count }, (_, index) => readPage(next + index)));
    }
    if (isShown()) eventBus.dispatch('pagesread', { source: viewer });
  };
  eventBus.on('pagesinit', () => void readAll());
}
