/**
 * The order in which a person reads the lines of a page: top to bottom, and column by column where text stands in
 * columns. Tables and forms stay in rows: only running text on both sides of a clear gap makes columns.
 */

import { median } from '../../formats/arithmetic.ts';
import { inRows, type PlacedLine } from './placed-lines.ts';
import { areColumns, areSentences, areUneven, areWrittenApart, wordsPerRow } from './side-by-side.ts';

/** Lines that are read one after another: a column, or what stands between, above or below columns. */
export interface Stretch {
  lines: PlacedLine[];
  isColumn: boolean;
  /** Columns that were written one after the other are frames: no table reaches over both. */
  frame?: symbol;
  /** Whether it is also a column within its frame. */
  isColumnOfFrame?: boolean;
}

/**
 * The lines in reading order. All must have the same direction. A page without columns gives one stretch.
 */
export function readingOrder(lines: readonly PlacedLine[]): Stretch[] {
  return stretchesOf(lines, { isColumn: false }, lines.length);
}

/** `onPage` is the number of all lines, of which these may be a part. */
function stretchesOf(lines: readonly PlacedLine[], place: Omit<Stretch, 'lines'>, onPage: number): Stretch[] {
  if (!lines.length) return [];
  const sorted = inRows(lines).flat();
  const columns = findColumns(sorted, onPage);
  if (!columns) return [{ lines: sorted, ...place }];
  const { from, to, left, right } = columns;
  const areFrames = areWrittenApart(left, right);
  const ofColumn = (side: readonly PlacedLine[]) => {
    const inFrame = areFrames
      ? { frame: Symbol(), isColumnOfFrame: false }
      : { frame: place.frame, isColumnOfFrame: true };
    return stretchesOf(side, { isColumn: true, ...inFrame }, onPage);
  };
  return [
    ...stretchesOf(sorted.slice(0, from), place, onPage),
    ...ofColumn(left),
    ...ofColumn(right),
    ...stretchesOf(sorted.slice(to), place, onPage),
  ];
}

interface Columns {
  /** The stretch of the sorted lines that stands in columns; `to` is exclusive. */
  from: number;
  to: number;
  left: PlacedLine[];
  right: PlacedLine[];
}

/**
 * Whether these columns are more likely than others: the longer ones, or on the same lines those that were written one
 * after the other. Between names and what stands at the right edge of their column there can be a gap down the page, too.
 */
function areBetter(columns: Columns, best: Columns | null): boolean {
  const longer = columns.to - columns.from - (best ? best.to - best.from : 0);
  if (!best || longer !== 0) return longer > 0;
  return areWrittenApart(columns.left, columns.right) && !areWrittenApart(best.left, best.right);
}

/** The longest stretch of neighbouring lines with a gap running through it. */
function findColumns(sorted: readonly PlacedLine[], onPage: number): Columns | null {
  let best: Columns | null = null;
  // A page full of numbers has many gaps to look at, and no text around them.
  const isProse = ({ line }: PlacedLine) => line.text.split(' ').length >= FEWEST_PROSE_WORDS;
  const canHoldProse = sorted.filter(isProse).length >= 2 * FEWEST_PROSE_ROWS;
  for (const x of gapCentres(sorted)) {
    let from = 0;
    for (let i = 0; i <= sorted.length; i++) {
      const crossed = i < sorted.length && sorted[i].left < x && sorted[i].right > x;
      const isParted = () => i > from && farApart(sorted[i - 1], sorted[i]) && !goOnBelow(sorted, [from, i], x);
      if (i < sorted.length && !crossed && !isParted()) continue;
      if (i - from >= (best ? best.to - best.from : 1)) {
        const columns =
          (canHoldProse && aroundTable(sorted, [from, i], x, onPage)) || columnsBetween(sorted, [from, i], x, onPage);
        if (columns && areBetter(columns, best)) best = columns;
      }
      from = crossed ? i + 1 : i;
    }
  }
  return best;
}

/** In distances of the lines. */
const ROOM_AROUND_TABLE = 1.5;
const FEWEST_ROWS_ACROSS = 3;
const LEAST_SHARE_ACROSS = 0.6;
const FEWEST_NAMES = 4;
const FEWEST_PROSE_ROWS = 5;
const FEWEST_PROSE_WORDS = 5;

/** Whether a gap only parts the numbers of a row from others, and from its name. */
function isRowAcross(row: readonly PlacedLine[], x: number): boolean {
  const next = row.find((line) => line.left > x);
  return (
    next !== undefined && row[0].right < x && /\p{L}{2}/u.test(row[0].line.text) && !/\p{L}{2}/u.test(next.line.text)
  );
}

