/** Reads the lines of print in a small picture, such as a stamp, without any of what a whole sheet needs. */

import type { GrayImage } from '../pdf/raster/gray-page.ts';
import { createOcrWorker } from './ocr-worker.ts';
import { invertDarkAreas } from './picture/dark-areas.ts';
import { findLetters } from './picture/pale-ink.ts';
import { pictureFile } from './picture/picture-file.ts';
import { rowsOfLetters } from './words/letter-rows.ts';
import { linesOf, type PixelBox, type RecognizedLine } from './words/words.ts';

/** Fewer are a tick, initials or a part of a drawing. */
const FEWEST_LETTERS = 3;
/** More are no signature, and each takes time. */
const MOST_LINES = 12;
/** Of the usual size. */
const SIZES = [1, 3];
/** Of a line's height: the paper around it, which the engine needs. */
const MARGIN = 0.35;
const LANGUAGES = ['deu'];

export interface PrintedLine {
  /** In the pixels of the picture. */
  box: PixelBox;
  words: Pick<RecognizedLine['words'][number], 'text' | 'confidence' | 'bbox'>[];
}

export interface LinePicture {
  image: GrayImage;
  /** Pixels per point. */
  scale: number;
}

function padded({ x0, y0, x1, y1 }: PixelBox, { width, height }: GrayImage): PixelBox {
  const room = Math.ceil(MARGIN * (y1 - y0));
  return {
    x0: Math.max(0, x0 - room),
    y0: Math.max(0, y0 - room),
    x1: Math.min(width, x1 + room),
    y1: Math.min(height, y1 + room),
  };
}

const areaOf = ({ x0, y0, x1, y1 }: PixelBox) => Math.max(0, x1 - x0) * Math.max(0, y1 - y0);

function overlap(one: PixelBox, other: PixelBox): number {
  const [x0, y0] = [Math.max(one.x0, other.x0), Math.max(one.y0, other.y0)];
  const [x1, y1] = [Math.min(one.x1, other.x1), Math.min(one.y1, other.y1)];
  return x1 > x0 && y1 > y0 ? areaOf({ x0, y0, x1, y1 }) : 0;
}

/** Large letters fall to pieces where small ones are looked for, and small ones are passed over as specks where large ones are. */
function findRows(image: GrayImage, scale: number): PixelBox[] {
  const rows = SIZES.flatMap((size) => rowsOfLetters(findLetters(image, size * scale).letters, FEWEST_LETTERS));
  const isPartOf = (row: PixelBox, other: PixelBox, isFirst: boolean) =>
    overlap(row, other) > areaOf(row) / 2 &&
    (areaOf(other) > areaOf(row) || (areaOf(other) === areaOf(row) && isFirst));
  const whole = rows.filter(
    (row, index) => !rows.some((other, at) => at !== index && isPartOf(row, other, at < index)),
  );
  return whole
    .sort((a, b) => a.y0 - b.y0)
    .slice(0, MOST_LINES)
    .map((row) => padded(row, image));
}

/** For each picture its lines. The engine is loaded only when one of them shows letters. */
export async function readPrintedLines(pictures: readonly LinePicture[]): Promise<PrintedLine[][]> {
  const found = pictures.map(({ image, scale }) => {
    const readable = invertDarkAreas(image);
    return { readable, rows: findRows(readable, scale) };
  });
  if (found.every(({ rows }) => rows.length === 0)) return pictures.map(() => []);
  const life = new AbortController();
  try {
    const engine = await createOcrWorker(LANGUAGES, undefined, life.signal);
    const read: PrintedLine[][] = [];
    for (const { readable, rows } of found) {
      const lines: PrintedLine[] = [];
      for (const box of rows) {
        const words = linesOf(await engine.recognize(pictureFile(readable, box), 'line')).flatMap((line) => line.words);
        const onPicture = ({ x0, y0, x1, y1 }: PixelBox) => ({
          x0: x0 + box.x0,
          y0: y0 + box.y0,
          x1: x1 + box.x0,
          y1: y1 + box.y0,
        });
        lines.push({ box, words: words.map((word) => ({ ...word, bbox: onPicture(word.bbox) })) });
      }
      read.push(lines);
    }
    return read;
  } finally {
    life.abort();
  }
}
