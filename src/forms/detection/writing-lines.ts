/** The drawn lines that people write on, among those that underline words, part sections or frame tables. */

import type { Box, Rect } from '../../pdf/geometry/rect.ts';
import type { RulingLine } from '../../pdf/text/tables/rulings.ts';
import type { FormPage } from './form-page.ts';
import { dominantTextSize, isRealWord, type WordBox } from './word-boxes.ts';

interface Line {
  y: number;
  left: number;
  right: number;
}

/** Lines that say nothing else are as long as this; with words of their own they may be shorter. */
const LONG = 60;
const SHORTEST = 18;
/** A line this close to another one at the same height goes on with it. */
const JOINT = 3;
/** Of the width of all text: a longer line may part sections. */
const SECTION_SHARE = 0.85;
/** Of the page's width: what text takes on a page with few words. */
const LEAST_TEXT = 0.6;
/** How near the words are that a line parts. */
const SECTION_REACH = 60;
/** Of the size of most text. */
const SMALL_PRINT = 0.85;
/** In points. */
const LARGEST_CAPTION = 8.5;
/** More lines than this are a drawing. */
const MOST_LINES = 1000;
/** Of the size of the words before it: a line that belongs to them lies at most this far below their baseline. */
const LOWEST_LINE = 0.6;
/** In points: short lines stand so near a long one that both have one name, as "PLZ / Ort", and so near that name. */
const [ROW_GAP, ROW_LABEL] = [24, 160];
const LONGEST_NUMBER = 100;
/** Text may be written this high. */
const ROOM = 14;

const isBeside = (a: Line, b: Line) =>
  Math.abs(a.y - b.y) <= 1 && (b.left > a.right + JOINT || b.right < a.left - JOINT);

const isOver = (box: Pick<Box, 'x1' | 'x2'>, { left, right }: Line) => box.x1 < right - 2 && box.x2 > left + 2;

/** Office programs draw borders twice. */
function withoutRepeats(lines: readonly Line[], isKept: (line: Line) => boolean): Line[] {
  const isSame = (a: Line, b: Line) =>
    Math.abs(a.y - b.y) < 0.5 && Math.abs(a.left - b.left) < 0.5 && Math.abs(a.right - b.right) < 0.5;
  return lines.filter((line, index) => lines.findIndex((other) => isSame(other, line)) === index || isKept(line));
}