function isTableAcross(rows: readonly (readonly PlacedLine[])[], x: number): boolean {
  const across = rows.filter((row) => isRowAcross(row, x));
  return across.length >= FEWEST_ROWS_ACROSS && across.length >= LEAST_SHARE_ACROSS * rows.length;
}

/** Whether these rows name the columns of a table, one of whose rows closes the gap. */
const nameColumns = (rows: readonly (readonly PlacedLine[])[], x: number) =>
  rows
    .slice(-2)
    .some(
      (row) =>
        row.length >= FEWEST_NAMES &&
        row[0].right <= x &&
        row[row.length - 1].left >= x &&
        row.every(({ line }) => line.text.split(' ').length < FEWEST_PROSE_WORDS),
    );

/** The rows between wide rooms. */
function partsBetween(rows: readonly PlacedLine[][], room: number): PlacedLine[][][] {
  const steps = stepsOf(rows);
  const parts: PlacedLine[][][] = [[]];
  for (const [index, row] of rows.entries()) {
    if (steps[index - 1] > room) parts.push([]);
    parts[parts.length - 1].push(row);
  }
  return parts;
}

/** The rows from the first to the last of a table, with those above and below. */
function partsAround(rows: readonly PlacedLine[][], x: number): PlacedLine[][][] {
  const first = Math.max(
    0,
    rows.findIndex((row) => isRowAcross(row, x)),
  );
  const end = rows.findLastIndex((row) => isRowAcross(row, x)) + 1;
  return [rows.slice(0, first), rows.slice(first, end), rows.slice(end)];
}

const stepsOf = (rows: readonly (readonly PlacedLine[])[]) =>
  rows.slice(1).map(([{ baseline }], index) => rows[index][0].baseline - baseline);

/** Columns of running text above or below a table as wide as both, between whose numbers their gap goes on. */
function aroundTable(
  sorted: readonly PlacedLine[],
  [from, to]: [from: number, to: number],
  x: number,
  onPage: number,
): Columns | null {
  const lines = sorted.slice(from, to);
  const rows = inRows(lines);
  // The lines of the two columns need not stand on one height.
  const pitches = [true, false].map((isLeft) =>
    median(stepsOf(inRows(lines.filter(({ right }) => right <= x === isLeft)))),
  );
  const room = ROOM_AROUND_TABLE * Math.max(...pitches.map((pitch) => pitch ?? 0));
  // One of the columns can begin as near to the table as its rows stand to each other.
  for (const parts of [partsBetween(rows, room), partsAround(rows, x)]) {
    const isAboveTable = parts.length > 1 && nameColumns(parts[parts.length - 1], x);
    if (!isAboveTable && !parts.some((part) => isTableAcross(part, x))) continue;
    let start = from;
    let best: Columns | null = null;
    for (const part of parts) {
      const end = start + part.flat().length;
      const sides = [true, false].map((isLeft) => part.flat().filter((line) => line.right <= x === isLeft));
      const isProse = sides.every(
        (side) => inRows(side).length >= FEWEST_PROSE_ROWS && wordsPerRow(side) >= FEWEST_PROSE_WORDS,
      );
      const columns = isProse ? columnsBetween(sorted, [start, end], x, onPage) : null;
      if (columns && (!best || columns.to - columns.from > best.to - best.from)) best = columns;
      start = end;
    }
    if (best) return best;
  }
  return null;
}

/** The middles of the gaps between lines that stand beside each other. */
function gapCentres(sorted: readonly PlacedLine[]): Set<number> {
  const centres = new Set<number>();
  sorted.forEach((line, index) => {
    let next: PlacedLine | undefined;
    for (const step of [-1, 1]) {
      for (let i = index + step; i >= 0 && i < sorted.length; i += step) {
        const other = sorted[i];
        if (Math.abs(other.baseline - line.baseline) >= 0.8 * line.line.size) break;
        if (other.left >= line.right && (!next || other.left < next.left)) next = other;
      }
    }
    if (next && next.left - line.right >= 0.8 * line.line.size) centres.add(Math.round((line.right + next.left) / 2));
  });
  return centres;
}

function farApart(upper: PlacedLine, lower: PlacedLine): boolean {
  return upper.baseline - lower.baseline > 3.5 * Math.max(upper.line.size, lower.line.size);
}

/**
 * Whether two columns of sentences go on below the wide room above the line at this index, as below pictures: then the
 * left one was written on there before the right one was written above.
 */
