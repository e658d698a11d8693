/** A still from near the beginning of a video. */

import type { VideoPoster } from './media-annotation.ts';

/** Milliseconds for each step. */
const PATIENCE = 8000;
/** Pixels. */
const WIDEST = 960;

/** False on an error, or when nothing happens for too long. */
function waitFor(video: HTMLVideoElement, event: 'loadeddata' | 'seeked'): Promise<boolean> {
  // Whichever comes first settles it: the event, an error or the timer. `finish` then stops the
  // timer and removes both listeners, so nothing lingers for the next wait.
  return new Promise((resolve) => {
    const listening = new AbortController();
    const finish = (happened: boolean) => {
      clearTimeout(timer);
      listening.abort();
      resolve(happened);
    };
    const timer = setTimeout(() => finish(false), PATIENCE);
    video.addEventListener(event, () => finish(true), { signal: listening.signal });
    video.addEventListener('error', () => finish(false), { signal: listening.signal });
  });
}

/** Null for a video that this device can't show. */
export async function videoPoster(file: Blob): Promise<VideoPoster | null> {
  const url = URL.createObjectURL(file);
  const video = document.createElement('video');
  try {
    video.muted = true;
    video.preload = 'auto';
    // Listening starts before the source is set, so the event can't slip by.
    const loaded = waitFor(video, 'loadeddata');
    video.src = url;
    // A file with no picture track can load and still have a width of 0.
    if (!(await loaded) || !video.videoWidth) return null;
    // A tenth of the way in, at most one second: 4 s gives 0.4, 60 s gives 1. An unknown or
    // endless duration gives 0, and no seek.
    const time = Math.min(1, Number.isFinite(video.duration) ? video.duration * 0.1 : 0);
    if (time > 0) {
      const sought = waitFor(video, 'seeked');
      video.currentTime = time;
      // The result is ignored: if seeking fails, whatever frame is there gets drawn.
      await sought;
    }
    // Only ever shrinks: 1920 by 1080 becomes 960 by 540.
    const scale = Math.min(1, WIDEST / video.videoWidth);
    const canvas = document.createElement('canvas');
    canvas.width = Math.round(video.videoWidth * scale);
    canvas.height = Math.round(video.videoHeight * scale);
    canvas.getContext('2d')?.drawImage(video, 0, 0, canvas.width, canvas.height);
    const still = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/jpeg', 0.85));
    if (!still) return null;
    return { jpg: new Uint8Array(await still.arrayBuffer()), width: canvas.width, height: canvas.height };
  } finally {
    video.removeAttribute('src');
    video.load();
    URL.revokeObjectURL(url);
  }
}
