/** How many pages already carry the program's own marks. */

import { findStampSpans, type StampKind, type StampPlace } from '../../pdf/content/stamp-markers.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { breathe, delay } from '../../pdf/pause.ts';
import { useLoaded } from '../../ui/use-loaded.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';

type Place = StampPlace | undefined;

const counts = new WeakMap<Uint8Array, Record<string, Promise<number>>>();

async function countPages(
  bytes: Uint8Array,
  password: string | undefined,
  kind: StampKind,
  place: Place,
): Promise<number> {
  const doc = await pdfDocumentCache(bytes, password);
  let count = 0;
  for (const index of doc.getPageIndices()) {
    await breathe();
    if (findStampSpans(doc, index, kind, place && [place]).length > 0) count++;
  }
  return count;
}

/** Counted once for each version of a document. */
function stampedPages(
  { bytes, password }: Pick<OpenDocument, 'bytes' | 'password'>,
  kind: StampKind,
  place: Place,
): Promise<number> {
  const known = counts.get(bytes) ?? {};
  counts.set(bytes, known);
  const key = `${kind} ${place}`;
  known[key] ??= countPages(bytes, password, kind, place);
  return known[key];
}

/** View hook: 0 until the pages are counted. With a place, marks elsewhere on the page don't count. */
export function stampCountOf(
  doc: Pick<OpenDocument, 'bytes' | 'password'>,
  kind: StampKind,
  place?: StampPlace,
): number {
  const count = async (signal: AbortSignal) => {
    // Reading a big document takes a moment: whoever asks for the number is drawn first.
    await new Promise(requestAnimationFrame);
    await delay(0, signal);
    return stampedPages(doc, kind, place);
  };
  // biome-ignore lint/correctness/useHookAtTopLevel: a hook itself, to be called like one
  return useLoaded(count, [doc.bytes, doc.password, kind, place], { keep: true }).value ?? 0;
}
