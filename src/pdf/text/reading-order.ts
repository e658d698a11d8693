/**
 * The order in which a person reads the lines of a page: top to bottom, and column by column where text stands in
 * columns. Tables and forms stay in rows: only running text on both sides of a clear gap makes columns.
 */

import { median } from '../../formats/arithmetic.ts';
import type { TextLine } from './text-lines.ts';

interface Extent {
  left: number;
  right: number;
}

/** A line measured along and across the direction it is read in, so that turned text reads like any other. */
export interface PlacedLine extends Extent {
  line: TextLine;
  /** Height of the baseline; for upright text its y. */
  baseline: number;
}

export function placeLine(line: TextLine, [ux, uy]: TextLine['dir'] = line.dir): PlacedLine {
  const [x, y] = line.origin;
  const left = ux * x + uy * y;
  return { line, left, right: left + line.width, baseline: ux * y - uy * x };
}

/** A bullet or number by itself, which some programs set in another size and a little above or below its text. */
const LONE_MARKER = /^\s*(?:[•●▪◦‣∙·○■□\uf095\uf0a7\uf0b7\uf0d8–—-]|\(?(?:\d{1,3}|[a-z])[.)]?)\s*$/;
const MARKER_REACH = { beside: 3, rise: 0.35 };

/** In points. */
const SAME_HEIGHT = 0.05;

/** Some programs lower the "2" of "CO2" by half the size of its text. */
const LOWEST_MARK = -0.55;

/** Whether a number stands exactly on the height of a text to its left, as in the last column of a table beside text. */
function isInRow(mark: PlacedLine, index: number, sorted: readonly PlacedLine[]): boolean {
  const isBeside = (other: PlacedLine | undefined) => other && Math.abs(other.baseline - mark.baseline) < SAME_HEIGHT;
  for (const step of [1, -1]) {
    for (let i = index + step; isBeside(sorted[i]); i += step) if (sorted[i].right < mark.left) return true;
  }
  return false;
}

/**
 * Footnote marks and the like get the baseline of the text they touch, so that they are read in their place. They come
 * as lines of their own, because they are smaller and raised.
 */
export function settleMarks(lines: readonly PlacedLine[]): PlacedLine[] {
  const sorted = [...lines].sort((a, b) => b.baseline - a.baseline);
  return sorted.map((mark, index) => {
    const { size, text } = mark.line;
    if (text.length > 8) return mark;
    const isMarker = LONE_MARKER.test(text) && !(/^\s*\d+\s*$/.test(text) && isInRow(mark, index, sorted));
    const isHost = (host: PlacedLine) => {
      const raised = mark.baseline - host.baseline;
      const { beside, rise } = MARKER_REACH;
      const ahead = (host.left - mark.right) / host.line.size;
      if (isMarker && ahead > 0 && ahead < beside && Math.abs(raised) < rise * host.line.size) return true;
      const gap = Math.max(mark.left - host.right, host.left - mark.right);
      return (
        host.line.size > 1.2 * size &&
        raised > LOWEST_MARK * host.line.size &&
        raised < 0.7 * host.line.size &&
        gap < 0.4 * host.line.size
      );
    };
    for (const step of [1, -1]) {
      for (let i = index + step; sorted[i] && Math.abs(sorted[i].baseline - mark.baseline) < 2 * size; i += step) {
        if (isHost(sorted[i])) return { ...mark, baseline: sorted[i].baseline };
      }
    }
    return mark;
  });
}

/** How far two lines share the same stretch of the line direction; negative when there is a gap between them. */
export function sharedWidth(a: Extent, b: Extent): number {
  return Math.min(a.right, b.right) - Math.max(a.left, b.left);
}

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

