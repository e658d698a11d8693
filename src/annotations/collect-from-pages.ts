/** A search through all pages that leaves the window time to answer. */

import { breathe } from '../pdf/pause.ts';

export interface PageWalk {
  signal?: AbortSignal;
  onProgress?: (done: number, total: number) => void;
}

/** So many pages are asked for at once: the engine reads the next while the last is being searched. */
const PAGES_AT_ONCE = 8;

export async function collectFromPages<Found>(
  pageCount: number,
  search: (pageNumber: number) => Promise<Found[]> | Found[],
  { signal, onProgress }: PageWalk = {},
): Promise<Found[]> {
  const found: Found[][] = [];
  while (found.length < pageCount) {
    await breathe();
    signal?.throwIfAborted();
    const length = Math.min(PAGES_AT_ONCE, pageCount - found.length);
    found.push(...(await Promise.all(Array.from({ length }, (_, step) => search(found.length + step + 1)))));
    onProgress?.(found.length, pageCount);
  }
  return found.flat();
}
