/** Which lines of a table make one row, because a text in it takes several lines. */

import { median } from '../../../../formats/arithmetic.ts';
import { isInNumber } from '../../../../pdf/text/page-blocks.ts';
import type { Barriers } from '../../../../pdf/text/tables/rulings.ts';
import { withinWord } from '../cells/broken-words.ts';
import { isItemNumber, MOST_BEFORE_AMOUNTS } from '../cells/item-number.ts';
import { isNumeric, YEAR } from '../cells/numeric-text.ts';
import type { Atom } from '../cells/row-atoms.ts';
import { APPLIES } from '../header/names-or-values.ts';
import { type Column, columnsUnder, EDGE_TOLERANCE, isInBrackets, middleOf } from '../table-columns.ts';

/** A line of text in a table. */
export interface TableLine {
  atoms: Atom[];
  baseline: number;
  /** Where it has several: that of the last. */
  end?: number;
  size: number;
}

/** In text sizes. */
export const WIDEST_PITCH = 1.6;
/** Of the distance of two rows: lines of one cell have no borders or edges of cells between them. */
export const NEARER_THAN_ROWS = 0.9;
/** Of the further lines of a text. */
export const WIDEST_INDENT = 1.5;
/** Nearer lines can't be two rows: the texts of one are centred beside each other. */
export const NARROWEST_PITCH = 0.85;
/** Of the size of the text beside it. */
const SMALL_PRINT = 0.9;
/** In distances of the lines of one text. */
const ROOM_BETWEEN_ROWS = 1.15;
/** In points: browsers place every line on a whole pixel. */
export const ROUNDING = 0.76;
const OPEN_WORDS =
  'und|oder|sowie|der|die|des|von|vom|im|in|für|mit|ohne|bei|zum|zur|einschließlich|inklusive|inkl\\.' +
  '|and|or|of|the|for|to|with|without|from|including|incl\\.';
/** A text that can't end here; "850 x" is the first part of a size. */
export const OPEN_END = new RegExp(`[-,/&(–]$|\\d ?[x×]$|\\s(?:${OPEN_WORDS})$`, 'i');

/** The unit of the amount above it, or its mark of debit or credit, which had no room beside that. */
export const isUnit = (text: string): boolean => /^(?:€|EUR|Euro|%|[SH])$/.test(text);

/** Horizontal borders that run along at least half of the table, between two baselines. */
export function isDivided(upper: number, lower: number, [left, right]: Column, rulings: Barriers | undefined): boolean {
  const between = rulings?.horizontal.filter(({ at }) => at < upper && at > lower) ?? [];
  const covered = between.reduce(
    (sum, { from, to }) => sum + Math.max(0, Math.min(to, right) - Math.max(from, left)),
    0,
  );
  return covered > 0.5 * (right - left);
}

const isNumber = ({ text }: Atom) => isNumeric(text);

const overlaps = (a: Atom, b: Atom) => a.left < b.right && b.left < a.right;

/** The first word of the lower text would not have fitted behind the upper one. */
export function hadNoRoom(upper: Atom, lower: Atom, [left, right]: Column): boolean {
  const [word] = lower.words;
  const width = word.right - word.left;
  // A text in the middle of its column has room on both sides.
  const isCentred =
    Math.abs(upper.left + upper.right - left - right) < 2 && Math.abs(middleOf(upper) - middleOf(lower)) < 1;
  const end = isCentred ? left + upper.right - upper.left : upper.right;
  return end + 0.25 * upper.size + width > right + 0.1 * upper.size;
}

const isBeginning = (upper: Atom, lower: Atom) => /^[\p{Lu}\d]/u.test(lower.text) && !OPEN_END.test(upper.text);

/** Whether a text is no next line of the one above, as the name of the rows that follow it. */
export const beginsAnew = (upper: Atom, lower: Atom, column: Column) =>
  isBeginning(upper, lower) && !hadNoRoom(upper, lower, column);

