/** Compresses the contents of pages in a worker. */

import { deflate } from '../../formats/deflate.ts';

/** One after the other: many at once take fresh memory for each, which slows the window and the engine too. */
async function deflateAll(contents: readonly Uint8Array[]): Promise<Uint8Array[]> {
  const packed: Uint8Array[] = [];
  for (const content of contents) packed.push(await deflate(content));
  return packed;
}

self.onmessage = ({ data }: MessageEvent<Uint8Array[]>) =>
  deflateAll(data).then((packed) => self.postMessage(packed), reportError);
