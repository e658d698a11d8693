/** The one loop over pages that the panel and the actions share. `text-layer.ts` writes what it finds. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { withRenderDocument } from '../pages/with-render-document.ts';
import { withPageCanvas } from '../pdf/raster/page-canvas.ts';
import { openRenderDocument } from '../pdf/render-document.ts';
import { pageTurn, turnPoint } from '../pdf/text/page-turn.ts';
import { DEFAULT_LANGUAGES } from './languages.ts';
import { createOcrWorker, type OcrWorker } from './ocr-worker.ts';
import { readLines } from './read-lines.ts';
import { straighten } from './straighten.ts';
import { meanConfidence, type OcrPageResult, wordsFromRecognition } from './words.ts';

const DPI = 300;
const MAX_PIXELS = 30_000_000;
/** A page number or a stamp on a scan is no text yet. */
const MOST_LETTERS_WITHOUT_TEXT = 20;
const TESTED_AT_ONCE = 8;

async function pageHasText(proxy: PDFDocumentProxy, pageNumber: number): Promise<boolean> {
  const { items } = await (await proxy.getPage(pageNumber)).getTextContent();
  const letters = items.reduce((sum, item) => sum + ('str' in item ? item.str.trim().length : 0), 0);
  return letters > MOST_LETTERS_WITHOUT_TEXT;
}

async function pagesWithoutText(proxy: PDFDocumentProxy, pageNumbers: readonly number[], signal: AbortSignal) {
  const found: number[] = [];
  for (let from = 0; from < pageNumbers.length; from += TESTED_AT_ONCE) {
    signal.throwIfAborted();
    const some = pageNumbers.slice(from, from + TESTED_AT_ONCE);
    const hasText = await Promise.all(some.map((pageNumber) => pageHasText(proxy, pageNumber)));
    found.push(...some.filter((_, index) => !hasText[index]));
  }
  return found;
}

/** The page as it is seen, without its comments and fields. */
async function drawPage(proxy: PDFDocumentProxy, pageNumber: number, signal: AbortSignal) {
  const page = await proxy.getPage(pageNumber);
  const options = { scale: DPI / 72, maxPixels: MAX_PIXELS, annotations: false, smooth: true, signal };
  const { pixels, viewport } = await withPageCanvas(page, options, ({ canvas, context, viewport }) => ({
    pixels: context.getImageData(0, 0, canvas.width, canvas.height),
    viewport,
  }));
  page.cleanup();
  return { page, pixels, viewport };
}

type DrawnPage = Awaited<ReturnType<typeof drawPage>>;

async function recognizePage(worker: OcrWorker, { page, pixels, viewport }: DrawnPage): Promise<OcrPageResult> {
  const turn = pageTurn(page.rotate);
  const straight = straighten(pixels);
  const toPdf = (x: number, y: number) =>
    turnPoint(viewport.convertToPdfPoint(...straight.toSlanted(x, y)) as [number, number], turn);
  const words = wordsFromRecognition(await readLines(worker, straight.pixels), toPdf, viewport.scale * page.userUnit);
  return { page: page.pageNumber, objectNumber: page.ref?.num, turn, words, confidence: meanConfidence(words) };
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

/** Starts its worker with the first page that needs one and keeps it for further files, one at a time. */
export class Recognizer {
  private readonly languages: readonly string[];
  private worker: OcrWorker | undefined;
  private life = new AbortController();
  private onFraction: ((fraction: number) => void) | undefined;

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
      return await withRenderDocument({ open }, bytes, (proxy) => this.readPages(proxy, options, life));
    } catch (error) {
      // The next file gets a fresh worker.
      if (!life.aborted) this.terminate();
      throw error;
    } finally {
      signal?.removeEventListener('abort', cancel);
    }
  }

  /** Ends the worker, and a run with it. */
  terminate(reason?: unknown): void {
    this.life.abort(reason);
    this.life = new AbortController();
    this.worker = undefined;
  }

  private async readPages(proxy: PDFDocumentProxy, options: RecognizeOptions, life: AbortSignal) {
    // The pages of a dynamic form are laid out when it is shown; none of them is a scan.
    if (proxy.isPureXfa) return [];
    const listed = options.pageNumbers ?? Array.from({ length: proxy.numPages }, (_, index) => index + 1);
    const pageNumbers = options.includeText ? listed : await pagesWithoutText(proxy, listed, life);
    const total = pageNumbers.length;
    const results: OcrPageResult[] = [];
    const draw = (index: number) => {
      const drawing = index < total ? drawPage(proxy, pageNumbers[index], life) : undefined;
      // A page that fails says so when its turn comes.
      drawing?.catch(() => {});
      return drawing;
    };
    for (let done = 0, next = draw(0); next; done++) {
      life.throwIfAborted();
      this.worker ??= await createOcrWorker(this.languages, (fraction) => this.onFraction?.(fraction), life);
      this.onFraction = (fraction) => options.onProgress?.({ done, total, fraction: (done + fraction) / total });
      this.onFraction(0);
      const reading = recognizePage(this.worker, await next);
      // One page ahead, so that the engine never waits.
      next = draw(done + 1);
      const result = await reading;
      results.push(result);
      options.onPage?.(result);
    }
    return results;
  }
}
