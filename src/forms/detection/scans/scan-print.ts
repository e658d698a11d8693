/** What is printed on a scanned page beside its lines: tick boxes, rows of dots, and the places of its words. */

import type { Box } from '../../../pdf/geometry/rect.ts';
import { findPieces, type Ink, type InkPiece } from './scan-ink.ts';

/** All in pixels, y downwards. */
export interface ScanWord extends Box {
  /** The row that most of its letters stand on. */
  baseline: number;
}

/** In points. */
const [SMALLEST_TICK, LARGEST_TICK] = [6, 18];
const THICKEST_OUTLINE = 1.8;
const SPECK = 0.9;
const [LARGEST_DOT, LONGEST_DASH] = [2.2, 3.5];
const FEWEST_DOTS = 10;
const WIDEST_DOT_GAP = 6;
/** In points: the dots of a colon stand at most this far apart. */
const COLON = 6;
/** In points: how far letters such as "g" reach below their line. */
const DESCENT = 3;
/** Of those that a word ends with. */
const MOST_DOTS_IN_WORD = 3;

const widthOf = ({ x1, x2 }: Box) => x2 - x1;
const heightOf = ({ y1, y2 }: Box) => y2 - y1;

/** As the lines of a table lie around what stands in its cells. */
const isAround = (outer: Box, { x1, y1, x2, y2 }: Box) =>
  outer.x1 < x1 && outer.y1 < y1 && outer.x2 > x2 && outer.y2 > y2;

function hasInk({ data, width }: Ink, x1: number, y1: number, x2: number, y2: number): boolean {
  for (let y = Math.floor(y1); y < y2; y++) {
    if (data.subarray(y * width + Math.floor(x1), y * width + Math.ceil(x2)).includes(1)) return true;
  }
  return false;
}

/** Empty squares and circles. A letter of a headline may look like a circle, but has others beside it. */
export function findTicks(ink: Ink, scale: number): Box[] {
  const pieces = findPieces(ink).filter((piece) => heightOf(piece) > SPECK * scale);
  /** Letters of a word stand closer to each other, also when it runs up the page. */
  const isAlone = (piece: InkPiece, before: number, around: number) =>
    !pieces.some(
      (other) =>
        other !== piece &&
        !isAround(other, piece) &&
        other.y1 < piece.y2 + around &&
        other.y2 > piece.y1 - around &&
        other.x2 > piece.x1 - before &&
        other.x1 < piece.x2 + around,
    );
  return pieces.filter((piece) => {
    const { x1, y1, x2, y2, count } = piece;
    const [width, height] = [widthOf(piece), heightOf(piece)];
    const side = Math.max(width, height);
    if (Math.min(width, height) < SMALLEST_TICK * scale || side > LARGEST_TICK * scale) return false;
    if (Math.abs(width - height) > Math.max(2, 0.12 * side) || count > THICKEST_OUTLINE * scale * 2 * (width + height))
      return false;
    const inset = 0.28 * side;
    if (hasInk(ink, x1 + inset, y1 + inset, x2 - inset, y2 - inset)) return false;
    // Closed all around: every row and column through the middle meets both sides.
    for (let step = 0.3; step <= 0.7; step += 0.1) {
      const [x, y] = [x1 + step * width, y1 + step * height];
      const isClosed =
        hasInk(ink, x, y1, x + 1, y1 + inset) &&
        hasInk(ink, x, y2 - inset, x + 1, y2) &&
        hasInk(ink, x1, y, x1 + inset, y + 1) &&
        hasInk(ink, x2 - inset, y, x2, y + 1);
      if (!isClosed) return false;
    }
    const corner = 0.12 * side;
    const isSquare =
      hasInk(ink, x1, y1, x1 + corner, y1 + corner) &&
      hasInk(ink, x2 - corner, y1, x2, y1 + corner) &&
      hasInk(ink, x1, y2 - corner, x1 + corner, y2) &&
      hasInk(ink, x2 - corner, y2 - corner, x2, y2);
    return isSquare ? isAlone(piece, scale, scale) : isAlone(piece, 0.6 * width, 2 * scale);
  });
}

/** With a `margin` of so many pixels around them. */
export function withoutBoxes({ data, width, height }: Ink, boxes: readonly Box[], margin = 0): Ink {
  const rest = data.slice();
  for (const { x1, y1, x2, y2 } of boxes) {
    const [left, right] = [Math.max(0, x1 - margin), Math.min(width, x2 + margin)];
    for (let y = Math.max(0, y1 - margin); y < Math.min(height, y2 + margin); y++) {
      rest.fill(0, y * width + left, y * width + right);
    }
  }
  return { data: rest, width, height };
}