/** By column; a heading over several stands in the first of them, a sum wider than the numbers above it in the last. */
export function textsByColumn({ atoms }: TableLine, columns: readonly Column[]): Map<number, Atom> {
  const cells = new Map<number, Atom>();
  for (const atom of atoms) {
    const [first, last] = columnsUnder(atom, columns);
    const isWideSum = first < last && isNumber(atom) && Math.abs(atom.right - columns[last][1]) < EDGE_TOLERANCE;
    const column = isWideSum ? last : first;
    const cell = cells.get(column);
    cells.set(column, cell ? { ...cell, text: `${cell.text} ${atom.text}`, right: atom.right } : atom);
  }
  return cells;
}

const distanceOf = (above: TableLine, line: TableLine) =>
  ((above.end ?? above.baseline) - line.baseline) / Math.max(above.size, line.size);

/** How far lines stand apart, in text sizes. */
interface Pitch {
  nearest: number;
  /** Of lines that both fill several columns. */
  usual: number;
  /** Rows with numbers below each other stand as near as this, and more than once. */
  nearestNumbers: number;
  /** What fills the first column mostly stands further from the line above than lines of one text do. */
  areRowsApart: boolean;
  areNamesRare: boolean;
  /** The first of them has nothing that it could go on with. */
  beginsWithName: boolean;
  /** Some begin with a number and go on with a text. */
  areNamesNumbered: boolean;
  /** Several texts go on in lines without a name, so that what begins with a name is a row. */
  areNamesWhole: boolean;
  /** The first has numbers, and the last only the rest of a name: so the numbers stand beside the first lines of names. */
  endsWithRest: boolean;
}

/** Nothing goes on with it. */
export const TOTAL = /^(?:(?:Zwischen|Gesamt)?summe|Gesamt|Saldo|Übertrag|(?:sub)?total)\b/i;
const LARGEST_SHARE_OF_NAMES = 0.25;
const FEWEST_CONTINUED = 2;

/** A single text behind the first column. */
const isAlone = ({ atoms }: TableLine, columns: readonly Column[]) =>
  atoms.length === 1 && columnsUnder(atoms[0], columns)[0] > 0;

/** Whether such texts are few, and so rather name rows than go on with them. */
export function areNamesRare(lines: readonly TableLine[], columns: readonly Column[]): boolean {
  const areAlone = lines.map((line) => isAlone(line, columns));
  return (
    areAlone.filter(Boolean).length <= LARGEST_SHARE_OF_NAMES * lines.length &&
    !areAlone.some((is, index) => is && areAlone[index + 1])
  );
}

const shapeOf = (text: string) => text.replace(/\p{L}+/gu, 'a').replace(/\d/g, '0');

/** As "Fr 05." and "Sa 06.": names of two rows, also where nothing else stands in the second. */
export const areNumberedAlike = (text: string, other: string): boolean =>
  /\p{L}/u.test(text) && /\d/.test(text) && text !== other && shapeOf(text) === shapeOf(other);

/** Whether a line holds nothing but what had no room in the first column of the one above. */
function isCutName(above: TableLine, { atoms }: TableLine, columns: readonly Column[]): boolean {
  const [atom, ...others] = atoms;
  const upper = textsByColumn(above, columns).get(0);
  if (others.length > 0 || !upper || columnsUnder(atom, columns)[1] > 0) return false;
  if (upper.bold !== atom.bold || isNumber(atom) || isNumber(upper) || areNumberedAlike(upper.text, atom.text))
    return false;
  return hadNoRoom(upper, atom, columns[0]);
}

const FEWEST_NEAR_ROWS = 2;
/** In text sizes. */
const SAME_DISTANCE = 0.01;

