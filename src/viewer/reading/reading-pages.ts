/** What the text view shows: the blocks of every page, and the sizes of its type. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { type PageBlock, readPageLines } from '../../pdf/text/page-blocks.ts';
import { withLoneMarksInLine, withRaisedNumbers } from '../../pdf/text/raised-marks.ts';
import { withEntries } from './entries-on-page.ts';
import { partTitles } from './part-titles.ts';
import { withPrintedBullets } from './printed-lists.ts';

export interface ReadingPage {
  blocks: PageBlock[];
  /** The page could not be read at all. */
  damaged: boolean;
  /** Its text, if there is any, was only entered on it: such a page may be a scan. */
  isBare: boolean;
}

/** In CSS pixels. */
export const READER_TEXT_SIZES: readonly number[] = [15, 16, 18, 20, 22, 25, 28];
const DEFAULT_SIZE_STEP = 2;

/** The size after (1) or before (-1) any size that the settings allow. */
export function nextReaderSize(size: number, direction: -1 | 1): number {
  const step = READER_TEXT_SIZES.findIndex((candidate) => candidate >= size);
  const next = (step < 0 ? DEFAULT_SIZE_STEP : step) + direction;
  return READER_TEXT_SIZES[Math.min(Math.max(next, 0), READER_TEXT_SIZES.length - 1)];
}

/** Pages read at the same time: enough to keep the engine busy. */
const AHEAD = 4;

/** The blocks of a page with what was entered there. */
export async function readFilledPage(proxy: PDFDocumentProxy, page: number): Promise<Omit<ReadingPage, 'damaged'>> {
  if ((await proxy.getPage(page)).isPureXfa) {
    const { readXfaBlocks } = await import('./xfa-blocks.ts');
    return { blocks: await readXfaBlocks(proxy, page), isBare: false };
  }
  let isBare = false;
  const { blocks } = await readPageLines(proxy, await proxy.getPage(page), async (items, own) => {
    isBare = !items.some(({ str }) => str.trim());
    const text = withRaisedNumbers(withLoneMarksInLine(items));
    return withEntries(await withPrintedBullets(text, own, proxy), own, proxy);
  });
  return { blocks: partTitles(blocks), isBare };
}

const readPage = (proxy: PDFDocumentProxy, page: number): Promise<ReadingPage> =>
  readFilledPage(proxy, page).then(
    (filled) => ({ ...filled, damaged: false }),
    () => ({ blocks: [], damaged: true, isBare: false }),
  );

/** Reads the pages in order. `publish` gets all of them so far: the first three at once, then in tens. */
export async function loadReadingPages(
  proxy: PDFDocumentProxy,
  signal: AbortSignal,
  publish: (pages: ReadingPage[]) => void,
): Promise<void> {
  const count = proxy.numPages;
  const reading: Promise<ReadingPage>[] = [];
  const pages: ReadingPage[] = [];
  while (pages.length < count) {
    while (reading.length < Math.min(pages.length + AHEAD, count)) reading.push(readPage(proxy, reading.length + 1));
    const page = await reading[pages.length];
    if (signal.aborted) return;
    pages.push(page);
    if (pages.length <= 3 || pages.length % 10 === 0 || pages.length === count) publish([...pages]);
  }
}
