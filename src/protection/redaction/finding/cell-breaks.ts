/** What only the layout tells of a page's text: where a cell of a table ends, and where one was too narrow for a word. */

import { groupBy } from '../../../formats/group-by.ts';
import type { RulingLine } from '../../../pdf/text/tables/rulings.ts';
import type { PageText, TextSpan } from '../../../pdf/text/text-index.ts';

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

const sizeOf = ({ item: { transform } }: TextSpan) => Math.hypot(transform[2], transform[3]);

/** How far below a text its column still keeps the next one away, as a share of the text size. */
const CELL_HEIGHT = 4;
/** Columns of a table stand closer together than words are ever far apart, where a text fills its column. */
const NARROWEST_GAP = 0.5;

/** Tables without borders: a column ends where, in the same row, the next one begins. */
function columnEdges(spans: readonly TextSpan[]): RulingLine[] {
  const level = spans.filter(({ item: { str, transform } }) => str.trim() && transform[1] === 0);
  const rows = groupBy(level, ({ item }) => Math.round(item.transform[5]));
  return [...rows.values()].flatMap((row) => {
    const inOrder = row.toSorted((a, b) => a.item.transform[4] - b.item.transform[4]);
    return inOrder.slice(1).flatMap((span, index) => {
      const { item: before } = inOrder[index];
      const [size, at, y] = [sizeOf(span), ...span.item.transform.slice(4)];
      if (at - before.transform[4] - before.width < NARROWEST_GAP * size) return [];
      return [{ at: at - 1, from: y - CELL_HEIGHT * size, to: y + size }];
    });
  });
}

/** Whether the first line goes on in the second because its cell has no room for another letter. */
function isBroken(
  line: TextSpan,
  next: TextSpan,
  borders: readonly RulingLine[],
  columns: readonly RulingLine[],
): boolean {
  const [, slope, , , x, y] = line.item.transform;
  const [nextX, nextY] = next.item.transform.slice(4);
  const [size, end] = [sizeOf(line), x + line.item.width];
  if (slope !== 0 || nextY >= y || y - nextY > 2 * size) return false;
  const beside = (lines: readonly RulingLine[]) =>
    lines.filter(({ from, to }) => from < y && y < to).map(({ at }) => at);
  const [drawn, begun] = [borders, columns].map(beside);
  const left = Math.max(...[...drawn, ...begun].filter((at) => at <= x));
  // Up to the text of the next column there are the margins of both.
  const right = Math.min(
    ...drawn.filter((at) => at >= end - 1),
    ...begun.filter((at) => at >= end).map((at) => at - WIDEST_PADDING),
  );
  return nextX > left && nextX < right && right - end < WIDEST_PADDING + WIDE_LETTER * size;
}

/** The same text, letter for letter, with these two signs in place of blanks and line ends. */
export function withCells({ text, spans }: PageText, borders: readonly RulingLine[]): string {
  const letters = text.split('');
  const columns = columnEdges(spans);
  for (const [index, span] of spans.entries()) {
    const { start, end, item } = span;
    const next = spans[index + 1];
    if (item.str === ' ' && item.width > WIDEST_BLANK * sizeOf(span)) letters[start] = NEXT_CELL;
    // A word is only broken where it has the line for itself.
    const isAlone = /(?:^|[\n\f\t])\S+$/.test(letters.slice(Math.max(0, end - 80), end).join(''));
    if (text[end] === '\n' && next?.start === end + 1 && isAlone && isBroken(span, next, borders, columns))
      letters[end] = BROKEN_WORD;
  }
  return letters.join('');
}
