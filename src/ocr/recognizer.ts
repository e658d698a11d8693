/** The one loop over pages that the panel and the actions share. `text-layer.ts` writes what it finds. */

import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { withRenderDocument } from '../pages/with-render-document.ts';
import { loadPageRuns } from '../pdf/content/page-runs.ts';
import { isScanWithoutText } from '../pdf/content/stamped-scans.ts';
import { pdfDocumentCache } from '../pdf/document-cache.ts';
import type { Matrix } from '../pdf/geometry/matrix.ts';
import { openRenderDocument } from '../pdf/render-document.ts';
import { countKnownLetters } from '../pdf/text/numbered-fonts.ts';
import { readTextContent } from '../pdf/text/page-text-items.ts';
import { DEFAULT_LANGUAGES } from './languages.ts';
import { createOcrWorker, type OcrWorker, PICTURE_DPI } from './ocr-worker.ts';
import { drawEnlarged, drawSheet } from './picture/sheet-picture.ts';
import type { DrawnSheet } from './read-sheet.ts';
import { readSheetInWorker } from './sheet-in-worker.ts';
import { withoutShownText } from './words/shown-text.ts';
import type { OcrPageResult } from './words/words.ts';

const MAX_PIXELS = 30_000_000;
/** A page number or a stamp on a scan is no text yet. */
const MOST_LETTERS_WITHOUT_TEXT = 20;
const TESTED_AT_ONCE = 8;
/** Each takes a core and some 150 MB. */
const MOST_WORKERS = 4;

interface ReadDocument {
  proxy: PDFDocumentProxy;
  bytes: Uint8Array;
  password?: string;
}

async function pageHasText({ proxy, bytes, password }: ReadDocument, pageNumber: number): Promise<boolean> {
  const { items } = await readTextContent(await proxy.getPage(pageNumber));
  if (countKnownLetters(items) <= MOST_LETTERS_WITHOUT_TEXT) return false;
  // Its footer or a note that it is paid may be longer, and says nothing of what is on the paper.
  const doc = await pdfDocumentCache(bytes, password).catch(() => undefined);
  return !doc || !isScanWithoutText(doc, doc.getPage(pageNumber - 1));
}

async function pagesWithoutText(document: ReadDocument, pageNumbers: readonly number[], signal: AbortSignal) {
  const found: number[] = [];
  for (let from = 0; from < pageNumbers.length; from += TESTED_AT_ONCE) {
    signal.throwIfAborted();
    const some = pageNumbers.slice(from, from + TESTED_AT_ONCE);
    const hasText = await Promise.all(some.map((pageNumber) => pageHasText(document, pageNumber)));
    found.push(...some.filter((_, index) => !hasText[index]));
  }
  return found;
}

const PICTURE = { dotsPerInch: PICTURE_DPI, maxPixels: MAX_PIXELS };

type Drawn = Awaited<ReturnType<typeof drawSheet>>;

const asSheet = ({ userUnit }: PDFPageProxy, { pixels, enlarged, viewport }: Drawn): DrawnSheet => ({
  pixels: { data: pixels.data, width: pixels.width, height: pixels.height },
  enlarged,
  scale: viewport.scale,
  rotation: viewport.rotation,
  transform: viewport.transform as unknown as Matrix,
  userUnit,
});

async function drawPage(proxy: PDFDocumentProxy, pageNumber: number, signal: AbortSignal) {
  const page = await proxy.getPage(pageNumber);
  const sheet = asSheet(page, await drawSheet(page, { ...PICTURE, signal }));
  page.cleanup();
  return { page, sheet };
}

async function recognizePage(
  { bytes, password }: ReadDocument,
  engine: OcrWorker,
  { page, sheet }: Awaited<ReturnType<typeof drawPage>>,
  signal: AbortSignal,
): Promise<OcrPageResult> {
  const drawAgain = async (enlarged: number, rotation: number) => {
    const again = asSheet(page, await drawEnlarged(page, { ...PICTURE, rotation, signal }, enlarged));
    page.cleanup();
    return again;
  };
  const reading = await readSheetInWorker(engine, sheet, drawAgain, signal);
  const { pageNumber } = page;
  // A file that can be shown but not changed takes no text either.
  const readRuns = () =>
    loadPageRuns(bytes, pageNumber - 1, password).then(
      ({ runs }) => runs,
      () => [],
    );
  return withoutShownText(page, { page: pageNumber, objectNumber: page.ref?.num, ...reading }, readRuns);
}

