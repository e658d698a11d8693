/**
 * In lists of medicines, how much is taken when. The engine doesn't know "½" and "¼", and reads "%", "Ya" or "Y%": their
 * shape is seen in the picture. What is no dose is offered for review.
 */

import { isDoseTime } from '../../export/text/tables/header/dose-times.ts';
import type { InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { wordInk } from '../picture/word-ink.ts';
import { insertLine } from '../words/passed-over.ts';
import { DOUBTFUL, type PixelBox, type RecognizedLine } from '../words/words.ts';

type Reading = RecognizedLine['words'][number];

/** In the morning, at noon, in the evening and at night, in a column each. */
const DOSES = 4;
/** Without names above them, "2%" may be a percentage. */
const DOSE = /^(?:\d|[½¼¾%]|[Iil|]{1,2})$/;
/** The whole number before it, and what a fraction is read as. */
const LIKE_FRACTION = /^(\d{0,2})(%|[½¼]|['‘’]?[YV][a%24])$/;
/** Also "12 E", "20 Tr." and a dash for nothing. */
const PLAUSIBLE =
  /^(?:\d{1,2}(?:[.,]\d{1,2})?(?:E|IE|ml|mg|g)?|\d{0,2}[½¼¾]|\d\/\d|[-–—]|(?!\p{L}{1,2}$)\p{L}+[.,:]?|I?E|Tr\.?|St\.?|ml|mg|g|TL|EL)$/u;

const heightOf = ({ y0, y1 }: PixelBox) => y1 - y0;

/** Of its height: how wide a fraction is at least, and its lower digit. */
const [NARROWEST, DIGIT] = [0.72, 0.55];
/** Of the same: the lowest part, and how wide the ink is there at the foot of a 2, and of a 4. */
const [FOOT, TWO, FOUR] = [0.1, 0.22, 0.16];

/** "1" for what is too narrow, `undefined` where the picture doesn't tell. */
function seenFraction(image: GrayImage, box: PixelBox): '½' | '¼' | '1' | undefined {
  const seen = wordInk(image, box, 0);
  if (!seen) return undefined;
  const { data, width, height } = seen.ink;
  const columns = Array.from({ length: width }, (_, x) => x);
  const rows = Array.from({ length: height }, (_, y) => y).filter((y) => columns.some((x) => data[y * width + x]));
  const inked = columns.filter((x) => rows.some((y) => data[y * width + x]));
  const [left, right, high] = [inked[0], inked[inked.length - 1] + 1, rows[rows.length - 1] + 1 - rows[0]];
  if (right - left < NARROWEST * high) return '1';
  const lowest = rows.slice(-Math.max(1, Math.round(FOOT * high)));
  const foot = inked.filter((x) => x >= right - DIGIT * high && lowest.some((y) => data[y * width + x])).length;
  return foot >= TWO * high ? '½' : foot <= FOUR * high ? '¼' : undefined;
}

function mend(word: Reading, text: string): void {
  if (text !== word.text.trim()) Object.assign(word, { text, confidence: Math.min(word.confidence, DOUBTFUL) });
}

function mendDose(image: GrayImage, word: Reading): void {
  const [, whole = '', sign] = LIKE_FRACTION.exec(word.text.trim()) ?? [];
  if (!sign) return;
  const fraction = seenFraction(image, word.bbox);
  // By its foot alone, "¾" looks like "¼".
  if (fraction === '½' || (fraction === '1' && !whole) || (fraction === '¼' && sign !== '%'))
    mend(word, whole + fraction);
  else word.confidence = Math.min(word.confidence, DOUBTFUL);
}

/** Of a word's height: the room that parts it from another cell. */
const OTHER_CELL = 0.8;

/** The names of such columns, which stand beside each other. */
export function namesOfTimes(words: readonly Reading[]): PixelBox[] {
  const times = words.filter(({ text }) => isDoseTime(text)).map(({ bbox }) => bbox);
  return times.filter((box) => times.some((other) => other !== box && Math.abs(other.y0 - box.y0) < heightOf(box)));
}

const isBelow = (names: readonly PixelBox[], { x0, x1, y0, y1 }: PixelBox) =>
  names.some((name) => y0 > name.y1 && x0 > name.x0 - (y1 - y0) && x1 < name.x1 + 1.5 * (y1 - y0));

/** Without those that stand in running text. */
function wordsInColumns(words: readonly Reading[], names: readonly PixelBox[]): Reading[] {
  return words.filter(({ bbox }) => {
    const isBefore = ({ text, bbox: { x0, x1, y0, y1 } }: Reading) =>
      /\p{L}/u.test(text) && x0 < bbox.x0 && bbox.x0 - x1 < OTHER_CELL * heightOf(bbox) && y0 < bbox.y1 && y1 > bbox.y0;
    return isBelow(names, bbox) && !words.some(isBefore);
  });
}

/** Of the height of the names: how high a fraction is, and of its own, how wide at most. */
const [LOWEST, HIGHEST, WIDEST] = [0.6, 1.4, 1.4];

const isBeside = (a: PixelBox, b: PixelBox, room: number) =>
  a.x0 < b.x1 + room && a.x1 > b.x0 - room && a.y0 < b.y1 && a.y1 > b.y0;

/** Of its height: how close the parts of a fraction stand. */
const CLOSE = 0.15;

/** The fractions that the engine passed over. */
function unreadFractions(
  words: readonly Reading[],
  names: readonly PixelBox[],
  pieces: readonly InkPiece[],
): Reading[] {
  const boxes: PixelBox[] = [];
  for (const { x1, y1, x2, y2 } of pieces) {
    const box = { x0: x1, y0: y1, x1: x2, y1: y2 };
    if (!isBelow(names, box) || words.some(({ bbox }) => isBeside(bbox, box, 0))) continue;
    const same = boxes.find((other) => isBeside(other, box, CLOSE * heightOf(other)));
    if (!same) boxes.push(box);
    else {
      const [left, top] = [Math.min(same.x0, x1), Math.min(same.y0, y1)];
      Object.assign(same, { x0: left, y0: top, x1: Math.max(same.x1, x2), y1: Math.max(same.y1, y2) });
    }
  }
  const found = boxes.filter((box) => {
    const [high, wide] = [heightOf(box), box.x1 - box.x0];
    const isAsHigh = names.some((name) => high > LOWEST * heightOf(name) && high < HIGHEST * heightOf(name));
    return isAsHigh && wide > NARROWEST * high && wide < WIDEST * high;
  });
  return found.map((bbox) => ({ text: '%', confidence: DOUBTFUL, bbox }));
}

/**
 * Mends the words in place, or makes them doubtful, so that they are reviewed. `pieces` are all of a
 * letter's size.
 */
export function mendDoses(image: GrayImage, lines: RecognizedLine[], pieces: readonly InkPiece[]): void {
  for (const { words } of lines) {
    for (let from = 0; from + DOSES <= words.length; from++) {
      const doses = words.slice(from, from + DOSES);
      // A row of "%" alone has the units of a table.
      if (!doses.every(({ text }) => DOSE.test(text.trim())) || !doses.some(({ text }) => /\d/.test(text))) continue;
      for (const dose of doses) {
        mend(dose, dose.text.trim().replace(/^[Iil|]+$/, '1'));
        mendDose(image, dose);
      }
    }
  }
  const words = lines.flatMap((line) => line.words);
  const names = namesOfTimes(words);
  const unread = unreadFractions(words, names, pieces);
  for (const word of unread) {
    const { bbox } = word;
    insertLine(lines, { bbox, baseline: { ...bbox, y0: bbox.y1 }, words: [word] });
  }
  for (const word of [...wordsInColumns(words, names), ...unread]) {
    mendDose(image, word);
    if (!PLAUSIBLE.test(word.text.trim())) word.confidence = Math.min(word.confidence, DOUBTFUL);
  }
}
