/** What a form is made of, read from the picture of a scanned page: ruling lines, tick boxes and print. */

import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { BoxesAndSegments, Segment, ShapeBox } from '../../pdf/text/rulings.ts';
import {
  findInkLines,
  type Ink,
  type InkBox,
  type InkLine,
  inkOf,
  inkPieces,
  isInDark,
  withoutLines,
} from './scan-ink.ts';
import { UNREAD, type WordBox } from './word-boxes.ts';

export interface ScanShapes {
  shapes: BoxesAndSegments;
  /** Texts that nobody has read yet. */
  print: WordBox[];
}

/** In points. Strokes of letters are shorter, tick boxes have sides between the next two. */
const SHORTEST_LINE = 12;
const [SMALLEST_TICK, LARGEST_TICK] = [6, 22];
const THICKEST_LINE = 3;
/** Also of the smallest frames that stand alone. */
const LARGEST_LETTER = 45;
/** The gap in a faded line; lines to write on stand further apart. */
const LONGEST_GAP = 4;
/** How far around it a dark spot is compared with the paper. */
const SURROUNDINGS = 8;
/** Less is dust. */
const SMALLEST_PRINT = 0.7;

/** In points from the lower left corner of a picture that was turned straight. */
export function readScanShapes(image: GrayImage, pixelsPerPoint: number): ScanShapes {
  const points = (length: number) => length * pixelsPerPoint;
  const ink = inkOf(image, Math.round(points(SURROUNDINGS)));
  const small = inkPieces(ink).filter((piece) => {
    const [least, most] = sidesOf(piece);
    return least > points(THICKEST_LINE) && most < points(LARGEST_LETTER);
  });
  const frames = small.filter((piece) => isFrame(ink, piece, pixelsPerPoint));
  const ticks = frames.filter((frame) => {
    const [least, most] = sidesOf(frame);
    return least >= points(SMALLEST_TICK) && most <= points(LARGEST_TICK) && most - least < points(2.5);
  });
  // The strokes of a headline are as long as the sides of a cell.
  const known = [...ticks, ...small.filter((piece) => !frames.includes(piece))];
  const isPartOfKnown = ({ at, from, to }: InkLine, isRow: boolean) =>
    known.some(({ left, right, top, bottom }) =>
      isRow
        ? from >= left && to <= right && at >= top && at <= bottom
        : from >= top && to <= bottom && at >= left && at <= right,
    );
  const [rows, columns] = [true, false].map((alongRows) =>
    findInkLines(ink, alongRows, points(SHORTEST_LINE), points(THICKEST_LINE)).filter(
      (line) =>
        !isPartOfKnown(line, alongRows) && !isInDark(ink, line, alongRows, Math.round(points(THICKEST_LINE + 1))),
    ),
  );

  const toX = (x: number) => x / pixelsPerPoint;
  const toY = (y: number) => (image.height - y) / pixelsPerPoint;
  const toBox = ({ left, right, top, bottom }: InkBox) => ({
    x1: toX(left),
    x2: toX(right + 1),
    y1: toY(bottom + 1),
    y2: toY(top),
  });
  const join = (lines: readonly InkLine[]) => joinPieces(lines, points(LONGEST_GAP), points(1.2));
  const segments: Segment[] = [
    ...join(rows).map(({ at, from, to }) => ({ x1: toX(from), y1: toY(at + 0.5), x2: toX(to + 1), y2: toY(at + 0.5) })),
    ...join(columns).map(({ at, from, to }) => ({
      x1: toX(at + 0.5),
      y1: toY(to + 1),
      x2: toX(at + 0.5),
      y2: toY(from),
    })),
  ];
  const boxes = ticks.map((tick): ShapeBox => ({ ...toBox(tick), stroked: true, filled: false }));
  const pieces = inkPieces(withoutLines(ink, rows, columns)).map(toBox);
  const print = wordsOf(
    pieces.filter(
      (piece) =>
        Math.min(piece.x2 - piece.x1, piece.y2 - piece.y1) >= SMALLEST_PRINT &&
        !boxes.some((tick) => tick.x1 <= piece.x1 && piece.x2 <= tick.x2 && tick.y1 <= piece.y1 && piece.y2 <= tick.y2),
    ),
  );
  return { shapes: { boxes, segments }, print };
}

