/**
 * Where a page's text runs across the columns of a table, as recognition often gives it, a name, an address or a number
 * that wraps in its cell is torn apart. Here the lines of each column stand one below the other again.
 */

import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import type { RulingLine } from '../../../pdf/text/tables/rulings.ts';

/** Between words of a cell, as a share of the text size. */
const NARROWEST_GAP = 0.5;
/** Between the letters of a word that was stored in parts. */
const WIDEST_SEAM = 0.12;
/** From one baseline to the next in a cell. Recognition takes letters for smaller than they are. */
export const PITCH = { least: 0.6, most: 2.5 };
/** How far from each other words begin that stand below each other in a column. */
const ALIGNED = 0.3;
/** How far below a text its column still keeps the next one away, as a share of the text size. */
const CELL_HEIGHT = 4;
/** How far above and below a column is looked for. */
const REACH = 5;
/** How far apart the baselines in a line are. Scans may lie askew. */
const SAME_LINE = 0.3;
/** The same for neighbours in a row, which stand further apart. */
const SAME_ROW = 0.5;
/** Letters in a line that don't stand behind the one before them in the page's text. Fewer may be signs of a formula. */
const SHORTEST_SHUFFLED = 4;
/** In lines of a cell. */
const LONGEST_NAME = 3;

type Placed = Pick<PageTextItem, 'str' | 'transform' | 'width'>;

interface Word {
  /** Among the items of the page. */
  index: number;
  /** Among those that aren't blank. */
  rank: number;
  from: number;
  to: number;
  /** Above the page's origin, as the text runs. */
  up: number;
  size: number;
  /** In quarters of a full turn. */
  turn: number;
  /** One letter, or two that happened to be stored one after the other. */
  isPiece: boolean;
  /** Goes on in another line. */
  isDivided: boolean;
}

/** Words that follow each other in one line of a cell. */
type CellLine = Word[];

function wordsOf(items: readonly Placed[]): Word[] {
  const words: Word[] = [];
  for (const [index, { str, transform, width }] of items.entries()) {
    if (!str.trim() || !transform) continue;
    const [a, b, c, d, x, y] = transform;
    const length = Math.hypot(a, b) || 1;
    const from = (x * a + y * b) / length;
    const size = Math.hypot(c, d) || 1;
    const turn = Math.round((2 * Math.atan2(b, a)) / Math.PI);
    const isPiece = str.trim().length < 3;
    const isDivided = /\p{L}[-\u2010\u00AD]\s*$/u.test(str);
    words.push({
      index,
      rank: words.length,
      from,
      to: from + width,
      up: (y * a - x * b) / length,
      size,
      turn,
      isPiece,
      isDivided,
    });
  }
  return words;
}

const isLevel = (one: Word, other: Word, share = SAME_LINE) =>
  one.turn === other.turn && Math.abs(one.up - other.up) < share * Math.min(one.size, other.size);

/**
 * Gives those at most `reach` above or below a height, in their order: plans and printed spreadsheets have thousands of
 * words on a page, too many to compare each with all others.
 */
function byHeight<Text>(texts: readonly Text[], heightOf: (text: Text) => number) {
  const sorted = texts
    .map((text, order) => ({ text, order, up: heightOf(text) }))
    .sort((one, other) => one.up - other.up);
  return (height: number, reach: number): Text[] => {
    let [from, to] = [0, sorted.length];
    while (from < to) {
      const middle = (from + to) >> 1;
      if (sorted[middle].up < height - reach) from = middle + 1;
      else to = middle;
    }
    while (to < sorted.length && sorted[to].up <= height + reach) to++;
    const near = sorted.slice(from, to).sort((one, other) => one.order - other.order);
    return near.map(({ text }) => text);
  };
}

const firstOf = ([first]: CellLine) => first;
const lastOf = (line: CellLine) => line[line.length - 1];

