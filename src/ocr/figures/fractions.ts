/**
 * Fractions outside the columns of a list of medicines, as in "½ Tablette", "1-1½-1" and "G ¾". The engine takes them for
 * percent signs, and nobody doubts "1%": their shape is seen in the picture.
 */

import { findPieces, type InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { seenFraction } from '../picture/seen-fraction.ts';
import { wordInk } from '../picture/word-ink.ts';
import { DOUBTFUL, type PixelBox, type RecognizedLine } from '../words/words.ts';

type Reading = RecognizedLine['words'][number];

/** Its whole number, or what its upper digit was read as, and the marks behind it, also those of inches. */
const SIGN = /^([("„]?)([\d|]?)%(["“”″'’*]{0,2}[.,;:–-]*)$/;
/** What is parted, and no percentage is taken of. */
const PARTED = /^(?:Ta?bl|Kaps|[TE]L\b|Stunden?\b|Zimmer\b)/;
/** How much is taken in the morning, at noon, in the evening and at night. */
const DOSES = /^(?=.*%)\d?[\d%½¼¾](?:[-–]\d?[\d%½¼¾]){2,3}$/;
/** Of a word's height: how near the figure of a percentage stands. */
const NEAR = 1.2;
/** Of the same: how long a dash is at least, how thick at most, and within which rows it runs. */
const [LONG, THICK, [FROM, TO]] = [0.12, 0.25, [0.3, 0.85]];

/** The boxes of what stands between the dashes of a word. */
function partsAtDashes(image: GrayImage, { x0, y0, x1, y1 }: PixelBox): PixelBox[] {
  const seen = wordInk(image, { x0, y0, x1, y1 }, 0);
  const pieces = seen ? findPieces(seen.ink) : [];
  const high = y1 - y0;
  const isDash = (piece: InkPiece) =>
    piece.x2 - piece.x1 > LONG * high &&
    piece.y2 - piece.y1 < THICK * high &&
    piece.y1 > FROM * high &&
    piece.y2 < TO * high &&
    !pieces.some((other) => other !== piece && other.x1 < piece.x2 && other.x2 > piece.x1);
  const dashes = pieces.filter(isDash).sort((a, b) => a.x1 - b.x1);
  const starts = [x0, ...dashes.map((dash) => x0 + dash.x2)];
  const ends = [...dashes.map((dash) => x0 + dash.x1), x1];
  return starts.map((start, index) => ({ x0: start, y0, x1: ends[index], y1 }));
}

function mendDoses(image: GrayImage, word: Reading): void {
  const doses = word.text.trim().split(/([-–])/);
  const parts = partsAtDashes(image, word.bbox);
  const areSeen = parts.length === (doses.length + 1) / 2;
  const mended = doses.map((dose, index) => {
    if (!dose.endsWith('%')) return dose;
    const sign = areSeen ? seenFraction(image, parts[index / 2], dose.length - 1) : undefined;
    return dose.slice(0, -1) + (sign && /[½¼¾]/.test(sign) ? sign : '½');
  });
  Object.assign(word, { text: mended.join(''), confidence: Math.min(word.confidence, DOUBTFUL) });
}

/** Mends the words in place, and has them reviewed. */
export function mendFractions(image: GrayImage, lines: readonly RecognizedLine[]): void {
  for (const { words } of lines) {
    for (const [index, word] of words.entries()) {
      const text = word.text.trim();
      if (DOSES.test(text)) mendDoses(image, word);
      const [, start, whole, end] = SIGN.exec(text) ?? [];
      if (end === undefined) continue;
      const before = words[index - 1];
      const isNear = before && word.bbox.x0 - before.bbox.x1 < NEAR * (word.bbox.y1 - word.bbox.y0);
      const isBehindFigure = isNear && /\d$/.test(before.text.trim());
      const behindWhole = /\d/.test(whole) ? seenFraction(image, word.bbox, 1) : undefined;
      const sign = behindWhole ?? seenFraction(image, word.bbox);
      const digits = behindWhole ? whole : '';
      // "19 %" is no dose, and in some typefaces the rings of "5%" are as narrow as digits.
      if (sign === '%' || (isBehindFigure && !whole)) continue;
      const isFraction = sign !== undefined && sign !== '1';
      const isSure = !/\d/.test(whole) || /["“”″'’*]/.test(end) || PARTED.test(words[index + 1]?.text ?? '');
      if (isFraction && isSure) word.text = start + digits + sign + end;
      if (isFraction || !/\d/.test(whole)) word.confidence = Math.min(word.confidence, DOUBTFUL);
    }
  }
}