function goOnBelow(sorted: readonly PlacedLine[], [from, at]: [from: number, at: number], x: number): boolean {
  const end = sorted.findIndex(({ left, right }, index) => index >= at && left < x && right > x);
  const lines = sorted.slice(from, end < 0 ? undefined : end);
  const above = sorted.slice(from, at).findLast(({ right }) => right > x);
  const below = lines.slice(at - from).find(({ right }) => right <= x);
  return (
    above !== undefined &&
    below !== undefined &&
    below.line.items[0] < above.line.items[0] &&
    [true, false].every((isLeft) => areSentences(lines.filter(({ right }) => right <= x === isLeft)))
  );
}

/** Of the lines; blocks beside each other above a table, as in an invoice, are fewer. */
const LEAST_SHARE_OF_PAGE = 0.8;

/**
 * How many of the lines are two columns, one written after the other, before all that was written after both of them.
 * With -1 as `order`, the lines and what was written are gone through from the end.
 */
function writtenBefore(lines: readonly PlacedLine[], isFirst: (line: PlacedLine) => boolean, order: 1 | -1): number {
  const placesOf = ({ line }: PlacedLine) => line.items.map((item) => order * item);
  let [first, second, secondStart] = [Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY];
  const ends = lines.map((line) => {
    const places = placesOf(line);
    if (isFirst(line)) first = Math.max(first, ...places);
    else [second, secondStart] = [Math.max(second, ...places), Math.min(secondStart, ...places)];
    return first < secondStart ? Math.max(first, second) : Number.POSITIVE_INFINITY;
  });
  let next = Number.POSITIVE_INFINITY;
  for (let count = lines.length; count > 0; count--) {
    if (ends[count - 1] < next) return count;
    next = Math.min(next, ...placesOf(lines[count - 1]));
  }
  return 0;
}

/** Of a table; a single one can be the header of the page. */
const FEWEST_ROWS_BETWEEN = 2;
/** Of a table and its notes, on lines as long as those of text. */
const MOST_TITLES = 2;

/** The part of the lines that holds two columns of text, without the rows of a table above or below in which their gap goes on. */
function withoutTables(
  sorted: readonly PlacedLine[],
  [from, to]: [from: number, to: number],
  isLeft: (line: PlacedLine) => boolean,
): [from: number, to: number] | undefined {
  const areProse = (start: number, end: number) =>
    [true, false].every((side) => {
      const lines = sorted.slice(start, end).filter((line) => isLeft(line) === side);
      return (
        inRows(lines).length >= FEWEST_PROSE_ROWS && (wordsPerRow(lines) >= FEWEST_PROSE_WORDS || areSentences(lines))
      );
    });
  const isProse = ({ line }: PlacedLine) => line.text.split(' ').length >= FEWEST_PROSE_WORDS;
  const isAcross = (row: readonly PlacedLine[]) => isLeft(row[0]) && !isLeft(row[row.length - 1]) && !row.some(isProse);
  const holdRows = (start: number, end: number) => {
    const rest = sorted.slice(start, end);
    return inRows(rest).filter(isAcross).length >= FEWEST_ROWS_BETWEEN && rest.filter(isProse).length <= MOST_TITLES;
  };
  const lines = sorted.slice(from, to);
  const end = from + writtenBefore(lines, isLeft, 1);
  if (holdRows(end, to) && areProse(from, end)) return [from, end];
  const start = to - writtenBefore(lines.toReversed(), (line) => !isLeft(line), -1);
  return holdRows(from, start) && areProse(start, to) ? [start, to] : undefined;
}

/** Of a title with its date, and of what stands below the columns. */
const MOST_LINES_ABOVE = 4;
const MOST_LINES_BELOW = 4;

/**
 * The part of the lines that was written as two columns, without the few that were written before and after both, such as
 * a title with the date beside it or the publisher below them.
 */
function withoutLinesAround(
  sorted: readonly PlacedLine[],
  [from, to]: [from: number, to: number],
  isLeft: (line: PlacedLine) => boolean,
): [from: number, to: number] | undefined {
  const places = sorted.slice(from, to).map(({ line }) => line.items);
  for (let above = 0; above <= Math.min(MOST_LINES_ABOVE, places.length - 1); above++) {
    if (Math.max(-1, ...places.slice(0, above).flat()) > Math.min(...places.slice(above).flat())) continue;
    const start = from + above;
    const end = start + writtenBefore(sorted.slice(start, to), isLeft, 1);
    if (to - end <= MOST_LINES_BELOW && (start > from || end < to)) return [start, end];
  }
  return undefined;
}

