/** Finds the matches on some pages in a worker, with a timeout for regular expressions that take too long. */

import { askWorker } from '../../formats/ask-worker.ts';
import type { SearchHit } from './search-store.ts';

export interface HitRequest {
  /** Has to be global. */
  pattern: RegExp;
  /** One per page; null for a page that can't be read. */
  texts: (string | null)[];
  /** 1-based. */
  firstPage: number;
  limit: number;
}

/** A useful expression is through with a few pages in milliseconds. The rest is for loading the worker. */
const TIMEOUT_MS = 10_000;

let idle: Worker | undefined;

/** Gives nothing once `signal` has ended the search. Fails with the sentence for the person. */
export async function findHitsInWorker(request: HitRequest, signal: AbortSignal): Promise<SearchHit[]> {
  const worker = idle ?? new Worker(new URL('./hit-worker.ts', import.meta.url), { type: 'module' });
  idle = undefined;
  try {
    const hits = await askWorker<SearchHit[]>(worker, request, {
      failure: 'Die Suche ließ sich nicht ausführen.',
      timeout: { ms: TIMEOUT_MS, message: 'Der reguläre Ausdruck braucht zu lange. Ein einfacheres Muster hilft.' },
      signal,
      keepAlive: true,
    });
    if (idle) worker.terminate();
    else idle = worker;
    return hits;
  } catch (error) {
    if (signal.aborted) return [];
    throw error;
  }
}
