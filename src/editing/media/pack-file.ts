/** A file in Flate form, made without holding up the window. */

export function packFile(bytes: Uint8Array): Promise<Uint8Array> {
  const worker = new Worker(new URL('./pack-worker.ts', import.meta.url), { type: 'module' });
  const packed = new Promise<Uint8Array>((resolve, reject) => {
    worker.onmessage = ({ data }) => resolve(data);
    worker.onerror = () => reject(new Error('Die Datei ließ sich nicht einpacken.'));
  });
  worker.postMessage(bytes);
  return packed.finally(() => worker.terminate());
}
