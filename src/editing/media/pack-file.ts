/** A file in Flate form, made without holding up the window. */

import { askWorker } from '../../formats/ask-worker.ts';

export function packFile(bytes: Uint8Array): Promise<Uint8Array> {
  const worker = new Worker(new URL('./pack-worker.ts', import.meta.url), { type: 'module' });
  return askWorker(worker, bytes, { failure: 'Die Datei ließ sich nicht einpacken.' });
}