function linesOf(words: readonly Word[]): CellLine[] {
  const lines: CellLine[] = [];
  const widest = NARROWEST_GAP * words.reduce((most, { size }) => Math.max(most, size), 0);
  /** Those that one of the next words can still go on with. */
  let open: CellLine[] = [];
  for (const word of words.toSorted((one, other) => one.from - other.from)) {
    open = open.filter((other) => word.from - lastOf(other).to < widest);
    const line = open.findLast((other) => {
      const last = other[other.length - 1];
      const gap = (word.from - last.to) / word.size;
      return gap < NARROWEST_GAP && gap > -1 && isLevel(last, word);
    });
    if (line) {
      line.push(word);
      continue;
    }
    const begun = [word];
    lines.push(begun);
    open.push(begun);
  }
  return lines;
}

/** The first words of lines that stand beside another one. */
function startsOf(lines: readonly CellLine[]): Word[] {
  const near = byHeight(lines, (line) => lastOf(line).up);
  const isBeside = (first: Word) => (other: CellLine) => other[0].from < first.from && isLevel(lastOf(other), first);
  return lines.map(firstOf).filter((first) => near(first.up, first.size).some(isBeside(first)));
}

/** Tables without borders: a column ends where, in the same row, the next one begins. */
export function columnEdges(items: readonly Placed[]): RulingLine[] {
  const upright = wordsOf(items).filter(({ turn }) => turn === 0);
  return startsOf(linesOf(upright)).map(({ from, up, size }) => ({
    at: from - 1,
    from: up - CELL_HEIGHT * size,
    to: up + size,
  }));
}

/** Text that fills its column stands as close to the next one as words do; there the lines above and below tell. */
function splitAtColumns(lines: readonly CellLine[]): CellLine[] {
  const starts = startsOf(lines);
  const near = byHeight(starts, ({ up }) => up);
  const reach = REACH * starts.reduce((most, { size }) => Math.max(most, size), 0);
  const isStart = (word: Word) =>
    near(word.up, reach).some(
      ({ from, up, turn, size }) =>
        turn === word.turn && Math.abs(from - word.from) < ALIGNED * size && Math.abs(up - word.up) < REACH * size,
    );
  return lines.flatMap((line) => {
    const parts: CellLine[] = [];
    for (const [at, word] of line.entries()) {
      if (at === 0 || isStart(word)) parts.push([]);
      parts[parts.length - 1].push(word);
    }
    return parts;
  });
}

/** How far the edges or middles of two lines are apart that stand below each other. */
function shift(one: CellLine, other: CellLine): number {
  const [from, to] = [one[0].from - other[0].from, one[one.length - 1].to - other[other.length - 1].to];
  return Math.min(Math.abs(from), Math.abs(to), Math.abs(from + to) / 2);
}

/** Gives the lines whose first words are near. */
type Near = (height: number, reach: number) => CellLine[];

/** The line above in the same cell or the one before it. */
function lineAbove(line: CellLine, near: Near): CellLine | undefined {
  const [first] = line;
  const above = near(first.up, PITCH.most * first.size).filter((other) => {
    const pitch = (other[0].up - first.up) / first.size;
    const isBeside = other[other.length - 1].to <= first.from || other[0].from >= line[line.length - 1].to;
    return other[0].turn === first.turn && pitch > PITCH.least && pitch < PITCH.most && !isBeside;
  });
  const nearest = Math.min(...above.map(([{ up }]) => up));
  const next = above.filter(([{ up }]) => up - nearest < SAME_LINE * first.size);
  return next.sort((one, other) => shift(one, line) - shift(other, line))[0];
}

const follows = (word: Word, next: Word) => next.rank === word.rank + 1;
/** Some programs store every letter by itself, in any order. */
const isInOneWord = (word: Word, next: Word) => follows(word, next) || (word.isPiece && next.isPiece);

const BLANK = { str: ' ' } as PageTextItem;
/** Keeps apart what isn't to be read together; no term or pattern has it. */
const BORDER = { str: '\0', hasEOL: true } as PageTextItem;