function columnsBetween(
  sorted: readonly PlacedLine[],
  stretch: [from: number, to: number],
  x: number,
  onPage: number,
): Columns | null {
  const isLeft = (line: PlacedLine) => line.right <= x;
  const text = withoutTables(sorted, stretch, isLeft);
  const columns = (text && columnsWithin(sorted, text, x, onPage)) || columnsWithin(sorted, stretch, x, onPage);
  if (columns) return columns;
  const written = withoutLinesAround(sorted, stretch, isLeft);
  const within = written && columnsWithin(sorted, written, x, onPage);
  return within && areWrittenApart(within.left, within.right) ? within : null;
}

/** Whether hardly any lines stand beside each other: beside cells of a table, the next may come even closer. */
const isOneColumn = (lines: readonly PlacedLine[]) => inRows(lines).length >= 0.8 * lines.length;

function columnsWithin(
  sorted: readonly PlacedLine[],
  [from, to]: [from: number, to: number],
  x: number,
  onPage: number,
): Columns | null {
  const isLeft = (line: PlacedLine) => line.right <= x;
  const lines = sorted.slice(from, to);
  const above =
    titleAbove(lines) || pairAbove(lines, sorted[from - 1], isLeft) || (from === 0 ? headerAbove(lines, isLeft) : 0);
  const alone = loneLines(lines, sorted[from - 1], isLeft);
  const start = from + (above || Math.max(alone, endsSentence(lines, sorted[from - 1]) ? 1 : 0));
  const below = loneLines(sorted.slice(start, to).reverse(), sorted[to], isLeft);
  const rest = sorted.slice(start, to);
  const end = to - (wrapsInColumn(rest, below, isLeft) || isWrittenFirst(rest, below, isLeft) ? 0 : below);
  const left = sorted.slice(start, end).filter(isLeft);
  const right = sorted.slice(start, end).filter((line) => !isLeft(line));
  const [fewer, more] = [inRows(left).length, inRows(right).length].sort((a, b) => a - b);
  if (fewer < 2 || more < 3) return null;
  const gap = Math.min(...right.map((line) => line.left)) - Math.max(...left.map((line) => line.right));
  // The blanks of a few justified lines can happen to lie below each other. Hyphens and quotation marks may stand out
  // into the gap, from either side.
  const isSure = fewer >= 5 || goesOnBelow(left, right) || areWrittenApart(left, right);
  const narrowest = isOneColumn(left) ? 0.55 : 0.65;
  if (gap < (isSure ? narrowest : 1.5) * (median(left.map((line) => line.line.size)) ?? 0)) return null;
  const isWholePage = end - start >= LEAST_SHARE_OF_PAGE * onPage;
  const isColumns = areColumns(left, right) || areWrittenApart(left, right) || (isWholePage && areUneven(left, right));
  return isColumns ? { from: start, to: end, left, right } : null;
}

const FEWEST_WRAPPED_LINES = 2;

/** Whether the last `count` lines wrap where their column does, so that they go on in it below a wider room. */
function wrapsInColumn(lines: readonly PlacedLine[], count: number, isLeft: (line: PlacedLine) => boolean): boolean {
  if (count < FEWEST_WRAPPED_LINES || count === lines.length) return false;
  const last = lines.slice(lines.length - count);
  const column = lines.slice(0, lines.length - count).filter((line) => isLeft(line) === isLeft(last[0]));
  const edge = Math.max(...column.map(({ right }) => right));
  const isWrapped = ({ right, line }: PlacedLine, index: number) =>
    index < count - 1 && Math.abs(edge - right) < 0.1 * line.size && line.text.split(' ').length >= FEWEST_PROSE_WORDS;
  return last.filter(isWrapped).length >= FEWEST_WRAPPED_LINES;
}

/** A single one can be a page number, or the title of a table below both columns. */
const FEWEST_WRITTEN_LINES = 3;

/** Whether the last `count` lines end a left column that was written before the right one. */
function isWrittenFirst(lines: readonly PlacedLine[], count: number, isLeft: (line: PlacedLine) => boolean): boolean {
  if (count < FEWEST_WRITTEN_LINES || !lines.slice(lines.length - count).every(isLeft)) return false;
  const [left, right] = [true, false].map((side) =>
    lines.filter((line) => isLeft(line) === side).flatMap(({ line }) => line.items),
  );
  return right.length > 0 && Math.max(...left) < Math.min(...right);
}

const FEWEST_FULL_LINES = 5;

/** Whether full lines of the left column have nothing beside them, as where the text ends at the top of the right one. */
function goesOnBelow(left: readonly PlacedLine[], right: readonly PlacedLine[]): boolean {
  const edge = Math.max(...left.map((line) => line.right));
  const end = Math.min(...right.map((line) => line.baseline));
  const full = left.filter((line) => line.baseline < end - line.line.size && edge - line.right < 0.1 * line.line.size);
  return full.length >= FEWEST_FULL_LINES;
}

