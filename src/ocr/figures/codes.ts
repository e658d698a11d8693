/**
 * The numbers of chassis, contracts and customers mix letters with digits that look alike: "W0L" is read as "WOL" and
 * "K1R" as "KIR", without a doubt. In the picture an "O" is wider than the digits beside it, and only a "1" has a flag.
 */

import { findPieces, type InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { type WordInk, wordInk } from '../picture/word-ink.ts';
import { DOUBTFUL, type RecognizedLine } from '../words/words.ts';

type Reading = RecognizedLine['words'][number];

/** With a letter beside a digit, or as long as a BIC, which may lack digits. */
const CODE = /^\W*(?=.*(?:\p{Lu}.*\d|\d.*\p{Lu}|[\p{Lu}\d]{8}))[\p{Lu}\d|/.–-]{4,}\W*$/u;
/** "7 O 112/25" is the file number of a court. */
const FILE_NUMBER = /^0(\d{1,5}\/\d\d\W*)$/;
/** An "O" among digits may be a zero, and a line an "I" or the edge of a cell. */
const UNSURE = /O.*\d|\d.*O|\|/;
/** As high as a letter. */
const TALL = /[\p{Lu}\d/()|]/u;
const [ALIKE, ROUND] = [/[O0I1|]/, /[O0]/];
/** Digits as wide as a zero, and letters that are wider wherever letters differ in width. */
const [AS_ZERO, WIDE] = [/[235689]/, /[DGHNQUMW]/];

/** Of a word's height: the paper that is looked at around it. Of the tallest letter: how high a letter is. */
const [MARGIN, LEAST_LETTER] = [0.2, 0.6];
/** Of a digit's width: how wide a zero is at most, and an "O" at least. */
const [ZERO, LETTER_O] = [1.16, 1.22];
/** Of its height: any "1" with its flag is wider than an "I" without feet. */
const PLAIN_I = 0.24;
/** Of the width of wide letters, where no digit tells: how wide an "O" is at least. */
const AS_WIDE = 0.85;
/** Of a letter's height: where its flag is, where its stem is, and how far a flag reaches at least. */
const [FLAG, STEM, LEAST_FLAG] = [0.35, [0.45, 0.6], 0.1];

const widthOf = ({ x1, x2 }: InkPiece) => x2 - x1;
const middleOf = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1];

/** Its letters from the left, one for each sign that is as high. `undefined` where some touch or are broken. */
function lettersOf({ ink, left, top }: WordInk, { bbox }: Reading, count: number): InkPiece[] | undefined {
  const pieces = findPieces(ink).filter(({ x1, y1, x2, y2 }) => {
    const [x, y] = [(x1 + x2) / 2 + left, (y1 + y2) / 2 + top];
    return x > bbox.x0 && x < bbox.x1 && y > bbox.y0 && y < bbox.y1;
  });
  const tallest = Math.max(...pieces.map(({ y1, y2 }) => y2 - y1));
  const letters = pieces.filter(({ y1, y2 }) => y2 - y1 > LEAST_LETTER * tallest).sort((a, b) => a.x1 - b.x1);
  return letters.length === count ? letters : undefined;
}

/** An "I" has none, or feet and head on either side. The flag of a blurred "1" may be lost, so that only one that is seen tells. */
function hasFlag({ data, width }: WordInk['ink'], { x1, x2, y1, y2 }: InkPiece): boolean {
  const size = y2 - y1;
  const reach = (from: number, to: number) => {
    let [first, last] = [x2, x1];
    for (let y = Math.floor(y1 + from * size); y < y1 + to * size; y++) {
      for (let x = x1; x < x2; x++) {
        if (!data[y * width + x]) continue;
        [first, last] = [Math.min(first, x), Math.max(last, x)];
      }
    }
    return [first, last];
  };
  const [[stemLeft, stemRight], [left, right]] = [reach(STEM[0], STEM[1]), reach(0, FLAG)];
  return stemLeft - left > LEAST_FLAG * size && right - stemRight < (stemLeft - left) / 2;
}

/** As its letters show it. `undefined` when they don't tell whether each "O" is one, or a line is none of them. */
function textOf(seen: WordInk, word: Reading): string | undefined {
  const signs = [...word.text];
  const places = signs.flatMap((sign, at) => (TALL.test(sign) ? [at] : []));
  const letters = lettersOf(seen, word, places.length);
  if (!letters || signs.includes('|')) return undefined;
  const widths = (kind: RegExp) => letters.filter((_, at) => kind.test(signs[places[at]])).map(widthOf);
  const digit = middleOf(widths(AS_ZERO));
  const wide = widths(WIDE);
  const letter = middleOf(wide);
  const hasLetters = /\p{Lu}/u.test(word.text);
  const areEven = wide.length > 0 && wide.every((width) => width < ZERO * digit);
  for (const [index, at] of places.entries()) {
    const width = widthOf(letters[index]);
    const share = width / digit;
    const { y1, y2 } = letters[index];
    if (signs[at] === 'I' && hasFlag(seen.ink, letters[index])) signs[at] = '1';
    else if (signs[at] === '1' && hasLetters && width < PLAIN_I * (y2 - y1)) signs[at] = 'I';
    else if (ROUND.test(signs[at]) && !areEven && share > LETTER_O) signs[at] = 'O';
    else if (ROUND.test(signs[at]) && !areEven && share < ZERO) signs[at] = '0';
    else if (signs[at] === 'O' && UNSURE.test(word.text) && !(digit === undefined && width > AS_WIDE * letter))
      return undefined;
  }
  return signs.join('');
}

/** Mends the words in place, and has them reviewed. */
export function mendCodes(image: GrayImage, lines: readonly RecognizedLine[]): void {
  for (const line of lines) {
    line.words = line.words.flatMap((word) => {
      const text = word.text.trim();
      const isFileNumber = FILE_NUMBER.test(text);
      if (!isFileNumber && !(CODE.test(text) && ALIKE.test(text))) return [word];
      const seen = wordInk(image, word.bbox, Math.round(MARGIN * (word.bbox.y1 - word.bbox.y0)));
      const mended = seen && textOf(seen, { ...word, text });
      const confidence = Math.min(word.confidence, DOUBTFUL);
      if (mended === undefined && UNSURE.test(text)) return [{ ...word, confidence }];
      if (!mended || mended === text) return [word];
      if (!isFileNumber) return [{ ...word, text: mended, confidence }];
      if (!mended.startsWith('O')) return [word];
      const end = word.bbox.x0 + (word.bbox.x1 - word.bbox.x0) / text.length;
      return [
        { text: 'O', confidence, bbox: { ...word.bbox, x1: Math.round(end) } },
        { text: mended.slice(1), confidence, bbox: { ...word.bbox, x0: Math.round(end) + 1 } },
      ];
    });
  }
}
