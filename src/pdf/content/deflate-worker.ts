/** Compresses the contents of pages in a worker. */

import { deflate } from '../../formats/deflate.ts';

self.onmessage = ({ data }: MessageEvent<Uint8Array[]>) =>
  Promise.all(data.map(deflate)).then((packed) => self.postMessage(packed), reportError);