function pitchOf(lines: readonly TableLine[], columns: readonly Column[]): Pitch {
  const distances = lines.slice(1).map((line, index) => distanceOf(lines[index], line));
  const ofRows = distances.filter((_, index) => lines[index].atoms.length > 1 && lines[index + 1].atoms.length > 1);
  // Small print stands closer to the text above than a line of the same size.
  const isSmaller = (index: number) => lines[index + 1].size < SMALL_PRINT * lines[index].size;
  const ofLines = distances.filter((distance, index) => distance >= NARROWEST_PITCH && !isSmaller(index));
  const nearest = Math.min(...ofLines);
  const cells = lines.map((line) => textsByColumn(line, columns));
  const haveNumbers = (upper: ReadonlyMap<number, Atom>, lower: ReadonlyMap<number, Atom>) =>
    [...lower].some(([column, atom]) => column > 0 && isNumber(atom) && isNumeric(upper.get(column)?.text ?? ''));
  const ofNumbers = distances.filter((_, index) => haveNumbers(cells[index], cells[index + 1])).sort((a, b) => a - b);
  const ofNames = distances.filter((_, index) => columnsUnder(lines[index + 1].atoms[0], columns)[0] === 0);
  return {
    nearest,
    usual: median(ofRows) ?? 0,
    nearestNumbers: ofNumbers[FEWEST_NEAR_ROWS - 1] ?? Number.POSITIVE_INFINITY,
    beginsWithName: isAlone(lines[0], columns) && !isNumber(lines[0].atoms[0]),
    areNamesRare: areNamesRare(lines, columns),
    areNamesNumbered: lines.some(({ atoms: [{ text }] }) => ITEM_NUMBER.test(text)),
    areNamesWhole:
      distances.filter((distance, index) => {
        const below = cells[index + 1];
        return (
          distance < ROOM_BETWEEN_ROWS * nearest &&
          !below.has(0) &&
          [...below.keys()].every((column) => cells[index].has(column))
        );
      }).length >= FEWEST_CONTINUED,
    endsWithRest:
      lines.length > 1 &&
      lines[0].atoms.length > 1 &&
      isCutName(lines[lines.length - 2], lines[lines.length - 1], columns),
    areRowsApart:
      ofNames.length > 1 &&
      ofNames.filter((distance) => distance > ROOM_BETWEEN_ROWS * nearest).length > 0.7 * ofNames.length,
  };
}

/** Whether several texts beside each other had no room in their line, and most of them break off in a sentence. */
function areContinued(
  texts: readonly [column: number, Atom][],
  filled: ReadonlyMap<number, Atom>,
  columns: readonly Column[],
): boolean {
  const hadRoom = ([column, atom]: readonly [number, Atom]) => !hadNoRoom(filled.get(column)!, atom, columns[column]);
  // Signs such as a tick are whole.
  const isText = ([column]: readonly [number, Atom]) =>
    /[\p{L}\d]/u.test(filled.get(column)!.text) && !isNumber(filled.get(column)!);
  if (!texts.every(isText) || texts.some(hadRoom)) return false;
  // As "ja" in several columns, which is an answer in each of them.
  const isRepeated = ({ text }: Atom) => texts.filter(([, other]) => other.text === text).length > 1;
  const isOpen = ([column, atom]: readonly [number, Atom]) =>
    OPEN_END.test(filled.get(column)!.text) ||
    isInBrackets(filled.get(column)!.text, atom.text) ||
    (/^\p{Ll}/u.test(atom.text) && !isRepeated(atom));
  const count = texts.filter(isOpen).length;
  // Another full row can hold some texts that begin with a small letter.
  if (texts.length === columns.length && 2 * count <= texts.length) return false;
  // Beside a name of one line, its value may begin with any letter.
  return count >= FEWEST_CONTINUED || (columns.length > 2 && count > 0 && count >= 0.5 * texts.length);
}

/** Whether a single text runs on below the numbers beside its column: then it is a remark, and no next line of a cell. */
export function leavesColumn({ atoms }: TableLine, group: readonly TableLine[], columns: readonly Column[]): boolean {
  const [atom] = atoms;
  if (atoms.length !== 1) return false;
  const [first, last] = columnsUnder(atom, columns);
  const beside = columns[first + 1];
  const isInNext = last > first && atom.right > middleOf({ left: beside[0], right: beside[1] });
  return isInNext && group.some((line) => line.atoms.some((other) => isNumber(other) && overlaps(other, atom)));
}

/** Whether a line has the name of a sum and the sum: the next one with several texts is a row of its own. */
const isWholeSum = ({ atoms }: TableLine) =>
  atoms.length > 1 && TOTAL.test(atoms[0].text) && atoms.slice(1).every(isNumber);

/** As in "6. Abschreibungen": the names of rows that are numbered begin with nothing else. */
export const ITEM_NUMBER = /^(?:\d{1,2}|\p{Ll}|[IVX]{1,4})[.)]\s/u;

