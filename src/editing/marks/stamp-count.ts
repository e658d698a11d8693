/** How many pages already carry the program's own marks. */

import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { breathe, delay } from '../../pdf/pause.ts';
import { useLoaded } from '../../ui/use-loaded.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { findMarks, type MarkChoice } from './earlier-marks.ts';

const counts = new WeakMap<Uint8Array, Partial<Record<MarkChoice, Promise<number>>>>();

async function countPages(bytes: Uint8Array, password: string | undefined, kind: MarkChoice): Promise<number> {
  const doc = await pdfDocumentCache(bytes, password);
  let count = 0;
  for (const index of doc.getPageIndices()) {
    await breathe();
    if (findMarks(doc, index, kind).length > 0) count++;
  }
  return count;
}

/** Counted once for each version of a document. */
function stampedPages(
  { bytes, password }: Pick<OpenDocument, 'bytes' | 'password'>,
  kind: MarkChoice,
): Promise<number> {
  const known = counts.get(bytes) ?? {};
  counts.set(bytes, known);
  known[kind] ??= countPages(bytes, password, kind);
  return known[kind];
}

/** View hook: 0 until the pages are counted. */
export function stampCountOf(doc: Pick<OpenDocument, 'bytes' | 'password'>, kind: MarkChoice): number {
  const count = async (signal: AbortSignal) => {
    // Reading a big document takes a moment: whoever asks for the number is drawn first.
    await new Promise(requestAnimationFrame);
    await delay(0, signal);
    return stampedPages(doc, kind);
  };
  // biome-ignore lint/correctness/useHookAtTopLevel: a hook itself, to be called like one
  return useLoaded(count, [doc.bytes, doc.password, kind], { keep: true }).value ?? 0;
}
