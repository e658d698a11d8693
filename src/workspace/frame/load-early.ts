/**
 * Runs before everything else. On a slow line, what the first document needs is fetched while the first screen is still
 * being built; on a fast one that would only take the processor from that screen.
 */

import { loadEngineWorker } from '../../pdf/engine-worker.ts';

/** How long the first part of the program may take to arrive on a fast line. */
const FAST_MS = 400;

const [arrival] = performance.getEntriesByName(import.meta.url);

// Set by `first-paint.js` in a browser that can't run the program.
if (arrival?.duration > FAST_MS && !document.documentElement.dataset.tooOld) {
  // Written into the start page by the build.
  for (const link of document.querySelectorAll<HTMLLinkElement>('link[data-later]')) link.rel = link.dataset.later!;
  loadEngineWorker();
}
