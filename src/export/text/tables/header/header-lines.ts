/** Which lines at the top of a table are its header. */

import { sharedWidth } from '../../../../pdf/text/placed-lines.ts';
import { beginsItem } from '../cells/item-number.ts';
import type { Atom } from '../cells/row-atoms.ts';
import {
  areNamesRare,
  beginsAnew,
  hadNoRoom,
  isAmongNumbers,
  isBand,
  NEARER_THAN_ROWS,
  OPEN_END,
  type TableLine,
  WIDEST_PITCH,
} from '../rows/table-rows.ts';
import { type Column, isAligned, middleOf } from '../table-columns.ts';
import { countNames } from './details.ts';
import { nameDoseTimes } from './dose-times.ts';
import { headedColumns, type Span } from './headed-columns.ts';
import {
  APPLIES,
  areClasses,
  areCounted,
  areScales,
  isDate,
  isNumber,
  isScale,
  isValue,
  nameCountedGroups,
} from './names-or-values.ts';
import { isUnitOfColumns } from './units.ts';

/** Taller headers are none. */
const MOST_LINES = 8;

/** As in "1.335,60": a row that is named by long texts may hold a single number. */
const AMOUNT = /^[-+−–(]?(?:\d{1,3}(?:[.,' ]\d{3})+|\d+)[.,]\d\d\)?[-+]?(?: ?(?:€|EUR))?$/;

/** As the price and the amount of an item. */
const MOST_AMOUNTS = 2;

const LONGEST_PLACEHOLDER = 4;
/** Directly below the names of all columns. */
const FEWEST_NAMED_VALUES = 3;

/** The first line of the name of a class, as in "18 bis" above "64". */
const OPEN_CLASS = /\d (?:bis|bis unter|und|to|to under|and|or)$/i;

/** Whether a line goes on with names of classes that break off in the one above. */
const endsClasses = ({ atoms, baseline, size }: TableLine, above: TableLine | undefined) =>
  above !== undefined &&
  above.baseline - baseline < WIDEST_PITCH * size &&
  atoms.some((atom) => above.atoms.some((other) => sharedWidth(other, atom) > 0 && OPEN_CLASS.test(other.text)));

/** The first line with such a sign below the names of all columns; rows without one can stand between them. */
function findChecks(lines: readonly TableLine[], columns: readonly Column[]): number {
  const holdsSign = ({ atoms }: TableLine) => atoms.slice(1).some(({ text }) => APPLIES.test(text));
  const names = lines.findIndex(({ atoms }) => atoms.length === columns.length);
  if (lines.length > 0 && holdsSign(lines[0])) return lines.length;
  const start = lines.findIndex((line, index) => names >= 0 && index > names && holdsSign(line));
  return start < 0 ? lines.length : start;
}

const FEWEST_QUANTITIES = 3;

/** As in "1", "10" and "50" above prices: whole numbers that rise from column to column, and only amounts below them. */
function areQuantities(atoms: readonly Atom[], [next]: readonly TableLine[], columns: readonly Column[]): boolean {
  const numbers = atoms.filter(isValue);
  const values = numbers.map(({ text }) => (/^\d+$/.test(text) ? Number(text) : Number.NaN));
  const columnOf = (atom: Atom) => headedColumns(atom, columns)[0];
  const isAmountBelow = (atom: Atom) =>
    next?.atoms.some((other) => columnOf(other) === columnOf(atom) && /^\d[\d.]*[,.]\d\d$/.test(other.text));
  return (
    values.length >= FEWEST_QUANTITIES &&
    values.every((value, index) => index === 0 || value > values[index - 1]) &&
    numbers.every(isAmountBelow)
  );
}

/** As in "6,8 kW" and "230 V / 50 Hz"; "18 bis 25" names a class. */
const MEASURED = /^[<>≤≥±~]? ?\d[\d.,]* ?(?!(?:bis|und|to|and|or)\b)[\p{L}%‰°µ][^\s\d]{0,7}(?: |$)/u;

/** Whether a line below the names of all columns fills these with measured values, which have their units beside them. */
const areMeasured = (
  { atoms: [name, ...others] }: TableLine,
  above: TableLine | undefined,
  columns: readonly Column[],
) =>
  above?.atoms.length === columns.length &&
  others.length === columns.length - 1 &&
  others.length > 1 &&
  /\p{L}/u.test(name.text) &&
  others.every(({ text }) => MEASURED.test(text)) &&
  !above.atoms.some(({ text }) => MEASURED.test(text));

/** In points. */
const SAME_PLACE = 0.2;

/** As "1 000 EUR" below all years, beside the name of the rows; an amount would end where those below it do. */
function isScaleBesideName(
  { atoms: [name, scale, ...others] }: TableLine,
  above: TableLine,
  below: readonly TableLine[],
  columns: readonly Column[],
): boolean {
  const columnOf = (atom: Atom) => headedColumns(atom, columns)[0];
  const isAbove = (atom: Atom) => columnOf(atom) === columnOf(scale) && Math.abs(atom.right - scale.right) < SAME_PLACE;
  return (
    others.length === 0 &&
    scale !== undefined &&
    isScale(scale.text) &&
    columnOf(name) === 0 &&
    above.atoms.length === columns.length - 1 &&
    above.atoms.length > 2 &&
    !above.atoms.some((atom) => columnOf(atom) === 0) &&
    !below.some(({ atoms }) => atoms.some(isAbove))
  );
}

function holdsData(
  line: TableLine,
  above: TableLine | undefined,
  below: readonly TableLine[],
  columns: readonly Column[],
): boolean {
  const { atoms } = line;
  const others = atoms.filter((atom) => headedColumns(atom, columns)[0] > 0);
  if (others.some(({ text }) => AMOUNT.test(text))) return true;
  if (endsClasses(line, above)) return false;
  if (areMeasured(line, above, columns)) return true;
  // As in "31.12.2022" above amounts.
  const namesAmounts = (atom: Atom) => {
    const next = below.find((line) => line.atoms.some((other) => sharedWidth(other, atom) > 0));
    return isDate(atom) && next?.atoms.some((other) => sharedWidth(other, atom) > 0 && AMOUNT.test(other.text));
  };
  if (others.some(isDate) && others.filter(isValue).every(namesAmounts)) return false;
  if (areQuantities(others, below, columns) || nameCountedGroups(others, below[0])) return false;
  if (!others.some(isValue) || areCounted(others) || areClasses(others) || areScales(others)) return false;
  // As in "Number" and "1 000 EUR", without the name of a row before them.
  const isUnnamed = others.length === atoms.length;
  if (isUnnamed && above && others.filter(isNumber).every(({ text }) => isScale(text))) return false;
  if (above && isScaleBesideName(line, above, below, columns)) return false;
  const areNamed = above?.atoms.length === columns.length && !above.atoms.some(isValue);
  // The first row of a table of texts can hold a single number, above others of its column.
  const isOfNumbers = ({ left, right }: Atom) => {
    const texts = below.flatMap((line) => line.atoms.filter((atom) => atom.left < right && atom.right > left));
    return texts.length >= FEWEST_NAMED_VALUES && texts.every(isValue);
  };
  // Its amounts can stand beside the last line of its text.
  const isBeginning = atoms.length >= columns.length - MOST_AMOUNTS && headedColumns(atoms[0], columns)[1] === 0;
  // In a rota, many cells of a row can be empty, but none of its names.
  const isNamed = [line, ...below].every(({ atoms: [name] }) => headedColumns(name, columns)[1] === 0);
  const isRow = atoms.length === columns.length || ((isBeginning || isNamed) && atoms.length > MOST_AMOUNTS);
  if (areNamed && isRow && others.some((atom) => isValue(atom) && isOfNumbers(atom))) return true;
  if (areNamed && others.filter(isValue).length >= FEWEST_NAMED_VALUES) return true;
  // What stands again below it is no name, but says that a number is missing: "ND".
  const isRepeated = ({ text, left, right }: Atom) =>
    text.length <= LONGEST_PLACEHOLDER &&
    below.some((line) => line.atoms.some((atom) => atom.text === text && atom.left < right && atom.right > left));
  return others.filter((atom) => isValue(atom) || isRepeated(atom)).length >= 0.5 * others.length;
}

/** In distances of the lines of one text. */
const ROOM_ABOVE_ROWS = 1.1;
const CLEAR_ROOM_ABOVE_ROWS = 1.2;
const FEWEST_CODES = 3;

/**
 * The first of the rows that all begin with the number of an account, a place or the like; their values may be missing,
 * and their texts can take several lines.
 */
function findCodes(lines: readonly TableLine[], columns: readonly Column[]): number {
  const isNamed = ({ atoms: [first] }: TableLine) => headedColumns(first, columns)[0] === 0;
  const isCoded = ({ atoms: [first] }: TableLine) =>
    headedColumns(first, columns)[1] === 0 && isNumber(first) && /\d/.test(first.text);
  const last = lines.findLastIndex((line) => isNamed(line) && !isCoded(line));
  const start = lines.findIndex((line, index) => index > last && isCoded(line));
  const [first, second] = lines.filter(isCoded).map(({ atoms }) => Number(atoms[0].text));
  // On a further page the rows go on without the names of the columns.
  if (start === 0 && second === first + 1 && first > 1) return 0;
  return start > 0 && lines.slice(start).filter(isCoded).length >= FEWEST_CODES ? start : lines.length;
}

const FEWEST_ENDS = 2;

/** Whether several rows have single texts of one column above their values, and the last of them has nothing below. */
function endWithValues(lines: readonly TableLine[], columns: readonly Column[]): boolean {
  const [column] = headedColumns(lines[0].atoms[0], columns);
  const isText = ({ atoms: [first, ...others] }: TableLine) =>
    others.length === 0 && headedColumns(first, columns)[0] === column;
  const holdsValues = ({ atoms }: TableLine) => atoms.length > 0.5 * columns.length && atoms.some(isValue);
  const ends = lines.filter((line, index) => index > 0 && isText(lines[index - 1]) && !isText(line));
  return (
    !isValue(lines[0].atoms[0]) &&
    ends.length >= FEWEST_ENDS &&
    ends.every(holdsValues) &&
    !isText(lines[lines.length - 1])
  );
}

/** The first row can begin above its numbers, with the first lines of texts that end beside these. */
function beginningOfRow(lines: readonly TableLine[], end: number, columns: readonly Column[]): number {
  const inColumn = ({ atoms }: TableLine, column: number) =>
    atoms.find((atom) => headedColumns(atom, columns)[0] === column);
  const isOfTexts = (column: number) => {
    const texts = lines.slice(end).flatMap((line) => inColumn(line, column)?.text ?? []);
    return texts.filter((text) => /\p{L}{2}/u.test(text)).length >= 0.5 * texts.length;
  };
  const goesOnBelow = (line: TableLine, below: TableLine, canBreakEarly: boolean) =>
    line.atoms.length < columns.length &&
    line.atoms.every((atom) => {
      const [column, last] = headedColumns(atom, columns);
      const next = inColumn(below, column);
      const isSame = column === last && next && isAligned(atom, [next.left, next.right]);
      return isSame && (canBreakEarly || hadNoRoom(atom, next, columns[column])) && isOfTexts(column);
    });
  const startOf = (canBreakEarly: boolean) => {
    let start = end;
    while (start > 1 && lines[start] && goesOnBelow(lines[start - 1], lines[start], canBreakEarly)) start--;
    return start;
  };
  const roomAbove = (start: number) => {
    const [above, first, next] = lines.slice(start - 1);
    return (above.baseline - first.baseline) / (first.baseline - next.baseline);
  };
  // People also begin a line where they like; then the room below the names of all columns tells.
  const early = startOf(true);
  const isBelowAll = early < end && lines[early - 1].atoms.length === columns.length;
  // So does that above the values of the further rows.
  const isClear = () => roomAbove(early) > CLEAR_ROOM_ABOVE_ROWS || endWithValues(lines.slice(early), columns);
  if (isBelowAll && !lines[early - 1].atoms.some(isValue) && isClear()) return early;
  const start = startOf(false);
  if (start === end) return end;
  const [above, first] = lines.slice(start - 1);
  // Below the names of all columns, a text of its own begins no name.
  const isOwn = (atom: Atom) => {
    const [column] = headedColumns(atom, columns);
    const name = inColumn(above, column);
    return name !== undefined && beginsAnew(name, atom, columns[column]);
  };
  const isBelowNames = start === 1 && above.atoms.length === columns.length && first.atoms.every(isOwn);
  return isBelowNames || roomAbove(start) > ROOM_ABOVE_ROWS ? start : end;
}

/** The first item below the names, whose amounts stand beside a later line of its text. */
function findItem(lines: readonly TableLine[], columns: readonly Column[]): number {
  const isBeginning = ({ atoms }: TableLine) =>
    beginsItem(atoms.map(({ text }) => text)) &&
    atoms.every((atom, index) => headedColumns(atom, columns)[0] === index) &&
    headedColumns(atoms[0], columns)[1] === 0;
  const start = lines.findIndex((line, index) => index > 0 && isBeginning(line));
  return start < 0 ? lines.length : start;
}

const FEWEST_ROWS_OF_WORDS = 2;

/**
 * The names of all columns among the lines above the first numbers, where every line below them begins with a name of its
 * own: these are rows of words or letters, as of a rota, above their totals.
 */
function findRowsOfWords(lines: readonly TableLine[], columns: readonly Column[]): number {
  // The rows themselves can be without a name for what they begin with.
  const namesAll = ({ atoms: [first, ...others] }: TableLine) =>
    others.length + 1 === columns.length ||
    (others.length + 2 === columns.length && headedColumns(first, columns)[0] === 1);
  const names = lines.findIndex((line) => namesAll(line) && !line.atoms.some(isValue));
  const below = lines.slice(names + 1);
  const isRow = ({ atoms: [first, ...others] }: TableLine) =>
    others.length > 0 && /^[\p{Lu}\d]/u.test(first.text) && headedColumns(first, columns)[1] === 0;
  // Between rows that fill all columns, a text can take several lines.
  const isRest = ({ atoms }: TableLine) =>
    atoms.every((atom) => headedColumns(atom, columns)[0] > 0) ||
    (atoms.length === 1 && /^\p{Ll}/u.test(atoms[0].text));
  const isFull = (line: TableLine) => isRow(line) && line.atoms.length === columns.length;
  const areRows =
    below.every(isRow) ||
    (below.length > 0 &&
      isFull(below[0]) &&
      below.filter(isFull).length >= FEWEST_ROWS_OF_WORDS &&
      below.every((line) => isRow(line) || isRest(line)));
  return names >= 0 && below.length >= FEWEST_ROWS_OF_WORDS && areRows ? names + 1 : lines.length;
}

/**
 * The header of a table of words that names groups of columns: each name of a group stands over several texts of the next
 * line, and together the two lines name all columns.
 */
function countGroupNames([groups, names, ...rows]: readonly TableLine[], columns: readonly Column[]): number {
  if (rows.length < 2 || columns.length < 4) return 0;
  // A short name can stand between the columns of its group.
  const spanOf = (atom: Atom): Span => {
    const [first, last] = headedColumns(atom, columns);
    const isOver = (from: number) =>
      from > 0 &&
      from + 1 < columns.length &&
      Math.abs((columns[from][0] + columns[from + 1][1]) / 2 - middleOf(atom)) < 0.4 * atom.size;
    const from = [first - 1, first].find(isOver);
    return first === last && from !== undefined ? [from, from + 1] : [first, last];
  };
  const [upper, lower] = [groups.atoms.map(spanOf), names.atoms.map((atom) => headedColumns(atom, columns))];
  const wide = upper.filter(([first, last]) => last > first);
  const isWithin = ([column]: Span) => wide.some(([first, last]) => column >= first && column <= last);
  const isNamed = (_: Column, column: number) =>
    lower.some(([first]) => first === column) || upper.some(([first, last]) => first === column && last === column);
  const areBelow = lower.every(isWithin) || (lower.length === columns.length && wide.length === upper.length);
  const isOne = lower.every(([first, last]) => first === last);
  return wide.length > 0 && wide.every(([first]) => first > 0) && areBelow && isOne && columns.every(isNamed) ? 2 : 0;
}

/**
 * Whether the first line with numbers only goes on with texts of the line above, as with "§§ 3–22": this one is a row then,
 * below others that name all columns.
 */
function endsFirstRow(lines: readonly TableLine[], count: number, columns: readonly Column[]): boolean {
  const [above, line] = [lines[count - 1], lines[count]];
  const isFull = ({ atoms }: TableLine) => atoms.length === columns.length;
  return (
    columns.length > 2 &&
    isFull(above) &&
    lines.slice(0, count - 1).some(isFull) &&
    line.atoms.every((atom) => {
      const [column, last] = headedColumns(atom, columns);
      const text = above.atoms[column];
      const isBelow = column > 0 && column === last && Math.abs(text.left - atom.left) < 1;
      return isBelow && / /.test(text.text) && hadNoRoom(text, atom, columns[column]);
    })
  );
}

/**
 * The first doses can be words, as "12 E" and "nach Plan". Units have no name before them, and a second line of names
 * stands nearer than the rows.
 */
function findDoses(lines: readonly TableLine[], columns: readonly Column[]): number {
  const names = lines.findIndex(({ atoms }) => nameDoseTimes(atoms.map(({ text }) => text)));
  const [line, next] = names < 0 ? [] : lines.slice(names + 1);
  const isRow = line?.atoms.length > 2 && headedColumns(line.atoms[0], columns)[0] === 0;
  const isNear = next && lines[names].baseline - line.baseline < NEARER_THAN_ROWS * (line.baseline - next.baseline);
  return isRow && !isNear ? names + 1 : lines.length;
}

/** How many lines stand above the first with numbers; 0 for a table without numbers, unless its columns are in groups. */
export function countHeaderLines(lines: readonly TableLine[], columns: readonly Column[]): number {
  const [data, checks] = [
    lines.findIndex((line, index) => holdsData(line, lines[index - 1], lines.slice(index + 1), columns)),
    findChecks(lines, columns),
  ];
  const isOfChecks = checks < lines.length && (data < 0 || checks < data);
  let count = Math.min(isOfChecks ? checks : data, findCodes(lines, columns), findDoses(lines, columns));
  if (count > 0) count = findRowsOfWords(lines.slice(0, count), columns);
  if (count > 0) count = findItem(lines.slice(0, count), columns);
  // A single text at the left is the heading of the rows below it, unless the name of the first column breaks off above.
  const isSubheading = ({ atoms: [atom, ...others], baseline }: TableLine) => {
    const inFirst = (other: Atom) => headedColumns(other, columns)[0] === 0;
    const above = lines.findLast((line) => line.baseline > baseline && line.atoms.some(inFirst));
    const isOpen = above && above.atoms.length > 1 && OPEN_END.test(above.atoms[0].text);
    const goesOn = isOpen && above.baseline - baseline < WIDEST_PITCH * atom.size;
    return others.length === 0 && inFirst(atom) && !goesOn && /[\p{L}\d]/u.test(atom.text);
  };
  // So is one in the middle, where other lines name all columns.
  const isNamed = (column: number) =>
    lines.slice(0, count - 1).some(({ atoms }) => atoms.some((atom) => headedColumns(atom, columns).includes(column)));
  const isAmong = (line: TableLine, index: number) => isAmongNumbers(line, lines[index + 1], columns);
  // Below the names it says what all columns are counted in, unless another one follows further down.
  const isUnit = ({ atoms }: TableLine) => {
    const texts = atoms.filter((atom) => headedColumns(atom, columns)[0] > 0);
    return texts.length === 1 && isUnitOfColumns(texts[0].text);
  };
  const isBelowNames = (line: TableLine) =>
    !(isUnit(line) && lines.findLast(isUnit) === line) &&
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
  // Or headings of the rows on both sides, as "A. Anlagevermögen" and "A. Eigenkapital" below the names of all columns.
  const isOfSides = ({ atoms, baseline }: TableLine, above: TableLine) => {
    const own = atoms.map((atom) => headedColumns(atom, columns));
    const below = lines.slice(count);
    const isOfTexts = (column: number) => {
      const texts = below.flatMap((line) => line.atoms.filter((atom) => headedColumns(atom, columns)[0] === column));
      return texts.length > 1 && texts.filter((text) => !isNumber(text)).length > 0.5 * texts.length;
    };
    const pitches = below.slice(1).map((line, index) => below[index].baseline - line.baseline);
    return (
      atoms.length > 1 &&
      own[0][0] === 0 &&
      own.slice(1).every(([column], index) => column > own[index][1] + 1) &&
      own[own.length - 1][1] < columns.length - 1 &&
      own.every(([first]) => isOfTexts(first)) &&
      columns.every((_, column) => isOfTexts(column) === own.some(([first]) => first === column)) &&
      atoms.every(({ text }) => /^[\p{Lu}\d]/u.test(text)) &&
      columns.every((_, column) => isNamed(column)) &&
      above.baseline - baseline > 0.9 * Math.min(...pitches.filter((pitch) => pitch > atoms[0].size))
    );
  };
  const isNoName = (line: TableLine, above: TableLine) =>
    isSubheading(line) || isOfSides(line, above) || isBelowNames(line) || isBelowName(line, above);
  while (count > 1 && isNoName(lines[count - 1], lines[count - 2])) count--;
  if (count > 1 && endsFirstRow(lines, count, columns)) count--;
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
  if (count < 0) return countGroupNames(lines, columns);
  return count > MOST_LINES ? 0 : count;
}
