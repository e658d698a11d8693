/**
 * Print that the engine made out so unsurely that its line would pass for a scribble, such as an e-mail address alone in
 * a cell. It is read once more from another picture of it. Where both readings agree for the most part, it is text, and
 * stays for review.
 */

import type { InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { readApart, SECOND } from '../figures/second-reading.ts';
import type { OcrWorker } from '../ocr-worker.ts';
import { isPrint } from './letter-rows.ts';
import { isScribble } from './not-text.ts';
import { isOver } from './passed-over.ts';
import { DOUBTFUL, type PixelBox, type RecognizedLine } from './words.ts';

/** More on a page are a sheet on its head, or a photo. */
const MOST_LINES = 20;
/** Of the longer reading: its beginning and end that both have in common. */
const LEAST_COMMON = 0.6;

/** Whether two readings of a word differ in one place at most, and not by much. */
export function nearlyAgree(one: string, other: string): boolean {
  const [shorter, longer] = [one, other].sort((a, b) => a.length - b.length);
  let [start, end] = [0, 0];
  while (start < shorter.length && shorter[start] === longer[start]) start++;
  while (end < shorter.length - start && shorter.at(-1 - end) === longer.at(-1 - end)) end++;
  return start + end >= LEAST_COMMON * longer.length;
}

/** Mends the words in place. `letters` are those of the picture. */
export async function readUnsurePrint(
  worker: OcrWorker,
  image: GrayImage,
  lines: readonly RecognizedLine[],
  letters: readonly InkPiece[],
): Promise<void> {
  const lettersIn = (box: PixelBox) =>
    letters.filter(({ x1, y1, x2, y2 }) => isOver(box, { x0: x1, y0: y1, x1: x2, y1: y2 }));
  const unsure = lines.filter((line) => isScribble(line) && isPrint(lettersIn(line.bbox)));
  if (unsure.length > MOST_LINES) return;
  const words = unsure.flatMap((line) => line.words);
  const again = await readApart(worker, image, new Map(words.map((word) => [word, word.bbox])), SECOND);
  for (const [word, text] of again) {
    if (nearlyAgree(word.text, text)) Object.assign(word, { text, confidence: Math.max(word.confidence, DOUBTFUL) });
  }
}