export interface OcrProgress {
  /** Pages finished, of `total` to be recognised. */
  done: number;
  total: number;
  /** Of the whole run, 0 to 1. */
  fraction: number;
}

interface RecognizeOptions {
  password?: string;
  /** Counted from 1; all when absent. */
  pageNumbers?: readonly number[];
  /** Also reads pages that have text already. */
  includeText?: boolean;
  /** The run fails at once with its reason. */
  signal?: AbortSignal;
  onProgress?: (progress: OcrProgress) => void;
  /** Gets each page as it is finished, for callers that keep these when the run fails later. */
  onPage?: (result: OcrPageResult) => void;
}

/** Starts its workers with the first pages that need them and keeps them for further files, one file at a time. */
export class Recognizer {
  private readonly languages: readonly string[];
  private workers: OcrWorker[] = [];
  private life = new AbortController();
  /** Of the page that each worker is reading, 0 to 1. */
  private fractions: number[] = [];
  private onFraction: (() => void) | undefined;

  constructor(languages = DEFAULT_LANGUAGES) {
    this.languages = languages;
  }

  /** No results when no page needed it. Opens the bytes itself: an edit would close the view's document under it. */
  async recognize(bytes: Uint8Array, options: RecognizeOptions = {}): Promise<OcrPageResult[]> {
    const { password, signal } = options;
    signal?.throwIfAborted();
    const life = this.life.signal;
    const cancel = () => this.terminate(signal?.reason);
    signal?.addEventListener('abort', cancel);
    try {
      const open = (data: Uint8Array) => openRenderDocument(data, { password });
      return await withRenderDocument({ open }, bytes, (proxy) =>
        this.readPages({ proxy, bytes, password }, options, life),
      );
    } catch (error) {
      // The next file gets fresh workers.
      if (!life.aborted) this.terminate();
      throw error;
    } finally {
      signal?.removeEventListener('abort', cancel);
    }
  }

  /** Ends the workers, and a run with them. */
  terminate(reason?: unknown): void {
    this.life.abort(reason);
    this.life = new AbortController();
    this.workers = [];
    this.fractions = [];
  }

  private async workerAt(index: number, life: AbortSignal): Promise<OcrWorker> {
    const { fractions } = this;
    const showFraction = (fraction: number) => {
      fractions[index] = fraction;
      this.onFraction?.();
    };
    this.workers[index] ??= await createOcrWorker(this.languages, showFraction, life);
    return this.workers[index];
  }

  private async readPages(document: ReadDocument, options: RecognizeOptions, life: AbortSignal) {
    const { proxy } = document;
    // The pages of a dynamic form are laid out when it is shown; none of them is a scan.
    if (proxy.isPureXfa) return [];
    const listed = options.pageNumbers ?? Array.from({ length: proxy.numPages }, (_, index) => index + 1);
    const pageNumbers = options.includeText ? listed : await pagesWithoutText(document, listed, life);
    const total = pageNumbers.length;
    const { fractions } = this;
    const results: OcrPageResult[] = [];
    this.onFraction = () => {
      const underWay = fractions.reduce((sum, fraction) => sum + fraction, 0);
      options.onProgress?.({ done: results.length, total, fraction: (results.length + underWay) / total });
    };
    const waiting = [...pageNumbers];
    const drawNext = () => {
      const pageNumber = waiting.shift();
      const drawing = pageNumber === undefined ? undefined : drawPage(proxy, pageNumber, life);
      // A page that fails says so when its turn comes.
      drawing?.catch(() => {});
      return drawing;
    };
    let ahead = drawNext();
    // One page ahead of all workers, so that none of them waits.
    const takePage = () => {
      const drawing = ahead;
      ahead = drawNext();
      return drawing;
    };
    const readWith = async (index: number) => {
      for (let drawing = takePage(); drawing; drawing = takePage()) {
        const worker = await this.workerAt(index, life);
        const result = await recognizePage(document, worker, await drawing, life);
        life.throwIfAborted();
        fractions[index] = 0;
        results.push(result);
        options.onPage?.(result);
        this.onFraction?.();
      }
    };
    if (total > 0) this.onFraction();
    const count = Math.min(total, MOST_WORKERS, Math.ceil(navigator.hardwareConcurrency / 2));
    await Promise.all(Array.from({ length: count }, (_, index) => readWith(index)));
    return results.sort((one, other) => one.page - other.page);
  }
}
