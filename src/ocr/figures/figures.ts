/**
 * Figures as "3,1" in a table: between the lines of its cell the engine often loses the comma, or takes the line for a
 * sign. What stands on the paper is counted, and where the reading doesn't fit it, the figure is read again by itself.
 */

import { findPieces, type InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { OcrWorker } from '../ocr-worker.ts';
import { pictureFile } from '../picture/picture-file.ts';
import { wordInk } from '../picture/word-ink.ts';
import { DOUBTFUL, linesOf, type PixelBox, type RecognizedLine } from '../words/words.ts';

type Reading = RecognizedLine['words'][number];

/** Longer ones, such as account numbers, are seldom misread. */
const LONGEST = 12;
/** What short figures are taken for. */
const LONGEST_AS_LETTERS = 5;
/** Of a word's height: around it, there is room for a comma that the engine left out. */
const MARGIN = 0.35;
/** Of the height of the digits. */
const [LEAST_PIECE, LEAST_DIGIT, HIGHEST_MARK, FROM_HEAD_TO_MARK, TAIL] = [0.07, 0.75, 0.5, 0.6, 0.14];
const [SMALLEST_PART, LEAST_DASH] = [0.35, 0.2];
/** Of a word's height: within its edges, where the lines of a cell may run, and of the ink there, how much belongs to no piece. */
const [EDGE, MOST_STRAY] = [0.2, 0.1];
/** Points of confidence, from which on a reading that fits is believed. */
const SURE = 70;
/** The same for both readings, against a mark that only the picture shows. */
const BOTH_SURE = 90;
/** Digits of a figure that is seldom read twice without the mark that it has. */
const LEAST_PLAIN = 4;

/** As in "Grüner Weg 22a": no unit, so that a mark in it is a speck. */
const HOUSE_NUMBER = /^\d{1,3}[a-f]$/;
/** Its sign, the figure or both ends of a range, the mark behind it, and its unit. */
const FIGURE = /^([+−<>-]?)(\d(?:[\d.,:;]*\d)?)(?:([–-])(\d(?:[\d.,:;]*\d)?))?([.,:;]*)([€%+-]|\p{L}{1,3}|)$/u;
/** The lines of a cell are read as such signs. */
const LINES_AS_SIGNS = /^[^\p{L}\d(<>+−-]+|[^\p{L}\d)%€.,+-]+$/gu;

/** Pixels of paper around the pieces: the engine fails on pictures of a few pixels. */
const BORDER = 10;

interface SeenWord {
  /** For each piece from left to right: "0" for a digit, "W" for some that touch, ".", "," or ":" for a mark, "-", or "?". */
  signs: string;
  /** The pieces alone, on paper. */
  picture: GrayImage;
  /** A stamp or a line runs through, so that pieces are missing. */
  isCovered: boolean;
}

const heightOf = ({ y1, y2 }: InkPiece) => y2 - y1;

function signOf({ x1, y1, x2, y2 }: InkPiece, head: number, foot: number): string {
  const [height, width, digit] = [y2 - y1, x2 - x1, foot - head];
  if (height >= LEAST_DIGIT * digit) return width > height ? 'W' : '0';
  if (height > HIGHEST_MARK * digit) return '?';
  if (y1 <= head + FROM_HEAD_TO_MARK * digit) return width > 1.5 * height ? '-' : "'";
  return y2 > foot + TAIL * digit ? ',' : '.';
}

/** The stroke of a "5" may come loose from its bow. The dots of a colon are small, and stay apart. */
function joinBroken(pieces: readonly InkPiece[], tallest: number): InkPiece[] {
  const joined: InkPiece[] = [];
  for (const piece of [...pieces].sort((a, b) => a.y1 - b.y1)) {
    const index = joined.findIndex((upper) => {
      const shared = Math.min(upper.x2, piece.x2) - Math.max(upper.x1, piece.x1);
      const height = Math.max(upper.y2, piece.y2) - upper.y1;
      const isDot = Math.max(piece.x2 - piece.x1, piece.y2 - piece.y1) < SMALLEST_PART * tallest;
      const isWhole = height >= LEAST_DIGIT * tallest && height <= 1.1 * tallest;
      return !isDot && isWhole && shared > 0.6 * Math.min(upper.x2 - upper.x1, piece.x2 - piece.x1);
    });
    if (index < 0) joined.push(piece);
    else {
      const { x1, y1, x2, y2, count } = joined[index];
      joined[index] = {
        x1: Math.min(x1, piece.x1),
        y1,
        x2: Math.max(x2, piece.x2),
        y2: Math.max(y2, piece.y2),
        count: count + piece.count,
      };
    }
  }
  return joined;
}

const middleOf = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1];