/** With `isShortInRow`, also short lines without words of their own that stand beside a longer one, as for a postcode. */
export function findWritingLines(
  { shapes, rulings, cells }: FormPage,
  allWords: readonly WordBox[],
  isShortInRow = false,
): Rect[] {
  const words = allWords.filter(isRealWord);
  const drawn = shapes.segments
    .flatMap(({ x1, y1, x2, y2 }): Line[] =>
      Math.abs(y1 - y2) > 1 ? [] : [{ y: (y1 + y2) / 2, left: Math.min(x1, x2), right: Math.max(x1, x2) }],
    )
    .filter(({ left, right }) => right - left >= SHORTEST);
  if (drawn.length > MOST_LINES) return [];
  const hasSide = (x: number, y: number) =>
    rulings.vertical.some(({ at, from, to }) => Math.abs(at - x) <= 1.5 && from <= y && y <= to);
  /** A chart draws its axis over a line of its grid. */
  const isAxis = ({ y, left, right }: Line) => [left, right].some((x) => hasSide(x, y + 4));
  const lines = withoutRepeats(drawn, isAxis);
  /** Of a frame with round corners: its sides begin as far above or below the line as they stand beside its ends. */
  const isRounded = ({ y, left, right }: Line) =>
    [(side: RulingLine) => side.from - y, (side: RulingLine) => y - side.to].some((away) => {
      const radii = (beside: (side: RulingLine) => number) =>
        rulings.vertical.filter((side) => beside(side) > 1 && Math.abs(away(side) - beside(side)) <= 1).map(beside);
      const rightRadii = radii((side) => side.at - right);
      // The rows of a table below have many sides, of which some stand like this by chance.
      return radii((side) => left - side.at).some((one) => rightRadii.some((other) => Math.abs(one - other) <= 1));
    });
  const isEdge = (line: Line) =>
    isRounded(line) ||
    [line.left, line.right].every((x) => hasSide(x, line.y - 4) && !hasSide(x, line.y + 4)) ||
    cells.some((cell) => [cell.y1, cell.y2].some((edge) => Math.abs(edge - line.y) <= 1.5) && isOver(cell, line));
  const isUnderline = (line: Line) =>
    words.some((word) => word.baseline > line.y - 2 && word.baseline < line.y + ROOM && isOver(word, line));
  /** All lines that make one with it. */
  const wholeLine = (line: Line): Line[] => {
    const row = lines.filter((other) => Math.abs(other.y - line.y) <= 1);
    const whole = [line];
    for (const part of whole) {
      for (const other of row) {
        const touches = other.left <= part.right + JOINT && part.left <= other.right + JOINT;
        if (touches && !whole.includes(other)) whole.push(other);
      }
    }
    return whole;
  };
  const dominant = dominantTextSize(words);
  const textWidth = Math.max(
    LEAST_TEXT * rulings.width,
    Math.max(...words.map(({ x2 }) => x2)) - Math.min(...words.map(({ x1 }) => x1)),
  );
  const isFreeBetween = (line: Line, low: number, high: number) =>
    !words.some((word) => isOver(word, line) && word.baseline > low && word.baseline < high);
  /** Lines of the same length below each other, with nothing between them. */
  const isOneOfSeveral = (line: Line) =>
    lines.some((other) => {
      const distance = Math.abs(other.y - line.y);
      return (
        distance > 9 &&
        distance < 36 &&
        Math.abs(other.left - line.left) < 3 &&
        Math.abs(other.right - line.right) < 3 &&
        isFreeBetween(line, Math.min(line.y, other.y), Math.max(line.y, other.y))
      );
    });
  /** The words right below the line, from the left. */
  const wordsBelow = (line: Line) =>
    words
      .filter((word) => word.y2 <= line.y + 2 && line.y - word.y2 < 0.6 * word.size + 3 && isOver(word, line))
      .sort((a, b) => a.x1 - b.x1);
  /** "Bemerkungen:" with nothing behind it, neither words nor another line. */
  const isBelowQuestion = (line: Line) =>
    words.some(
      (word) =>
        /[:?]\s*$/.test(word.str) &&
        word.y1 > line.y &&
        word.y1 - line.y < 36 &&
        isOver(word, line) &&
        !lines.some((other) => other.y > line.y + 1 && other.y < word.y2 && other.right > line.left) &&
        !words.some((other) => other.x1 >= word.x2 && Math.abs(other.baseline - word.baseline) < 2),
    );
  /** "Name des Kindes" above one line, where other answers have several of the same length. */
  const isNamedLikeOthers = (line: Line) => {
    const above = words
      .filter((word) => word.y1 > line.y && word.y1 - line.y < 36 && isOver(word, line))
      .sort((a, b) => a.x1 - b.x1);
    if (above.length === 0) return false;
    const [first, last] = [above[0], above[above.length - 1]];
    /** Recognised texts come word by word. */
    const isOneText = above.every(
      ({ x1, baseline, size }, index) =>
        index === 0 || (Math.abs(baseline - first.baseline) < 2 && x1 - above[index - 1].x2 < 0.6 * size),
    );
    return (
      isOneText &&
      Math.abs(first.x1 - line.left) < 4 &&
      last.x2 - first.x1 < 0.5 * (line.right - line.left) &&
      above.every(({ size }) => size < 1.1 * dominant) &&
      lines.some(
        (other) =>
          Math.abs(other.left - line.left) < 1 && Math.abs(other.right - line.right) < 1 && isOneOfSeveral(other),
      )
    );
  };
  /** Where most of a form is in small print, its captions are as large as the rest, and start below a free line. */
  const isShortBelow = (words: readonly WordBox[], { y, left, right }: Line) =>
    words[0].x1 - left < 4 &&
    words[words.length - 1].x2 - left < 0.6 * (right - left) &&
    words.every(({ size, y2 }) => size <= LARGEST_CAPTION && y - y2 < 0.7 * size);
  /** Small print right below the line; it takes one row. */
  const hasCaption = (line: Line) => {
    const below = wordsBelow(line);
    if (below.length === 0) return false;
    // The foot of a letter has several rows, and reaches from side to side.
    const [first, last] = [below[0], below[below.length - 1]];
    const isFoot =
      last.x2 - first.x1 > SECTION_SHARE * (line.right - line.left) &&
      line.right - line.left >= SECTION_SHARE * textWidth &&
      words.some((word) => word.baseline < first.baseline - 2 && word.y2 > first.y1 - first.size && isOver(word, line));
    if (isFoot) return false;
    const isSmall = below.every(
      (word) => word.size <= SMALL_PRINT * dominant && word.x2 - word.x1 < 0.9 * (line.right - line.left),
    );
    return isSmall || (isShortBelow(below, line) && isFreeBetween(line, line.y, line.y + ROOM));
  };
  const hasWordsBefore = (line: Line) =>
    words.some(
      (word) =>
        Math.abs(word.baseline - line.y) < Math.max(5, LOWEST_LINE * word.size) &&
        word.x2 <= line.left + 2 &&
        line.left - word.x2 < word.size,
    );
  const partsSections = (line: Line) => {
    const isWide = line.right - line.left >= SECTION_SHARE * textWidth;
    // From one side of a frame to the other.
    if ([line.left, line.right].every((x) => hasSide(x, line.y - 4) && hasSide(x, line.y + 4))) {
      return !isOneOfSeveral(line);
    }
    if (!isWide || hasCaption(line) || hasWordsBefore(line) || isOneOfSeveral(line)) return false;
    if (isBelowQuestion(line) || isNamedLikeOthers(line)) return false;
    return !isFreeBetween(line, line.y - SECTION_REACH, line.y + SECTION_REACH);
  };
  /** The line above a sum, a footnote or the number of the page. */
  const isAboveResult = (line: Line) => {
    const [first] = wordsBelow(line);
    if (!first) return false;
    // Of lines beside each other, each has a name: "17 Datum", "18 Unterschrift".
    const isNamed = /^\s*\d{1,2}\s+\p{L}{2}/u.test(first.str) && lines.some((other) => isBeside(line, other));
    return (
      (/^[^\p{L}]*\d[^\p{L}]*$/u.test(first.str) || /^\s*((\d{1,2}|\*)\s|(Seite|page)\s*\d)/i.test(first.str)) &&
      !isNamed
    );
  };
  /** From an item to its price, as dots do; a number of pieces takes a shorter line. */
  const leadsToPrice = ({ y, left, right }: Line) =>
    right - left > LONGEST_NUMBER &&
    words.some(
      (word) =>
        Math.abs(word.baseline - y) < Math.max(5, LOWEST_LINE * word.size) &&
        word.x1 > right - 2 &&
        word.x1 - right < word.size &&
        /^\s*\d[\d.]*,\d\d(\s*(€|EUR))?\s*$/.test(word.str),
    );
  const hasOwnWords = (line: Line) =>
    hasWordsBefore(line) || wordsBelow(line).some((word) => /\p{L}{2}/u.test(word.str) && word.x2 < line.right + 12);
  /** "PLZ / Ort" stands before a short line and a long one. */
  const isInNamedRow = (line: Line) =>
    lines.some(
      (other) =>
        Math.abs(other.y - line.y) <= 1 &&
        other.right - other.left >= LONG &&
        Math.max(other.left - line.right, line.left - other.right) > JOINT &&
        Math.max(other.left - line.right, line.left - other.right) < ROW_GAP &&
        !isUnderline(other) &&
        !isEdge(other) &&
        words.some(
          (word) =>
            Math.abs(word.baseline - line.y) < Math.max(5, LOWEST_LINE * word.size) &&
            word.x2 <= Math.min(line.left, other.left) + 2 &&
            Math.min(line.left, other.left) - word.x2 < ROW_LABEL,
        ),
    );
  return lines.flatMap((line): Rect[] => {
    const isLong = line.right - line.left >= LONG || hasOwnWords(line) || (isShortInRow && isInNamedRow(line));
    if (!isLong || isUnderline(line) || isEdge(line) || leadsToPrice(line)) return [];
    const whole = wholeLine(line);
    // Lines that go on with each other frame the rows of a table, unless each has its own caption.
    if (whole.length > 1 && (!hasCaption(line) || whole.some(isUnderline))) return [];
    const [left, right] = [Math.min(...whole.map(({ left }) => left)), Math.max(...whole.map(({ right }) => right))];
    if (partsSections({ ...line, left, right }) || isAboveResult(line)) return [];
    return [[line.left, line.y + 1, line.right, line.y + 16]];
  });
}