function sidesOf({ left, right, top, bottom }: InkBox): [least: number, most: number] {
  const [across, down] = [right - left + 1, bottom - top + 1];
  return [Math.min(across, down), Math.max(across, down)];
}

/** Four thin sides with corners and little inside: no letter has them. */
function isFrame({ data, width }: Ink, { left, right, top, bottom }: InkBox, pixelsPerPoint: number): boolean {
  const [across, down] = [right - left + 1, bottom - top + 1];
  const rim = Math.max(2, Math.round(1.5 * pixelsPerPoint));
  const isInk = (x: number, y: number) => data[y * width + x] === 1;
  const steps = Array.from({ length: rim }, (_, step) => step);
  const covered = (length: number, at: (along: number, deep: number) => boolean) => {
    let count = 0;
    for (let along = 0; along < length; along++) if (steps.some((deep) => at(along, deep))) count++;
    return count / length;
  };
  const hasSides =
    covered(across, (along, deep) => isInk(left + along, top + deep)) > 0.93 &&
    covered(across, (along, deep) => isInk(left + along, bottom - deep)) > 0.93 &&
    covered(down, (along, deep) => isInk(left + deep, top + along)) > 0.93 &&
    covered(down, (along, deep) => isInk(right - deep, top + along)) > 0.93;
  if (!hasSides) return false;
  let inside = 0;
  for (let y = top + rim; y <= bottom - rim; y++)
    for (let x = left + rim; x <= right - rim; x++) if (isInk(x, y)) inside++;
  return inside < 0.1 * (across - 2 * rim) * (down - 2 * rim);
}

/** The pieces of a broken line as one. */
function joinPieces(lines: readonly InkLine[], longestGap: number, tolerance: number): InkLine[] {
  const joined: InkLine[] = [];
  for (const line of [...lines].sort((a, b) => a.from - b.from)) {
    const before = joined.find(
      (other) => Math.abs(other.at - line.at) <= tolerance && line.from - other.to <= longestGap && line.to > other.to,
    );
    if (before) {
      const [length, more] = [before.to - before.from, line.to - line.from];
      before.at = (before.at * length + line.at * more) / (length + more);
      before.to = line.to;
    } else joined.push({ ...line });
  }
  return joined;
}

type PrintBox = Pick<WordBox, 'x1' | 'x2' | 'y1' | 'y2'>;

/** Letters side by side as pieces of text. What they say is unknown, but for a colon at their end. */
function wordsOf(letters: readonly PrintBox[]): WordBox[] {
  const words: { box: PrintBox; letters: PrintBox[] }[] = [];
  for (const letter of [...letters].sort((a, b) => a.x1 - b.x1)) {
    const word = words.findLast(({ box }) => {
      const height = Math.max(box.y2 - box.y1, letter.y2 - letter.y1);
      const shared = Math.min(box.y2, letter.y2) - Math.max(box.y1, letter.y1);
      return letter.x1 - box.x2 < 0.6 * height && shared > 0.5 * Math.min(box.y2 - box.y1, letter.y2 - letter.y1);
    });
    if (!word) words.push({ box: { ...letter }, letters: [letter] });
    else {
      const { box } = word;
      word.letters.push(letter);
      box.x2 = Math.max(box.x2, letter.x2);
      box.y1 = Math.min(box.y1, letter.y1);
      box.y2 = Math.max(box.y2, letter.y2);
    }
  }
  return words.map(({ box, letters }) => {
    const size = (box.y2 - box.y1) / 0.8;
    const count = Math.max(1, Math.round((box.x2 - box.x1) / (0.5 * size)));
    return { ...box, str: UNREAD.repeat(count) + (endsWithColon(letters, size) ? ':' : ''), baseline: box.y1, size };
  });
}

function endsWithColon(letters: readonly PrintBox[], size: number): boolean {
  const [upper, lower] = letters.slice(-2).sort((a, b) => b.y1 - a.y1);
  const isDot = ({ x1, x2, y1, y2 }: PrintBox) => Math.max(x2 - x1, y2 - y1) < 0.25 * size;
  return (
    lower !== undefined && isDot(upper) && isDot(lower) && upper.y1 > lower.y2 && Math.abs(upper.x1 - lower.x1) < 1
  );
}
