/** The steps of a comparison by text: reading both versions, then words and formatting, each in a worker. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { askWorker } from '../../formats/ask-worker.ts';
import { isNotedScan, type PdfFile } from '../../pdf/content/noted-scans.ts';
import { breathe } from '../../pdf/pause.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import type { CompareOptions } from './compare-words.ts';
import type { CompareRequest, Portion } from './compare-worker.ts';
import type { compareTexts, TextChange } from './text-changes.ts';
import { readVersionText, type VersionText } from './version-text.ts';

export const COMPARE_FAILURE = 'Der Vergleich hat nicht geklappt.';

export type Pair<Each> = readonly [before: Each, after: Each];

/** Formatting is told by the names of the fonts, which the engine gives only when asked. */
export function openForComparing(bytes: Uint8Array, password?: string): Promise<PDFDocumentProxy> {
  return openRenderDocument(bytes, { password, fontNames: true, pictures: false });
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

/** A few words added to a scan are no text of its own. */
export async function nameNotedScans(version: VersionText, file: PdfFile, signal?: AbortSignal): Promise<VersionText> {
  const bare = new Set(version.bare);
  for (const [index, text] of version.texts.entries()) {
    await breathe();
    signal?.throwIfAborted();
    if (await isNotedScan(file, index + 1, text)) bare.add(index + 1);
  }
  return { ...version, bare: [...bare] };
}

const PIECES_AT_ONCE = 50;

/** All at once, thousands of pages would hold the window while they are copied. */
async function handOver(port: MessagePort, versions: Pair<Portion['pieces']>, signal?: AbortSignal): Promise<void> {
  for (const [version, pieces] of versions.entries()) {
    for (let at = 0; at < pieces.length; at += PIECES_AT_ONCE) {
      await breathe();
      if (signal?.aborted) return port.close();
      port.postMessage({ version, pieces: pieces.slice(at, at + PIECES_AT_ONCE) } satisfies Portion);
    }
  }
  port.postMessage(null);
}

function ask<Answer>(versions: Pair<Portion['pieces']>, options?: CompareOptions, signal?: AbortSignal) {
  const worker = new Worker(new URL('./compare-worker.ts', import.meta.url), { type: 'module' });
  const { port1, port2 } = new MessageChannel();
  const request: CompareRequest = { port: port2, options };
  const answer = askWorker<Answer>(worker, request, { failure: COMPARE_FAILURE, signal, transfer: [port2] });
  void handOver(port1, versions, signal);
  return answer;
}

export function compareWords([before, after]: Pair<VersionText>, options: CompareOptions, signal?: AbortSignal) {
  return ask<ReturnType<typeof compareTexts>>([before.texts, after.texts], options, signal);
}

export function compareFormats([before, after]: Pair<VersionText>, signal?: AbortSignal) {
  return ask<TextChange[]>([before.styled, after.styled], undefined, signal);
}
