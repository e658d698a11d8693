/** Where the columns of a table are, by the gaps that its rows have in common, and what stands in each of them. */

import type { FlowWord } from '../flow-rows.ts';
import { isNumeric, UNIT, YEAR } from './cells/numeric-text.ts';
import { type Atom, atomOf, CLEAR_GAP, SMALLEST_GAP, WIDER_THAN_BLANK, widestBlankBehind } from './cells/row-atoms.ts';

export type Column = [left: number, right: number];

/** In text sizes. */
const NARROWEST_BLANK = 0.12;
/** The same. */
const KERNING = 0.02;
/** In blanks. */
const NARROWER_THAN_BLANK = 0.85;
/** More are a map or a plan. */
const MOST_GAPS = 200;

/** A place between two columns, and the texts that run across it all the same. */
interface Gap {
  at: number;
  width: number;
  crossed: number;
}

/** The places at which fewer texts stand than on both sides. */
function findGaps(rows: readonly (readonly Atom[])[]): Gap[] {
  const edges = rows.flat().flatMap(({ left, right }) => [
    { at: left, step: 1 },
    { at: Math.max(left, right - 1), step: -1 },
  ]);
  edges.sort((a, b) => a.at - b.at || a.step - b.step);
  const gaps: Gap[] = [];
  let count = 0;
  let isFalling = false;
  edges.forEach(({ at, step }, index) => {
    const before = edges[index - 1]?.at;
    if (step > 0 && isFalling) gaps.push({ at: (before + at) / 2, width: at - before, crossed: count });
    isFalling = step < 0;
    count += step;
  });
  return gaps;
}

/** In which column a text stands; -1 for a text across a gap. The gaps go from left to right. */
function columnBetween(gaps: readonly Gap[], { left, right }: Atom): number {
  let [column, end] = [0, gaps.length];
  while (column < end) {
    const middle = (column + end) >> 1;
    if (gaps[middle].at > left) end = middle;
    else column = middle + 1;
  }
  return gaps[column] && gaps[column].at < right - 1 ? -1 : column;
}

/** Two texts beside each other, on both sides of a gap. */
type Pair = readonly [before: Atom, atom: Atom];

/** Texts that end right before their neighbours, nearer than words do, and begin anywhere: those of a column at its right edge. */
const endTogether = (pairs: readonly Pair[], blank: number) =>
  pairs.every(([, { gap }]) => gap < NARROWER_THAN_BLANK * blank) &&
  pairs.some(([{ left }]) => Math.abs(left - pairs[0][0].left) > 1);

/** As prices at the right edge of their column, and article numbers at the left edge of the next. */
const areAmountsAndCodes = (pairs: readonly Pair[]) =>
  pairs.every(([before, { text }]) => AMOUNT.test(before.text) && /^\d{5,}$/.test(text));

/** As in "05915 34926". */
const arePhone = (code: string, number: string) => /^\(?0\d{2,4}\)?$/.test(code) && /^\d[\d/-]{2,}$/.test(number);

/** The parts of phone numbers always stand one blank apart, those of columns rarely, or without room between them. */
function areBlanks(pairs: readonly Pair[], blank: number): boolean {
  const widths = pairs.map(([, { gap }]) => gap);
  // Typewriter letters leave blanks as wide as the gaps of columns.
  if (
    pairs.length > 1 &&
    pairs.every(([before, { text, gap }]) => gap < WIDER_THAN_BLANK * blank && arePhone(before.text, text))
  )
    return true;
  // Kerning makes those before some digits a little narrower.
  const areUsual = widths.every((width) => Math.abs(width - blank) < KERNING);
  return (
    widths.length > 1 &&
    Math.min(...widths) > NARROWEST_BLANK &&
    Math.max(...widths) < SMALLEST_GAP &&
    (areUsual || Math.max(...widths) - Math.min(...widths) < 0.01) &&
    !endTogether(pairs, blank) &&
    !areAmountsAndCodes(pairs)
  );
}

/** In text sizes: wider than any blank between words. */
const NARROW_COLUMN_GAP = 0.6;

const endBelowEachOther = (atoms: readonly Atom[]) =>
  Math.max(...atoms.map(({ right }) => right)) - Math.min(...atoms.map(({ right }) => right)) < 1;

