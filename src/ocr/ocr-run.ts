/** A recognition that runs. It goes on while another tab is in front, and ends when its tool or document is closed. */

import { parsePageRange } from '../pages/page-range.ts';
import { errorMessage } from '../ui/error-message.ts';
import { notify } from '../ui/notify.ts';
import { getDocument, type OpenDocument } from '../workspace/documents/document-store.ts';
import { createToolState } from '../workspace/documents/tool-state.ts';
import { recognizeOpenDocument } from './ocr-commands.ts';
import { setReview } from './review/review-store.ts';

interface OcrRun {
  /** There while it runs. Aborting it keeps the finished pages. */
  stop?: AbortController;
  /** 0 to 1; absent while the engine loads. */
  progress?: number;
  text?: string;
  /** Why the last run failed. */
  error?: string;
}

export const ocrRunStore = createToolState<OcrRun>('ocr');

interface OcrChoices {
  languages: readonly string[];
  includeText: boolean;
  /** As typed; all pages when absent. */
  range?: string;
}

export async function runRecognition(doc: OpenDocument, { range, ...choices }: OcrChoices): Promise<void> {
  const stop = new AbortController();
  const isWanted = () => ocrRunStore.getState()[doc.id]?.stop === stop;
  const show = (run: OcrRun) => isWanted() && ocrRunStore.setState({ [doc.id]: run });
  ocrRunStore.setState({ [doc.id]: { stop } });
  const stopWatching = ocrRunStore.subscribe(() => isWanted() || stop.abort());
  try {
    const indexes = range === undefined ? undefined : parsePageRange(range, doc.proxy.numPages);
    const { results, notice, error } = await recognizeOpenDocument(doc, {
      ...choices,
      pageNumbers: indexes?.map((index) => index + 1),
      signal: stop.signal,
      onProgress: ({ done, total, fraction }) =>
        show({ stop, progress: fraction, text: `Seite ${done + 1} von ${total} wird erkannt …` }),
    });
    if (!isWanted()) {
      const isOpen = getDocument(doc.id) !== undefined;
      notify.info(`Die Texterkennung ist abgebrochen, weil ${isOpen ? 'ihr Werkzeug' : doc.name} geschlossen ist.`);
      return;
    }
    setReview(doc.id, results);
    if (notice) notify.info(notice);
    show({ error });
  } catch (error) {
    show({ error: errorMessage(error) });
  } finally {
    stopWatching();
  }
}
