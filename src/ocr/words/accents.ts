/**
 * The German and English alphabets hardly have accents: "Crème" is read as "Creme", "à" as "ä", "Dvořák" as "Dvorak". The
 * box of such a letter is higher than those beside it, and the ink above the letter shows which accent it is.
 */

import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { PixelBox, RecognizedLine } from './words.ts';

type Reading = RecognizedLine['words'][number];

/** Letters that are as high as an "x" without an accent. */
const LOW = /^[acemnorsuvwxz]$/;

/** By the shape of the mark. Others are too rare in names and loanwords to be told from specks. */
const ACCENTS: Record<string, Partial<Record<Shape, string>>> = {
  a: { acute: 'á', grave: 'à', hat: 'â' },
  ä: { acute: 'á', grave: 'à' },
  e: { acute: 'é', grave: 'è', hat: 'ê' },
  é: { grave: 'è', hat: 'ê', dots: 'ë', flat: 'ë' },
  i: { acute: 'í', hat: 'î', dots: 'ï' },
  n: { flat: 'ñ' },
  o: { acute: 'ó', grave: 'ò', hat: 'ô' },
  ö: { hat: 'ô' },
  r: { flat: 'ř', caron: 'ř' },
  s: { caron: 'š' },
  z: { caron: 'ž' },
};

const WITH_TAIL: Record<string, string> = { c: 'ç', C: 'Ç' };
/** As in "act", "ich" and "Stück": there a tail is a speck or the blur of small print. */
const AFTER_PLAIN_C = /^[hkt]$/;
/** The dots of "ü" may hang over the letters beside it: "früh" has no "ř". */
const [UNDER_DOTS, WITH_DOTS] = [/^[rn]$/, /^[äöü]$/i];

type Shape = 'acute' | 'grave' | 'hat' | 'caron' | 'flat' | 'dots';

/** All lengths from here on are shares of the height of an "x". How high a letter is with its accent. */
const [LOWEST, HIGHEST] = [1.22, 1.75];
/** Of an accent. The dot of an "i" is narrower than what else stands there. */
const [LEAST_HEIGHT, MOST_HEIGHT, LEAST_WIDTH, MOST_WIDTH, WIDER_THAN_DOT] = [0.12, 0.42, 0.2, 0.75, 0.38];
/** The dot of an "i" that a scan made slanted is hardly wider than this. */
const SLANTED_DOT = 0.28;
/** How far its middle is from that of the letter. */
const FROM_MIDDLE = 0.2;
/** How far the tail of a "ç" reaches below the line. */
const [SHORTEST_TAIL, LONGEST_TAIL] = [0.2, 0.5];
/** Of the ink in a third of the mark, what is left between two dots. */
const BETWEEN_DOTS = 0.35;
/** Of its width: by how much one end is higher, and the middle higher or lower than both. */
const [RISE, BEND] = [0.2, 0.1];

const middleOf = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1];

/** The ink above a letter, when it stands free of all around it. */
function markIn({ data, width }: GrayImage, { x0, y0, x1, y1 }: PixelBox): [x: number, y: number][] | undefined {
  let [darkest, lightest] = [255, 0];
  for (let y = y0; y < y1; y++) {
    for (let at = y * width + x0; at < y * width + x1; at++) {
      if (data[at] < darkest) darkest = data[at];
      if (data[at] > lightest) lightest = data[at];
    }
  }
  const mark: [x: number, y: number][] = [];
  for (let y = y0; y < y1; y++) {
    const before = mark.length;
    for (let x = x0; x < x1; x++) if (data[y * width + x] < (darkest + lightest) / 2) mark.push([x, y]);
    const isFree = mark.slice(before).every(([x]) => x > x0 && x < x1 - 1);
    if (!isFree) return undefined;
    if (before > 0 && mark.length === before) return mark;
  }
  return undefined;
}

function shapeOf(mark: readonly [x: number, y: number][], left: number, width: number): Shape {
  const [first, second, third] = [0, 1, 2].map((part) => {
    const own = mark.filter(([x]) => Math.floor((3 * (x + 0.5 - left)) / width) === part);
    return { count: own.length, y: own.reduce((sum, [, y]) => sum + y, 0) / (own.length || 1) };
  });
  if (second.count < (BETWEEN_DOTS * (first.count + third.count)) / 2) return 'dots';
  const rise = (first.y - third.y) / width;
  const bend = ((first.y + third.y) / 2 - second.y) / width;
  if (Math.abs(rise) > RISE) return rise > 0 ? 'acute' : 'grave';
  if (Math.abs(bend) > BEND) return bend > 0 ? 'hat' : 'caron';
  return 'flat';
}