/** Rows of dots or short dashes to write on, as boxes around them; their dots leave the pieces. */
function takeDotRows(pieces: InkPiece[], scale: number): { rows: Box[]; rest: InkPiece[] } {
  const isDot = (piece: InkPiece) => heightOf(piece) <= LARGEST_DOT * scale && widthOf(piece) <= LONGEST_DASH * scale;
  const open: InkPiece[][] = [];
  for (const dot of pieces.filter(isDot).sort((a, b) => a.x1 - b.x1)) {
    const row = open.find((dots) => {
      const last = dots[dots.length - 1];
      return Math.abs(last.y2 - dot.y2) <= 0.8 * scale && dot.x1 - last.x2 <= WIDEST_DOT_GAP * scale;
    });
    if (row) row.push(dot);
    else open.push([dot]);
  }
  const long = open.filter((dots) => dots.length >= FEWEST_DOTS);
  const single = open.filter((dots) => dots.length < FEWEST_DOTS).flat();
  const isInColon = ({ x1, x2, y1 }: InkPiece) =>
    single.some((upper) => upper.x1 < x2 && upper.x2 > x1 && upper.y2 < y1 && y1 - upper.y2 < COLON * scale);
  const letters = pieces.filter((piece) => !isDot(piece));
  const followsWord = ([{ x1, y1, y2 }]: InkPiece[]) =>
    letters.some(
      (letter) =>
        letter.y1 < y1 &&
        Math.abs(letter.y2 - y2) <= DESCENT * scale &&
        Math.abs(x1 - letter.x2) <= WIDEST_DOT_GAP * scale,
    );
  // The dots of "Nr.:" stand in the row, too. Hatched areas have dots above each other everywhere.
  const rows = long.map((dots) =>
    followsWord(dots) ? dots.slice(dots.slice(0, MOST_DOTS_IN_WORD).findLastIndex(isInColon) + 1) : dots,
  );
  const taken = new Set(rows.flat());
  return {
    rows: rows.map((dots) => ({
      x1: dots[0].x1,
      y1: Math.min(...dots.map(({ y1 }) => y1)),
      x2: dots[dots.length - 1].x2,
      y2: Math.max(...dots.map(({ y2 }) => y2)),
    })),
    rest: pieces.filter((piece) => !taken.has(piece)),
  };
}

/** Letters close to each other on a line. */
function joinLetters(pieces: readonly InkPiece[], scale: number): ScanWord[] {
  const words: { box: Box; bottoms: number[] }[] = [];
  let near: typeof words = [];
  for (const piece of [...pieces].sort((a, b) => a.x1 - b.x1)) {
    near = near.filter(({ box }) => piece.x1 - box.x2 <= 12 * scale);
    const word = near.find(({ box }) => {
      const shared = Math.min(box.y2, piece.y2) - Math.max(box.y1, piece.y1);
      const height = Math.max(heightOf(box), heightOf(piece));
      return shared >= 0.4 * Math.min(heightOf(box), heightOf(piece)) && piece.x1 - box.x2 <= 0.45 * height;
    });
    if (word) {
      const { box, bottoms } = word;
      box.x2 = Math.max(box.x2, piece.x2);
      box.y1 = Math.min(box.y1, piece.y1);
      box.y2 = Math.max(box.y2, piece.y2);
      bottoms.push(piece.y2);
    } else {
      const { x1, y1, x2, y2 } = piece;
      const made = { box: { x1, y1, x2, y2 }, bottoms: [y2] };
      words.push(made);
      near.push(made);
    }
  }
  return words.map(({ box, bottoms }) => {
    // Some letters reach below the baseline, and dots and strokes stand above it.
    const standing = bottoms.filter((bottom) => bottom > (box.y1 + box.y2) / 2).sort((a, b) => a - b);
    return { ...box, baseline: standing[(standing.length - 1) >> 2] };
  });
}

/** `ink` has neither lines nor tick boxes left. */
export function findPrint(ink: Ink, scale: number): { words: ScanWord[]; dotRows: Box[] } {
  const pieces = findPieces(ink).filter((piece) => Math.max(widthOf(piece), heightOf(piece)) > 0.4 * scale);
  const { rows, rest } = takeDotRows(pieces, scale);
  const letters = rest.filter((piece) => Math.max(widthOf(piece), heightOf(piece)) > SPECK * scale);
  return { words: joinLetters(letters, scale), dotRows: rows };
}