/** The headings of a balance sheet also have a capital letter, as in "B. Umlaufvermögen". */
const ANY_NUMBER = /^(?:\d{1,2}|\p{L}|[IVX]{1,4})[.)]\s/u;

/** The same alone, above a name that had no room beside it. */
const BARE_NUMBER = /^(?:\d{1,2}|\p{L}|[IVX]{1,4})[.)]$/u;

/** As in "Grundkosten 30 %": no row is named by it alone. */
const SHARE = /^\d{1,3}(?:,\d+)? ?%$/;

/** As in "(Vorsitzende)" below a name. */
const IN_BRACKETS = /^\(\p{L}.*\)$/u;

/** Whether a line by itself can only go on with the name above it, however near the rows stand to each other. */
function isRestOfName(
  group: readonly TableLine[],
  { atoms }: TableLine,
  columns: readonly Column[],
  areNumbered: boolean,
): boolean {
  const [atom] = atoms;
  const [first, upper] = [group[0], group[group.length - 1]].map((line) => textsByColumn(line, columns).get(0));
  if (columnsUnder(atom, columns)[0] > 0 || !first || !upper || upper.bold !== atom.bold) return false;
  // The values of a row can stand beside the last line of its name.
  const isAlone = group.every((line) => line.atoms.length === 1);
  const isNamed = /^\p{L}.* \p{L}/u.test(upper.text) && !IN_BRACKETS.test(upper.text);
  if (IN_BRACKETS.test(atom.text) && (isAlone || (isNamed && atoms.length === 1))) return true;
  if (atoms.length > 1) return false;
  if (SHARE.test(atom.text) && /\p{L}{3}/u.test(upper.text) && hadNoRoom(upper, atom, columns[0])) return true;
  if (areNumbered && BARE_NUMBER.test(upper.text) && /^\p{L}{3}/u.test(atom.text)) return true;
  const isWithin = /^\p{Ll}/u.test(atom.text);
  const isOfItem = ITEM_NUMBER.test(first.text) && !ANY_NUMBER.test(atom.text);
  return (isWithin && OPEN_END.test(upper.text)) || (isOfItem && hadNoRoom(upper, atom, columns[0]));
}

/** The same for the names on both sides of a balance sheet: "Sachanlagen" below "I.", beside the rest of another name. */
function areRestsOfNames(above: TableLine, line: TableLine, columns: readonly Column[]): boolean {
  const upper = textsByColumn(above, columns);
  const rests = [...textsByColumn(line, columns)].map(([column, atom]) => [upper.get(column), atom, column] as const);
  const isBare = (name: Atom | undefined) => name !== undefined && BARE_NUMBER.test(name.text);
  return (
    rests.some(([name]) => isBare(name)) &&
    rests.every(
      ([name, atom, column]) =>
        /^\p{L}{2}/u.test(atom.text) &&
        name !== undefined &&
        (isBare(name) || (ITEM_NUMBER.test(name.text) && hadNoRoom(name, atom, columns[column]))),
    )
  );
}

/** As in "a) Löhne und Gehälter" below "5. Personalaufwand". */
const PART_OF_ITEM = /^\p{Ll}\) \p{L}/u;

/** Whether a line ends the text of a numbered item and has its amounts, which none of the lines above has. */
function endsItem(group: readonly TableLine[], line: TableLine, columns: readonly Column[]): boolean {
  const cells = textsByColumn(line, columns);
  const number = textsByColumn(group[0], columns).get(0);
  const last = Math.max(1, ...group.flatMap(({ atoms }) => atoms.map((atom) => columnsUnder(atom, columns)[0])));
  const text = cells.get(last);
  const isOwn = text && (isNumber(text) || TOTAL.test(text.text) || PART_OF_ITEM.test(text.text));
  const isLastLine = cells.size > 2 && Math.min(...cells.keys()) >= last && !isOwn;
  const isOpen = last < MOST_BEFORE_AMOUNTS;
  return isLastLine && isOpen && number !== undefined && isItemNumber(number.text);
}

/** Whether a line has a name and crosses for what applies to it: a row of its own. */
const areMarked = ({ atoms: [name, ...marks] }: TableLine, columns: readonly Column[]) =>
  columnsUnder(name, columns)[0] === 0 && marks.length > 0 && marks.every(({ text }) => APPLIES.test(text));

