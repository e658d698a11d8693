/** Figures that run under a stamp: of "8.610,22" the engine sees "610,22", and is sure of it. */

import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { wordInk } from '../picture/word-ink.ts';
import { DOUBTFUL, type PixelBox, type RecognizedLine } from '../words/words.ts';

type Reading = RecognizedLine['words'][number];

/** Points of confidence: what is read below is chance. */
const READ = 40;

/** Of a figure's height: how far beside, above or below it the stamp begins, and how thick its edge is. The rulings of a table are thinner, even blurred. */
const [BESIDE, ABOVE, THICK] = [0.3, 0.1, 0.5];
/** Of the figure's side: how much of it the stamp takes. */
const [LEAST_OF_SIDE, LEAST_OF_WIDTH] = [0.6, 0.3];

/** The gray between paper and ink, which a coloured stamp reaches as well. */
function inkLevel({ data, width }: GrayImage, { x0, y0, x1, y1 }: PixelBox): number {
  let [least, most] = [255, 0];
  for (let y = y0; y < y1; y++) {
    for (const gray of data.subarray(y * width + x0, y * width + x1)) {
      if (gray < least) least = gray;
      if (gray > most) most = gray;
    }
  }
  return (least + most) / 2;
}

/** Whether something solid stands at one of its sides. */
function isCut(image: GrayImage, bbox: PixelBox): boolean {
  const { data, width, height } = image;
  const size = bbox.y1 - bbox.y0;
  const level = inkLevel(image, bbox);
  const isInk = (x: number, y: number) => x >= 0 && y >= 0 && x < width && y < height && data[y * width + x] < level;
  const thick = Math.ceil(THICK * size);
  /** From a place on its edge outwards: whether ink that begins within `reach` goes on for long enough. */
  const isSolid = (x: number, y: number, right: number, down: number, reach: number) => {
    let run = 0;
    for (let step = 0; step < reach + thick; step++) {
      run = isInk(x + step * right, y + step * down) ? run + 1 : 0;
      if (run >= thick) return true;
    }
    return false;
  };
  const shareOf = (from: number, to: number, isHit: (at: number) => boolean) => {
    let hits = 0;
    for (let at = from; at < to; at++) if (isHit(at)) hits++;
    return hits / (to - from);
  };
  const [beside, above] = [Math.ceil(BESIDE * size), Math.ceil(ABOVE * size)];
  return (
    [-1, 1].some(
      (way) =>
        shareOf(bbox.y0, bbox.y1, (y) => isSolid(way < 0 ? bbox.x0 - 1 : bbox.x1, y, way, 0, beside)) > LEAST_OF_SIDE,
    ) ||
    [-1, 1].some(
      (way) =>
        shareOf(bbox.x0, bbox.x1, (x) => isSolid(x, way < 0 ? bbox.y0 - 1 : bbox.y1, 0, way, above)) > LEAST_OF_WIDTH,
    )
  );
}

/** Of a word's height: so far beside it, without its upper and lower edge, there should be paper. A thinner line is that of a cell. */
const [NEXT_TO_IT, EDGE, THIN] = [0.45, 0.15, 0.2];
/** Of the same: the word on a stamp is higher. */
const LARGER = 1.6;
/** Of the way from paper to ink: a pale stamp is darker. Of the place beside a word: how much ink isn't chance. */
const [PALE, LEAST_INK] = [0.3, 0.15];

/** Whether something that wasn't read stands right beside it, such as a letter of the stamp that covers its last digits. */
function isTouched(image: GrayImage, { bbox }: Reading, others: readonly PixelBox[]): boolean {
  const { data, width } = image;
  const size = bbox.y1 - bbox.y0;
  const seen = wordInk(image, bbox, 0);
  if (!seen) return false;
  const level = seen.paper - PALE * (seen.paper - seen.dark);
  const [reach, edge] = [NEXT_TO_IT, EDGE].map((share) => Math.round(share * size));
  const [top, bottom] = [bbox.y0 + edge, bbox.y1 - edge];
  // The word on a stamp may cover digits that weren't read.
  const near = others.filter(
    ({ x0, x1, y0, y1 }) =>
      y0 < bottom &&
      y1 > top &&
      y1 - y0 < LARGER * size &&
      x0 < bbox.x1 + reach &&
      x1 > bbox.x0 - reach &&
      x0 !== bbox.x0,
  );
  return [bbox.x0 - reach, bbox.x1 + 1].some((from) => {
    const columns = Array.from({ length: reach }, (_, index) => from + index).filter(
      (x) => x >= 0 && x < width && !near.some(({ x0, x1 }) => x0 <= x && x1 >= x),
    );
    const rows: number[] = [];
    for (let y = top; y < bottom; y++) rows.push(columns.filter((x) => data[y * width + x] < level).length);
    const isLine = rows.every((count) => count > 0 && count < THIN * size);
    const ink = rows.reduce((sum, count) => sum + count, 0);
    return !isLine && ink > LEAST_INK * columns.length * rows.length;
  });
}

/** Offers them for review, and tells whether there are any. `image` still shows the stamps. */
export function offerCutFigures(image: GrayImage, lines: readonly RecognizedLine[]): boolean {
  const words = lines.flatMap((line) => line.words);
  const boxes = words.filter(({ confidence }) => confidence >= READ).map(({ bbox }) => bbox);
  const figures = words.filter(({ text }) => /\d/.test(text));
  const cut = figures.filter(({ bbox }) => isCut(image, bbox));
  for (const word of figures)
    if (cut.includes(word) || isTouched(image, word, boxes)) word.confidence = Math.min(word.confidence, DOUBTFUL);
  return cut.length > 0;
}
