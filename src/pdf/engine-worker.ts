/** Where the engine's worker is, and the first one, which can be on its way before the code that talks to it has arrived. */

import { version } from 'pdfjs-dist/package.json';

/** Where the program serves the engine's worker, character maps, fonts, colour profiles and image decoders. */
export const RENDER_ASSETS_PATH = '/engine/';

const script = import.meta.url;
/** A whole address: in a frame without one of its own the engine can't resolve a path. */
export const ENGINE_WORKER = new URL(`${RENDER_ASSETS_PATH}worker-${version}.mjs`, script).href;

let early: Promise<Worker | null> | null = null;

export function loadEngineWorker(): void {
  early = new Promise<Worker>((resolve, reject) => {
    const worker = new Worker(ENGINE_WORKER, { type: 'module' });
    // It says so when it has started.
    worker.addEventListener('message', () => resolve(worker), { once: true });
    worker.addEventListener('error', reject, { once: true });
    // The engine has other ways to start one.
  }).catch(() => null);
}

/** The worker that was loaded early, for the one who asks first. `null` if there is none or it didn't start. */
export async function takeEngineWorker(): Promise<Worker | null> {
  const taken = early;
  early = null;
  return taken;
}