/** Whether a line only goes on with texts of the row above. */
function goesOn(group: readonly TableLine[], line: TableLine, columns: readonly Column[], pitch: Pitch): boolean {
  const above = group.at(-1)!;
  const distance = distanceOf(above, line);
  const cells = textsByColumn(line, columns);
  const aboveCells = textsByColumn(above, columns);
  if ([...cells].every(([column, { text }]) => isInNumber(aboveCells.get(column)?.text ?? '', text))) return true;
  if (distance < NARROWEST_PITCH) {
    if (IN_BRACKETS.test(line.atoms[0].text) && isRestOfName(group, line, columns, pitch.areNamesNumbered)) return true;
    // Small print beside a larger name, as what was entered into a form, has nearer lines.
    const isSmallPrint = ([column, atom]: [number, Atom]) => {
      const upper = aboveCells.get(column);
      return upper && upper.size < SMALL_PRINT * above.size && !isNumber(atom) && !isNumber(upper);
    };
    if (!cells.has(0) && [...cells].every(isSmallPrint)) return true;
    const holds = (other: TableLine, column: number) => textsByColumn(other, columns).has(column);
    const areNumbers = ([column, atom]: [number, Atom]) => {
      const others = group.map((other) => textsByColumn(other, columns).get(column));
      return isNumber(atom) && others.some((other) => other && isNumber(other));
    };
    return ![...cells.keys()].some((column) => holds(above, column)) && ![...cells].some(areNumbers);
  }
  const rounding = ROUNDING / line.size;
  if (distance > WIDEST_PITCH) return false;
  if (isRestOfName(group, line, columns, pitch.areNamesNumbered)) return true;
  if (pitch.areNamesNumbered && areRestsOfNames(above, line, columns)) return true;
  if (distance > Math.max(1.1 * pitch.nearest, pitch.nearest + rounding)) return false;
  if (areMarked(line, columns) && areMarked(above, columns)) return false;
  // In the middle of the table "%" says what the rows below are counted in.
  const isUnitOfAbove = line.atoms.every(({ text }) => isUnit(text)) && !isBand(line, above, columns);
  if (isUnitOfAbove || endsItem(group, line, columns)) return true;

  if (leavesColumn(line, group, columns)) return false;
  if (pitch.endsWithRest && isCutName(above, line, columns)) return true;
  const filled = new Map(group.flatMap((other) => [...textsByColumn(other, columns)]));
  const texts = [...cells].filter(([column]) => filled.has(column));
  const isText = ([column, atom]: [number, Atom]) =>
    (isUnit(atom.text) && cells.size > 1) || (!isNumber(atom) && !isNumber(filled.get(column)!));
  // The lines of a text follow each other: behind a gap, the next one begins.
  const before = textsByColumn(above, columns);
  if (texts.length === 0 || texts.some(([column]) => !before.has(column))) return false;
  const [[column, only]] = texts;
  const upper = filled.get(column)!;
  const canBeName = cells.size === 1 && column > 0 && !pitch.areRowsApart && distance > 0.95 * pitch.usual;
  if (canBeName && pitch.beginsWithName && isBeginning(upper, only)) return false;
  if (canBeName && (pitch.areNamesRare || TOTAL.test(upper.text)) && beginsAnew(upper, only, columns[column])) {
    return false;
  }
  // As "(a, g)" below a dish, also beside the next line of another.
  const isNote = ([column, atom]: [number, Atom]) =>
    IN_BRACKETS.test(atom.text) && !IN_BRACKETS.test(filled.get(column)!.text);
  if (!cells.has(0) && texts.length === cells.size && texts.every(isText) && texts.some(isNote)) return true;
  const isWithinSentence = ([, atom]: [number, Atom]) => /^\p{Ll}/u.test(atom.text);
  const areLines = pitch.areRowsApart || (texts.length === cells.size && texts.every(isWithinSentence));
  if (areLines && !cells.has(0) && texts.every(isText)) return true;
  if (texts.length > 1 && areContinued(texts, filled, columns)) return true;
  // Beside a name that can't end here, even numbers go on, as the second one of a phone does.
  const isUnfinished = ([column, atom]: [number, Atom]) =>
    /\p{L}.* /u.test(filled.get(column)!.text) &&
    OPEN_END.test(filled.get(column)!.text) &&
    hadNoRoom(filled.get(column)!, atom, columns[column]);
  if (!cells.has(0) && texts.length === cells.size && texts.some(isUnfinished)) return true;
  // The last line of a text may hold only a date or the like, beside the rest of its row.
  const areRowsAsNear = pitch.nearestNumbers < distance + SAME_DISTANCE;
  const isNear = distance < 0.92 * pitch.usual && distance < pitch.usual - rounding && !areRowsAsNear;
  const isCut = hadNoRoom(upper, only, columns[column]) && /\p{L}.* /u.test(upper.text);
  const isEnd = filled.size === 1 && column > 0 && cells.has(0) && !isNumber(upper);
  if (isEnd && texts.length === 1 && (isNear || (isCut && OPEN_END.test(upper.text)))) return true;
  // So may a line by itself, as at the end of an address.
  if (cells.size === 1 && column > 0 && isCut && !isNumber(upper)) return true;
  if (!texts.every(isText)) return false;
  // A single text beside an empty first column can hardly be anything else.
  if (cells.size === 1 && texts.length === 1 && !cells.has(0)) return true;
  const isNew = ([column, atom]: [number, Atom]) => isBeginning(filled.get(column)!, atom);
  if (pitch.areNamesWhole && cells.has(0) && texts.length === columns.length && texts.every(isNew)) return false;
  // Some rows have their numbers beside the last line of their name.
  const isNameAbove = filled.size === 1 && cells.size > 1 && !/:$/.test(above.atoms[0].text);
  const isWrapped = ([column, atom]: [number, Atom]) => {
    const upper = filled.get(column)!;
    const [isOpen, isWithin] = [OPEN_END.test(upper.text), /^\p{Ll}/u.test(atom.text)];
    const isCut = (isOpen && isWithin) || ((isOpen || isWithin) && hadNoRoom(upper, atom, columns[column]));
    return upper.bold === atom.bold && (isNear || isCut);
  };
  return (texts.length === cells.size || isNameAbove) && texts.every(isWrapped);
}