/** Puts items in the order that was found for others in their place, letter for letter. */
type Reading = (items: readonly PageTextItem[]) => PageTextItem[];

function readingOf(texts: readonly (readonly CellLine[])[]): Reading {
  return (items) =>
    texts.flatMap((lines) => [
      ...lines.flatMap((line) =>
        line.flatMap((word, at) => {
          const next = line[at + 1];
          const item = { ...items[word.index], hasEOL: !next };
          const isSeam = next && isInOneWord(word, next) && next.from - word.to < WIDEST_SEAM * word.size;
          return next && !isSeam ? [item, BLANK] : [item];
        }),
      ),
      BORDER,
    ]);
}

/** The line that goes on below each one in its column. */
function linesBelow(lines: readonly CellLine[], near: Near): Map<CellLine, CellLine> {
  const below = new Map<CellLine, CellLine>();
  for (const line of lines) {
    const above = lineAbove(line, near);
    const other = above && below.get(above);
    if (above && !(other && shift(above, other) <= shift(above, line))) below.set(above, line);
  }
  return below;
}

function lineBeside(line: CellLine, near: Near): CellLine | undefined {
  const last = lastOf(line);
  const beside = near(last.up, last.size).filter(([first]) => first.from > last.from && isLevel(first, last, SAME_ROW));
  return beside.sort(([one], [other]) => one.from - other.from)[0];
}

/**
 * The beginnings of lines below a divided word, one of which goes on with it. In justified text the blanks are too wide to
 * tell where its column begins.
 */
function linesGoingOn(line: CellLine, near: Near): CellLine[] {
  const { isDivided, up, size, turn, to } = lastOf(line);
  if (!isDivided) return [];
  return near(up, PITCH.most * size).filter(
    ([first]) => first.turn === turn && first.from < to && up - first.up > PITCH.least * size,
  );
}

/**
 * `byColumn` gives the columns whose lines don't follow each other in the page's text anyway. `besideEachOther` gives whole
 * rows and each two neighbours in them, as surnames and first names are, with as many lines as a name may have there, and
 * divided words.
 */
export function readCells(items: readonly Placed[]): { byColumn: Reading; besideEachOther: Reading } {
  const lines = splitAtColumns(linesOf(wordsOf(items)));
  const near = byHeight(lines, ([{ up }]) => up);
  const below = linesBelow(lines, near);
  const downFrom = (line: CellLine, most: number) => {
    const column = [line];
    for (let next = below.get(line); next && column.length < most; next = below.get(next)) column.push(next);
    return column;
  };
  const goingOn = new Set(below.values());
  const isTorn = (line: CellLine, next: CellLine) => !follows(lastOf(line), next[0]);
  const isShuffled = (line: CellLine) =>
    line.filter((word, at) => word.isPiece && at > 0 && line[at - 1].isPiece && !follows(line[at - 1], word)).length >=
    SHORTEST_SHUFFLED;
  const columns = lines
    .filter((line) => !goingOn.has(line))
    .map((line) => downFrom(line, Number.POSITIVE_INFINITY))
    .filter((column) => column.some(isShuffled) || column.slice(1).some((line, at) => isTorn(column[at], line)));
  const neighbours = () => {
    const beside = new Map(lines.map((line) => [line, lineBeside(line, near)]));
    const others = new Set(beside.values());
    return lines.flatMap((line) => {
      const next = beside.get(line);
      const divided = linesGoingOn(line, near).map((other) => [line, other]);
      if (!next) return divided;
      const cell = downFrom(line, LONGEST_NAME);
      const pairs = cell.map((_, at) => [...cell.slice(0, at + 1), ...downFrom(next, LONGEST_NAME)]);
      const row = [line];
      for (let cell = others.has(line) ? undefined : next; cell; cell = beside.get(cell)) row.push(cell);
      return [row, ...pairs, ...divided];
    });
  };
  return { byColumn: readingOf(columns), besideEachOther: (placed) => readingOf(neighbours())(placed) };
}