/** Rows from top to bottom, each from left to right; lines on nearly the same height make a row. */
export function inRows(lines: readonly PlacedLine[]): PlacedLine[][] {
  const sorted = [...lines].sort((a, b) => b.baseline - a.baseline || a.left - b.left);
  const rows: PlacedLine[][] = [];
  for (const line of sorted) {
    const row = rows.at(-1);
    if (row && row[0].baseline - line.baseline < 0.2 * Math.min(row[0].line.size, line.line.size)) row.push(line);
    else rows.push([line]);
  }
  for (const row of rows) row.sort((a, b) => a.left - b.left);
  return rows;
}

interface Columns {
  /** The stretch of the sorted lines that stands in columns; `to` is exclusive. */
  from: number;
  to: number;
  left: PlacedLine[];
  right: PlacedLine[];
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
      if (i < sorted.length && !crossed && !(i > from && farApart(sorted[i - 1], sorted[i]))) continue;
      if (i - from > (best ? best.to - best.from : 0)) {
        const columns =
          (canHoldProse && aroundTable(sorted, [from, i], x, onPage)) || columnsBetween(sorted, [from, i], x, onPage);
        if (columns && (!best || columns.to - columns.from > best.to - best.from)) best = columns;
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
    if (!parts.some((part) => isTableAcross(part, x))) continue;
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

function columnsBetween(
  sorted: readonly PlacedLine[],
  [from, to]: [from: number, to: number],
  x: number,
  onPage: number,
): Columns | null {
  const isLeft = (line: PlacedLine) => line.right <= x;
  const lines = sorted.slice(from, to);
  const above = titleAbove(lines) || (from === 0 ? headerAbove(lines, isLeft) : 0);
  const alone = loneLines(lines, sorted[from - 1], isLeft);
  const start = from + (above || Math.max(alone, endsSentence(lines, sorted[from - 1]) ? 1 : 0));
  const end = to - loneLines(sorted.slice(start, to).reverse(), sorted[to], isLeft);
  const left = sorted.slice(start, end).filter(isLeft);
  const right = sorted.slice(start, end).filter((line) => !isLeft(line));
  const [fewer, more] = [inRows(left).length, inRows(right).length].sort((a, b) => a - b);
  if (fewer < 2 || more < 3) return null;
  const gap = Math.min(...right.map((line) => line.left)) - Math.max(...left.map((line) => line.right));
  // The blanks of a few justified lines can happen to lie below each other. Hyphens may stand out into the gap.
  const isSure = fewer >= 5 || goesOnBelow(left, right);
  if (gap < (isSure ? 0.65 : 1.5) * (median(left.map((line) => line.line.size)) ?? 0)) return null;
  const isWholePage = end - start >= LEAST_SHARE_OF_PAGE * onPage;
  const isColumns = areColumns(left, right) || areWrittenApart(left, right) || (isWholePage && areUneven(left, right));
  return isColumns ? { from: start, to: end, left, right } : null;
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

/**
 * Whether the text on both sides of a gap is read side after side: running text in columns, or running text beside a
 * box of its own, whose rows don't stand on the lines of the text. All else is a table or a form.
 */
function areColumns(left: readonly PlacedLine[], right: readonly PlacedLine[]): boolean {
  if ([left, right].every((side) => strips(side).every((strip) => wordsPerRow(strip) >= 2))) return true;
  const [text, box] = wordsPerRow(left) > wordsPerRow(right) ? [left, right] : [right, left];
  if (text.length < 5 || wordsPerRow(text) < 5) return false;
  return !standsOnLines(box, text) || beginsBesideSentences(box, text);
}

/** In points. */
const OFF_LINE = 0.5;
const EVEN_STEP = 0.3;

/**
 * Whether the rows of a box stand on the lines of the text beside it. Smaller ones, such as the years in a curriculum
 * vitae, can all stand a little off the line that they belong to.
 */
function standsOnLines(box: readonly PlacedLine[], text: readonly PlacedLine[]): boolean {
  const steps = box.map(({ baseline }) =>
    text.reduce((nearest, other) => {
      const step = other.baseline - baseline;
      return Math.abs(step) < Math.abs(nearest) ? step : nearest;
    }, Number.POSITIVE_INFINITY),
  );
  const isEven = Math.max(...steps) - Math.min(...steps) < EVEN_STEP;
  const reach = OFF_LINE + (isEven ? Math.abs(text[0].line.size - box[0].line.size) : 0);
  return steps.filter((step) => Math.abs(step) < reach).length >= 0.5 * box.length;
}

const FEWEST_BESIDE_SENTENCES = 3;
const LEAST_BESIDE_SENTENCES = 0.75;

/** The rows of a column, and whether each goes on with the one above, which had no room for its first word. */
function wrappedRows(column: readonly PlacedLine[]) {
  const rows = inRows(column);
  const edge = Math.max(...column.map(({ right }) => right));
  return rows.map((row, index) => {
    const [{ line, left, right, baseline }] = row.length > 1 && LONE_MARKER.test(row[0].line.text) ? row.slice(1) : row;
    const above = rows[index - 1]?.at(-1);
    const wordEnd = line.text.search(/\s/);
    const firstWord = wordEnd < 0 ? right - left : ((right - left) * wordEnd) / line.text.length;
    return { baseline, size: line.size, isWrapped: !!above && above.right + firstWord + 0.2 * line.size > edge };
  });
}

/**
 * Whether items of a list begin beside the further lines of sentences, as ingredients do beside their recipe. In a table,
 * nothing begins there.
 */
function beginsBesideSentences(list: readonly PlacedLine[], text: readonly PlacedLine[]): boolean {
  const items = wrappedRows(list);
  const isText = (row: readonly PlacedLine[]) => row.some(({ line }) => /\p{L}{2}/u.test(line.text));
  if (!inRows(list).every(isText)) return false;
  const further = wrappedRows(text).filter(
    ({ baseline, size, isWrapped }) =>
      isWrapped && baseline < items[0].baseline && baseline > items[items.length - 1].baseline - 0.2 * size,
  );
  const beside = further.filter(({ baseline, size }) =>
    items.some((item) => !item.isWrapped && Math.abs(item.baseline - baseline) < 0.2 * size),
  );
  return beside.length >= FEWEST_BESIDE_SENTENCES && beside.length >= LEAST_BESIDE_SENTENCES * further.length;
}

/** In words, of a line that goes on in the next one. */
const SHORTEST_SENTENCE_LINE = 4;
const FEWEST_WRITTEN_ROWS = 2;

/** Lines with fewer words, as those of notes in the margin, are sentences where several begin in the middle of one. */
const FEWEST_CONTINUED = 3;
const SHORTEST_CONTINUED_LINE = 2;

const hasSentence = (column: readonly PlacedLine[]) => {
  const rows = inRows(column);
  const wrapped = wrappedRows(column).flatMap(({ isWrapped }, index) => (isWrapped ? index : []));
  const wordsAbove = (index: number) => wordsPerRow(rows[index - 1]);
  const isContinued = (index: number) =>
    wordsAbove(index) >= SHORTEST_CONTINUED_LINE && /^\s*\p{Ll}/u.test(rows[index][0].line.text);
  return (
    wrapped.some((index) => wordsAbove(index) >= SHORTEST_SENTENCE_LINE) ||
    wrapped.filter(isContinued).length >= FEWEST_CONTINUED
  );
};

/** Whether the texts of its rows were written one after the other, several times over. */
function isWrittenInRows(side: readonly PlacedLine[]): boolean {
  const columns = strips(side);
  const written = side.filter(({ line }) => line.items.length > 0).sort((a, b) => a.line.items[0] - b.line.items[0]);
  const places = written.map((line) => columns.findIndex((column) => column.includes(line)));
  return places.filter((place, index) => place < places[index - 1]).length >= FEWEST_WRITTEN_ROWS;
}

const FEWEST_NUMBER_ROWS = 3;

/** Whether numbers stand behind several texts, as in a table, whose title can reach over its columns. */
const holdsNumberRows = (side: readonly PlacedLine[]) =>
  inRows(side).filter((row) => row.slice(1).some(({ line }) => /^\P{L}*\d\P{L}*$/u.test(line.text))).length >=
  FEWEST_NUMBER_ROWS;

/**
 * Whether one side was written down to its end before the other began, as programs write columns, however short these
 * are. A table they write row by row. What text flows around can come before or after it.
 */
export function areWrittenApart(left: readonly PlacedLine[], right: readonly PlacedLine[]): boolean {
  const [first, second] = [left, right]
    .map((side) => side.flatMap(({ line }) => line.items))
    .sort((a, b) => Math.min(...a) - Math.min(...b));
  if (first.length === 0 || second.length === 0 || Math.max(...first) > Math.min(...second)) return false;
  return [left, right].every(
    (side) => isWrittenInRows(side) || holdsNumberRows(side) || strips(side).every(hasSentence),
  );
}

/** Of the lines; blocks beside each other above a table, as in an invoice, are fewer. */
const LEAST_SHARE_OF_PAGE = 0.8;
const FEWEST_UNEVEN_ROWS = 12;
const LEAST_SHARE_WITH_WORDS = 0.6;
const LARGEST_LEVEL_SHARE = 0.6;

/**
 * Whether the rows on both sides stand on heights of their own, as in the side column of a curriculum vitae. Those of a
 * table share theirs, or stand in the middle between two where texts are centred beside each other.
 */
function areUneven(left: readonly PlacedLine[], right: readonly PlacedLine[]): boolean {
  const [fewer, more] = [left, right].map(inRows).sort((a, b) => a.length - b.length);
  if (fewer.length < FEWEST_UNEVEN_ROWS) return false;
  // Numbers belong to the texts beside them, however they stand.
  const hasWords = (rows: readonly PlacedLine[][]) =>
    rows.filter((row) => row.some(({ line }) => /\p{L}{3}/u.test(line.text))).length >=
    LEAST_SHARE_WITH_WORDS * rows.length;
  if (!hasWords(fewer) || !hasWords(more)) return false;
  const heights = more.map(([{ baseline }]) => baseline);
  const pitch = median(heights.slice(1).map((baseline, index) => heights[index] - baseline)) ?? 0;
  const level = fewer.filter(([{ baseline }]) => {
    const off = Math.min(...heights.map((height) => Math.abs(height - baseline))) / pitch;
    return off < 0.1 || Math.abs(off - 0.5) < 0.1;
  });
  return level.length < LARGEST_LEVEL_SHARE * fewer.length;
}

/** The lines divided wherever a gap runs through all of them. */
function strips(lines: readonly PlacedLine[]): PlacedLine[][] {
  const found: PlacedLine[][] = [];
  let end = Number.NEGATIVE_INFINITY;
  for (const line of [...lines].sort((a, b) => a.left - b.left)) {
    if (line.left - end >= 0.8 * line.line.size) found.push([]);
    found[found.length - 1].push(line);
    end = Math.max(end, line.right);
  }
  return found;
}

/** How many words most rows hold; 0 when the rows don't fill their width, as in a table. */
function wordsPerRow(lines: readonly PlacedLine[]): number {
  const rows = inRows(lines).map((row) => ({
    left: row[0].left,
    right: Math.max(...row.map((line) => line.right)),
    filled: row.reduce((sum, line) => sum + line.right - line.left, 0),
    words: row.reduce((sum, { line }) => sum + (line.text.match(/\p{L}{2,}/gu)?.length ?? 0), 0),
  }));
  const width = Math.max(...rows.map((row) => row.right)) - Math.min(...rows.map((row) => row.left));
  const fillsColumn = (median(rows.map((row) => row.right - row.left)) ?? 0) >= 0.5 * width;
  const hasWideGaps = (median(rows.map((row) => row.filled / (row.right - row.left || 1))) ?? 0) < 0.6;
  return fillsColumn && !hasWideGaps ? (median(rows.map((row) => row.words)) ?? 0) : 0;
}