const dividesOf = (columns: readonly Column[], rulings: Barriers | undefined) => (upper: TableLine, lower: TableLine) =>
  isDivided(upper.baseline, lower.baseline, [columns[0][0], columns.at(-1)![1]], rulings);

/** Whether borders tell the rows apart. A single one is that below the names of the columns. */
export function haveBorders(
  lines: readonly TableLine[],
  columns: readonly Column[],
  rulings: Barriers | undefined,
): boolean {
  const divides = dividesOf(columns, rulings);
  const between = (isBorder: (upper: TableLine, lower: TableLine) => boolean) =>
    lines.slice(1).filter((line, index) => isBorder(lines[index], line)).length;
  const borders = between(divides);
  if (borders < 2 || borders < (lines.length - 1) / 3) return false;
  const [top, bottom] = [lines[0].baseline, lines[lines.length - 1].baseline];
  const hasBox = rulings?.vertical.some(
    ({ at, from, to }) => at > columns[0][0] && at < columns.at(-1)![1] && from < top && to > bottom,
  );
  // Without boxes, lines that leave out the names are those of sums.
  return hasBox || between(dividesOf(columns.slice(0, 1), rulings)) > 1;
}

export function groupLines(
  lines: readonly TableLine[],
  columns: readonly Column[],
  rulings: Barriers | undefined,
): TableLine[][] {
  const divides = dividesOf(columns, rulings);
  const pitch = pitchOf(lines, columns);
  const groups: TableLine[][] = [];
  const holdsNumber = (line: TableLine, column: number) => {
    const cell = textsByColumn(line, columns).get(column);
    return column > 0 && cell !== undefined && isNumber(cell);
  };
  const areRows = (upper: TableLine, lower: TableLine) =>
    columns.some((_, column) => holdsNumber(upper, column) && holdsNumber(lower, column));
  // Borders around sums part groups of rows: most lines between two of them are rows with numbers of their own.
  const within = lines.slice(1).filter((line, index) => !divides(lines[index], line));
  const ofRows = within.filter((line) => areRows(lines[lines.indexOf(line) - 1], line));
  const arePartedByGroup = ofRows.length > 0 && ofRows.length >= 0.5 * within.length;
  const hasGrid = !arePartedByGroup && haveBorders(lines, columns, rulings);
  const lastDivided = lines.findLastIndex((line, index) => index > 0 && divides(lines[index - 1], line));
  // Behind the last border, as below the boxes of a form, only distances tell what belongs together.
  const isBehindGrid = (upper: TableLine, lower: TableLine) =>
    lines.indexOf(lower) > lastDivided && distanceOf(upper, lower) > WIDEST_PITCH;
  // Above rows of one line each stand the names of their columns, also where none heads the first.
  const widths = lines.map((line) => textsByColumn(line, columns).size);
  const areNames =
    columns.length > 2 &&
    widths.length > 2 &&
    widths[0] === columns.length - 1 &&
    !textsByColumn(lines[0], columns).has(0) &&
    widths.slice(1).every((width) => width === columns.length);
  // Further apart than the lines of a text, two full lines are rows, though the border between them wasn't seen.
  const areFullRows = (upper: TableLine, lower: TableLine) =>
    columns.length > 2 &&
    [upper, lower].every((line) => textsByColumn(line, columns).size === columns.length) &&
    distanceOf(upper, lower) > ROOM_BETWEEN_ROWS * pitch.nearest;
  for (const [index, line] of lines.entries()) {
    const group = areNames && index === 1 ? undefined : groups.at(-1);
    const above = group?.at(-1);
    const isBelowSum = above && isWholeSum(above) && line.atoms.length > 1;
    const isRowOfGrid =
      above &&
      hasGrid &&
      !isBelowSum &&
      !areRows(above, line) &&
      !areFullRows(above, line) &&
      !isBehindGrid(above, line);
    if (group && above && !divides(above, line) && (isRowOfGrid || goesOn(group, line, columns, pitch)))
      group.push(line);
    else groups.push([line]);
  }
  return groups;
}

