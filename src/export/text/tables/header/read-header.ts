/** The names above the columns of a table as cells: texts over several lines, and headings over several columns. */

import { sharedWidth } from '../../../../pdf/text/placed-lines.ts';
import type { Barriers } from '../../../../pdf/text/tables/rulings.ts';
import type { MergedCell } from '../../flow-text.ts';
import type { Atom } from '../cells/row-atoms.ts';
import type { TableLine } from '../rows/table-rows.ts';
import { type Column, columnsUnder, middleOf } from '../table-columns.ts';
import { areAligned, columnsBelowNames, columnsOfUnits, columnsOver, columnsOverRepeated } from './headed-columns.ts';
import { areUnitsOfGroups, findHeadings, liftCentred, partHeadings } from './headings.ts';
import { isNumber } from './names-or-values.ts';
import { areUnits } from './units.ts';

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
  const numbers = [...own];
  const named = new Set<number>();
  for (const { atoms } of header.toReversed()) {
    // The unit of several columns stands in the middle below their names, and so beyond the end of the numbers there.
    const isShared = (atom: Atom) => {
      const column = numbers[columnsUnder(atom, columns)[0]];
      return column !== undefined && atom.right > column[1] + atom.size;
    };
    const names = areUnits(atoms) ? atoms.filter((atom) => !isShared(atom)) : atoms;
    add(names, (column) => named.has(column));
    for (const atom of names) named.add(columnsUnder(atom, columns)[0]);
  }
  return own.map((column, index) => column ?? columns[index]);
}

/** The names on a line, and those at its sides on other lines. */
function namesWith(names: readonly Atom[], header: readonly TableLine[]): readonly Atom[] {
  const [first, last] = [names[0], names[names.length - 1]];
  const beside = header.flatMap(({ atoms }) =>
    atoms.filter(({ left, right }) => right < first.left || left > last.right),
  );
  // Of a name with several lines only the first.
  const isFirst = (atom: Atom, index: number) => !beside.slice(0, index).some((other) => sharedWidth(other, atom) > 0);
  return [...names, ...beside.filter(isFirst)].sort((a, b) => a.left - b.left);
}

/** The same of the line with most names. */
function fullestNames(header: readonly TableLine[]): readonly Atom[] {
  const most = Math.max(...header.map(({ atoms }) => atoms.length));
  return namesWith(header.findLast(({ atoms }) => atoms.length === most)?.atoms ?? [], header);
}

/** As wide as the longest line of each name. */
const withAllLines = (names: readonly Atom[], header: readonly TableLine[]) =>
  names.map((name) => {
    const isApart = (atom: Atom) => names.every((other) => other === name || sharedWidth(other, atom) <= 0);
    const lines = header
      .flatMap(({ atoms }) => atoms)
      .filter((atom) => sharedWidth(atom, name) > 0 && areAligned(atom, name) && isApart(atom));
    return {
      left: Math.min(name.left, ...lines.map(({ left }) => left)),
      right: Math.max(name.right, ...lines.map(({ right }) => right)),
    };
  });

/**
 * Names at the left or in the middle of their columns can stand nearer to the numbers at the right of the column before.
 * Where there are as many names as columns, each belongs to its own.
 */
function withNames(header: readonly TableLine[], columns: readonly Column[]): readonly Column[] {
  const fullest = fullestNames(header);
  // Names of groups can stand on the fullest line, above those of their columns.
  const names = fullest.length === columns.length ? fullest : namesWith(header.at(-1)?.atoms ?? [], header);
  const own = new Set(names.map((name) => columnsUnder(name, columns)[0]));
  if (names.length !== columns.length || own.size === columns.length) return columns;
  const whole = withAllLines(names, header);
  // A text without room can end a little behind the next name.
  return columns.map(([left, right], index): Column => {
    const [name, next] = whole.slice(index);
    return [Math.min(left, name.left), Math.min(Math.max(right, name.right), next?.left ?? Number.POSITIVE_INFINITY)];
  });
}

/** Of the texts in a column. */
const LEAST_SHARE_OF_NUMBERS = 0.6;
const LEAST_SHARE_OF_NAMES = 0.7;

/** In the rows with several texts. */
const textsIn = (column: number, body: readonly TableLine[], columns: readonly Column[]) =>
  body.flatMap(({ atoms }) =>
    atoms.length > 1 ? atoms.filter((atom) => columnsUnder(atom, columns)[0] === column) : [],
  );

/**
 * The same where a column of units or the like has no name: as many names as columns of numbers, behind that of the rows,
 * belong to these.
 */
