/** The names above the columns of a table: texts over several lines, and headings over several columns. */

import { median } from '../../../formats/arithmetic.ts';
import { wholeLines } from '../../../pdf/text/tables/ruled-tables.ts';
import type { Barriers } from '../../../pdf/text/tables/rulings.ts';
import type { MergedCell } from '../flow-text.ts';
import { countNames } from './details.ts';
import {
  type Atom,
  areNumberedNames,
  type Column,
  columnsUnder,
  cutAtColumns,
  isAligned,
  isNumeric,
  middleOf,
  WIDER_THAN_BLANK,
  YEAR,
} from './table-columns.ts';
import {
  areNamesRare,
  beginsAnew,
  hadNoRoom,
  isAmongNumbers,
  isBand,
  isDivided,
  type TableLine,
} from './table-rows.ts';

/** In text sizes. */
const WIDEST_PITCH = 1.6;
/** Taller headers are none. */
const MOST_LINES = 8;

/** As in "($1,000)": what the numbers below are counted in. */
const THOUSANDS = /^\([$€£]?1[,. ]?000(?:[,. ]?000)?\)$/;
/** As in "(n =" with "1,204)" on the next line. */
const REST_OF_BRACKETS = /^[^(]*\)$/;

/** Years name columns more often than they fill them. */
export const isNumber = ({ text }: { text: string }) =>
  isNumeric(text) &&
  !text.split(' ').every((word) => YEAR.test(word)) &&
  !THOUSANDS.test(text) &&
  !REST_OF_BRACKETS.test(text);

/** Of the narrower one; a heading may reach this far into the column beside its own. */
const LARGEST_REACH = 0.3;

