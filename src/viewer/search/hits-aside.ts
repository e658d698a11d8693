/** Has the matches on some pages found beside the interface, and gives up on an expression that gets lost in them. */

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
const LONGEST_MS = 10_000;

let idle: Worker | null = null;

/** Gives nothing once `signal` has ended the search. Fails with the sentence for the person. */
export async function findHitsAside(request: HitRequest, signal: AbortSignal): Promise<SearchHit[]> {
  const worker = idle ?? new Worker(new URL('./hit-worker.ts', import.meta.url), { type: 'module' });
  idle = null;
  const settled = new AbortController();
  let answered = false;
  try {
    return await new Promise<SearchHit[]>((resolve, reject) => {
      const fail = (sentence: string) => reject(new Error(sentence));
      worker.onmessage = ({ data }) => {
        answered = true;
        resolve(data);
      };
      worker.onerror = () => fail('Die Suche ließ sich nicht ausführen.');
      const timer = setTimeout(
        fail,
        LONGEST_MS,
        'Der reguläre Ausdruck braucht zu lange. Ein einfacheres Muster hilft.',
      );
      settled.signal.addEventListener('abort', () => clearTimeout(timer));
      signal.addEventListener('abort', () => resolve([]), { signal: settled.signal });
      worker.postMessage(request);
    });
  } finally {
    settled.abort();
    if (answered && !idle) idle = worker;
    else worker.terminate();
  }
}
