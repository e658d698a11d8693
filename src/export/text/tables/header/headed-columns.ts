/** Which columns a heading stands over. */

import { wholeLines } from '../../../../pdf/text/tables/ruled-tables.ts';
import type { Barriers, RulingLine } from '../../../../pdf/text/tables/rulings.ts';
import type { Atom } from '../cells/row-atoms.ts';
import { type Column, columnsUnder, middleOf } from '../table-columns.ts';
import { isYear } from './names-or-values.ts';
import { areUnits, isUnitOfAll, isUnitOfColumns } from './units.ts';

/** Of the narrower one; a heading may reach this far into the column beside its own. */
const LARGEST_REACH = 0.3;

/** The columns that a heading stands over, without those that it only touches. */
export function headedColumns(atom: Atom, columns: readonly Column[]): [first: number, last: number] {
  let [first, last] = columnsUnder(atom, columns);
  const shareOf = (column: number) => {
    const [left, right] = columns[column];
    const shared = Math.min(atom.right, right) - Math.max(atom.left, left);
    return shared / Math.min(atom.right - atom.left, right - left);
  };
  while (first < last) {
    const [left, right] = [shareOf(first), shareOf(last)];
    if (Math.min(left, right) > LARGEST_REACH) break;
    if (left < right) first++;
    else last--;
  }
  return [first, last];
}

/** A text of the header, with all its lines. */
export interface Heading {
  text: string[];
  /** Its last line. */
  last: Atom;
  baseline: number;
  columns: [first: number, last: number];
}

/** In text sizes. */
const LINE_TOLERANCE = 0.4;

/** The lines of one text begin, end or have their middle below each other. */
export const areAligned = (a: Atom, b: Atom) =>
  [a.left - b.left, a.right - b.right, middleOf(a) - middleOf(b)].some(
    (distance) => Math.abs(distance) < LINE_TOLERANCE * b.size,
  );

/** The borders at both sides of a heading, where there are such; a table can have none at its own sides. */
function bordersBeside({ last, baseline }: Heading, columns: readonly Column[], rulings: Barriers | undefined) {
  const height = baseline + 0.3 * last.size;
  const vertical = rulings?.vertical ?? [];
  const places = vertical.filter((line) => line.from < height && line.to > height).map(({ at }) => at);
  const [before, behind] = [places.filter((at) => at < last.left + 2), places.filter((at) => at > last.right - 2)];
  if (before.length + behind.length === 0) return undefined;
  const from = before.length > 0 ? Math.max(...before) : columns[0][0];
  const to = behind.length > 0 ? Math.min(...behind) : columns[columns.length - 1][1];
  const isInMiddle = Math.abs((from + to) / 2 - middleOf(last)) < last.size;
  if ((before.length === 0 || behind.length === 0) && !isInMiddle) return undefined;
  // One that ends above shows that those beside a higher cell aren't drawn all the way down.
  const isAbove = (line: RulingLine) =>
    line.at > from + 2 && line.at < to - 2 && line.from > height && line.from < height + 1.5 * last.size;
  return vertical.some(isAbove) ? undefined : { from, to };
}

/** The columns that a single heading stands over, as the borders beside it or a line below it show them. */
function ruledColumns(
  heading: Heading,
  beside: readonly Heading[],
  columns: readonly Column[],
  rulings: Barriers | undefined,
) {
  const { last, baseline } = heading;
  const extent = columns.at(-1)![1] - columns[0][0];
  const near = rulings?.horizontal.filter(({ at }) => at < baseline && at > baseline - last.size) ?? [];
  const isOwn = ({ from, to }: { from: number; to: number }) =>
    from < last.left + 2 && to > last.right - 2 && to - from < 0.95 * extent;
  const line = [bordersBeside(heading, columns, rulings) ?? [], wholeLines(near)].flat().find(isOwn);
  if (!line || beside.some(({ last: other }) => other !== last && other.left > line.from && other.right < line.to))
    return undefined;
  const isOver = ([left, right]: Column) => (left + right) / 2 > line.from && (left + right) / 2 < line.to;
  const first = columns.findIndex(isOver);
  return first < 0 ? undefined : ([first, columns.findLastIndex(isOver)] as const);
}

/** Heads some of the columns that a total is made of, and so never the total beside them. */
const OF_PARTS = /^(?:darunter|davon|hiervon|of which|of whom|thereof)\b/i;
/** Parts are two at least; each further column is no gain, but costs this much of what one is worth to other headings. */
const FEWEST_PARTS = 2;
const COST_OF_FURTHER = 0.3;

export type Span = readonly [first: number, last: number];

/** Of the distance between two columns; a heading this far from the middle of one more column still takes it in. */
const OFF_CENTRE = 0.15;

/**
 * The columns that the headings on one line stand over. They may be shorter than these are wide: then they stand in the
 * middle of theirs, and leave as few as possible without a heading. `isNamed` tells the columns that have a heading of
 * their own below.
 */