function accented(image: GrayImage, sign: string, box: PixelBox, size: number): string {
  const height = box.y1 - box.y0;
  if (height < LOWEST * size || height > HIGHEST * size) return sign;
  const reach = Math.round((sign === 'i' ? FROM_MIDDLE : 0) * size) + 2;
  const [x0, x1] = [Math.max(0, box.x0 - reach), Math.min(image.width, box.x1 + reach)];
  const mark = markIn(image, { x0, x1, y0: Math.max(0, box.y0 - 1), y1: Math.ceil(box.y1 - size) + 1 });
  if (!mark) return sign;
  const across = mark.map(([x]) => x);
  const [left, right] = [Math.min(...across), Math.max(...across) + 1];
  const [wide, high] = [(right - left) / size, (mark[mark.length - 1][1] + 1 - mark[0][1]) / size];
  const isAside = Math.abs((left + right) / 2 - (box.x0 + box.x1) / 2) > FROM_MIDDLE * size;
  if (isAside || high < LEAST_HEIGHT || high > MOST_HEIGHT || wide > MOST_WIDTH) return sign;
  const shape = shapeOf(mark, left, right - left);
  const isSlanted = shape === 'acute' || shape === 'grave';
  const isWide = wide > (!isSlanted ? WIDER_THAN_DOT : sign === 'i' ? SLANTED_DOT : LEAST_WIDTH);
  return (isWide && ACCENTS[sign][shape]) || sign;
}

/** The tail hangs from the middle of its letter, and nothing is beside it. */
function hasTail({ data, width, height }: GrayImage, { x0, x1, y0, y1 }: PixelBox, size: number, foot: number) {
  const tail = (y1 - foot) / size;
  if (tail < SHORTEST_TAIL || tail > LONGEST_TAIL) return false;
  const [from, to] = [Math.round(foot + (SHORTEST_TAIL * size) / 2), Math.min(height, y1)];
  const middle = Math.round((y0 + foot) / 2) * width;
  const body = data.subarray(middle + x0 - 2, middle + x1 + 2);
  const dark = (Math.min(...body) + Math.max(...body)) / 2;
  const inked: number[] = [];
  for (let y = from; y < to; y++) for (let x = x0 - 2; x < x1 + 2; x++) if (data[y * width + x] < dark) inked.push(x);
  const [left, right] = [Math.min(...inked), Math.max(...inked) + 1];
  const isAside = Math.abs((left + right) / 2 - (x0 + x1) / 2) > FROM_MIDDLE * size;
  return inked.length > 0 && !isAside && left > x0 && right < x1;
}

function withAccents(image: GrayImage, { text, symbols = [] }: Reading, size: number, foot: number): string {
  const signs = [...text];
  if (symbols.length !== signs.length) return text;
  return signs
    .map((sign, index) => {
      const { bbox } = symbols[index];
      if (sign in WITH_TAIL) {
        const mayHaveTail = !AFTER_PLAIN_C.test(signs[index + 1] ?? '');
        return mayHaveTail && hasTail(image, bbox, size, foot) ? WITH_TAIL[sign] : sign;
      }
      const isUnderDots = UNDER_DOTS.test(sign) && [-1, 1].some((way) => WITH_DOTS.test(signs[index + way] ?? ''));
      return sign in ACCENTS && !isUnderDots ? accented(image, sign, bbox, size) : sign;
    })
    .join('');
}

/** Mends the words in place. */
export function addAccents(image: GrayImage, lines: readonly RecognizedLine[]): void {
  for (const { words } of lines) {
    for (const word of words) {
      const lowOf = (some: readonly Reading[]) =>
        some.flatMap(({ symbols = [] }) => symbols.flatMap(({ text, bbox }) => (LOW.test(text) ? [bbox] : [])));
      const own = lowOf([word]);
      const low = own.length > 2 ? own : lowOf(words);
      const size = middleOf(low.map(({ y0, y1 }) => y1 - y0));
      if (size) word.text = withAccents(image, word, size, middleOf(low.map(({ y1 }) => y1)));
    }
  }
}
