/** Has pictures computed anew by workers, as many as are asked for at once. */

import { askWorker } from '../../formats/ask-worker.ts';
import type { Resample, ResampledImage, ResampleSource } from './compress-document.ts';

/** In milliseconds, after which a worker without work ends. */
const KEPT_FOR = 5000;

const idle: Worker[] = [];
let ending: ReturnType<typeof setTimeout> | undefined;

/** Samples are often a view into the whole file, all of which would be copied to the worker. */
function ownSamples(source: ResampleSource): ResampleSource {
  return source.kind === 'jpeg'
    ? { ...source, bytes: source.bytes.slice() }
    : { ...source, pixels: source.pixels.slice() };
}

export const resampleImage: Resample = async (request) => {
  const source = ownSamples(request.source);
  const { buffer } = source.kind === 'jpeg' ? source.bytes : source.pixels;
  const worker = idle.pop() ?? new Worker(new URL('./resample-worker.ts', import.meta.url), { type: 'module' });
  const image = await askWorker<ResampledImage | undefined>(
    worker,
    { ...request, source },
    {
      failure: 'Ein Bild ließ sich nicht verkleinern.',
      transfer: [buffer],
      keepAlive: true,
    },
  );
  idle.push(worker);
  clearTimeout(ending);
  ending = setTimeout(() => {
    for (const one of idle.splice(0)) one.terminate();
  }, KEPT_FOR);
  return image;
};