export function columnsOver(
  headings: readonly Heading[],
  isNamed: (column: number) => boolean,
  columns: readonly Column[],
  rulings: Barriers | undefined,
  namesOfRows = 1,
): Span[] {
  const step = (columns.at(-1)![1] - columns[0][0]) / columns.length;
  const isOpen = ({ columns: [first, last] }: Heading) =>
    columns.slice(first, last + 1).every((_, index) => isNamed(first + index));
  const open = headings.filter(isOpen);
  const edgesOf = ({ last, columns: [first] }: Heading) =>
    [last.left - columns[first][0], last.right - columns[first][1]].map((distance) => Math.abs(distance) < 2);
  // A heading that fills its first column says nothing about where it begins.
  const areLeft =
    open.length > 1 && open.every((heading) => edgesOf(heading)[0]) && !open.every((heading) => edgesOf(heading)[1]);
  // One above the names of the rows too: each begins where its columns do.
  const areTitles = areLeft && open[0].columns[0] === 0;
  const costOf = ({ last, text }: Heading, first: number, end: number) => {
    const offset = areLeft ? 0 : middleOf(last) - (columns[first][0] + columns[end][1]) / 2;
    const wider = OF_PARTS.test(text.join(' ')) ? Math.max(0, end - first + 1 - FEWEST_PARTS) : 0;
    return (offset / step) ** 2 - OFF_CENTRE ** 2 * (end - first - (1 + COST_OF_FURTHER) * wider);
  };
  // For every column the cheapest way to end before it with the headings so far.
  let ways = new Map<number, { cost: number; spans: Span[] }>([[0, { cost: 0, spans: [] }]]);
  for (const [index, heading] of headings.entries()) {
    const [own, end] = heading.columns;
    const next = headings[index + 1]?.columns[0] ?? columns.length;
    const ruled = isOpen(heading) ? ruledColumns(heading, headings, columns, rulings) : undefined;
    const longer = new Map<number, { cost: number; spans: Span[] }>();
    for (const [start, way] of ways) {
      const add = (first: number, last: number, cost: number) => {
        const after = Math.max(start, last + 1);
        const known = longer.get(after);
        if (known && known.cost <= way.cost + cost) return;
        longer.set(after, { cost: way.cost + cost, spans: [...way.spans, [first, last]] });
      };
      // Beside a corner without a border, none begins above the names of the rows.
      const from = ruled && own >= namesOfRows && !isNamed(0) ? Math.max(ruled[0], namesOfRows) : ruled?.[0];
      if (ruled) add(Math.min(own, Math.max(start, from!)), Math.max(end, Math.min(next - 1, ruled[1])), 0);
      else if (!isOpen(heading)) add(own, end, 0);
      else {
        // Above numbers, none reaches back over the columns that name the rows.
        const least = Math.max(1, own < namesOfRows ? 1 : namesOfRows, start);
        for (let first = own; first === own || (!areTitles && first >= least && isNamed(first)); first--) {
          for (let last = end; last === end || (last < next && isNamed(last)); last++) {
            add(first, last, costOf(heading, first, last));
          }
        }
      }
    }
    ways = longer;
  }
  return [...ways.values()].sort((a, b) => a.cost - b.cost)[0].spans;
}

/** Whether one unit has the same place in each group, as "€" in "kWh", "€" and "m³", "€". */
function areUnitsInGroups(names: readonly (string | undefined)[], width: number): boolean {
  const units = names.flatMap((text) => (text === undefined ? [] : { text }));
  const isAtSamePlace = (name: string | undefined, place: number) =>
    names.every((other, index) => index % width !== place || other === name);
  return units.length === names.length && areUnits(units) && names.slice(0, width).some(isAtSamePlace);
}

/**
 * The columns of headings above names that repeat, as "Number" and "%" below each of several years: however wide these
 * columns are, one heading belongs to each repetition. `names` are those below, by column.
 */
export function columnsOverRepeated(
  headings: readonly Heading[],
  names: readonly (string | undefined)[],
): Span[] | undefined {
  const open = headings.filter(({ columns: [first] }) => names[first] !== undefined);
  for (let width = 2; open.length > 1 && width * open.length <= names.length; width++) {
    for (let start = 0; start + width * open.length <= names.length; start++) {
      const own = names.slice(start, start + width * open.length);
      const isRepeated = own.every((name, index) => name !== undefined && name === own[index % width]);
      if (!isRepeated && !areUnitsInGroups(own, width)) continue;
      const isAbove = ({ columns: [first, last] }: Heading, index: number) =>
        last >= start + index * width && first < start + (index + 1) * width;
      if (new Set(own).size < width || !open.every(isAbove)) continue;
      return headings.map((heading) => {
        const index = open.indexOf(heading);
        return index < 0 ? heading.columns : [start + index * width, start + (index + 1) * width - 1];
      });
    }
  }
  return undefined;
}

/** Of the distance between two columns; one column less would lie half of it off. */
const OFF_CENTRE_OF_ALL = 0.3;