/** In sizes of the text below it. */
const LEAST_TITLE_SIZE = 1.4;

/**
 * How many lines a title has that stands in the middle of the page, and so over the middle one of three columns: it is
 * larger than all below it, and none of these begins where it does.
 */
function titleAbove(lines: readonly PlacedLine[]): number {
  const [first] = lines;
  const isOfTitle = ({ left, right, line: { size } }: PlacedLine) =>
    Math.abs(left + right - first.left - first.right) < 0.5 * size &&
    lines.filter((other) => Math.abs(other.left - left) < 1).length === 1;
  const end = lines.findIndex((line) => !isOfTitle(line));
  const isTitle = lines.slice(Math.max(1, end)).every(({ line }) => first.line.size >= LEAST_TITLE_SIZE * line.size);
  return isTitle ? Math.max(0, end) : 0;
}

/** In distances of the lines below it. */
const LEAST_PAIR_GAP = 1.3;

/**
 * How many lines a first row of two has that is centred below the text before it, such as the dates of a life above the
 * names of the family: it begins and ends with neither column.
 */
function pairAbove(
  lines: readonly PlacedLine[],
  outside: PlacedLine | undefined,
  isLeft: (line: PlacedLine) => boolean,
): number {
  const [row = [], next = [], third = []] = inRows(lines);
  if (!outside || row.length !== 2 || !isLeft(row[0]) || isLeft(row[1]) || third.length === 0) return 0;
  const { size } = row[0].line;
  const [left, right] = [row[0].left, row[1].right];
  const isCentred = Math.abs(left + right - outside.left - outside.right) < 0.5 * size;
  const rest = lines.slice(2);
  const isOwn = rest.every((line) => Math.abs(isLeft(line) ? line.left - left : line.right - right) > 0.5 * size);
  const gap = row[0].baseline - next[0].baseline;
  return isCentred && isOwn && gap > LEAST_PAIR_GAP * (next[0].baseline - third[0].baseline) ? 2 : 0;
}

/** How far the text of a page stands below its header, in text sizes of the header. */
const LEAST_HEADER_GAP = 3.5;

/** How many lines a header has whose texts stand over both columns; 0 without one. */
function headerAbove(lines: readonly PlacedLine[], isLeft: (line: PlacedLine) => boolean): number {
  const [header = []] = inRows(lines);
  const isApart = [true, false].every((side) => {
    const [above, below] = lines.filter((line) => isLeft(line) === side);
    const gap = above && below ? above.baseline - below.baseline : 0;
    return header.includes(above) && gap > LEAST_HEADER_GAP * above.line.size;
  });
  return isApart ? header.length : 0;
}

/**
 * How many lines at the start of the list have nothing beside them and belong to what stands before it, `outside`,
 * rather than to the columns: those beyond the widest distance between them.
 */
function loneLines(
  lines: readonly PlacedLine[],
  outside: PlacedLine | undefined,
  isLeft: (line: PlacedLine) => boolean,
): number {
  const column = lines.filter((line) => isLeft(line) === isLeft(lines[0]));
  const alone = lines.findIndex((line) => isLeft(line) !== isLeft(lines[0]));
  if (alone < 0) return lines.length;
  const distance = (a: PlacedLine, b: PlacedLine) =>
    Math.abs(a.baseline - b.baseline) / Math.max(a.line.size, b.line.size);
  let widest = Math.min(2.5, outside && lines[0] ? 1.2 * distance(outside, lines[0]) : 2.5);
  let count = 0;
  for (let i = 1; i <= Math.min(alone, column.length - 1); i++) {
    // A heading at the foot of one column can stand a little lower than the last line of the other.
    if (distance(column[i - 1], column[i]) <= widest || distance(column[i - 1], lines[alone]) < 1) continue;
    widest = distance(column[i - 1], column[i]);
    count = i;
  }
  return count;
}

/** Whether the first line is the short last one of the text that runs over both columns above them. */
function endsSentence([line, next]: readonly PlacedLine[], outside: PlacedLine | undefined): boolean {
  if (!outside || !next || !/^\s*\p{Ll}/u.test(line.line.text)) return false;
  const { size } = line.line;
  const isBelow = outside.baseline - line.baseline < 1.6 * size && Math.abs(outside.left - line.left) < 0.1 * size;
  const isAlone = line.baseline - next.baseline > 0.8 * size;
  return isBelow && isAlone && outside.right > next.right && Math.abs(outside.line.size - size) < 0.1 * size;
}
