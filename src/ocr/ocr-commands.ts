/** Recognising pages of an open document, and writing the result as one step that can be undone. */

import { notify } from '../ui/notify.ts';
import type { OpenDocument } from '../workspace/documents/document-store.ts';
import { currentBytes, editDocument } from '../workspace/documents/edit-document.ts';
import { OCR_FAILURE, OcrLoadError } from './ocr-worker.ts';
import { type OcrProgress, Recognizer } from './recognizer.ts';
import { describeAmount } from './review/review.ts';
import { addOcrTextLayers } from './text-layer.ts';
import type { OcrPageResult } from './words/words.ts';

interface OcrRequest {
  languages: readonly string[];
  pageNumbers?: readonly number[];
  includeText: boolean;
  signal: AbortSignal;
  onProgress(progress: OcrProgress): void;
}

interface OcrOutcome {
  /** The finished pages, also after a cancel or a failure. */
  results: OcrPageResult[];
  notice?: string;
  error?: string;
}

/**
 * Collects pages while the recogniser runs and turns each way it can end into an outcome instead
 * of throwing. A failure or a cancel returns the pages finished by then.
 */
export async function recognizeOpenDocument(record: OpenDocument, request: OcrRequest): Promise<OcrOutcome> {
  const recognizer = new Recognizer(request.languages);
  const results: OcrPageResult[] = [];
  let total = 0;
  try {
    await recognizer.recognize(await currentBytes(record), {
      ...request,
      password: record.password,
      onPage(result) {
        results.push(result);
        // Sorted at each arrival, so that a list cut short by a cancel is in page order, too.
        results.sort((one, other) => one.page - other.page);
      },
      // Stands behind the spread request and so replaces its handler: the total is kept for the
      // notice after a cancel, then the progress is passed on.
      onProgress(progress) {
        total = progress.total;
        request.onProgress(progress);
      },
    });
    // A page without words still counts if it has no text of its own. If all pages have their own
    // text and gave no words, the results are dropped.
    if (results.some(({ words, hasOwnText }) => words.length > 0 || !hasOwnText)) return { results };
    if (results.length > 0)
      return { results: [], notice: 'Was auf den Seiten zu lesen ist, steht dort schon als Text.' };
    return { results, notice: 'Alle Seiten enthalten schon Text. Für eine neue Erkennung „Alle Seiten“ wählen.' };
  } catch (error) {
    // Once the signal is aborted, whatever was thrown is taken for the cancel and not reported as
    // an error.
    if (!request.signal.aborted) {
      console.error(error);
      return { results, error: error instanceof OcrLoadError ? error.message : OCR_FAILURE };
    }
    if (results.length === 0) return { results };
    const pages = `${results.length} von ${total} ${total === 1 ? 'Seite ist' : 'Seiten sind'}`;
    return { results, notice: `Abgebrochen. ${pages} erkannt und stehen zur Übernahme bereit.` };
  } finally {
    // Runs on each way out, also behind the returns above.
    recognizer.terminate();
  }
}

const NOTHING_LEFT =
  'Es gibt nichts zu übernehmen: Die erkannten Seiten stehen nicht mehr im Dokument, oder alle Wörter sind leer.';

/** False when the person declined or the change failed. */
export async function applyRecognition(id: string, results: readonly OcrPageResult[]): Promise<boolean> {
  // Filled inside the edit and read after it for the message.
  let written = { words: 0, pages: 0 };
  const isDone = await editDocument(id, 'Texterkennung', async (doc) => {
    written = await addOcrTextLayers(doc, results);
    // Thrown inside the edit, so that writing to no page doesn't pass for a finished change.
    if (written.pages === 0) throw new Error(NOTHING_LEFT);
  });
  if (isDone) notify.ok(`${describeAmount(written.words, written.pages)} sind jetzt durchsuchbar.`);
  return isDone === true;
}
