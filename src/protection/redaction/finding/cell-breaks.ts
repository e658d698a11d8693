/** What only the layout tells of a page's text: where a cell of a table ends, and where one was too narrow for a word. */

import type { RulingLine } from '../../../pdf/text/tables/rulings.ts';
import type { PageText, TextSpan } from '../../../pdf/text/text-index.ts';
import { columnEdges, PITCH } from './cell-lines.ts';

/** Stands for the blank between two cells. */
export const NEXT_CELL = '\t';
/** Stands for the end of a line in the middle of a word. */
export const BROKEN_WORD = '\f';

/** Between two words, as a share of the text size. Justified lines have none as wide. */
const WIDEST_BLANK = 0.9;
/** Between a border and the text, in points. */
const WIDEST_PADDING = 6;
/** As a share of the text size. */
const WIDE_LETTER = 0.85;
/** How far above and below a line the last column of a table is measured, as a share of the text size. */
const LAST_COLUMN = 12;

/** Recognition puts a blank as wide as its letters behind each word, and only then comes the gap that is on the paper. */
const drawnBlank = ({ item: { str, width } }: TextSpan) => width / str.length;

const sizeOf = ({ item: { transform } }: TextSpan) => Math.hypot(transform[2], transform[3]);

/** Whether the first line goes on in the second because its cell has no room for another letter. */
function isBroken(
  line: TextSpan,
  next: TextSpan,
  borders: readonly RulingLine[],
  columns: readonly RulingLine[],
  spans: readonly TextSpan[],
): boolean {
  const [, slope, , , x, y] = line.item.transform;
  const [nextX, nextY] = next.item.transform.slice(4);
  const [size, end] = [sizeOf(line), x + line.item.width];
  if (slope !== 0 || nextY >= y || y - nextY > PITCH.most * size) return false;
  const beside = (lines: readonly RulingLine[]) =>
    lines.filter(({ from, to }) => from < y && y < to).map(({ at }) => at);
  const [drawn, begun] = [borders, columns].map(beside);
  const left = Math.max(...[...drawn, ...begun].filter((at) => at <= x));
  // Up to the text of the next column there are the margins of both.
  const right = Math.min(
    ...drawn.filter((at) => at >= end - 1),
    ...begun.filter((at) => at >= end).map((at) => at - WIDEST_PADDING),
  );
  if (right < Number.POSITIVE_INFINITY)
    return nextX > left && nextX < right && right - end < WIDEST_PADDING + WIDE_LETTER * size;
  // The last column is as wide as its longest line.
  const isInColumn = ({ item: { transform } }: TextSpan) =>
    transform[4] > left && Math.abs(transform[5] - y) < LAST_COLUMN * size;
  const widest = Math.max(...spans.filter(isInColumn).map(({ item }) => item.transform[4] + item.width));
  return left > Number.NEGATIVE_INFINITY && nextX > left && widest - end < WIDE_LETTER * size;
}

/**
 * The same text, letter for letter, with these two signs in place of blanks and line ends. `onPage` is all that stands on
 * the page, where the text is only a part of it.
 */
export function withCells(
  { text, spans }: PageText,
  borders: readonly RulingLine[],
  { onPage = spans, isRecognised = false } = {},
): string {
  const letters = text.split('');
  const columns = columnEdges(onPage.map(({ item }) => item));
  for (const [index, span] of spans.entries()) {
    const { start, end, item } = span;
    const next = spans[index + 1];
    const drawn = isRecognised && index > 0 ? drawnBlank(spans[index - 1]) : 0;
    if (item.str === ' ' && item.width - drawn > WIDEST_BLANK * sizeOf(span)) letters[start] = NEXT_CELL;
    // A word is only broken where it has the line for itself.
    const isAlone = /(?:^|[\n\f\t])\S+$/.test(letters.slice(Math.max(0, end - 80), end).join(''));
    if (text[end] === '\n' && next?.start === end + 1 && isAlone && isBroken(span, next, borders, columns, onPage))
      letters[end] = BROKEN_WORD;
  }
  return letters.join('');
}