/** As prices and the rates of tax or discounts beside them, in columns that are hardly wider than they need to be. */
function areNumbersApart(pairs: readonly Pair[]): boolean {
  const numbers = pairs.filter((pair) => pair.every(({ text }) => isNumeric(text)));
  return (
    numbers.length > 1 &&
    pairs.every(([, { gap }]) => gap > NARROW_COLUMN_GAP) &&
    endBelowEachOther(numbers.map(([before]) => before)) &&
    endBelowEachOther(numbers.map(([, atom]) => atom))
  );
}

/** As in "12 (3 %)". */
const SHARE = /^\([\d.,]+ ?%\)$/;

const FEWEST_ABOVE_TOTALS = 3;
/** The names of the columns and one row. */
const FEWEST_ABOVE_SUMS = 2;

/** How well a gap parts two columns: by the rows that have a text in both, less those that have one across it. */
function weightsOf(gaps: readonly Gap[], rows: readonly (readonly Atom[])[], blank: number): number[] {
  const joint = gaps.map(() => 0);
  const clear = gaps.map(() => 0);
  const wide = gaps.map(() => 0);
  const beside = gaps.map(() => 0);
  const pairs: Pair[][] = gaps.map(() => []);
  // Typewriter letters leave wide blanks within "12 (3 %)", too.
  const widestBlank = ({ text }: Atom) =>
    SHARE.test(text) ? Math.max(SMALLEST_GAP, WIDER_THAN_BLANK * blank) : SMALLEST_GAP;
  const lastJoint = gaps.map(() => -1);
  for (const [row, atoms] of rows.entries()) {
    const filled = new Map<number, Atom>();
    for (const atom of atoms) {
      const column = columnBetween(gaps, atom);
      if (column >= 0 && !filled.has(column)) filled.set(column, atom);
    }
    for (const [column, atom] of filled) {
      if (column > 0) beside[column - 1]++;
      if (column === 0 || !filled.has(column - 1)) continue;
      joint[column - 1]++;
      lastJoint[column - 1] = row;
      pairs[column - 1].push([filled.get(column - 1)!, atom]);
      if (atom.gap >= CLEAR_GAP) clear[column - 1]++;
      if (atom.gap >= widestBlank(atom) || !atom.text.startsWith('(')) wide[column - 1]++;
    }
  }
  // The names of the totals below a table run over the numbers of its rows and their names.
  const start = Math.min(...rows.flat().map(({ left }) => left));
  const isTotal = (atom: Atom, { at }: Gap) => atom.left < start + 1 && atom.right > at + 1;
  // Those at the right edge of an invoice leave no doubt, even below a single position. The sum carried over from the
  // page before stands above them.
  const isSum = ([name, amount, ...more]: readonly Atom[], { at }: Gap) =>
    name.left > start + 1 && name.left < at && name.right > at && more.length === 0 && isNumeric(amount.text);
  const areTotals = (gap: Gap, index: number) => {
    const below = rows.slice(lastJoint[index] + 1);
    const isClear = clear[index] === joint[index];
    return (
      (isClear &&
        joint[index] >= FEWEST_ABOVE_TOTALS &&
        below.filter((atoms) => atoms.some((atom) => isTotal(atom, gap))).length === gap.crossed) ||
      (joint[index] >= FEWEST_ABOVE_SUMS &&
        (isClear || areNumbersApart(pairs[index])) &&
        rows.filter((atoms) => isSum(atoms, gap)).length === gap.crossed)
    );
  };
  return gaps.map((gap, index) => {
    const crossed = areTotals(gap, index) ? 0 : gap.crossed;
    // Narrow gaps can lie below each other by chance, and "12 (3 %)" can be one text.
    const isChance =
      areBlanks(pairs[index], blank) ||
      (clear[index] === 0 && (joint[index] < Math.max(2, 0.6 * beside[index]) || wide[index] < 0.3 * joint[index]));
    return isChance ? Math.min(0, joint[index] - crossed) : joint[index] - crossed;
  });
}

/**
 * Without a gap that parts nothing. Where only the heading of a column stands between it and the next gap, and a text
 * runs across that one, the two are weighed against each other.
 */
function withoutWeakest(gaps: readonly Gap[], weakest: number, rows: readonly (readonly Atom[])[], blank: number) {
  const ways = [weakest, weakest - 1, weakest + 1]
    .filter((index) => index === weakest || gaps[index]?.crossed > 0)
    .map((dropped) => gaps.filter((_, index) => index !== dropped));
  const worths = ways.map((way) => weightsOf(way, rows, blank).reduce((sum, weight) => sum + Math.max(0, weight), 0));
  return ways[worths.indexOf(Math.max(...worths))];
}