/** `undefined` when there is nothing to see. */
function lookAt(image: GrayImage, box: PixelBox): SeenWord | undefined {
  const size = box.y1 - box.y0;
  const margin = Math.round(MARGIN * size);
  const around = wordInk(image, box, margin);
  if (!around) return undefined;
  const { ink, left, top, part, paper } = around;
  const [across, down] = [ink.width, ink.height];
  const isOfWord = ({ x1, y1, x2, y2 }: InkPiece) => {
    // The lines of a cell run through, and the words around it are cut off.
    const isLine = y2 - y1 >= 0.95 * down || x2 - x1 >= 0.95 * across;
    const isCutOff = (x1 === 0 || x2 === across) && y2 - y1 > 0.6 * down;
    const isOfNextLine = (y1 === 0 && y2 < 0.3 * down) || (y2 === down && y1 > down - margin);
    const [x, y] = [(x1 + x2) / 2 + left, (y1 + y2) / 2 + top];
    const isNear = x > box.x0 - 2 && x < box.x1 + 2 && y > box.y0 - 0.2 * size && y < box.y1 + 0.3 * size;
    return isNear && !isLine && !isCutOff && !isOfNextLine;
  };
  const found = findPieces(ink).filter(isOfWord);
  const tallest = Math.max(...found.map(({ y1, y2 }) => y2 - y1));
  const pieces = joinBroken(found, tallest);
  const digits = pieces.filter(({ y1, y2 }) => y2 - y1 >= LEAST_DIGIT * tallest);
  if (digits.length === 0) return undefined;
  const [head, foot] = [middleOf(digits.map(({ y1 }) => y1)), middleOf(digits.map(({ y2 }) => y2))];
  // The dash of a range is long, but may be thin.
  const isDash = ({ x1, y1, x2, y2 }: InkPiece) =>
    x2 - x1 > LEAST_DASH * (foot - head) && y1 > head + (foot - head) / 4 && y2 < foot - (foot - head) / 4;
  const seen = pieces
    .filter((piece) => isDash(piece) || Math.min(piece.x2 - piece.x1, heightOf(piece)) > LEAST_PIECE * (foot - head))
    .sort((a, b) => a.x1 + a.x2 - b.x1 - b.x2);
  // A dot in a zero.
  const isInDigit = (piece: InkPiece) => digits.some((digit) => digit.x1 < piece.x1 && digit.x2 > piece.x2);
  const framed = { width: across + 2 * BORDER, height: down + 2 * BORDER };
  const picture = { ...framed, data: new Uint8Array(framed.width * framed.height).fill(paper) };
  for (const { x1, y1, x2, y2 } of seen) {
    for (let y = Math.max(0, y1 - 1); y < Math.min(down, y2 + 1); y++) {
      const [from, to] = [Math.max(0, x1 - 1), Math.min(across, x2 + 1)];
      const row = part.data.subarray(y * across + from, y * across + to);
      picture.data.set(row, (y + BORDER) * picture.width + from + BORDER);
    }
  }
  const edge = Math.round(EDGE * size);
  let [all, stray] = [0, 0];
  for (let y = box.y0 - top + edge; y < box.y1 - top - edge; y++) {
    for (let x = box.x0 - left + edge; x < box.x1 - left - edge; x++) {
      if (!ink.data[y * across + x]) continue;
      all++;
      if (!pieces.some(({ x1, y1, x2, y2 }) => x >= x1 && x < x2 && y >= y1 && y < y2)) stray++;
    }
  }
  const isCovered = stray > MOST_STRAY * all;
  const signs = seen
    .filter((piece) => !isInDigit(piece))
    .map((piece) => signOf(piece, head, foot))
    .join('');
  // A comma in pieces has one beside its mark.
  return { signs: signs.replace(/'[.,]|[.,]'/g, ':').replace(/-(?=[.,])|(?<=[.,])-/g, ''), picture, isCovered };
}

/** Between two digits. */
const MARK_WITHIN = /[0W][^0W]*[.,][^0W]*[0W]/;

const AMOUNT = /^\d+[.,]\d\d$/;

/** As "16.4.". */
const DATE = /^[0W]{1,2}\.[0W]{1,2}\.$/;

const digitsOf = (text: string) => text.replace(/\D/g, '');

/** How many digits stand before each mark, from what is seen. */
function groupsOf(signs: string, digits: string): string[] | undefined {
  const groups = signs.split(/[.,:]+/).filter(Boolean);
  // Where digits touch in more than one place, nothing tells how many there are in each.
  if (groups.length > 1 && signs.split('W').length > 2) return undefined;
  const pattern = groups.map((group) => `(${group.replaceAll('0', '\\d').replaceAll('W', '\\d+')})`).join('');
  return new RegExp(`^${pattern}$`).exec(digits)?.slice(1);
}