/**
 * The columns of a text that stands in the middle below the names of several, as their unit, and below none of these.
 * `heights` tells which columns have a text further down.
 */
export function columnsBelowNames(
  beside: readonly Heading[],
  index: number,
  headings: readonly Heading[],
  [own, end]: Span,
  heights: readonly number[],
  columns: readonly Column[],
): Span | undefined {
  const { last, baseline, text } = beside[index];
  const isNamed = (column: number) =>
    heights[column] === 0 &&
    headings.some((other) => other.baseline > baseline && other.columns[0] === column && other.columns[1] === column);
  if (own === 0 || text.length > 1 || !isNamed(own) || !isNamed(end)) return undefined;
  // That of the rows can stand on the same line.
  const isAlone = beside.every((other, at) => at === index || other.columns[1] === 0);
  const above = headings.findLast((other) => other.baseline > baseline && other.columns[0] === own);
  // Below an odd number of names, that of all stands right below the one in the middle.
  if (above && areAligned(above.last, last) && !(isAlone && isUnitOfColumns(text[0]))) return undefined;
  const [from, to] = [(beside[index - 1]?.columns[1] ?? 0) + 1, beside[index + 1]?.columns[0] ?? columns.length];
  const step = (columns[columns.length - 1][1] - columns[0][0]) / columns.length;
  const offOf = (first: number, final: number) =>
    Math.abs((columns[first][0] + columns[final][1]) / 2 - middleOf(last));
  // Alone on its line, it may be that of all columns with numbers.
  const all = columns.length - 1;
  const areNamed = columns.every((_, column) => column === 0 || isNamed(column));
  if (isAlone && areNamed && offOf(1, all) < OFF_CENTRE_OF_ALL * step) return [1, all];
  let best: Span | undefined;
  let offset = 0.25 * step;
  const isUnit = isUnitOfColumns(text[0]);
  for (let first = own; first >= from && isNamed(first); first--) {
    for (let final = end; final < to && isNamed(final); final++) {
      const off = offOf(first, final);
      // A unit is that of all the columns that it can belong to.
      const isWider = isUnit && best && final - first > best[1] - best[0] && off < 0.25 * step;
      if (final === first || (off >= offset && !isWider)) continue;
      best = [first, final];
      offset = off;
    }
  }
  return best;
}

/** Of the distance between two columns; one column more or less would lie half of it off. */
const OFF_CENTRE_OF_GROUP = 0.4;
/** The same, for one that stands nearer to the middle of a single name. */
const OFF_CENTRE_BESIDE_NAME = 0.25;

/**
 * The columns of units that share all columns of numbers between them, each in the middle below the names of its own: as
 * "1 000" below five years, and "%" below the change. Below years any text can be one: no year goes on in a next line.
 * `lines` are those above the units.
 */
export function columnsOfUnits(
  texts: readonly Atom[],
  lines: readonly { atoms: readonly Atom[] }[],
  columns: readonly Column[],
): Span[] | undefined {
  // The name of the rows can stand on the same line.
  const hasName = texts.length > 1 && headedColumns(texts[0], columns)[1] === 0;
  const units = hasName ? texts.slice(1) : texts;
  const canBeUnits = units.length === 1 ? isUnitOfAll(units[0].text) : areUnits(units);
  if (!canBeUnits && (units.length < 2 || !units.every(({ text }) => /^[\p{Lu}\d$€£]/u.test(text)))) return undefined;
  const names = columns.map((_, column) =>
    lines.flatMap(({ atoms }) => atoms).findLast((atom) => headedColumns(atom, columns).every((at) => at === column)),
  );
  const start = Math.max(1, names.lastIndexOf(undefined) + 1);
  if (columns.length - start <= units.length) return undefined;
  if (!canBeUnits && !names.slice(start).every((name) => name && isYear(name))) return undefined;
  const middles = names.map((name) => (name ? middleOf(name) : 0));
  const step = (middles[columns.length - 1] - middles[start]) / (columns.length - 1 - start);
  // For every column the best way to end before it with the units so far.
  let ways = new Map<number, { cost: number; spans: Span[] }>([[start, { cost: 0, spans: [] }]]);
  for (const unit of units) {
    const offOf = (middle: number) => Math.abs(middle - middleOf(unit)) / step;
    const reach = Math.min(OFF_CENTRE_OF_GROUP, OFF_CENTRE_BESIDE_NAME + Math.min(...middles.slice(start).map(offOf)));
    const longer: typeof ways = new Map();
    for (const [first, way] of ways) {
      for (let last = first; last < columns.length; last++) {
        const off = offOf((middles[first] + middles[last]) / 2);
        const cost = way.cost + off ** 2;
        if (off > reach || (longer.get(last + 1)?.cost ?? Number.POSITIVE_INFINITY) <= cost) continue;
        longer.set(last + 1, { cost, spans: [...way.spans, [first, last]] });
      }
    }
    ways = longer;
  }
  const spans = ways.get(columns.length)?.spans;
  return spans && hasName ? [[0, 0], ...spans] : spans;
}
