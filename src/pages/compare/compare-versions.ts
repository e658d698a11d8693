/** The steps of a comparison by text: reading both versions, then words and formatting, each in a worker. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { askWorker } from '../../formats/ask-worker.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import type { CompareOptions } from './compare-words.ts';
import type { CompareRequest } from './compare-worker.ts';
import type { compareTexts, TextChange } from './text-changes.ts';
import { readVersionText, type VersionText } from './version-text.ts';

export const COMPARE_FAILURE = 'Der Vergleich hat nicht geklappt.';

export type Pair<Each> = readonly [before: Each, after: Each];

/** Formatting is told by the names of the fonts, which the engine gives only when asked. */
export function openForComparing(bytes: Uint8Array, password?: string): Promise<PDFDocumentProxy> {
  return openRenderDocument(bytes, { password, fontNames: true });
}

export async function readVersions(
  [before, after]: Pair<PDFDocumentProxy>,
  signal?: AbortSignal,
  onProgress?: (fraction: number) => void,
): Promise<Pair<VersionText>> {
  let done = 0;
  const onPage = () => onProgress?.(++done / (before.numPages + after.numPages));
  return [await readVersionText(before, signal, onPage), await readVersionText(after, signal, onPage)];
}

function ask<Answer>(request: CompareRequest, signal?: AbortSignal): Promise<Answer> {
  const worker = new Worker(new URL('./compare-worker.ts', import.meta.url), { type: 'module' });
  return askWorker(worker, request, { failure: COMPARE_FAILURE, signal });
}

export function compareWords([before, after]: Pair<VersionText>, options: CompareOptions, signal?: AbortSignal) {
  return ask<ReturnType<typeof compareTexts>>({ texts: [before.texts, after.texts], options }, signal);
}

export function compareFormats([before, after]: Pair<VersionText>, signal?: AbortSignal) {
  return ask<TextChange[]>({ styled: [before.styled, after.styled] }, signal);
}