/** For digits and their marks alone. `undefined` when other digits are seen. */
function markDigits(read: string, signs: string, isDate: boolean): string | undefined {
  const [marks, seenMarks] = [read, signs].map((some) => some.match(/[.,:;]+/g) ?? []);
  const isLost = marks.length < seenMarks.length;
  const seenGroups = groupsOf(isLost ? signs : signs.replace(/[.,:]/g, ''), digitsOf(read));
  if (!seenGroups) return undefined;
  // A mark that touches a digit isn't seen, but read.
  const groups = isLost ? seenGroups : read.split(/[.,:;]+/);
  const readBehind = read.split(/\d/).slice(1);
  let count = 0;
  const marked = groups.map((group, index) => {
    count += group.length;
    if (index === groups.length - 1) return group;
    const known = readBehind[count - 1];
    const seen = marks.length > seenMarks.length ? known : seenMarks[index];
    // A speck above a comma makes it a colon.
    if (seen === ':') return group + (known === ',' || known === '.' ? known : ':');
    // A small comma looks like a point, but no point has a tail.
    if (known === ',' || ((known === '.' || isDate) && seen === '.')) return group + (known || '.');
    return group + (index === groups.length - 2 && groups[index + 1].length < 3 ? ',' : seen);
  });
  const text = marked.join('');
  // A speck passes for a second comma, also where the first was read as a point, and a torn letter for a colon.
  if (isLost && /,.*[,:]|:.*,|\.\d\d?,/.test(text)) return undefined;
  // In many typefaces a "3" or "5" ends in a ball, which a scan tears off: "873.72" is an amount and no date.
  return isLost && AMOUNT.test(read) && /\.\d\d?\./.test(text) ? undefined : text;
}

/** What was read as a figure, with the marks that are seen between its digits. `undefined` when other digits are seen. */
export function withSeenMarks(text: string, signs: string): string | undefined {
  const parts = FIGURE.exec(text.replace(LINES_AS_SIGNS, ''));
  if (!parts) return undefined;
  const [, lead, from, dash = '', to = '', end, unit] = parts;
  let seen = signs.replace(/^[^0W]+/, '');
  // The letters of a unit look like digits.
  if (unit) seen = new RegExp(`^([.,:-]*0){${digitsOf(from + to).length}}`).exec(seen)?.[0] ?? '';
  const isDate = DATE.test(seen) && digitsOf(from).length <= 4;
  const [seenFrom, seenTo, ...more] = seen.replace(/[.,:]+$/, '').split('-');
  if (!/^[0W.,:]+$/.test(seenFrom + (seenTo ?? '')) || more.length > 0 || !!to !== !!seenTo) return undefined;
  const [start, stop] = [markDigits(from, seenFrom, isDate), to && markDigits(to, seenTo, false)];
  if (start === undefined || stop === undefined) return undefined;
  const isEndLost = isDate && !end && !unit && /^\d+\.\d+$/.test(start);
  return (lead || (signs.startsWith('-') ? '-' : '')) + start + dash + stop + (isEndLost ? '.' : end) + unit;
}

async function readAlone(worker: OcrWorker, { data, width, height }: GrayImage) {
  const picture = pictureFile({ data, width, height }, { x0: 0, y0: 0, x1: width, y1: height });
  const words = linesOf(await worker.recognize(picture, 'line')).flatMap((line) => line.words);
  return {
    text: words.map(({ text }) => text).join(''),
    confidence: Math.min(100, ...words.map(({ confidence }) => confidence)),
  };
}