/**
 * The gaps that part columns. Those that part nothing are dropped from the left or, with `isNarrowFirst`, from the
 * narrowest; `areEqual` says whether that can make a difference.
 */
function partingGaps(all: readonly Gap[], rows: readonly (readonly Atom[])[], blank: number, isNarrowFirst: boolean) {
  let gaps = all;
  let areEqual = false;
  for (;;) {
    const weights = weightsOf(gaps, rows, blank);
    const lowest = Math.min(...weights);
    if (gaps.length === 0 || lowest > 0) return { gaps, areEqual };
    const weakest = weights.flatMap((weight, index) => (weight === lowest ? index : []));
    areEqual ||= weakest.length > 1;
    if (isNarrowFirst) weakest.sort((a, b) => gaps[a].width - gaps[b].width);
    gaps = withoutWeakest(gaps, weakest[0], rows, blank);
  }
}

const FEWEST_AMOUNTS = 3;
const AMOUNT = /^[-+−–]?[\d.,' ]*\d[.,]\d\d[-+]?(?: ?(?:€|EUR))?$/;

/**
 * Parts a column of numbers in two where some end before the others begin, as what comes in and what goes out: hardly a
 * row but that of the sums holds both, so that no gap between them shows.
 */
function partAtEnds([left, right]: Column, rows: readonly (readonly Atom[])[]): Column[] {
  const inside = rows.map((atoms) => atoms.filter((atom) => atom.left > left - 1 && atom.right < right + 1));
  const numbers = inside.flat().filter(({ text }) => AMOUNT.test(text));
  const end = Math.min(...numbers.map((number) => number.right));
  const sides = [true, false].map((isFirst) =>
    numbers.filter((number) => number.right < end + EDGE_TOLERANCE === isFirst),
  );
  const areAligned = sides.every(
    (side) =>
      side.length > 0 &&
      Math.max(...side.map((number) => number.right)) - Math.min(...side.map((number) => number.right)) <
        EDGE_TOLERANCE,
  );
  const start = Math.min(...sides[1].map((number) => number.left));
  if (!areAligned || start < end + EDGE_TOLERANCE || Math.max(...sides.map(({ length }) => length)) < FEWEST_AMOUNTS) {
    return [[left, right]];
  }
  // Above them stand only their names.
  const below = inside.slice(inside.findIndex((atoms) => atoms.some((atom) => numbers.includes(atom))));
  const sums = below.filter(({ length }) => length > 1);
  if (below.flat().length > numbers.length || 2 * sums.length > below.length) return [[left, right]];
  return [
    [Math.min(...sides[0].map((number) => number.left)), end],
    [start, Math.max(...sides[1].map((number) => number.right))],
  ];
}

const FEWEST_FULL_ROWS = 3;

const extentOf = (atoms: readonly Atom[]): Column => [
  Math.min(...atoms.map(({ left }) => left)),
  Math.max(...atoms.map(({ right }) => right)),
];

/**
 * The columns by the order of the texts, where no row has as many of them as columns were found: names at the left of
 * wide cells then stand beside their numbers at the right. `undefined` where the texts of one place are no column.
 */
function columnsByOrder(rows: readonly (readonly Atom[])[]): Column[] | undefined {
  const count = Math.max(...rows.map(({ length }) => length));
  const full = rows.filter(({ length }) => length === count);
  // The names can stand on several lines, none of which has all of them.
  const areValues = full[0].some(({ text }) => isNumeric(text));
  const [names, body] = areValues ? [undefined, full] : [full[0], full.slice(1)];
  if (count < 3 || body.length < FEWEST_FULL_ROWS) return undefined;
  const areAligned = (atoms: readonly Atom[]) =>
    [(atom: Atom) => atom.left, (atom: Atom) => atom.right, middleOf].some((placeOf) => {
      const places = atoms.map(placeOf);
      return Math.max(...places) - Math.min(...places) < EDGE_TOLERANCE;
    });
  // In a column of their own before these, names of groups can stand between the rows.
  const start = Math.min(...body.map(([first]) => first.left));
  if (!names && rows.flat().some(({ right }) => right < start)) return undefined;
  const places = Array.from({ length: count }, (_, index) => body.map((atoms) => atoms[index]));
  if (!places.every(areAligned)) return undefined;
  const columns = places.map((own, index) => extentOf(names ? [names[index], ...own] : own));
  // From the lowest: a name over several columns reaches into those that have their own names by then.
  const above = names ? [] : rows.slice(0, rows.indexOf(body[0])).reverse().flat();
  for (const atom of above) {
    const column = columns.findIndex(([, right], at) => at > 0 && atom.left > columns[at - 1][1] && atom.left < right);
    const end = columns[column + 1]?.[0] ?? Number.POSITIVE_INFINITY;
    if (column > 0 && atom.right < end) {
      const [left, right] = columns[column];
      columns[column] = [Math.min(left, atom.left), Math.max(right, atom.right)];
    }
  }
  const areApart = columns.every(([left], index) => index === 0 || columns[index - 1][1] < left);
  // Another table can stand below, whose texts these columns would join.
  const isJoined = (atom: Atom, index: number, atoms: readonly Atom[]) =>
    columns.some(([left, right]) => index > 0 && atoms[index - 1].right > left && atom.left < right);
  return areApart && !rows.some((atoms) => atoms.some(isJoined)) ? columns : undefined;
}

export function columnsOf(rows: readonly (readonly Atom[])[], blank: number): Column[] {
  const inColumns = rows.filter(({ length }) => length > 1);
  const all = findGaps(inColumns);
  if (all.length > MOST_GAPS) return [];
  let { gaps, areEqual } = partingGaps(all, inColumns, blank, false);
  if (areEqual) {
    // A name in the middle of a wide column can stand beside all its numbers, on either side: then it isn't one more.
    const other = partingGaps(all, inColumns, blank, true).gaps;
    const worthOf = (some: readonly Gap[]) =>
      weightsOf(some, inColumns, blank).reduce((sum, weight) => sum + weight, 0);
    if (other.length < gaps.length || (other.length === gaps.length && worthOf(other) >= worthOf(gaps))) gaps = other;
  }
  const columns: (Column | undefined)[] = Array(gaps.length + 1).fill(undefined);
  for (const atom of inColumns.flat()) {
    const index = columnBetween(gaps, atom);
    if (index < 0) continue;
    const column = columns[index];
    columns[index] = column
      ? [Math.min(column[0], atom.left), Math.max(column[1], atom.right)]
      : [atom.left, atom.right];
  }
  const found = columns
    .filter((column) => column !== undefined)
    .flatMap((column, index) => (index > 0 ? partAtEnds(column, inColumns) : [column]));
  return (inColumns.every(({ length }) => length < found.length) && columnsByOrder(inColumns)) || found;
}

export const middleOf = ({ left, right }: { left: number; right: number }) => (left + right) / 2;

const overlap = (atom: Atom, [left, right]: Column) => Math.min(atom.right, right) - Math.max(atom.left, left);

/** The columns that a text stands in or reaches into, first and last; the nearest one when it stands between two. */
export function columnsUnder(atom: Atom, columns: readonly Column[]): [first: number, last: number] {
  const shared = columns.map((column) => overlap(atom, column));
  const first = shared.findIndex((width) => width > 1);
  if (first >= 0) return [first, shared.findLastIndex((width) => width > 1)];
  const nearest = shared.indexOf(Math.max(...shared));
  return [nearest, nearest];
}

/** As in "FY 2005" and "FY 2006", or "Budget 2007" and "Outturn 2006": words with a number, which name columns. */
export function areNumberedNames(atoms: readonly Atom[]): boolean {
  const names = atoms.flatMap(({ words: [word, number, ...others] }) =>
    number && others.length === 0 && /^\p{L}{2,}$/u.test(word.text) && isNumeric(number.text) ? word.text : [],
  );
  const years = new Set(
    atoms.flatMap(({ words }) =>
      words
        .slice(1)
        .filter(({ text }) => YEAR.test(text))
        .map(({ text }) => text),
    ),
  );
  const areAlike = new Set(names).size === 1 || years.size === atoms.length;
  return names.length > 1 && names.length >= atoms.length - 1 && areAlike && !UNIT.test(names[0]);
}

/** Cuts a text between the columns that it stands in: at its widest blanks, and the nearest of these. */
export function cutAtColumns(atom: Atom, columns: readonly Column[]): Atom[] {
  const [first, last] = columnsUnder(atom, columns);
  const { words } = atom;
  const blanks = words.slice(1).map(({ left }, index) => ({
    start: index + 1,
    width: left - words[index].right,
    middle: (left + words[index].right) / 2,
  }));
  const sorted = blanks.map(({ width }) => width).sort((a, b) => b - a);
  let wide = blanks.filter(({ width }) => width > 0.85 * sorted[last - first - 1]);
  const cuts = [0];
  for (let column = first; column < last; column++) {
    const gap = (columns[column][1] + columns[column + 1][0]) / 2;
    const [nearest] = wide.toSorted((a, b) => Math.abs(a.middle - gap) - Math.abs(b.middle - gap));
    if (!nearest) break;
    cuts.push(nearest.start);
    wide = wide.filter(({ start }) => start > nearest.start);
  }
  return cuts.map((start, index) => atomOf(words.slice(start, cuts[index + 1]), atom));
}

/** In points. */
export const EDGE_TOLERANCE = 1.5;

export const isAligned = (atom: Atom, [left, right]: Column) =>
  [atom.left - left, atom.right - right, (atom.left + atom.right - left - right) / 2].some(
    (distance) => Math.abs(distance) < EDGE_TOLERANCE,
  );

/** In points; words of a text across columns don't begin there by chance. */
const SAME_PLACE = 0.1;

const beginsColumn = (atom: Atom, [left]: Column) => Math.abs(atom.left - left) < SAME_PLACE;

const endsColumn = (atom: Atom, [, right]: Column) => Math.abs(atom.right - right) < SAME_PLACE;

/** As in "(n = 321)". */
export const isInBrackets = (before: string, text: string) => /\([^()]*$/.test(before) && /^[^()]*\)/.test(text);

/** Whether each word stands above a column of its own, as in "Jahr Anzahl" where hardly a blank parts the two. */
export const nameEach = (words: readonly FlowWord[], columns: readonly Column[]): boolean =>
  words.length === columns.length &&
  words.every(({ left, right }, index) => {
    const [start, end] = columns[index];
    const isOwn = right > start && left < end && (index === 0 || left > columns[index - 1][1] - 1);
    return isOwn && (Math.abs(left - start) < EDGE_TOLERANCE || Math.abs(right - end) < EDGE_TOLERANCE);
  });

/**
 * Parts a text that only seems to reach over several columns, because it stands close to the next one: where a number
 * follows that is aligned with its column, or a text after more than a blank, or both begin or end exactly where their
 * columns do.
 */
export function partAtColumns(atom: Atom, columns: readonly Column[], blank: number): Atom[] {
  const [first, last] = columnsUnder(atom, columns);
  if (first === last) return [atom];
  const { words, size } = atom;
  if (nameEach(words, columns)) return words.map((word) => atomOf([word], atom));
  const gapAt = (index: number) => (index > 0 ? (words[index].left - words[index - 1].right) / size : 0);
  // From the end, so that each rest is parted only once.
  const rests: Atom[][] = [];
  for (let start = words.length - 1; start >= 0; start--) {
    const gap = start > 0 ? gapAt(start) : atom.gap;
    const whole = atomOf(words.slice(start), { ...atom, gap });
    const [from, to] = columnsUnder(whole, columns);
    rests[start] = [whole];
    for (let end = start + 1; from < to && end < words.length; end++) {
      const before = atomOf(words.slice(start, end), { ...atom, gap });
      const [next] = rests[end];
      const [column, own] = [columnsUnder(next, columns)[0], columnsUnder(before, columns)];
      if (own[1] >= column || isInBrackets(before.text, next.text)) continue;
      // A footnote's mark stays with its word.
      const isNear = gapAt(end) <= widestBlankBehind(words[end - 1].text, blank);
      if (isNear && /^\d{1,2}\)$/.test(next.text) && /\p{L}$/u.test(before.text)) continue;
      const isBelow = isAligned(next, columns[column]);
      // As in "Schuljahr 2024/25", where the year may stand right above the numbers of a column.
      const isYear = YEAR.test(next.text) && /^\p{L}{3,}$/u.test(before.text) && gapAt(end) < WIDER_THAN_BLANK * blank;
      const isParted = isNumeric(next.text)
        ? isBelow && !isYear
        : [beginsColumn, endsColumn].some((is) => is(before, columns[own[0]]) && is(next, columns[column])) ||
          (gapAt(end) > widestBlankBehind(words[end - 1].text, blank) &&
            (isBelow || isAligned(before, columns[own[0]])));
      if (!isParted) continue;
      rests[start] = [before, ...rests[end]];
      break;
    }
  }
  return rests[0];
}
