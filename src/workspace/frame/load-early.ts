/**
 * Runs before everything else: while the first screen is being built, the line already brings what the first document
 * needs. Nothing of it is run before its time.
 */

import { loadEngineWorker } from '../../pdf/engine-worker.ts';

// Set by `first-paint.js` in a browser that can't run the program.
if (!document.documentElement.dataset.tooOld) {
  // Written into the start page by the build.
  for (const link of document.querySelectorAll<HTMLLinkElement>('link[data-later]')) link.rel = link.dataset.later!;
  loadEngineWorker();
}
