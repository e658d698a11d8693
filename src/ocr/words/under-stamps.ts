/**
 * Words under a coloured stamp that are still missed beside its own letters, such as a quantity alone in its cell. They
 * are read by themselves from the picture without the stamp.
 */

import { readApart, SECOND, THIRD } from '../figures/second-reading.ts';
import type { OcrWorker } from '../ocr-worker.ts';
import type { StampedText } from '../picture/stamped-text.ts';
import { insertLine } from './passed-over.ts';
import { DOUBTFUL, type PixelBox, type RecognizedLine } from './words.ts';

type Reading = RecognizedLine['words'][number];

/** Points of confidence: what is read below is chance. */
const READ = 40;
/** Of a covered word: how much of it a word that was read there takes at least, and how high that is at most. */
const [MOST_OF_IT, HIGHEST] = [0.6, 1.5];
/** More are a drawing or a picture. */
const MOST_WORDS = 80;

function isWordAt(box: PixelBox, { text, confidence, bbox }: Reading): boolean {
  const across = Math.min(box.x1, bbox.x1) - Math.max(box.x0, bbox.x0);
  const down = Math.min(box.y1, bbox.y1) - Math.max(box.y0, bbox.y0);
  return (
    confidence >= READ &&
    /[\p{L}\p{N}]/u.test(text) &&
    across > MOST_OF_IT * (box.x1 - box.x0) &&
    down > MOST_OF_IT * (box.y1 - box.y0) &&
    bbox.y1 - bbox.y0 < HIGHEST * (box.y1 - box.y0)
  );
}

/** Adds them to the lines for review. False when some can't be made out. */
export async function readUnderStamps(
  worker: OcrWorker,
  { bare, covered }: StampedText,
  lines: RecognizedLine[],
): Promise<boolean> {
  const read = lines.flatMap((line) => line.words);
  const missed = covered.filter((box) => !read.some((word) => isWordAt(box, word)));
  if (missed.length === 0) return true;
  if (missed.length > MOST_WORDS) return false;
  const words = missed.map((bbox): Reading => ({ text: '', confidence: DOUBTFUL, bbox }));
  const boxes = new Map(words.map((word) => [word, word.bbox]));
  const [one, other] = [await readApart(worker, bare, boxes, SECOND), await readApart(worker, bare, boxes, THIRD)];
  let isWhole = true;
  for (const word of words) {
    word.text = one.get(word) ?? '';
    const { bbox } = word;
    if (word.text !== other.get(word) || !/[\p{L}\p{N}]/u.test(word.text)) isWhole = false;
    else insertLine(lines, { bbox, baseline: { ...bbox, y0: bbox.y1 }, words: [word] });
  }
  return isWhole;
}