/**
 * A line in the middle of the table that names the rows below it. In a single column it would be the next line of a
 * text above.
 */
export function isBand({ atoms }: TableLine, above: TableLine | undefined, columns: readonly Column[]): boolean {
  const [atom] = atoms;
  if (atoms.length !== 1 || columns.length < 3 || (isNumber(atom) && !YEAR.test(atom.text))) return false;
  const right = columns[columns.length - 1][1];
  const isCentred = columns.slice(0, 2).some(([left]) => Math.abs((left + right) / 2 - middleOf(atom)) < atom.size);
  // Nothing goes on with a number, or with the sign that stands for one.
  const isWord = (other: Atom) => !isNumber(other) && /[\p{L}\d]/u.test(other.text);
  const goesOn = above?.atoms.some((other) => other.right > atom.left && other.left < atom.right && isWord(other));
  // A wide one reaches over the ends of the longest names.
  const isIndented = atom.left > columns[0][0] + 3 * atom.size && atom.right > columns[1][0];
  return isCentred && (atom.left > columns[0][1] || isIndented) && !goesOn;
}

/** As in "Männer" and "2. Semester": the name of the rows below it. */
export const BAND_START = /^(?:\d{1,2}\. )?\p{Lu}/u;

/** Whether a text stands alone on its line, in a column of numbers: then it names the rows below it too. */
export function isAmongNumbers(line: TableLine, below: TableLine | undefined, columns: readonly Column[]): boolean {
  const [atom] = line.atoms;
  const next = below?.atoms.filter((other) => overlaps(other, atom)) ?? [];
  const isWord = BAND_START.test(atom.text) && /\p{L}{2}$/u.test(atom.text) && !isUnit(atom.text);
  return columns.length > 2 && isAlone(line, columns) && isWord && next.length > 0 && next.every(isNumber);
}

/** The lines of one text per column. */
export function rowTexts(group: readonly TableLine[], columns: readonly Column[]): string[][] {
  const cells = group.map((line) => textsByColumn(line, columns));
  return columns.map((extent, column) => {
    const atoms = cells.flatMap((texts) => texts.get(column) ?? []);
    return atoms.map((atom, index) =>
      atoms[index + 1] ? withinWord(atom.text, atom, atoms[index + 1], extent) : atom.text,
    );
  });
}
