/** The minus of a figure, which the engine overlooks. */

import { findPieces, type Ink, type InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { type WordInk, wordInk } from '../picture/word-ink.ts';
import { DOUBTFUL, type PixelBox, type RecognizedLine } from '../words/words.ts';

type Reading = RecognizedLine['words'][number];

const heightOf = ({ y0, y1 }: PixelBox) => y1 - y0;

/** Of a figure's height: where its sign may stand, how much must be free beyond it, and the sign itself. */
const [REACH, FREE] = [1, 0.8];
const [NARROWEST, WIDEST, THICKEST] = [0.2, 0.8, 0.35];
/** Of the same: a sign as wide as a "+" stands so near, and the dash of a range further away. */
const [WIDEST_NEAR, NEAR] = [1.1, 0.3];
/** Of the same, from its head: between these stands the sign. */
const [HIGHEST, LOWEST] = [0.35, 0.75];
/** Of the same: the line of a cell is thinner than a "1". */
const THINNEST_DIGIT = 0.15;
/** Of the same: it stands at least so far before the figure. */
const NEAREST_LINE = 0.6;
/** Of the same: what belongs to its first or last digit, and how far that reaches into its box, which may hold the sign. */
const [LEAST_DIGIT, END_DIGIT] = [0.5, 2];
/** Of the same: a "+" is lower than any digit. */
const WHOLE_DIGIT = 0.75;
/** Of a digit's height: so far away a scan may leave the flag of a "1" or the ends of a "3". */
const TORN = 0.1;

/** Of the same: how far a minus sticks out of the digit that it runs into. A "4" has such a stroke itself, but a shorter one. */
const [STICKS_OUT, OUT_OF_4] = [0.33, 0.5];

/** Of the way from paper to ink: a scan leaves no more of a dash that is thinner than its pixels. */
const THIN_INK = 0.2;
/** Such a dash is at least so long, of a digit's height, and fills so much of its box. Specks don't. */
const [SHORTEST_THIN, FILLED] = [0.4, 0.7];

const withThinInk = ({ ink, part, paper, dark }: WordInk): Ink => {
  return { ...ink, data: part.data.map((gray) => (gray < paper - THIN_INK * (paper - dark) ? 1 : 0)) };
};

/** How long a thin stroke sticks out of a sign at half its height, in its heights. */
function strokeAt(side: 'left' | 'right', { data, width }: Ink, { x1, y1, x2, y2 }: InkPiece): number {
  const size = y2 - y1;
  let length = 0;
  for (; length < x2 - x1; length++) {
    const column = side === 'left' ? x1 + length : x2 - 1 - length;
    let [top, bottom] = [y2, y1];
    for (let y = y1; y < y2; y++) {
      if (!data[y * width + column]) continue;
      top = Math.min(top, y);
      bottom = y + 1;
    }
    const level = ((top + bottom) / 2 - y1) / size;
    if (bottom - top <= 0 || bottom - top > THICKEST * size || level < HIGHEST || level > LOWEST) break;
  }
  return length / size;
}

/** Whether a minus runs into a digit, as on a blurred photo. A "+" has such a stroke on either side. */
function sticksOut(side: 'left' | 'right', ink: Ink, sign: InkPiece, least: number): boolean {
  const other = side === 'left' ? 'right' : 'left';
  return strokeAt(side, ink, sign) > least && strokeAt(other, ink, sign) < STICKS_OUT / 2;
}

/** A minus at the first digit, or a little apart, as in the type of receipts. After a word it is a dash. */
function hasMinusAt(
  side: 'left' | 'right',
  image: GrayImage,
  { text, bbox }: Reading,
  words: readonly Reading[],
): boolean {
  const height = heightOf(bbox);
  const [beyond, within] = [(REACH + FREE) * height, Math.min(END_DIGIT * height, bbox.x1 - bbox.x0)];
  const [x0, x1] = (side === 'left' ? [bbox.x0 - beyond, bbox.x0 + within] : [bbox.x1 - within, bbox.x1 + beyond]).map(
    Math.round,
  );
  if (x0 < 0 || x1 > image.width) return false;
  const isInWay = ({ bbox: other }: Reading) =>
    other.x1 > x0 &&
    other.x0 < x1 &&
    (side === 'left' ? other.x0 < bbox.x0 : other.x1 > bbox.x1) &&
    other.y0 < bbox.y1 &&
    other.y1 > bbox.y0;
  if (words.some(isInWay)) return false;
  const around = wordInk(image, { ...bbox, x0, x1 }, 0);
  if (!around) return false;
  const place = { side, text, height, beyond };
  return isMinusIn(around.ink, place) || isMinusIn(withThinInk(around), { ...place, isThin: true });
}

interface FigurePlace {
  side: 'left' | 'right';
  text: string;
  /** Of the figure's box. */
  height: number;
  /** How far the ink reaches beyond that box on this side. */
  beyond: number;
  isThin?: boolean;
}

function isMinusIn(ink: Ink, { side, text, height, beyond, isThin }: FigurePlace): boolean {
  const { width: across, height: down } = ink;
  // On a slanted sheet, the line of a cell looks as broad as a "1".
  const isRuled = ({ x1, y1, x2, y2 }: InkPiece) =>
    y1 === 0 && y2 === down && (x2 - x1 < THINNEST_DIGIT * down || x2 < beyond - NEAREST_LINE * height);
  const mirrored = (piece: InkPiece) => ({ ...piece, x1: across - piece.x2, x2: across - piece.x1 });
  // Seen in a mirror, what stands behind a figure stands before it.
  const all = findPieces(ink)
    .filter((piece) => piece.count > 3)
    .map((piece) => (side === 'left' ? piece : mirrored(piece)));
  const [pieces, rulings] = [all.filter((piece) => !isRuled(piece)), all.filter(isRuled)];
  const tallest = Math.max(...pieces.map(({ y1, y2 }) => y2 - y1));
  const digits = pieces.filter(({ y1, y2 }) => y2 - y1 > LEAST_DIGIT * Math.min(height, tallest));
  const first = digits.sort((a, b) => a.x1 - b.x1)[0];
  if (!first) return false;
  const size = first.y2 - first.y1;
  // What stands above and below the figure are the lines of its cell.
  const levelOf = ({ y1, y2 }: InkPiece) => ((y1 + y2) / 2 - first.y1) / size;
  const isTorn = (piece: InkPiece) =>
    piece.x2 > first.x1 - TORN * size && (levelOf(piece) < HIGHEST || levelOf(piece) > LOWEST);
  const before = pieces.filter(
    (piece) => piece.x1 < first.x1 && piece.y2 > first.y1 && piece.y1 < first.y2 && !isTorn(piece),
  );
  if (before.length === 0) {
    const isDigit = size > WHOLE_DIGIT * Math.min(height, tallest) && first.x1 > FREE * height * 0.5;
    const stroke = isThin || /^\D?4/.test(text) ? OUT_OF_4 : STICKS_OUT;
    return isDigit && sticksOut(side, ink, side === 'left' ? first : mirrored(first), stroke);
  }
  if (before.length !== 1) return false;
  const [dash] = before;
  const { x1: left, x2: right, y1: top, y2: bottom } = dash;
  // A dash in the cell beside it says that this one is empty. Within the word, a thin stroke is a "1".
  if (rulings.some(({ x1 }) => x1 > left && x1 < Math.min(first.x1, beyond - 1))) return false;
  const wide = right - left;
  if (isThin && (wide < SHORTEST_THIN * size || dash.count < FILLED * wide * (bottom - top))) return false;
  return (
    left > FREE * height * 0.5 &&
    right <= first.x1 &&
    wide > NARROWEST * size &&
    wide < (first.x1 - right < NEAR * size ? WIDEST_NEAR : WIDEST) * size &&
    bottom - top < THICKEST * size &&
    wide > 1.15 * (bottom - top) &&
    levelOf(dash) > HIGHEST &&
    levelOf(dash) < LOWEST
  );
}

/** No day, time or fraction. What a blurred minus is taken for may stand before it. */
const NUMBER = /^([+_~=„‚»«]?)((?:\d{1,3}(?:\.\d{3})+|\d+)(?:[.,]\d+)?(?![\d.,:/–-]).*)$/u;
/** A worn minus. */
const LOW_SIGN = /^_\d/;
/** Amounts with their sign behind them, as on bank statements, before a lost one counts there. */
const FEWEST_BEHIND = 3;

/** Mends the words in place. */
export function addLostMinus(image: GrayImage, lines: readonly RecognizedLine[]): void {
  const words = lines.flatMap((line) => line.words);
  const isBehind = words.filter(({ text }) => /^\d[\d.]*,\d\d[+−–-]$/u.test(text.trim())).length >= FEWEST_BEHIND;
  for (const word of words) {
    const [, misread, figure] = NUMBER.exec(word.text) ?? [];
    if (LOW_SIGN.test(word.text))
      Object.assign(word, { text: `-${word.text.slice(1)}`, confidence: Math.min(word.confidence, DOUBTFUL) });
    else if (figure && hasMinusAt('left', image, word, words))
      Object.assign(word, {
        text: `-${figure}`,
        confidence: misread ? Math.min(word.confidence, DOUBTFUL) : word.confidence,
      });
    else if (isBehind && /^\d[\d.]*,\d\d$/.test(word.text) && hasMinusAt('right', image, word, words)) word.text += '-';
  }
}
