/** Counts of blood cells are given in "10³/µl". The engine knows no raised digit and reads "10%pl" or "103/ul". */

import { findPieces, type InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { OcrWorker } from '../ocr-worker.ts';
import { wordInk } from '../picture/word-ink.ts';
import { DOUBTFUL, type PixelBox, type RecognizedLine } from '../words/words.ts';
import { readApart, SECOND, THIRD } from './second-reading.ts';

type Reading = RecognizedLine['words'][number];

/** What the raised digits were taken for, and the unit, whose "µ" the engine doesn't know either. */
const POWER = /^1[0O](\S{1,2}?)\/?([pnuµ]?)[l1I|]([.,;:)]*)$/u;
/** Those in use: thousands and millions in a microlitre, and a million times as many in a litre. */
const [PER_MICROLITRE, PER_LITRE] = [/^[36]$/, /^(?:9|12)$/];
const RAISED: Readonly<Record<string, string>> = { 1: '¹', 2: '²', 3: '³', 6: '⁶', 9: '⁹' };
/** Of the zero's height: how far a raised digit stands above the line, and how low it is. */
const [ABOVE, HIGHEST, LOWEST] = [0.2, 0.9, 0.35];
/** Points of confidence of a digit that was read alike twice. */
const SURE = 80;
/** Of a word's height: around it there is room for a digit that reaches above it. */
const MARGIN = 0.2;

const heightOf = ({ y1, y2 }: InkPiece) => y2 - y1;

/** Behind the zero. */
function raisedDigits(image: GrayImage, { bbox }: Reading): PixelBox | undefined {
  const around = wordInk(image, bbox, Math.round(MARGIN * (bbox.y1 - bbox.y0)));
  if (!around) return undefined;
  const pieces = findPieces(around.ink).sort((a, b) => a.x1 - b.x1);
  const size = 0.5 * (bbox.y1 - bbox.y0);
  const start = pieces.findIndex((piece) => heightOf(piece) > size && piece.x2 - piece.x1 < 2 * heightOf(piece));
  // Blurred digits may be one piece of ink.
  if (start < 0) return undefined;
  const zero = pieces.slice(start + 1).find((piece) => heightOf(piece) > 0.8 * heightOf(pieces[start]));
  if (!zero) return undefined;
  const raised: InkPiece[] = [];
  for (const piece of pieces.slice(pieces.indexOf(zero) + 1)) {
    const isRaised = zero.y2 - piece.y2 > ABOVE * heightOf(zero);
    const isDigit = heightOf(piece) < HIGHEST * heightOf(zero) && heightOf(piece) > LOWEST * heightOf(zero);
    if (!isRaised || !isDigit) break;
    raised.push(piece);
  }
  if (raised.length === 0) return undefined;
  return {
    x0: around.left + raised[0].x1,
    x1: around.left + raised[raised.length - 1].x2,
    y0: around.top + Math.min(...raised.map(({ y1 }) => y1)),
    y1: around.top + Math.max(...raised.map(({ y2 }) => y2)),
  };
}

/** Mends the words in place. Where the digit can't be made out, the word is doubtful. */
export async function readPowersOfTen(
  worker: OcrWorker,
  image: GrayImage,
  lines: readonly RecognizedLine[],
): Promise<void> {
  const boxes = new Map<Reading, PixelBox>();
  for (const word of lines.flatMap(({ words }) => words)) {
    const box = POWER.test(word.text.trim()) && raisedDigits(image, word);
    if (box) boxes.set(word, box);
  }
  if (boxes.size === 0) return;
  const first = await readApart(worker, image, boxes, SECOND);
  const second = await readApart(worker, image, boxes, THIRD);
  for (const word of boxes.keys()) {
    const [, read, micro, end] = POWER.exec(word.text.trim())!;
    const readings = [first.get(word), second.get(word), read];
    const fits = micro ? PER_MICROLITRE : PER_LITRE;
    const digits = readings.find((text, index) => text && fits.test(text) && readings.indexOf(text, index + 1) > 0);
    if (!digits) word.confidence = Math.min(word.confidence, DOUBTFUL);
    else {
      const power = digits.replace(/\d/g, (digit) => RAISED[digit]);
      Object.assign(word, { text: `10${power}/${micro && 'µ'}l${end}`, confidence: Math.max(word.confidence, SURE) });
    }
  }
}
