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
/** What umlauts and an "ß" are taken for. */
const MAY_LACK_LETTERS = /[aouB8]\p{L}|\p{L}[aouB8]|ii|é/iu;
/** An "ü" that is still misread. */
const DOUBLE_I = /ii/;
/** In heights of a word. */
const [WIDEST_BLANK, HIGHEST_GROUP] = [1, 1.4];
const NATIONAL_LETTER = /(?![a-z])\p{L}/iu;

type Reading = RecognizedLine['words'][number];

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

const around = (boxes: readonly PixelBox[]): PixelBox => ({
  x0: Math.min(...boxes.map(({ x0 }) => x0)),
  y0: Math.min(...boxes.map(({ y0 }) => y0)),
  x1: Math.max(...boxes.map(({ x1 }) => x1)),
  y1: Math.max(...boxes.map(({ y1 }) => y1)),
});

const heightOf = ({ y0, y1 }: PixelBox) => y1 - y0;

/**
 * Words that stand together, and level. Where the sheet is curved or lies askew, the picture of a whole line would also
 * show parts of its neighbours, above all across the columns of a table.
 */
function groupsOf({ words }: RecognizedLine): Reading[][] {
  const groups: Reading[][] = [];
  for (const word of words) {
    const boxes = groups.at(-1)?.map(({ bbox }) => bbox) ?? [];
    const last = boxes.at(-1);
    const isNear = last && word.bbox.x0 - last.x1 < WIDEST_BLANK * heightOf(last);
    const all = [...boxes, word.bbox];
    const isLevel = heightOf(around(all)) < HIGHEST_GROUP * Math.max(...all.map(heightOf));
    if (isNear && isLevel) groups.at(-1)!.push(word);
    else groups.push([word]);
  }
  return groups.filter((group) => group.some(({ text }) => MAY_LACK_LETTERS.test(text)));
}

/** Mends the words in place. Tells by how many of them the first language suits better, or worse. */
async function readAgain(worker: OcrWorker, image: GrayImage, words: readonly Reading[]): Promise<number> {
  const box = around(words.map(({ bbox }) => bbox));
  const [x0, y0] = [Math.max(0, box.x0 - MARGIN), Math.max(0, box.y0 - MARGIN)];
  const [x1, y1] = [Math.min(image.width, box.x1 + MARGIN), Math.min(image.height, box.y1 + MARGIN)];
  const lines = linesOf(await worker.recognize(pictureFile(image, { x0, y0, x1, y1 }), 'line'));
  const again = lines.flatMap((line) => line.words);
  let surer = 0;
  for (const word of words) {
    const isNear = (one: number, other: number) => Math.abs(one + x0 - other) < (word.bbox.y1 - word.bbox.y0) / 2;
    const twin = again.find((other) => isNear(other.bbox.x0, word.bbox.x0) && isNear(other.bbox.x1, word.bbox.x1));
    if (!twin) continue;
    const gain = twin.confidence - word.confidence;
    if (Math.abs(gain) > CHANCE) surer += Math.sign(gain);
    // Nothing else is taken: on a slanted page the picture also shows parts of the neighbouring lines.
    if (twin.text !== word.text && NATIONAL_LETTER.test(twin.text) && gain >= -CHANCE) {
      Object.assign(word, { text: twin.text, confidence: twin.confidence });
      surer = Number.POSITIVE_INFINITY;
    }
  }
  return surer;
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
    const groups = groupsOf(line);
    if (groups.length === 0) continue;
    const isDue = inVain < PATIENCE || inVain % PATIENCE === PATIENCE - 1;
    let surer = 0;
    for (const group of isDue ? groups : []) {
      surer += await readAgain(worker, image, group);
      for (const word of group)
        if (group.length > 1 && DOUBLE_I.test(word.text)) await readAgain(worker, image, [word]);
    }
    inVain = surer > 0 ? 0 : inVain + 1;
  }
  return lines;
}
