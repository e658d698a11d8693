/** What is set like a table and is none: contents, formulas, columns of text, notes and the labels of a chart. */

import { median } from '../../../formats/arithmetic.ts';
import { type FlowPiece, type FlowRow, SECTION_NUMBER } from '../flow-rows.ts';
import { beginsItem } from './cells/item-number.ts';
import { isNumeric, YEAR } from './cells/numeric-text.ts';
import type { Atom } from './cells/row-atoms.ts';
import { APPLIES, isValue } from './header/names-or-values.ts';
import type { Column } from './table-columns.ts';

const SMALLEST_FILLED_SHARE = 0.5;
const FEWEST_STEPS = 4;
/** Of a table with two columns and no numbers. */
const FEWEST_TEXT_ROWS = 4;
/** In words. */
export const LONGEST_CELL_LINE = 7;

/** Dots lead to the pages, which only grow; or the chapters are numbered, as in "1.2 Aims 5". */
function isContents(rows: readonly FlowRow[]): boolean {
  const numbers = rows.map(({ pieces }) => Number(/^\.?(\d{1,4})$/.exec(pieces.at(-1)!.text)?.[1]));
  const isNumbered = ({ pieces }: FlowRow) => SECTION_NUMBER.test(pieces[0].text);
  const isEntry = (row: FlowRow, index: number) =>
    row.pieces.length === (isNumbered(row) ? 3 : 2) && numbers[index] > 0 && !(numbers[index] < numbers[index - 1]);
  const hasLeaders = rows.filter(({ hasLeader }) => hasLeader).length >= 0.5 * rows.length;
  const hasChapters = rows.every(isNumbered) && rows.some(({ pieces }) => /^1\.1\.?$/.test(pieces[0].text));
  return (hasLeaders || hasChapters) && rows.every(isEntry);
}

const isSentence = ({ text }: FlowPiece) =>
  text.split(' ').filter((word) => /\p{L}/u.test(word)).length > LONGEST_CELL_LINE;

const isParagraph = ({ pieces }: FlowRow) => pieces.length === 1 && isSentence(pieces[0]);

/** In rows: its fractions, roots and limits. */
const TALLEST_FORMULA = 8;
const FORMULA_NUMBER = /^\([1-9]\d{0,2}(\.\d{1,3})?[a-z]?\)$/;

/** As in "f(x) =" before several cases. */
const OPEN_FUNCTION = /^\p{L}\S*\(.+\) =$/u;

/** In a narrow column the number may follow its formula closely, which has signs and short names only. */
const FORMULA_WITH_NUMBER = /[^ ] \([1-9]\d{0,2}(\.\d{1,3})?[a-z]?\)$/;

function endsWithFormulaNumber(pieces: readonly FlowPiece[]): boolean {
  const edge = Math.max(...pieces.map(({ right }) => right));
  const numbered = pieces.filter(({ text }) => FORMULA_WITH_NUMBER.test(text));
  return (
    numbered.length > 0 &&
    numbered.every(({ right }) => edge - right < 1) &&
    pieces.every(({ text }) => !/\p{L}{4}/u.test(text))
  );
}

/** Formulas, each with its number at the right edge, where nothing else stands. Paragraphs may part them. */
function isFormula(rows: readonly FlowRow[]): boolean {
  const pieces = rows.filter((row) => !isParagraph(row)).flatMap((row) => row.pieces);
  const numbers = pieces.filter(({ text }) => FORMULA_NUMBER.test(text));
  const edge = Math.min(...numbers.map(({ left }) => left));
  const areAtEdge = numbers.length > 0 && pieces.every((piece) => numbers.includes(piece) || piece.right < edge);
  const holdsSigns = pieces.some(({ text }) => /[∫∑∏√=]/.test(text));
  const isFunction = pieces.some(({ text }) => OPEN_FUNCTION.test(text));
  return (
    rows.length <= TALLEST_FORMULA * Math.max(1, numbers.length) &&
    (((areAtEdge || endsWithFormulaNumber(pieces)) && holdsSigns) || isFunction)
  );
}

