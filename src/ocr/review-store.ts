/** Recognised pages and their corrections, until they are written or dropped. */

import { createToolState } from '../workspace/documents/tool-state.ts';
import type { Corrections } from './review.ts';
import type { OcrPageResult } from './words.ts';

export const resultsStore = createToolState<OcrPageResult[]>('ocr');
export const correctionsStore = createToolState<Corrections>('ocr');

export function setReview(documentId: string, results: OcrPageResult[] | undefined): void {
  resultsStore.setState({ [documentId]: results });
  correctionsStore.setState({ [documentId]: undefined });
}