async function checkFigure(worker: OcrWorker, image: GrayImage, word: Reading): Promise<void> {
  const text = word.text.trim();
  const isFigure = FIGURE.test(text.replace(LINES_AS_SIGNS, ''));
  if (HOUSE_NUMBER.test(text) && word.confidence >= SURE) return;
  const longest = /\d/.test(text) ? LONGEST : LONGEST_AS_LETTERS;
  if (text.length > longest || (!isFigure && word.confidence >= SURE)) return;
  const seen = lookAt(image, word.bbox);
  if (!seen || seen.isCovered || (!isFigure && !MARK_WITHIN.test(seen.signs))) return;
  const first = withSeenMarks(text, seen.signs);
  if (first === text && word.confidence >= SURE) return;
  const alone = await readAlone(worker, seen.picture);
  const second = withSeenMarks(alone.text, seen.signs);
  const isMarkLost = MARK_WITHIN.test(seen.signs) && !/[.,:]/.test(text);
  // The point behind a date.
  if (isFigure && first === alone.text && first.startsWith(text)) {
    Object.assign(word, { text: first, confidence: Math.max(word.confidence, alone.confidence) });
    return;
  }
  // Its unit may be a word of its own.
  if (isFigure && alone.text.startsWith(text) && !isMarkLost) return;
  const isSame = !!first && !!second && digitsOf(first) === digitsOf(second);
  const isPlainTwice = alone.text === text && /^\d+$/.test(text);
  if (isPlainTwice && (text.length >= LEAST_PLAIN || Math.min(word.confidence, alone.confidence) >= BOTH_SURE)) {
    // More likely a speck than a mark that was overlooked twice, above all where no amount has one.
    if (text.length < LEAST_PLAIN || !first || /[.,]\d\d$/.test(first)) word.confidence = DOUBTFUL;
  } else if (isSame) {
    // Either may have taken a small comma for a point.
    const isComma = first.lastIndexOf(',') > first.lastIndexOf('.');
    // In "25-60", neither reading has the mark, which may be a speck.
    const isSpeck = /\d[–-]\d/.test(text) && first !== text && second !== alone.text;
    // The foot of a "1" passes for a comma, too: only the picture shows one in "130".
    const confidence = isSpeck || isPlainTwice ? DOUBTFUL : Math.max(word.confidence, alone.confidence);
    Object.assign(word, { text: isComma ? first : second, confidence });
  } else if (second && (!first || alone.confidence > word.confidence)) {
    Object.assign(word, { text: second, confidence: first ? DOUBTFUL : alone.confidence });
  } else if (isFigure) {
    Object.assign(word, { text: first ?? text, confidence: Math.min(word.confidence, DOUBTFUL) });
  }
}

const DECIMAL = /^([+−-]?(?:\d{1,3}(?:\.\d{3})+|\d+))([.,])(\d{1,2}[%€]?)$/;
/** Shares and weights have three decimals: with a point they would be thousands. */
const THOUSANDTHS = /^([+−-]?\d{1,3})([.,])(\d{3})$/;
/** A column writes its decimals alike. */
const FEWEST_ALIKE = 3;
/** Of the column, that writes the other mark: a comma is taken for a point more often than a point for a comma. */
const ALIKE_SHARE: Readonly<Record<string, number>> = { '.': 0.6, ',': 0.75 };
/** In heights of a figure: how far the column reaches, how near the text behind a number of a chapter stands. */
const [COLUMN_REACH, BESIDE] = [24, 1.2];
const LONGEST_UNIT = 4;

/** As "2.1 Overview", or "in table 2.1". */
function isInText({ bbox }: Reading, words: readonly Reading[]): boolean {
  const height = bbox.y1 - bbox.y0;
  return words.some(({ text, bbox: other }) => {
    const gap = Math.max(other.x0 - bbox.x1, bbox.x0 - other.x1);
    const isOnLine = Math.min(other.y1, bbox.y1) - Math.max(other.y0, bbox.y0) > height / 2;
    return isOnLine && gap >= 0 && gap < BESIDE * height && /\p{L}/u.test(text) && text.length > LONGEST_UNIT;
  });
}

/** Between small digits a comma is often read as a point. */
function alignDecimals(words: readonly Reading[], kind: RegExp): void {
  const decimals = words.flatMap((word) => {
    const parts = kind.exec(word.text.trim());
    return parts ? [{ word, parts, mark: parts[2] }] : [];
  });
  for (const { word, parts, mark } of decimals) {
    const { x0, x1, y0, y1 } = word.bbox;
    const column = decimals.filter(
      ({ word: { bbox } }) => bbox.x0 < x1 && bbox.x1 > x0 && Math.abs(bbox.y0 - y0) < COLUMN_REACH * (y1 - y0),
    );
    const others = column.filter((other) => other.mark !== mark).length;
    // Points part the thousands already.
    const isMisread = mark === '.' && parts[1].includes('.');
    const isOdd = others >= FEWEST_ALIKE && others >= ALIKE_SHARE[mark] * column.length && !isInText(word, words);
    if (isMisread || (isOdd && !parts[1].includes('.')))
      word.text = `${parts[1]}${mark === '.' ? ',' : '.'}${parts[3]}`;
    // Too few of them to tell, but enough to ask.
    else if (others >= FEWEST_ALIKE && others > column.length / 2 && !isInText(word, words))
      word.confidence = Math.min(word.confidence, DOUBTFUL);
  }
}

/** Mends the words in place. A figure that still contradicts what is seen becomes doubtful, so that it is reviewed. */
export async function checkFigures(
  worker: OcrWorker,
  image: GrayImage,
  lines: readonly RecognizedLine[],
): Promise<void> {
  const words = lines.flatMap((line) => line.words);
  for (const word of words) await checkFigure(worker, image, word);
  for (const kind of [DECIMAL, THOUSANDTHS]) alignDecimals(words, kind);
}
