/**
 * A litre looks like other signs: "171 l" is read as "1711", "171 1", "171 I" or "171 |", and nobody doubts it. In the
 * picture it stands apart from the digits, and has no flag.
 */

import { findPieces, type InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { wordInk } from '../picture/word-ink.ts';
import { isBeside } from '../words/letter-rows.ts';
import { DOUBTFUL, type PixelBox, type RecognizedLine } from '../words/words.ts';

type Reading = RecognizedLine['words'][number];

/** What stands before the litre, if it was read with its figure, what it was taken for, and the marks behind it. */
const MAY_BE_LITRE = /^(?:(.*\d)1|([1I|]))([.,;:]*)$/;
/** An amount that a unit may follow, which a date, a telephone number and an account number are not. */
const AMOUNT = /(?:^|[^\d.,:/-]|\p{L}\.)(?!0\d)(?:\d{1,5}|\d{1,3}(?:\.\d{3})+)(?:,\d+)?$/u;
/** Where these stand in the line, "I" is the number of a paragraph, and on a page with those, "in 1914 I was" is English. */
const [LAW, ENGLISH] = [/^(?:§+|Art\.?|Artikel)$/, /^(?:the|of|and|my)$/];
/** The same right before the figure, or behind the "I", as in "Nr. 3 I" and "12 I AKB". */
const [PART, STATUTE] = [
  /^\(?(?:Nr|Ziff|Ziffer|Abs|Abschnitt|Satz|Kap|Kapitel|Teil|Punkt|Klausel)\.?$/,
  /^\p{Lu}\p{L}*[BGO]\W*$/u,
];
/** Behind a litre or the number of a paragraph. */
const EITHER = /^(?:der|des|und|oder|sowie|bis)$/;

/** Of a word's height: the paper that is looked at around it. */
const MARGIN = 0.2;
/** Of the tallest letter. */
const LEAST_LETTER = 0.75;
/** Of its height: how wide a litre without feet is at most, and one with feet. Any "1" is wider than the first. */
const [PLAIN, WITH_FEET] = [0.27, 0.45];
/** Of the same: the part in which feet are, where its stem alone is, and how wide the feet are. */
const [FEET, STEM, LEAST_FEET] = [0.12, 0.5, 0.24];
/** Of a stem's width: bold ones are as broad as feet. */
const BROADER = 1.5;
/** Of the same: the least blank before a unit, the least where all signs are equally wide, and the widest. */
const [BLANK, WIDE_BLANK, WIDEST_BLANK] = [0.3, 0.42, 1.5];
/** In typefaces with feet, a "1" is as narrow as a litre, and stands almost as far apart, most of all behind another "1". */
const BLANK_BEFORE_FEET = [0.36, 0.46];
/** Of the same: how far a line between two words reaches below the digits. */
const BELOW = 0.12;

interface Letter extends InkPiece {
  size: number;
  hasFeet: boolean;
}

/** Its letters from the left, without marks. */
function lettersOf(image: GrayImage, box: PixelBox): Letter[] {
  const seen = wordInk(image, box, Math.round(MARGIN * (box.y1 - box.y0)));
  if (!seen) return [];
  const { ink, left, top } = seen;
  // What runs through is the line of a cell.
  const pieces = findPieces(ink).filter(({ y1, y2 }) => y2 - y1 < ink.height);
  const tallest = Math.max(...pieces.map(({ y1, y2 }) => y2 - y1));
  const widthIn = ({ x1, x2 }: InkPiece, from: number, to: number) => {
    const columns = new Set<number>();
    for (let y = Math.floor(from); y < to; y++)
      for (let x = x1; x < x2; x++) if (ink.data[y * ink.width + x]) columns.add(x);
    return columns.size;
  };
  const hasFeet = (piece: InkPiece) => {
    const size = piece.y2 - piece.y1;
    const feet = widthIn(piece, piece.y2 - FEET * size, piece.y2);
    const middle = piece.y1 + STEM * size;
    return feet > LEAST_FEET * size && feet > BROADER * widthIn(piece, middle, middle + 1);
  };
  return pieces
    .filter(({ y1, y2 }) => y2 - y1 > LEAST_LETTER * tallest)
    .sort((a, b) => a.x1 - b.x1)
    .map((piece) => ({
      ...piece,
      x1: piece.x1 + left,
      x2: piece.x2 + left,
      y1: piece.y1 + top,
      y2: piece.y2 + top,
      size: piece.y2 - piece.y1,
      hasFeet: hasFeet(piece),
    }));
}

/** A "1" with feet is wider. */
const isLitre = ({ x1, x2, size, hasFeet }: Letter) => (x2 - x1) / size < (hasFeet ? WITH_FEET : PLAIN);

const isNear = (one: PixelBox, other: PixelBox) =>
  other.x0 - one.x1 < WIDEST_BLANK * (one.y1 - one.y0) && isBeside(one, other);

/** The words that stand in place of one that was read with its figure. */
function apartFromFigure(image: GrayImage, word: Reading, figure: string, marks: string): Reading[] {
  const [digit, last] = lettersOf(image, word.bbox).slice(-2);
  if (!last) return [word];
  const gap = (last.x1 - digit.x2) / last.size;
  const confidence = Math.min(word.confidence, DOUBTFUL);
  const least = last.hasFeet ? BLANK_BEFORE_FEET[Number(isLitre(digit))] : BLANK;
  if (isLitre(last) && gap > least) {
    return [
      { text: figure, confidence, bbox: { ...word.bbox, x1: digit.x2 } },
      { text: `l${marks}`, confidence, bbox: { ...word.bbox, x0: last.x1 } },
    ];
  }
  // In some typefaces two digits "1" are as far apart, but have no feet.
  if (last.hasFeet && gap > WIDE_BLANK) word.confidence = confidence;
  return [word];
}

/** A word of its own behind a figure. */
function checkAlone(image: GrayImage, word: Reading, before: Reading, next: Reading | undefined): void {
  const [, , sign, marks] = MAY_BE_LITRE.exec(word.text.trim())!;
  const [letter, digit] = [lettersOf(image, word.bbox)[0], lettersOf(image, before.bbox).at(-1)];
  if (!letter || !digit || letter.y2 - digit.y2 > BELOW * digit.size) return;
  const isPlain = (letter.x2 - letter.x1) / letter.size < PLAIN;
  // Among the figures of a table, one more is none.
  const isAmongFigures = next && /^\d/.test(next.text.trim()) && isNear(word.bbox, next.bbox);
  const isSeen = isPlain || (sign !== 'I' && isLitre(letter));
  if (isSeen) word.text = `l${marks}`;
  const isOpen = sign === 'I' && isSeen && next && EITHER.test(next.text.trim());
  if (isOpen || (sign === '1' && (isSeen || !isAmongFigures))) word.confidence = Math.min(word.confidence, DOUBTFUL);
}

/** Mends the lines in place, or makes words doubtful, so that they are reviewed. */
export function readLitres(image: GrayImage, lines: readonly RecognizedLine[]): void {
  const has = ({ words }: RecognizedLine, kind: RegExp) => words.some(({ text }) => kind.test(text.trim()));
  const isEnglish = lines.some((line) => has(line, ENGLISH));
  for (const line of lines) {
    const isNumeral = isEnglish || has(line, LAW);
    line.words = line.words.flatMap((word, index, words) => {
      const [, figure, sign, marks] = MAY_BE_LITRE.exec(word.text.trim()) ?? [];
      if (figure !== undefined) return !AMOUNT.test(figure) ? [word] : apartFromFigure(image, word, figure, marks);
      const before = words[index - 1];
      const isBehindFigure = before && AMOUNT.test(before.text.trim()) && isNear(before.bbox, word.bbox);
      const next = words[index + 1];
      const isPart = PART.test(words[index - 2]?.text.trim() ?? '') || STATUTE.test(next?.text.trim() ?? '');
      if (sign && isBehindFigure && !(sign === 'I' && (isNumeral || isPart))) checkAlone(image, word, before, next);
      return [word];
    });
  }
}
