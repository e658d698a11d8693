/** Packs a file in Flate form in a worker. Media are compressed already: the fastest way is enough. */

import { zlibSync } from 'fflate';

self.onmessage = ({ data }: MessageEvent<Uint8Array>) => {
  const packed = zlibSync(data, { level: 1 });
  self.postMessage(packed, { transfer: [packed.buffer] });
};