/** The columns that a heading stands over, without those that it only touches. */
function headedColumns(atom: Atom, columns: readonly Column[]): [first: number, last: number] {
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

/** As in "1 000" and "1.000 €" above several columns: what their numbers are counted in. */
const SCALE = /^[$€£]?1[,. ]?000(?:[,. ]?000)?(?: ?\p{L}+| ?[$€£])?$/u;

export const isScale = (text: string): boolean => SCALE.test(text);

/** Whether a row says below the names of several columns what they are counted in. */
export function areScales(texts: readonly { text: string }[]): boolean {
  const numbers = texts.filter(isNumber);
  return numbers.length > 1 && numbers.every(({ text }) => isScale(text));
}

const FEWEST_COUNTED = 3;

/** Columns are counted, or named by classes, months and the like. */
function areCounted(atoms: readonly Atom[]): boolean {
  const numbers = atoms.flatMap(({ text }) => /^\(?(\d{1,2})\)?$/.exec(text)?.[1] ?? []).map(Number);
  const steps = numbers.slice(1).map((number, index) => number - numbers[index]);
  return numbers.length >= FEWEST_COUNTED && steps.every((step) => step === 1);
}

/** As in "5–14", "15–24": classes of ages or sizes, each of which begins where the one before ended. */
function areClasses(atoms: readonly Atom[]): boolean {
  const classes = atoms.flatMap(({ text }) => {
    const [, from, to] = /^(\d[\d.,]*) ?[-–—] ?(\d[\d.,]*)$/.exec(text) ?? [];
    return to ? [[from, to].map((limit) => Number(limit.replace(/[.,]/g, '')))] : [];
  });
  const goesOn = ([from]: number[], index: number) => [0, 1].includes(from - classes[index][1]);
  return classes.length > 1 && classes.slice(1).every(goesOn);
}

/** Also a number with a remark, as in "1.00 (reference)". */
const isValue = (atom: Atom) => isNumber(atom) || /^[\d.,]+ \(/.test(atom.text);

/** As in "1.335,60": a row that is named by long texts may hold a single number. */
const AMOUNT = /^[-+−–(]?(?:\d{1,3}(?:[.,' ]\d{3})+|\d+)[.,]\d\d\)?[-+]?(?: ?(?:€|EUR))?$/;

const LONGEST_PLACEHOLDER = 4;
/** Directly below the names of all columns. */
const FEWEST_NAMED_VALUES = 3;

function holdsData(
  { atoms }: TableLine,
  above: TableLine | undefined,
  below: readonly TableLine[],
  columns: readonly Column[],
): boolean {
  const others = atoms.filter((atom) => headedColumns(atom, columns)[0] > 0);
  if (others.some(({ text }) => AMOUNT.test(text))) return true;
  if (!others.some(isValue) || areCounted(others) || areClasses(others) || areScales(others)) return false;
  // As in "Number" and "1 000 EUR", without the name of a row before them.
  const isUnnamed = others.length === atoms.length && atoms.length > 1;
  if (isUnnamed && above && others.filter(isNumber).every(({ text }) => isScale(text))) return false;
  const areNamed = above?.atoms.length === columns.length && !above.atoms.some(isValue);
  // The first row of a table of texts can hold a single number, above others of its column.
  const isOfNumbers = ({ left, right }: Atom) => {
    const texts = below.flatMap((line) => line.atoms.filter((atom) => atom.left < right && atom.right > left));
    return texts.length >= FEWEST_NAMED_VALUES && texts.every(isValue);
  };
  if (areNamed && atoms.length === columns.length && others.some((atom) => isValue(atom) && isOfNumbers(atom))) {
    return true;
  }
  if (areNamed && others.filter(isValue).length >= FEWEST_NAMED_VALUES) return true;
  // What stands again below it is no name, but says that a number is missing: "ND".
  const isRepeated = ({ text, left, right }: Atom) =>
    text.length <= LONGEST_PLACEHOLDER &&
    below.some((line) => line.atoms.some((atom) => atom.text === text && atom.left < right && atom.right > left));
  return others.filter((atom) => isValue(atom) || isRepeated(atom)).length >= 0.5 * others.length;
}

/** In distances of the lines of one text. */
const ROOM_ABOVE_ROWS = 1.1;

const FEWEST_CODES = 3;

/** The first of the rows that all begin with the number of an account, a place or the like; their values may be missing. */
function findCodes(lines: readonly TableLine[], columns: readonly Column[]): number {
  const isCoded = ({ atoms: [first] }: TableLine) => headedColumns(first, columns)[1] === 0 && isNumber(first);
  const start = lines.findLastIndex((line) => !isCoded(line)) + 1;
  return start > 0 && lines.length - start >= FEWEST_CODES ? start : lines.length;
}

/** The first row can begin above its numbers, with the first lines of texts that end beside these. */
function beginningOfRow(lines: readonly TableLine[], end: number, columns: readonly Column[]): number {
  const inColumn = ({ atoms }: TableLine, column: number) =>
    atoms.find((atom) => headedColumns(atom, columns)[0] === column);
  const isOfTexts = (column: number) => {
    const texts = lines.slice(end).flatMap((line) => inColumn(line, column)?.text ?? []);
    return texts.filter((text) => /\p{L}{2}/u.test(text)).length >= 0.5 * texts.length;
  };
  const goesOnBelow = (line: TableLine, below: TableLine) =>
    line.atoms.length < columns.length &&
    line.atoms.every((atom) => {
      const [column, last] = headedColumns(atom, columns);
      const next = inColumn(below, column);
      const isSame = column === last && next && isAligned(atom, [next.left, next.right]);
      return isSame && hadNoRoom(atom, next, columns[column]) && isOfTexts(column);
    });
  let start = end;
  while (start > 1 && lines[start] && goesOnBelow(lines[start - 1], lines[start])) start--;
  if (start === end) return end;
  const [above, first, next] = lines.slice(start - 1);
  return above.baseline - first.baseline > ROOM_ABOVE_ROWS * (first.baseline - next.baseline) ? start : end;
}

const FEWEST_ROWS_OF_WORDS = 2;

/**
 * The names of all columns among the lines above the first numbers, where every line below them begins with a name of its
 * own: these are rows of words or letters, as of a rota, above their totals.
 */
function findRowsOfWords(lines: readonly TableLine[], columns: readonly Column[]): number {
  const names = lines.findIndex(({ atoms }) => atoms.length === columns.length && !atoms.some(isValue));
  const below = lines.slice(names + 1);
  const isRow = ({ atoms: [first, ...others] }: TableLine) =>
    others.length > 0 && /^[\p{Lu}\d]/u.test(first.text) && headedColumns(first, columns)[1] === 0;
  return names >= 0 && below.length >= FEWEST_ROWS_OF_WORDS && below.every(isRow) ? names + 1 : lines.length;
}

/** How many lines stand above the first with numbers; 0 for a table without numbers. */
export function countHeaderLines(lines: readonly TableLine[], columns: readonly Column[]): number {
  let count = Math.min(
    lines.findIndex((line, index) => holdsData(line, lines[index - 1], lines.slice(index + 1), columns)),
    findCodes(lines, columns),
  );
  if (count > 0) count = findRowsOfWords(lines.slice(0, count), columns);
  // A single text at the left is the heading of the rows below it.
  const isSubheading = ({ atoms }: TableLine) => atoms.length === 1 && headedColumns(atoms[0], columns)[0] === 0;
  // So is one in the middle, where other lines name all columns.
  const isNamed = (column: number) =>
    lines.slice(0, count - 1).some(({ atoms }) => atoms.some((atom) => headedColumns(atom, columns).includes(column)));
  const isAmong = (line: TableLine, index: number) => isAmongNumbers(line, lines[index + 1], columns);
  const isBelowNames = (line: TableLine) =>
    (isBand(line, undefined, columns) ||
      (isAmong(line, count - 1) && lines.slice(count).some((_, at) => isAmong(lines[count + at], count + at)))) &&
    columns.every((_, column) => column === 0 || isNamed(column));
  // Or one where the rows have their texts, below the name of these.
  const isBelowName = ({ atoms: [atom, ...others] }: TableLine, above: TableLine) => {
    const [column, end] = headedColumns(atom, columns);
    const inColumn = ({ atoms }: TableLine) => atoms.find((other) => headedColumns(other, columns)[0] === column);
    const name = inColumn(above);
    const below = lines.slice(count);
    const texts = below.flatMap((line) => inColumn(line) ?? []);
    const isLikeIt = (other: TableLine) => other.atoms.length === 1 && inColumn(other) !== undefined;
    return (
      others.length === 0 &&
      column === end &&
      name !== undefined &&
      above.atoms.length >= columns.length - 1 &&
      texts.filter((text) => !isNumber(text) && Math.abs(text.left - atom.left) < 1).length > 0.5 * texts.length &&
      areNamesRare(below, columns) &&
      (beginsAnew(name, atom, columns[column]) || (/^\p{Lu}/u.test(atom.text) && below.some(isLikeIt)))
    );
  };
  const isNoName = (line: TableLine, above: TableLine) =>
    isSubheading(line) || isBelowNames(line) || isBelowName(line, above);
  while (count > 1 && isNoName(lines[count - 1], lines[count - 2])) count--;
  count = beginningOfRow(lines, count, columns);
  // The first full row in another face than the names above it holds values, though these are texts.
  const isBold = ({ atoms }: TableLine) => atoms.every(({ bold }) => bold);
  const isPlain = ({ atoms }: TableLine) => atoms.every(({ bold }) => !bold);
  const isFull = ({ atoms }: TableLine) => atoms.length === columns.length;
  const first = lines.findIndex((line) => !isBold(line));
  const isPlainAgain = lines.slice(first, count + 1).every(isPlain);
  if (first > 0 && first < count && isPlainAgain && lines.slice(first, count).every(isFull)) {
    count = first;
  }
  if (count > 1) count = countNames(lines.slice(0, count), lines.slice(count), columns);
  return count > MOST_LINES ? 0 : Math.max(0, count);
}

/**
 * Headings of neighbouring columns can stand as close as the words of one. They are several where each stands exactly
 * above its column, with more than a blank between them. Where nothing below names these, it is enough that one of them would have no heading, or that the
 * other lines keep them apart.
 */
function partHeadings(lines: readonly TableLine[], columns: readonly Column[], blank: number): TableLine[] {
  const named = new Set<number>();
  // As in "1,000 acres": in the middle of its columns, and its words begin and end elsewhere than they do.
  const isOneName = (atom: Atom, [first, last]: [number, number]) => {
    const off = middleOf(atom) - (columns[first][0] + columns[last][1]) / 2;
    const areBlanks = atom.words.every(
      ({ left }, index) => index === 0 || (left - atom.words[index - 1].right) / atom.size < WIDER_THAN_BLANK * blank,
    );
    const isOwn = (part: Atom, index: number) => isAligned(part, columns[first + index]);
    return Math.abs(off) < 0.5 * atom.size && areBlanks && !cutAtColumns(atom, columns).some(isOwn);
  };
  // As "Grade 4" and "Grade 8", each above a number and its error.
  const areGroups = ({ atoms }: TableLine) => {
    const wide = atoms.map((atom) => headedColumns(atom, columns)).filter(([first, last]) => last > first);
    const [first, ...others] = wide.map(([from, to]) => to - from);
    return others.length > 0 && others.every((width) => width === first);
  };
  const ownColumn = (atom: Atom) => {
    const [first, last] = headedColumns(atom, columns);
    return first === last ? first : undefined;
  };
  const parted = lines.toReversed().map((line) => {
    const others = lines.filter((other) => other !== line).map(({ atoms }) => new Set(atoms.map(ownColumn)));
    const isOfGroups = areGroups(line);
    const atoms = line.atoms.flatMap((atom) => {
      const [first, last] = headedColumns(atom, columns);
      const under = columns.flatMap((_, column) => (column >= first && column <= last ? column : []));
      const canBeOne = /^\d/.test(atom.text) || isOfGroups;
      if (first === last || atom.words.length < under.length || (isOfGroups && areNumberedNames(line.atoms)))
        return atom;
      const isInBrackets = /^\([^()]*\)$/.test(atom.text);
      if (isInBrackets || (canBeOne && isOneName(atom, [first, last]))) return atom;
      if (under.some((column) => named.has(column))) {
        const parts = cutAtColumns(atom, columns);
        const isOwn = (part: Atom, index: number) =>
          isAligned(part, columns[first + index]) &&
          (index === 0 || (part.left - parts[index - 1].right) / part.size > WIDER_THAN_BLANK * blank);
        return parts.every(isOwn) ? parts : atom;
      }
      const isBare = under.some((column) => !others.some((other) => other.has(column)));
      const areApart = others.some((other) => under.every((column) => other.has(column)));
      return isBare || areApart ? cutAtColumns(atom, columns) : atom;
    });
    for (const [first, last] of atoms.map((atom) => headedColumns(atom, columns))) {
      for (let column = first; column <= last; column++) named.add(column);
    }
    return { ...line, atoms };
  });
  return parted.reverse();
}

/** A text of the header, with all its lines. */
interface Heading {
  text: string[];
  /** Its last line. */
  last: Atom;
  baseline: number;
  columns: [first: number, last: number];
}

const overlap = (a: Atom, b: Atom) => Math.min(a.right, b.right) - Math.max(a.left, b.left);

/**
 * Whether the texts of a line share all columns below between them, each in the middle of several. Else a text directly
 * above another is its first line.
 */
function areOverGroups({ atoms, baseline }: TableLine, below: TableLine, columns: readonly Column[]): boolean {
  const named = new Set(below.atoms.map((atom) => headedColumns(atom, columns)[0]));
  const headings = atoms
    .map((atom) => ({ text: [atom.text], last: atom, baseline, columns: headedColumns(atom, columns) }))
    .filter((heading) => heading.columns[1] > 0 || named.has(0));
  if (headings.length < 2 || !headings.every((heading) => named.has(heading.columns[0]))) return false;
  const spans = columnsOver(headings, (column) => named.has(column), columns, undefined);
  // Columns at the left can have a name of their own beside those of the groups.
  const covered = spans.reduce((sum, [first, last]) => sum + last - first + 1, 0);
  const isCentred = ([first, last]: Span, index: number) =>
    last > first &&
    Math.abs((columns[first][0] + columns[last][1]) / 2 - middleOf(headings[index].last)) <
      0.3 * headings[index].last.size;
  return covered === columns.length - Math.max(1, spans[0][0]) && spans.every(isCentred);
}

/** In text sizes. */
const LINE_TOLERANCE = 0.4;

/** The lines of one text begin, end or have their middle below each other. */
const areAligned = (a: Atom, b: Atom) =>
  [a.left - b.left, a.right - b.right, middleOf(a) - middleOf(b)].some(
    (distance) => Math.abs(distance) < LINE_TOLERANCE * b.size,
  );

/** As in "(1) (2) (3)", a row of its own below the names. */
const areColumnNumbers = (atoms: readonly Atom[]) =>
  areCounted(atoms) && atoms.every(({ text }) => /^\(\d+\)$/.test(text));

/** Whether a text stands in the middle below several names, as the unit of their columns; so does what is beside it. */
const isBelowSeveral = (atoms: readonly Atom[], headings: readonly Heading[]) =>
  atoms.some((atom) => {
    const above = headings.filter(({ last }) => overlap(last, atom) > 0.3 * atom.size);
    const [first, last] = [above[0]?.last, above.at(-1)?.last];
    return above.length > 1 && Math.abs((first!.left + last!.right) / 2 - middleOf(atom)) < atom.size;
  });

/** In text sizes; lines of one text stand nearer. */
const NARROWEST_ROW_PITCH = 1.35;

/** Whether two lines that name all columns are as far apart as the rows below them: then they are two rows as well. */
function areFullRows(upper: TableLine, line: TableLine, body: readonly TableLine[], columns: readonly Column[]) {
  if ([upper, line].some(({ atoms }) => atoms.length !== columns.length)) return false;
  const pitches = body.slice(1).map(({ baseline }, index) => body[index].baseline - baseline);
  const pitch = upper.baseline - line.baseline;
  return pitch > NARROWEST_ROW_PITCH * line.size && pitch > (median(pitches) ?? pitch) - 0.1 * line.size;
}

function findHeadings(
  lines: readonly TableLine[],
  body: readonly TableLine[],
  columns: readonly Column[],
  rulings?: Barriers,
): Heading[] {
  const open: Heading[] = [];
  const found: Heading[] = [];
  for (const [index, line] of lines.entries()) {
    const { atoms, baseline } = line;
    const upper = lines[index - 1];
    const isBelowGroups = upper && areOverGroups(upper, line, columns);
    const isGroup = (atom: Atom) => {
      const below = atoms.filter((other) => overlap(atom, other) > 0);
      return headedColumns(atom, columns)[1] > 0 && below.length > 0 && !below.some((other) => areAligned(atom, other));
    };
    const holdsGroup = upper?.atoms.some(isGroup);
    // Below a group, "Number" and the like name single columns, and so they do beside it.
    const isOwn = ({ text }: Atom) => holdsGroup && atoms.filter((other) => other.text === text).length > 1;
    const isOwnRow =
      areColumnNumbers(atoms) ||
      isBelowSeveral(atoms, open) ||
      (upper !== undefined && areFullRows(upper, line, body, columns));
    for (const atom of atoms) {
      const under = headedColumns(atom, columns);
      const above = open.filter(({ last }) => overlap(last, atom) > 0);
      const [heading] = above;
      const goesOn =
        above.length === 1 &&
        !isBelowGroups &&
        !isOwnRow &&
        !isOwn(atom) &&
        areAligned(heading.last, atom) &&
        (heading.baseline - baseline) / atom.size < WIDEST_PITCH &&
        Math.abs(heading.last.size - atom.size) < 0.1 * atom.size &&
        atoms.filter((other) => overlap(heading.last, other) > 0).length === 1 &&
        !isDivided(heading.baseline, baseline, [atom.left, atom.right], rulings);
      for (const other of above) open.splice(open.indexOf(other), 1);
      if (goesOn) {
        heading.text.push(atom.text);
        heading.last = atom;
        heading.baseline = baseline;
        heading.columns = [Math.min(heading.columns[0], under[0]), Math.max(heading.columns[1], under[1])];
        open.push(heading);
      } else {
        const next: Heading = { text: [atom.text], last: atom, baseline, columns: under };
        found.push(next);
        open.push(next);
      }
    }
  }
  return found;
}

/** A line below a single heading, which shows the columns that it stands over. */
function ruledColumns(
  { last, baseline }: Heading,
  beside: readonly Heading[],
  columns: readonly Column[],
  rulings: Barriers | undefined,
) {
  const extent = columns.at(-1)![1] - columns[0][0];
  const near = rulings?.horizontal.filter(({ at }) => at < baseline && at > baseline - last.size) ?? [];
  const line = wholeLines(near).find(
    ({ from, to }) => from < last.left + 2 && to > last.right - 2 && to - from < 0.95 * extent,
  );
  if (!line || beside.some(({ last: other }) => other !== last && other.left > line.from && other.right < line.to))
    return undefined;
  const isOver = ([left, right]: Column) => (left + right) / 2 > line.from && (left + right) / 2 < line.to;
  const first = columns.findIndex(isOver);
  return first < 0 ? undefined : ([first, columns.findLastIndex(isOver)] as const);
}

type Span = readonly [first: number, last: number];

/** Of the distance between two columns; a heading this far from the middle of one more column still takes it in. */
const OFF_CENTRE = 0.15;

/**
 * The columns that the headings on one line stand over. They may be shorter than these are wide: then they stand in the
 * middle of theirs, and leave as few as possible without a heading. `isNamed` tells the columns that have a heading of
 * their own below.
 */
function columnsOver(
  headings: readonly Heading[],
  isNamed: (column: number) => boolean,
  columns: readonly Column[],
  rulings: Barriers | undefined,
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
  const costOf = ({ last }: Heading, first: number, end: number) => {
    const offset = areLeft ? 0 : middleOf(last) - (columns[first][0] + columns[end][1]) / 2;
    return (offset / step) ** 2 - OFF_CENTRE ** 2 * (end - first);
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
      if (ruled) add(Math.min(own, Math.max(start, ruled[0])), Math.max(end, Math.min(next - 1, ruled[1])), 0);
      else if (!isOpen(heading)) add(own, end, 0);
      else {
        for (let first = own; first === own || (first >= Math.max(1, start) && isNamed(first)); first--) {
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

/**
 * The columns of headings above names that repeat, as "Number" and "%" below each of several years: however wide these
 * columns are, one heading belongs to each repetition. `names` are those below, by column.
 */
function columnsOverRepeated(headings: readonly Heading[], names: readonly (string | undefined)[]): Span[] | undefined {
  const open = headings.filter(({ columns: [first] }) => names[first] !== undefined);
  for (let width = 2; open.length > 1 && width * open.length <= names.length; width++) {
    for (let start = 0; start + width * open.length <= names.length; start++) {
      const own = names.slice(start, start + width * open.length);
      const isRepeated = own.every((name, index) => name !== undefined && name === own[index % width]);
      const isAbove = ({ columns: [first, last] }: Heading, index: number) =>
        last >= start + index * width && first < start + (index + 1) * width;
      if (!isRepeated || new Set(own).size < width || !open.every(isAbove)) continue;
      return headings.map((heading) => {
        const index = open.indexOf(heading);
        return index < 0 ? heading.columns : [start + index * width, start + (index + 1) * width - 1];
      });
    }
  }
  return undefined;
}

/**
 * The columns without the headings over several of them, which can reach into the gaps: as wide as what stands below the
 * header, and as the lowest heading of each.
 */
function ownColumns(header: readonly TableLine[], body: readonly TableLine[], columns: readonly Column[]): Column[] {
  const widen = (column: Column | undefined, { left, right }: Atom): Column =>
    column ? [Math.min(column[0], left), Math.max(column[1], right)] : [left, right];
  const own: (Column | undefined)[] = columns.map(() => undefined);
  const add = (atoms: readonly Atom[], isTaken: (column: number) => boolean) => {
    for (const atom of atoms) {
      const [first, last] = columnsUnder(atom, columns);
      if (first === last && !isTaken(first)) own[first] = widen(own[first], atom);
    }
  };
  for (const { atoms } of body) if (atoms.length > 1) add(atoms, () => false);
  const named = new Set<number>();
  for (const { atoms } of header.toReversed()) {
    add(atoms, (column) => named.has(column));
    for (const atom of atoms) named.add(columnsUnder(atom, columns)[0]);
  }
  return own.map((column, index) => column ?? columns[index]);
}

/** The line with most names, and those at its sides on other lines. */
function fullestNames(header: readonly TableLine[]): readonly Atom[] {
  const most = Math.max(...header.map(({ atoms }) => atoms.length));
  const names = header.findLast(({ atoms }) => atoms.length === most)?.atoms ?? [];
  const [first, last] = [names[0], names[names.length - 1]];
  const beside = header.flatMap(({ atoms }) =>
    atoms.filter(({ left, right }) => right < first.left || left > last.right),
  );
  // Of a name with several lines only the first.
  const isFirst = (atom: Atom, index: number) => !beside.slice(0, index).some((other) => overlap(other, atom) > 0);
  return [...names, ...beside.filter(isFirst)].sort((a, b) => a.left - b.left);
}

/**
 * Names at the left or in the middle of their columns can stand nearer to the numbers at the right of the column before.
 * Where there are as many names as columns, each belongs to its own.
 */
function withNames(header: readonly TableLine[], columns: readonly Column[]): readonly Column[] {
  const names = fullestNames(header);
  const own = new Set(names.map((name) => columnsUnder(name, columns)[0]));
  if (names.length !== columns.length || own.size === columns.length) return columns;
  // A text without room can end a little behind the next name.
  return columns.map(([left, right], index): Column => {
    const [name, next] = names.slice(index);
    return [Math.min(left, name.left), Math.min(Math.max(right, name.right), next?.left ?? Number.POSITIVE_INFINITY)];
  });
}

/**
 * The columns of a text that stands in the middle below the names of several, as their unit, and below none of these.
 * `heights` tells which columns have a text further down.
 */
function columnsBelowNames(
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
  const above = headings.findLast((other) => other.baseline > baseline && other.columns[0] === own);
  if (above && areAligned(above.last, last)) return undefined;
  const [from, to] = [(beside[index - 1]?.columns[1] ?? 0) + 1, beside[index + 1]?.columns[0] ?? columns.length];
  let best: Span | undefined;
  let offset = 0.25 * ((columns[columns.length - 1][1] - columns[0][0]) / columns.length);
  for (let first = own; first >= from && isNamed(first); first--) {
    for (let final = end; final < to && isNamed(final); final++) {
      const off = Math.abs((columns[first][0] + columns[final][1]) / 2 - middleOf(last));
      if (final === first || off >= offset) continue;
      best = [first, final];
      offset = off;
    }
  }
  return best;
}

export interface Header {
  /** From top to bottom, each with the lines of its texts by column. */
  rows: string[][][];
  merged: MergedCell[];
}

export function readHeader(
  allLines: readonly TableLine[],
  body: readonly TableLine[],
  allColumns: readonly Column[],
  rulings: Barriers | undefined,
  blank: number,
): Header {
  const columns = withNames(allLines, ownColumns(allLines, body, allColumns));
  const lines = partHeadings(allLines, columns, blank);
  // From the bottom: what has nothing below it stands directly above the columns.
  const heights = columns.map(() => 0);
  const headings = findHeadings(lines, body, columns, rulings);
  const placed: { text: string[]; height: number; first: number; last: number }[] = [];
  for (const { baseline } of lines.toReversed()) {
    const beside = headings
      .filter((heading) => heading.baseline === baseline)
      .sort((a, b) => a.last.left - b.last.left);
    const names = heights.map(
      (height, column) =>
        placed.find((other) => other.first === column && other.last === column && other.height === height - 1)?.text[0],
    );
    const usual = columnsOver(beside, (column) => heights[column] > 0, columns, rulings);
    const widths = new Set(usual.flatMap(([first, last]) => (names[first] === undefined ? [] : last - first)));
    const spans = (widths.size > 1 && columnsOverRepeated(beside, names)) || usual;
    const found = spans.map((span, index) => {
      const [first, last] = columnsBelowNames(beside, index, headings, span, heights, columns) ?? span;
      return { text: beside[index].text, height: Math.max(...heights.slice(first, last + 1)), first, last };
    });
    for (const { height, first, last } of found) heights.fill(height + 1, first, last + 1);
    placed.push(...found);
  }
  const count = Math.max(0, ...heights);
  const rows = Array.from({ length: count }, () => columns.map((): string[] => []));
  const merged: MergedCell[] = [];
  for (const { text, height, first, last } of placed) {
    // The highest heading of its columns reaches up to the top.
    const isTop = heights.slice(first, last + 1).every((top) => top === height + 1);
    const row = isTop ? 0 : count - 1 - height;
    rows[row][first].push(...text);
    const cell = { row, column: first, rows: count - height - row, columns: last - first + 1 };
    if (cell.rows > 1 || cell.columns > 1) merged.push(cell);
  }
  return { rows, merged };
}
