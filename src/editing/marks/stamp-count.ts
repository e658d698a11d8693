/** How many pages already carry the program's own marks. */

import { useEffect, useState } from 'react';
import { findStampSpans, type StampKind } from '../../pdf/content/stamp-markers.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { breathe } from '../../pdf/pause.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';

const counts = new WeakMap<Uint8Array, Partial<Record<StampKind, Promise<number>>>>();

async function countPages(bytes: Uint8Array, password: string | undefined, kind: StampKind): Promise<number> {
  const doc = await pdfDocumentCache(bytes, password);
  let count = 0;
  for (const index of doc.getPageIndices()) {
    await breathe();
    if (findStampSpans(doc, index, kind).length > 0) count++;
  }
  return count;
}

/** Counted once for each version of a document. */
export function stampedPages(
  { bytes, password }: Pick<OpenDocument, 'bytes' | 'password'>,
  kind: StampKind,
): Promise<number> {
  const known = counts.get(bytes) ?? {};
  counts.set(bytes, known);
  known[kind] ??= countPages(bytes, password, kind);
  return known[kind];
}

/** View hook: 0 until the pages are counted; stays as it was when that fails. */
export function stampCountOf(doc: Pick<OpenDocument, 'bytes' | 'password'>, kind: StampKind): number {
  // biome-ignore lint/correctness/useHookAtTopLevel: a hook itself, to be called like one
  const [count, setCount] = useState(0);
  const { bytes, password } = doc;
  // biome-ignore lint/correctness/useHookAtTopLevel: see above
  useEffect(() => {
    let isCurrent = true;
    const count = () =>
      stampedPages({ bytes, password }, kind).then((found) => isCurrent && setCount(found), console.error);
    // Reading a big document takes a moment: whoever asks for the number is drawn first.
    const frame = requestAnimationFrame(() => setTimeout(() => isCurrent && count()));
    return () => {
      isCurrent = false;
      cancelAnimationFrame(frame);
    };
  }, [bytes, password, kind]);
  return count;
}
