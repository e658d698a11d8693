/** Looks for matches in a worker: on a single page, some regular expressions would block the window for hours. */

import { findHits } from './find-hits.ts';
import type { HitRequest } from './hits-in-worker.ts';
import type { SearchHit } from './search-store.ts';

self.onmessage = ({ data }: MessageEvent<HitRequest>) => {
  const { pattern, texts, firstPage, limit } = data;
  const hits: SearchHit[] = [];
  for (const [index, text] of texts.entries()) {
    hits.push(...findHits(text ?? '', firstPage + index, pattern, limit - hits.length));
  }
  self.postMessage(hits);
};
