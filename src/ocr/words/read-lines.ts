/**
 * The lines of text in a picture. With several languages the engine begins each line in that of the line before, and
 * stays with it as long as the result is passable: after one English heading a whole German page is read with the
 * English alphabet, "München" as "Miinchen". A line on its own begins with the first language, so such lines are read
 * a second time for the letters they lost.
 */

import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { OcrWorker } from '../ocr-worker.ts';
import { pictureFile } from '../picture/picture-file.ts';
import { linesOf, type PixelBox, type RecognizedLine } from './words.ts';

/** After so many second readings in a row that were no better, the text is in another language: one in so many is tried. */
const PATIENCE = 6;
/** Pixels around a line. */
const MARGIN = 4;
/** Points of confidence by which two readings of a word differ by chance. */
const CHANCE = 2;
const NATIONAL_LETTER = /(?![a-z])\p{L}/iu;

const placeOf = ({ x0, y0, x1, y1 }: PixelBox) => `${x0} ${y0} ${x1} ${y1}`;

/** A paragraph names its language, a word only where it has another. */
function languagesByPlace(hocr: string): Map<string, string> {
  const languages = new Map<string, string>();
  let ofParagraph = '';
  for (const [tag, kind] of hocr.matchAll(/<\w+ class='(ocr_par|ocrx_word)'[^>]*>/g)) {
    const language = /lang='(\w+)'/.exec(tag)?.[1];
    if (kind === 'ocr_par') ofParagraph = language ?? '';
    else languages.set(/bbox ([\d ]+)/.exec(tag)?.[1] ?? '', language ?? ofParagraph);
  }
  return languages;
}

/** Mends the line's words in place. True when the first language seems to suit it better. */
async function readAgain(worker: OcrWorker, image: GrayImage, { bbox, words }: RecognizedLine): Promise<boolean> {
  const [x0, y0] = [Math.max(0, bbox.x0 - MARGIN), Math.max(0, bbox.y0 - MARGIN)];
  const [x1, y1] = [Math.min(image.width, bbox.x1 + MARGIN), Math.min(image.height, bbox.y1 + MARGIN)];
  const lines = linesOf(await worker.recognize(pictureFile(image, { x0, y0, x1, y1 }), 'line'));
  const again = lines.flatMap((line) => line.words);
  let [surer, isMended] = [0, false];
  for (const word of words) {
    const isNear = (one: number, other: number) => Math.abs(one + x0 - other) < (word.bbox.y1 - word.bbox.y0) / 2;
    const twin = again.find((other) => isNear(other.bbox.x0, word.bbox.x0) && isNear(other.bbox.x1, word.bbox.x1));
    if (!twin) continue;
    const gain = twin.confidence - word.confidence;
    if (Math.abs(gain) > CHANCE) surer += Math.sign(gain);
    // Nothing else is taken: on a slanted page the picture also shows parts of the neighbouring lines.
    if (twin.text !== word.text && NATIONAL_LETTER.test(twin.text) && gain >= -CHANCE) {
      Object.assign(word, { text: twin.text, confidence: twin.confidence });
      isMended = true;
    }
  }
  return isMended || surer > 0;
}

export async function readLines(worker: OcrWorker, image: GrayImage): Promise<RecognizedLine[]> {
  const whole = { x0: 0, y0: 0, x1: image.width, y1: image.height };
  const page = await worker.recognize(pictureFile(image, whole), 'page');
  const lines = linesOf(page);
  if (!page.hocr) return lines;
  const languages = languagesByPlace(page.hocr);
  let inVain = 0;
  for (const line of lines) {
    if (line.words.every(({ bbox }) => languages.get(placeOf(bbox)) === worker.languages[0])) continue;
    const isDue = inVain < PATIENCE || inVain % PATIENCE === PATIENCE - 1;
    inVain = isDue && (await readAgain(worker, image, line)) ? 0 : inVain + 1;
  }
  return lines;
}
