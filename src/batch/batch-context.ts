/** The services that the steps of one run, or of one folder watch, share. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { saveWithTrueClaims } from '../checks/true-claims.ts';
import { OCR_FAILURE, OcrLoadError } from '../ocr/ocr-worker.ts';
import { Recognizer } from '../ocr/recognizer.ts';
import { addOcrTextLayers } from '../ocr/text-layer.ts';
import { unreadNotice } from '../ocr/words/words.ts';
import type { Resample } from '../pages/compress/compress-document.ts';
import { resampleImage } from '../pages/compress/resample-image.ts';
import { findBlankPages } from '../pages/format/page-detection.ts';
import { withRenderDocument } from '../pages/with-render-document.ts';
import { loadPdf, readableError } from '../pdf/document.ts';
import { openRenderDocument } from '../pdf/render-document.ts';
import { formatMediumDate } from '../ui/formats.ts';

export interface BatchContext {
  /** Ends the step that is running when the person cancels. */
  signal?: AbortSignal;
  open(bytes: Uint8Array): Promise<PDFDocumentProxy>;
  resample: Resample;
  /** Gives page indices. */
  findBlankPages?(proxy: PDFDocumentProxy): Promise<number[]>;
  /** What `{datum}` stands for. */
  date: string;
  /** Adds a text layer to the pages without text. Gives the same bytes when there are none. */
  ocr?(bytes: Uint8Array, note: (text: string) => void): Promise<Uint8Array>;
  /** Ends the recognition worker, if there is one. May be called twice. */
  finish(): void;
}

/** The rendering engine's own errors are English. */
function open(bytes: Uint8Array): Promise<PDFDocumentProxy> {
  return openRenderDocument(bytes).catch((cause) => {
    throw readableError(cause, undefined);
  });
}

export function createBatchContext(signal?: AbortSignal): BatchContext {
  const recognizer = new Recognizer();
  return {
    signal,
    open,
    async resample(request) {
      signal?.throwIfAborted();
      return resampleImage(request);
    },
    findBlankPages: (proxy) => findBlankPages(proxy, () => signal?.throwIfAborted()),
    date: formatMediumDate(new Date()),
    async ocr(bytes, note) {
      const results = await recognizer.recognize(bytes, { signal }).catch(async (cause) => {
        if (signal?.aborted || cause instanceof OcrLoadError) throw cause;
        // Fails with the better reason when the file is to blame.
        await withRenderDocument({ open }, bytes, () => {});
        throw new Error(OCR_FAILURE, { cause });
      });
      const unread = unreadNotice(results);
      if (unread) note(unread);
      if (!results.some(({ words }) => words.length > 0)) return bytes;
      const doc = await loadPdf(bytes);
      await addOcrTextLayers(doc, results);
      const saved = await saveWithTrueClaims(doc, bytes);
      saved.lost.forEach(note);
      return saved.bytes;
    },
    finish: () => recognizer.terminate(),
  };
}