/** Of the rows with several texts; two cells beside each other can hold long lines by chance. */
const LARGEST_SHARE_OF_TEXT = 0.25;

const CLAUSE = /^(§ ?\d+\p{Ll}?|\(\d+\p{Ll}?\)|\p{Ll}\))$/u;

/** A contract or statute: "§ 4", "(1)" and "a)", each in front of its text. */
function areClauses(filled: readonly FlowRow[]): boolean {
  const isClause = ({ pieces }: FlowRow) =>
    pieces.length === 2 && CLAUSE.test(pieces[0].text) && !isNumeric(pieces[1].text);
  return filled.length > 0 && filled.every(isClause) && filled.some(({ pieces }) => /^[§(]/.test(pieces[0].text));
}

const FEWEST_ENTRIES = 8;
const LEAST_SHARE_OF_PAGE_LISTS = 0.3;
/** A word, the pages that it stands on, or both. */
const ENTRY = /^(?:\p{L}[^\d]*)?(?:\d{1,4}(?: ?f{1,2}\.?)?(?:[,–-] ?(?=\d)|$))*$/u;

const initialOf = (word: string) => word.normalize('NFD')[0].toUpperCase();

/** The index of a book, in columns: words in the order of the alphabet, many of them with several pages. */
function isIndex(rows: readonly FlowRow[]): boolean {
  const words = rows.flatMap(({ pieces: [{ text }] }) => (/^\p{L}/u.test(text) ? text : []));
  const lists = rows.filter(({ pieces }) => pieces.some(({ text }) => /\d{1,4}, \d{1,4}(?:,|$)/.test(text)));
  return (
    words.length >= FEWEST_ENTRIES &&
    rows.every(({ pieces }) => pieces.every(({ text }) => ENTRY.test(text))) &&
    lists.length >= LEAST_SHARE_OF_PAGE_LISTS * rows.length &&
    words.every((word, index) => index === 0 || initialOf(words[index - 1]) <= initialOf(word))
  );
}

const FEWEST_TEXTS_BESIDE = 3;
/** In distances of the lines. */
const ROOM_BETWEEN_TEXTS = 1.2;

/**
 * Long texts beside each other that make rows: some room parts them, behind it all columns begin on one height, and one of
 * these has a single line in every row, as its subject.
 */
function areRowsOfTexts(rows: readonly FlowRow[]): boolean {
  const steps = rows.slice(1).map(({ baseline }, index) => rows[index].baseline - baseline);
  const pitch = Math.min(...steps.filter((step) => step > 0.5 * rows[0].size));
  const beginnings = rows.filter((_, index) => index === 0 || steps[index - 1] > ROOM_BETWEEN_TEXTS * pitch);
  // The first holds the names of the columns, which can stand right above the first texts.
  const [, ...texts] = beginnings;
  const lefts = texts[0]?.pieces.map(({ left }) => left) ?? [];
  const isAt = (left: number) => (piece: FlowPiece) => Math.abs(piece.left - left) < 1;
  return (
    lefts.length >= FEWEST_TEXTS_BESIDE &&
    texts.length >= FEWEST_TEXTS_BESIDE &&
    beginnings.every(({ pieces }) => pieces.length === lefts.length) &&
    texts.every(({ pieces }) => lefts.every((left, index) => isAt(left)(pieces[index]))) &&
    lefts.some((left) => rows.filter(({ pieces }) => pieces.some(isAt(left))).length <= beginnings.length + 1)
  );
}

/** Running text in columns, and headings with their numbers. */
export function isNoTable(rows: readonly FlowRow[]): boolean {
  if (isContents(rows.filter(({ pieces }) => pieces.length > 1)) || isFormula(rows) || isIndex(rows)) return true;
  const filled = rows.filter(({ pieces }) => pieces.length > 1);
  if (areClauses(filled)) return true;
  // A long clause goes on in lines of one text.
  const isOutline = filled.every(({ pieces }) => pieces.length === 2 && /^\d+(\.\d+)*\.?$/.test(pieces[0].text));
  return (
    (rows.filter(({ pieces }) => pieces.filter(isSentence).length > 1).length > LARGEST_SHARE_OF_TEXT * filled.length &&
      !areRowsOfTexts(rows)) ||
    (isOutline && filled.some(({ pieces }) => /^\d+\.\d/.test(pieces[0].text)))
  );
}

const LEAST_LISTED_SHARE = 0.75;

/**
 * Names with an amount at the right edge, as on a payslip, whatever stands between the two. In bills of quantities it
 * stands beside the last line of a long text, and the item's number beside the first.
 */
function areAmounts(rows: readonly (readonly Atom[])[], columns: readonly Column[]): boolean {
  const edge = columns[columns.length - 1][1];
  const endsWithAmount = (atoms: readonly Atom[]) => {
    const last = atoms[atoms.length - 1];
    return isNumeric(last.text) && Math.abs(last.right - edge) < 3;
  };
  const isAmount = (atoms: readonly Atom[]) =>
    endsWithAmount(atoms) && atoms.some(({ text }) => /\p{L}{3}/u.test(text));
  const isBeginning = (atoms: readonly Atom[] | undefined, next: readonly Atom[] | undefined) =>
    atoms !== undefined &&
    next !== undefined &&
    next[0].left > atoms[0].right &&
    endsWithAmount(next) &&
    beginsItem(atoms.map(({ text }) => text));
  const isListed = (atoms: readonly Atom[], index: number) =>
    isAmount(atoms) || isBeginning(atoms, rows[index + 1]) || isBeginning(rows[index - 1], atoms);
  return rows.length > 3 && rows.filter(isListed).length >= LEAST_LISTED_SHARE * rows.length;
}

const FEWEST_FULL_ROWS = 2;
const AMOUNT_WITH_UNIT = /^[-+−–]?[\d.,' ]*\d[.,]\d\d(?: ?(?:€|EUR))?$/;
const AMOUNT = /^[-+−–]?[\d.,' ]*\d[.,]\d\d$/;

const DATE = /^\d{1,2}\.\d{1,2}\.(?:\d\d)?(?:\d\d)?$/;
const COUNT = /^\d{1,4}\.?$/;

/**
 * The columns that the end of a sheet parted from the names of its rows, or the further sheet of a plan of payments, whose
 * rows begin with their numbers or dates.
 */
function areAllAmounts(rows: readonly (readonly Atom[])[], columns: readonly Column[]): boolean {
  if (rows.length < 3 || !rows.every(({ length }) => length === columns.length)) return false;
  const isAmount = ({ text }: Atom) => AMOUNT.test(text);
  const first = rows.slice(1).map((atoms) => atoms.findIndex(isAmount));
  return (
    first.every((at) => at >= 0 && at === first[0]) &&
    rows.slice(1).every((atoms) => atoms.slice(first[0]).every(isAmount)) &&
    rows.slice(1).every((atoms) => atoms.slice(0, first[0]).every(({ text }) => DATE.test(text) || COUNT.test(text)))
  );
}

const FEWEST_YEARS = 4;

/** As in "18–24", "≥65" and "80+": ages and other classes name rows too. */
const CLASS = /^(?:\d[\d.,]* ?[-–] ?\d[\d.,]*|[<>≤≥] ?\d[\d.,]*|\d[\d.,]* ?\+)$/;

/** Rows that are named by a letter, a year or a class each, and all have a value in every column: "A 12 7". */
function areNamed(rows: readonly (readonly Atom[])[], columns: readonly Column[]): boolean {
  const full = rows.filter(({ length }) => length === columns.length);
  const names = new Set(full.map(([first]) => first.text));
  const areYears = [...names].every((name) => YEAR.test(name));
  const areClasses = [...names].every((name) => CLASS.test(name));
  return (
    (columns.length > 2 || (areYears && full.length >= FEWEST_YEARS)) &&
    full.length > 1 &&
    full.length >= rows.length - 1 &&
    names.size === full.length &&
    (areYears || areClasses || [...names].some((name) => /^\p{L}$/u.test(name)))
  );
}

/** Without the names and amounts at the end, as below the periods of an energy bill, where full rows are left. */
function withoutSums(rows: readonly (readonly Atom[])[], columns: readonly Column[]): readonly (readonly Atom[])[] {
  const edge = columns[columns.length - 1][1];
  const isSum = ([name, amount, ...others]: readonly Atom[]) =>
    others.length === 0 &&
    /\p{L}{2}/u.test(name.text) &&
    AMOUNT_WITH_UNIT.test(amount.text) &&
    Math.abs(amount.right - edge) < 3;
  const own = rows.slice(0, rows.findLastIndex((atoms) => !isSum(atoms)) + 1);
  return own.filter(({ length }) => length === columns.length).length >= FEWEST_FULL_ROWS ? own : rows;
}

/** Below the names of all columns, the rows hold a name and signs for what applies to it, which leave most cells empty. */
function areMarked([names, ...rows]: readonly (readonly Atom[])[], columns: readonly Column[]): boolean {
  const isMarked = ([, ...marks]: readonly Atom[]) => marks.every(({ text }) => APPLIES.test(text));
  return names.length === columns.length && !names.some(isValue) && rows.length > 1 && rows.every(isMarked);
}

/** The labels of a chart stand in rows too, but hardly any of these fills its columns, and most are mere numbers. */
export function isFilled(rows: readonly (readonly Atom[])[], columns: readonly Column[]): boolean {
  if (!rows.flat().some(({ text }) => /\p{L}{2}/u.test(text))) {
    return areAllAmounts(rows, columns) || areNamed(rows, columns);
  }
  const inColumns = withoutSums(
    rows.filter(({ length }) => length > 1),
    columns,
  );
  const count = median(inColumns.map(({ length }) => length))!;
  return (
    count >= SMALLEST_FILLED_SHARE * columns.length || areAmounts(inColumns, columns) || areMarked(inColumns, columns)
  );
}

/** Numbers with even steps, as on the scale below a chart. */
function isScale(atoms: readonly Atom[]): boolean {
  const numbers = atoms.flatMap(({ text }) => text.split(' ')).map((text) => Number(/^([\d.]+)%?$/.exec(text)?.[1]));
  const steps = numbers.slice(1).map((number, index) => number - numbers[index]);
  return steps.length >= FEWEST_STEPS && steps.every((step) => step > 0 && Math.abs(step - steps[0]) < 1e-6);
}

/** The years above a table have even steps too, and the weeks of a calendar. */
export const endsWithScale = (rows: readonly (readonly Atom[])[]) =>
  rows.slice(-2).some(isScale) && !rows.slice(0, -2).some(isScale);

/** Whether numbers fall in even steps. Years and ranks fall by one. */
function fallEvenly(texts: readonly (string | undefined)[]): boolean {
  const numbers = texts.flatMap((text) => {
    const digits = /^([\d.,]+)%?(?= |$)/.exec(text ?? '')?.[1].replace(/[.,](?=\d{3}$)/, '');
    return digits ? Number(digits.replace(',', '.')) : [];
  });
  const steps = numbers.slice(1).map((number, index) => numbers[index] - number);
  return steps.length >= FEWEST_STEPS && steps.every((step) => step > 1e-6 && step !== 1 && step === steps[0]);
}

/**
 * The axis beside a chart: numbers that fall in even steps. Points of a ranking or what is left of a debt can do so too,
 * but each of them stands in a row with its name or date, while nothing but a second axis has a text beside every number.
 */
export function holdsAxis(rows: readonly (readonly Atom[])[], columns: readonly Column[]): boolean {
  const cells = columns.map(([left, right]) =>
    rows.map((atoms) => atoms.find((other) => other.right > left && other.left < right)?.text),
  );
  return cells.some((texts) => {
    if (!fallEvenly(texts)) return false;
    const isBeside = (other: readonly (string | undefined)[]) =>
      !fallEvenly(other) && texts.every((text, row) => !/^\d/.test(text ?? '') || other[row]);
    return !cells.some(isBeside);
  });
}

/** A few words, each with a text that explains it. */
export const areNotes = (rows: readonly FlowRow[]) =>
  rows.length < FEWEST_TEXT_ROWS && rows.every(({ pieces }) => pieces.length < 3 && !isNumeric(pieces.at(-1)!.text));