function withNumbersNamed(
  header: readonly TableLine[],
  body: readonly TableLine[],
  allColumns: readonly Column[],
): readonly Column[] | undefined {
  const [first, ...names] = fullestNames(header);
  const columns = ownColumns([], body, allColumns);
  const holdsNumbers = (_: Column, column: number) => {
    const texts = textsIn(column, body, columns);
    return texts.filter(isNumber).length > LEAST_SHARE_OF_NUMBERS * texts.length;
  };
  const start = columns.findIndex(holdsNumbers);
  const numbers = columns.slice(start);
  if (
    start < 2 ||
    names.length !== numbers.length ||
    !numbers.every((column, index) => holdsNumbers(column, start + index))
  )
    return undefined;
  const isBeside = (name: Atom, index: number) =>
    name.left > columns[start + index - 1][1] && name.left < numbers[index][1] && name.right > columns[0][1];
  if (first.left > columns[0][1] || !names.every(isBeside)) return undefined;
  return columns.map(([left, right], column): Column => {
    const name = names[column - start];
    return name
      ? [
          Math.min(left, name.left),
          Math.max(right, Math.min(name.right, names[column - start + 1]?.left ?? name.right)),
        ]
      : [left, right];
  });
}

/** In text sizes. */
const OFF_MIDDLE = 0.15;

const isCentred = (atom: Atom, columns: readonly Column[], first: number, last: number) =>
  first === last || Math.abs((columns[first][0] + columns[last][1]) / 2 - middleOf(atom)) < OFF_MIDDLE * atom.size;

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
  const columns =
    withNumbersNamed(allLines, body, allColumns) ?? withNames(allLines, ownColumns(allLines, body, allColumns));
  const lines = liftCentred(partHeadings(allLines, columns, blank), columns);
  // From the bottom: what has nothing below it stands directly above the columns.
  const heights = columns.map(() => 0);
  const headings = findHeadings(lines, body, columns, rulings);
  const areNames = (column: number) => {
    const texts = textsIn(column, body, columns);
    return texts.filter(({ text }) => /\p{L}{2}/u.test(text)).length > LEAST_SHARE_OF_NAMES * texts.length;
  };
  const namesOfRows = columns.findIndex((_, column) => column > 0 && !areNames(column));
  const placed: { text: string[]; height: number; top: number; first: number; last: number }[] = [];
  // A row of units is one below all columns, also those that have none.
  const lowest = lines.at(-1);
  const ofLowest = headings.filter(({ baseline }) => baseline === lowest?.baseline);
  const shared = lowest && columnsOfUnits(lowest.atoms, lines.slice(0, -1), columns);
  const areOwn =
    shared ?? (lowest && areUnits(lowest.atoms) && !areUnitsOfGroups(lines.slice(0, -1), lowest.atoms, columns));
  const unitRow = areOwn && ofLowest.every(({ text }) => text.length === 1) ? 1 : 0;
  for (const { baseline } of lines.toReversed()) {
    const beside = headings
      .filter((heading) => heading.baseline === baseline)
      .sort((a, b) => a.last.left - b.last.left);
    const names = heights.map(
      (height, column) =>
        placed.find((other) => other.first === column && other.last === column && other.height === height - 1)?.text[0],
    );
    const usual = columnsOver(beside, (column) => heights[column] > unitRow, columns, rulings, namesOfRows);
    const widths = new Set(usual.flatMap(([first, last]) => (names[first] === undefined ? [] : last - first)));
    // Groups can also be of unlike width, where each name stands exactly in the middle of its own.
    const areCentred = usual.every(([first, last], at) => isCentred(beside[at].last, columns, first, last));
    const spans = (widths.size > 1 && !areCentred && columnsOverRepeated(beside, names)) || usual;
    const ofUnits = baseline === lowest?.baseline && beside.length === shared?.length ? shared : undefined;
    const found = spans.map((span, index) => {
      const [first, last] =
        ofUnits?.[index] ?? columnsBelowNames(beside, index, headings, span, heights, columns) ?? span;
      return { text: beside[index].text, height: Math.max(...heights.slice(first, last + 1)), first, last };
    });
    // Names on one line begin in one row: beside that of a group, those without further names below reach down.
    const top = Math.max(...found.map(({ height }) => height));
    for (const { first, last } of found) heights.fill(top + 1, first, last + 1);
    placed.push(...found.map((heading) => ({ ...heading, top })));
    if (unitRow > 0 && baseline === lowest?.baseline) heights.fill(unitRow);
  }
  const count = Math.max(0, ...heights);
  const rows = Array.from({ length: count }, () => columns.map((): string[] => []));
  const merged: MergedCell[] = [];
  for (const { text, height, top, first, last } of placed) {
    // The highest heading of its columns reaches up to the top.
    const isTop = heights.slice(first, last + 1).every((highest) => highest === top + 1);
    const row = isTop ? 0 : count - 1 - top;
    rows[row][first].push(...text);
    const cell = { row, column: first, rows: count - height - row, columns: last - first + 1 };
    if (cell.rows > 1 || cell.columns > 1) merged.push(cell);
  }
  return { rows, merged };
}
