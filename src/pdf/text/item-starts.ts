/** Lists and footnotes whose bullets or numbers stand apart from their texts: each item is a paragraph of its own. */

import { median } from '../../formats/arithmetic.ts';
import type { Box } from '../geometry/rect.ts';
import { CLAUSE_NUMBER, LIST_MARKER_PATTERN } from './paragraphs.ts';
import type { Barriers } from './tables/rulings.ts';
import { crossesVerticalRuling, type TextLine } from './text-lines.ts';

const LONGEST_MARKER = 5;

/** Not "□ Mo", which is a choice of its own in "□ Mo □ Di". */
const isMarkerText = ({ text }: TextLine) =>
  text.length <= LONGEST_MARKER && LIST_MARKER_PATTERN.exec(`${text} `)?.[0].trim() === text.trim();

/** Such as "1.2" or "10.2.13". */
const isClauseText = ({ text }: TextLine) => text.length < 9 && !/\s/.test(text) && CLAUSE_NUMBER.test(text);

/** Whether text behind such a number is a clause. In a table, more follows on the row, or it is a number too. */
function beginsClause(line: TextLine, lines: readonly TextLine[]): boolean {
  if (!/^\P{N}*\p{L}/u.test(line.text)) return false;
  const end = line.origin[0] + line.width;
  return !lines.some(
    ({ origin, dir }) => dir[0] > 0.999 && origin[0] > end && Math.abs(origin[1] - line.origin[1]) < 0.5 * line.size,
  );
}

/** How far behind a bullet or number its text may begin, and how far above or below it, in text sizes. */
const WIDEST_GAP = 3;
const LARGEST_RISE = 0.3;

function standsBefore({ origin, width }: TextLine, { origin: [left, baseline], size }: TextLine): boolean {
  const end = origin[0] + width;
  return end < left && end > left - WIDEST_GAP * size && Math.abs(origin[1] - baseline) < LARGEST_RISE * size;
}

/** Footnotes are this much smaller than the text, as a share of its size; their numbers have no full stop. */
const NOTE_SIZE = 0.92;
const NOTE_NUMBER = /^\d{1,3}$/;

/** Puts the bullets and numbers that stand apart into the lines they begin, unless a border is between them. */
export function withMarkersInLine(lines: readonly TextLine[], barriers?: Barriers): TextLine[] {
  const largestNote = NOTE_SIZE * (median(lines.map(({ size }) => size)) ?? 0);
  const isNumber = ({ text, size }: TextLine) => size < largestNote && NOTE_NUMBER.test(text);
  const isMarker = (line: TextLine) => isMarkerText(line) || isNumber(line) || isClauseText(line);
  const markers = lines.filter((line) => line.dir[0] > 0.999 && isMarker(line));
  const joined = new Set<TextLine>();
  const whole = lines.map((line): TextLine => {
    const [left, baseline] = line.origin;
    // What begins a line itself would stand in two of them.
    const marker =
      !markers.includes(line) &&
      (line.startsItem || line.size < largestNote) &&
      markers.find(
        (one) =>
          !joined.has(one) &&
          standsBefore(one, line) &&
          (!isClauseText(one) || beginsClause(line, lines)) &&
          !crossesVerticalRuling(barriers, one.origin[0] + one.width, left, baseline, line.size),
      );
    if (!marker) return line;
    joined.add(marker);
    return {
      ...line,
      text: `${marker.text} ${line.text}`,
      startsItem: true,
      origin: [marker.origin[0], baseline],
      width: left + line.width - marker.origin[0],
      items: [...marker.items, ...line.items],
    };
  });
  return whole.filter((line) => !joined.has(line));
}

/** Of bullets and of boxes to tick, in text sizes; and how far below the line these reach. */
const DRAWN_SIZE = { least: 0.1, most: 1.3 };
const LOWEST_BOX = 0.35;

/** Marks the lines that begin an item. `drawn` are small shapes of the page, which may be bullets or boxes to tick. */
export function withItemStarts(lines: readonly TextLine[], drawn: readonly Box[]): TextLine[] {
  const short = lines.filter(({ text }) => text.length <= LONGEST_MARKER);
  const markers = short.filter(isMarkerText);
  const numbers = short.filter(({ text }) => /^\d{1,3}$/.test(text));
  const clauses = lines.filter(isClauseText);
  return lines.map((line) => {
    const { origin, dir, size } = line;
    if (dir[0] < 0.999) return line;
    const [left, baseline] = origin;
    const isBefore = (end: number) => end < left && end > left - WIDEST_GAP * size;
    /** The raised number of a footnote. */
    const isNumber = (number: TextLine) => {
      const [gap, rise] = [left - number.origin[0] - number.width, number.origin[1] - baseline];
      return number.size < 0.88 * size && Math.abs(gap) < 0.6 * size && rise > 0.1 * size && rise < 0.6 * size;
    };
    const isBullet = ({ x1, x2, y1, y2 }: Box) =>
      isBefore(x2) &&
      Math.max(x2 - x1, y2 - y1) < DRAWN_SIZE.most * size &&
      Math.min(x2 - x1, y2 - y1) > DRAWN_SIZE.least * size &&
      y1 > baseline - LOWEST_BOX * size &&
      y2 < baseline + 1.1 * size;
    const startsItem =
      markers.some((marker) => standsBefore(marker, line)) ||
      clauses.some((clause) => standsBefore(clause, line) && beginsClause(line, lines)) ||
      numbers.some(isNumber) ||
      drawn.some(isBullet);
    return startsItem ? { ...line, startsItem } : line;
  });
}
