/** Recognised pages and their corrections, until they are written or dropped. */

import { registerFinding } from '../../workspace/documents/open-drafts.ts';
import { createToolState } from '../../workspace/documents/tool-state.ts';
import { applyRecognition } from '../ocr-commands.ts';
import type { OcrPageResult } from '../words/words.ts';
import { type Corrections, withCorrections } from './review.ts';

export const resultsStore = createToolState<OcrPageResult[]>();
export const correctionsStore = createToolState<Corrections>();

export function setReview(documentId: string, results: OcrPageResult[] | undefined): void {
  resultsStore.setState({ [documentId]: results });
  correctionsStore.setState({ [documentId]: undefined });
}

/** Documents into which their results are being written. */
const taking = new Map<string, Promise<boolean>>();

async function writeReview(documentId: string, results: readonly OcrPageResult[]): Promise<boolean> {
  const corrections = correctionsStore.getState()[documentId] ?? {};
  const isTaken = await applyRecognition(documentId, withCorrections(results, corrections));
  if (isTaken) setReview(documentId, undefined);
  return isTaken;
}

/**
 * False when the person declined or the change failed; the results then stay. Asked for again meanwhile, they aren't
 * written twice.
 */
export async function takeReview(documentId: string): Promise<boolean> {
  const results = resultsStore.getState()[documentId];
  const running = taking.get(documentId);
  if (running || !results) return running ?? false;
  const writing = writeReview(documentId, results).finally(() => taking.delete(documentId));
  taking.set(documentId, writing);
  return writing;
}

registerFinding({
  found: (documentId) => {
    // Whoever saves right after taking them has answered the question; the file waits for its turn behind them.
    if (taking.has(documentId)) return undefined;
    const results = resultsStore.getState()[documentId];
    return results?.some(({ words }) => words.length > 0) ? results : undefined;
  },
  title: 'Erkannten Text übernehmen?',
  text: 'Der Text, den die Texterkennung gefunden hat, steht noch nicht im Dokument.',
  take: takeReview,
});
