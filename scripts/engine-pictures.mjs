/**
 * A patch of the engine's worker for photos and scans. A decoded JPEG reaches the window as a video frame, whose colours
 * are only computed when it is drawn: for a scanned page, that holds the window several times as long as drawing it.
 */

import { find, pattern } from './engine-patterns.mjs';

/** The worker computes the colours. Browsers that can't make a bitmap of a frame go on with the frame. */
export function withReadyPictures(worker) {
  const [made, frame] = find(worker, pattern('height:ID.displayHeight??ID,bitmap:ID,'));
  const bitmap = `await createImageBitmap(${frame}).then((ready) => (${frame}.close(), ready), () => ${frame})`;
  return worker.replace(made, () => made.replace(`bitmap:${frame}`, () => `bitmap:${bitmap}`));
}
