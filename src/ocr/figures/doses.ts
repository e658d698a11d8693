/**
 * In lists of medicines, how much is taken when. The engine doesn't know "½" and "¼", and reads "%", "Ya" or "Y%": their
 * shape is seen in the picture. What is no dose is offered for review.
 */

import { isDoseTime } from '../../export/text/tables/header/dose-times.ts';
import type { InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { hasHoles, seenFraction } from '../picture/seen-fraction.ts';
import { insertLine } from '../words/passed-over.ts';
import { DOUBTFUL, type PixelBox, type RecognizedLine } from '../words/words.ts';

type Reading = RecognizedLine['words'][number];

/** In the morning, at noon, in the evening and at night, in a column each. */
const DOSES = 4;
/** Without names above them, "2%" may be a percentage. */
const DOSE = /^(?:\d|[½¼¾%]|[Iil|]{1,2})$/;
/** The whole number before it, and what a fraction is read as. */
const LIKE_FRACTION = /^(\d?)(%|[½¼¾]|['‘’]?[YV][a-z%24])$/;
/** Also "12 E", "20 Tr." and a dash for nothing. Two digits are a percentage, such as the humidity in the mornings. */
const PLAUSIBLE =
  /^(?:\d{1,2}(?:[.,]\d{1,2})?(?:E|IE|ml|mg|g)?|\d{2}(?:,\d)?%|\d{0,2}[½¼¾]|\d\/\d|[-–—]|(?!\p{L}{1,2}$)\p{L}+[.,:]?|I?E|Tr\.?|St\.?|ml|mg|g|TL|EL)$/u;

const heightOf = ({ y0, y1 }: PixelBox) => y1 - y0;

function mend(word: Reading, text: string): void {
  if (text !== word.text.trim()) Object.assign(word, { text, confidence: Math.min(word.confidence, DOUBTFUL) });
}

/** False for what is neither a dose nor a percentage. */
function mendDose(image: GrayImage, word: Reading): boolean {
  const [, whole = '', sign] = LIKE_FRACTION.exec(word.text.trim()) ?? [];
  if (!sign) return PLAUSIBLE.test(word.text.trim());
  const seen = seenFraction(image, word.bbox, whole.length);
  // The whole number may be the upper digit of the fraction, or touch its sign.
  if (seen === undefined && whole) return seenFraction(image, word.bbox) === '%';
  if (seen === '%') return sign === '%';
  if (!seen || (seen === '1' && whole)) return false;
  mend(word, whole + seen);
  return true;
}

const isBeside = (a: PixelBox, b: PixelBox, room: number) =>
  a.x0 < b.x1 + room && a.x1 > b.x0 - room && a.y0 < b.y1 && a.y1 > b.y0;

/** Of a word's height: the room that parts it from another cell. */
const OTHER_CELL = 0.8;

/** As in "Mo Mi Ab Na", which aren't days. */
const SHORT_NAMES = /^Mo Mi Ab (?:Na|zN)$/;
const ZUR = /^\P{L}?zur$/iu;

/** The names of such columns, which stand beside each other in cells of their own, and not in a sentence. */
export function namesOfTimes(words: readonly Reading[]): PixelBox[] {
  const nameOf = ({ text }: Reading) => text.replace(/\P{L}/gu, '');
  const short = words.flatMap((_, index) => {
    const row = words.slice(index, index + DOSES);
    return SHORT_NAMES.test(row.map(nameOf).join(' ')) ? row : [];
  });
  const isTime = (word: Reading) => isDoseTime(word.text) || short.includes(word);
  const times = words.flatMap((word, index) => {
    if (!isTime(word)) return [];
    // The column begins with the first word of "zur Nacht".
    const before = words[index - 1];
    return [
      ZUR.test(before?.text.trim() ?? '') ? { ...word.bbox, x0: Math.min(word.bbox.x0, before.bbox.x0) } : word.bbox,
    ];
  });
  const others = words.filter((word) => /\p{L}{2}/u.test(word.text) && !ZUR.test(word.text.trim()) && !isTime(word));
  const names = times.filter((box) => !others.some(({ bbox }) => isBeside(bbox, box, OTHER_CELL * heightOf(box))));
  return times.filter((box) => {
    const inRow = names.filter((other) => Math.abs(other.y0 - box.y0) < heightOf(box));
    return inRow.length > 1;
  });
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

/** Of the height of the names: how high a fraction is, and of its own, how wide. */
const [LOWEST, HIGHEST, WIDE, WIDEST] = [0.6, 1.4, 0.92, 1.4];

/** Of its height: how close the parts of a fraction stand. */
const CLOSE = 0.15;

/** The fractions that the engine passed over, and no letters, crosses or boxes to tick. */
function unreadFractions(
  image: GrayImage,
  words: readonly Reading[],
  names: readonly PixelBox[],
  pieces: readonly InkPiece[],
): Reading[] {
  const boxes: (PixelBox & { parts: number })[] = [];
  for (const { x1, y1, x2, y2 } of pieces) {
    const box = { x0: x1, y0: y1, x1: x2, y1: y2 };
    if (!isBelow(names, box) || words.some(({ bbox }) => isBeside(bbox, box, 0))) continue;
    const same = boxes.find((other) => isBeside(other, box, CLOSE * heightOf(other)));
    if (!same) boxes.push({ ...box, parts: 1 });
    else {
      const [left, top] = [Math.min(same.x0, x1), Math.min(same.y0, y1)];
      const [right, bottom] = [Math.max(same.x1, x2), Math.max(same.y1, y2)];
      Object.assign(same, { x0: left, y0: top, x1: right, y1: bottom, parts: same.parts + 1 });
    }
  }
  const found = boxes.filter((box) => {
    const [high, wide] = [heightOf(box), box.x1 - box.x0];
    const isAsHigh = names.some((name) => high > LOWEST * heightOf(name) && high < HIGHEST * heightOf(name));
    if (!isAsHigh || wide < WIDE * high || wide > WIDEST * high) return false;
    const fraction = seenFraction(image, box);
    if (box.parts > 1) return fraction !== '%';
    return fraction === '½' && !hasHoles(image, box);
  });
  return found.map(({ parts, ...bbox }) => ({ text: '%', confidence: DOUBTFUL, bbox }));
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
        if (!mendDose(image, dose)) dose.confidence = Math.min(dose.confidence, DOUBTFUL);
      }
    }
  }
  const words = lines.flatMap((line) => line.words);
  const names = namesOfTimes(words);
  const unread = unreadFractions(image, words, names, pieces);
  for (const word of unread) {
    const { bbox } = word;
    insertLine(lines, { bbox, baseline: { ...bbox, y0: bbox.y1 }, words: [word] });
  }
  for (const word of [...wordsInColumns(words, names), ...unread]) {
    if (!mendDose(image, word)) word.confidence = Math.min(word.confidence, DOUBTFUL);
  }
}
