/**
 * In type whose signs are all equally wide, the engine takes the room around a comma for a blank, and nobody finds
 * "39,90" in "39, 90". Where a blank was typed, the room behind the comma is wider than the one before it.
 * A date may lose a point. On a curved photo the point of "32.829" gets lost in the same way. Among columns, the thousands of an amount may even
 * come to stand in another line than the rest of it.
 */

import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { wordInk } from '../picture/word-ink.ts';
import { isBeside } from '../words/letter-rows.ts';
import { DOUBTFUL, endBefore, type PixelBox, type RecognizedLine } from '../words/words.ts';

type Reading = RecognizedLine['words'][number];

const [BEGINNING, END] = [/\d[.,‚]$/, /^(\d\d|[.,]?\d{3}([.,]\d.*)?)(?!\d)/];
/** The comma is read with the cents, or not at all. */
const [DIGIT, CENTS] = [/\d$/, /^[,‚]?\d\d$/];
/** A date that lost one of its points: "13 05.2017", "13.05 2017". */
const SPLIT_DATE = /^\(?(?:0[1-9]|[12]\d|3[01])[. ](?:0[1-9]|1[0-2])[. ](?:19|20)\d\d(?!\d)/;
/** Of a digit's height: so far apart stand the parts of a printed dot, and where a comma begins, from the head. */
const [TORN, LOW] = [0.07, 0.55];
/** Of the same: a digit, which may touch the next one. */
const WIDTH = 0.5;
/** Of the same: how near the end of the first word its comma stands. */
const NEAR = 0.8;
/** Room behind the comma, in shares of that before it, and of a digit's height. */
const [TIMES, MORE] = [1.7, 0.1];

/** With `behindMark`, nothing but so many digits may stand behind the comma: it may belong to the first word. */
function isOneAmount(image: GrayImage, one: PixelBox, other: PixelBox, behindMark?: number): boolean {
  const box = { x0: one.x0, x1: other.x1, y0: Math.min(one.y0, other.y0), y1: Math.max(one.y1, other.y1) };
  const seen = wordInk(image, box, 0);
  if (!seen) return false;
  const { data, width, height } = seen.ink;
  const runs: { from: number; to: number; top: number }[] = [];
  for (let x = 0; x < width; x++) {
    let top = 0;
    while (top < height && !data[top * width + x]) top++;
    if (top === height) continue;
    const last = runs.at(-1);
    if (last && x - last.to <= TORN * height) Object.assign(last, { to: x + 1, top: Math.min(last.top, top) });
    else runs.push({ from: x, to: x + 1, top });
  }
  const end = one.x1 - box.x0;
  const commas = runs.flatMap(({ top }, index) =>
    top > LOW * height && runs[index - 1] && runs[index + 1] ? index : [],
  );
  const comma = commas.sort((a, b) => Math.abs(runs[a].to - end) - Math.abs(runs[b].to - end))[0];
  if (comma === undefined || Math.abs(runs[comma].to - end) > NEAR * height) return false;
  const digits = runs.slice(comma + 1).map(({ from, to }) => Math.max(1, Math.round((to - from) / (WIDTH * height))));
  if (behindMark && digits.reduce((sum, count) => sum + count, 0) !== behindMark) return false;
  const [before, behind] = [runs[comma].from - runs[comma - 1].to, runs[comma + 1].from - runs[comma].to];
  return behind < TIMES * before + MORE * height;
}

/** Of a digit's height: how even the right ends of a column are. */
const EVEN = 0.4;
const FEWEST_IN_COLUMN = 3;

const isNear = (one: PixelBox, other: PixelBox) => other.x0 - one.x1 < NEAR * (one.y1 - one.y0);

/** Amounts stand below each other, words after a comma don't. */
function endsInColumn({ x1, y0, y1 }: PixelBox, amounts: readonly Reading[]): boolean {
  return amounts.filter(({ bbox }) => Math.abs(bbox.x1 - x1) < EVEN * (y1 - y0)).length >= FEWEST_IN_COLUMN;
}

/** The thousands, and what stands behind them, with the point between them read on either side, on both or on none. */
const [THOUSANDS, HUNDREDS] = [/^([+−-]?\d{1,3})([.,‚„]?)$/, /^([.,‚„]?)(\d{3})(?:[.,‚](\d\d)(?!\d)|$)/];
/** Of a digit's height: the widest gap between them, and the one around the point of a whole number. Columns are further apart. */
const [WIDEST_GAP, WIDEST_OF_WHOLE] = [0.6, 1.1];

function joinThousands(image: GrayImage, lines: readonly RecognizedLine[]): void {
  const heads = lines.flatMap((line) =>
    line.words.flatMap((word) => (THOUSANDS.test(word.text.trim()) ? { line, word } : [])),
  );
  for (const word of lines.flatMap(({ words }) => words)) {
    const rest = HUNDREDS.exec(word.text.trim());
    if (!rest) continue;
    const isWhole = rest[3] === undefined;
    const widest = isWhole ? WIDEST_OF_WHOLE : WIDEST_GAP;
    const head = heads.find(({ word: { bbox } }) => {
      const gap = (word.bbox.x0 - bbox.x1) / Math.min(bbox.y1 - bbox.y0, word.bbox.y1 - word.bbox.y0);
      return Math.abs(gap) < widest && bbox.x0 < word.bbox.x0 && isBeside(bbox, word.bbox);
    });
    if (!head) continue;
    const [one, other] = [head.word.bbox, word.bbox];
    // No amount begins with a mark.
    if ((isWhole || !rest[1]) && !isOneAmount(image, one, { ...one, x1: other.x1 }, isWhole ? 3 : undefined)) continue;
    const [, thousands] = THOUSANDS.exec(head.word.text.trim())!;
    const [all, , hundreds, cents] = rest;
    const [point, comma] = all.at(-3) === '.' ? [',', '.'] : ['.', ','];
    Object.assign(word, {
      text: `${thousands}${point}${hundreds}${isWhole ? '' : comma + cents}${word.text.trim().slice(all.length)}`,
      confidence: Math.min(head.word.confidence, word.confidence, DOUBTFUL),
      bbox: { x0: one.x0, x1: other.x1, y0: Math.min(one.y0, other.y0), y1: Math.max(one.y1, other.y1) },
    });
    head.line.words = head.line.words.filter((some) => some !== head.word);
  }
}

/** Joins the words in place. */
export function joinSplitAmounts(image: GrayImage, lines: readonly RecognizedLine[]): void {
  const amounts = lines.flatMap(({ words }) => words.filter(({ text }) => /\d,\d\d$/.test(text.trim())));
  for (const line of lines) {
    const words: Reading[] = [];
    for (const word of line.words) {
      const before = words.at(-1);
      const [beginning, end] = [before?.text.trim() ?? '', word.text.trim()];
      const isMarkApart = DIGIT.test(beginning) && CENTS.test(end);
      const rest = end.replace(/^[.,]/, '');
      const isDate = DIGIT.test(beginning) && SPLIT_DATE.test(`${beginning} ${rest}`);
      const isSplit = before && (isMarkApart || isDate || (BEGINNING.test(beginning) && END.test(end)));
      // The engine parted letters that it found in one piece.
      const isOver = isSplit && before.bbox.x1 > (word.bbox.x0 + word.bbox.x1) / 2;
      const isOne = () =>
        isOneAmount(image, endBefore(before!.bbox, word.bbox), word.bbox, isMarkApart ? 2 : undefined) ||
        (!isMarkApart && /^\d\d$/.test(end) && isNear(before!.bbox, word.bbox) && endsInColumn(word.bbox, amounts));
      if (!isSplit || (!isOver && !isOne())) {
        words.push(word);
        continue;
      }
      const [one, other] = [before.bbox, word.bbox];
      const whole = beginning.replace('‚', ',') + (isDate ? `.${rest}` : rest);
      Object.assign(before, {
        text: isMarkApart ? `${beginning},${end.slice(-2)}` : whole,
        confidence: Math.min(before.confidence, word.confidence, isMarkApart || isDate || isOver ? DOUBTFUL : 100),
        bbox: { x0: one.x0, x1: other.x1, y0: Math.min(one.y0, other.y0), y1: Math.max(one.y1, other.y1) },
      });
    }
    line.words = words;
  }
  joinThousands(image, lines);
}
