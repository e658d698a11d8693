/** What stands right behind a number: the text of the next column, as in "10042 Weiß & Söhne", or its unit. */

import { sharedWidth } from '../../../../pdf/text/placed-lines.ts';
import { type FlowPart, type FlowPiece, type FlowRow, type FlowWord, withWords } from '../../flow-rows.ts';
import { isNumeric, UNIT } from './numeric-text.ts';
import { usualBlank } from './row-atoms.ts';

const FEWEST_NUMBERS = 3;
const MOST_NAME_LINES = 3;
/** In points. */
const TOLERANCE = 0.6;
/** Texts don't begin or end there by chance. */
const SAME_PLACE = 0.2;
const FEWEST_COUNTED = 5;

const isRow = (part: FlowPart): part is FlowRow => 'pieces' in part;

const DIGITS = /^\d+$/;

/** Where the name begins behind a number such as that of an account. */
function nameAfterNumber({ words }: FlowPiece, number = /^\d{3,}$/): number | undefined {
  const isNumbered = words.length > 1 && number.test(words[0].text) && /\p{L}/u.test(words[1].text);
  return isNumbered ? words[1].left : undefined;
}

/** A place between two words: where one ends, and the next begins. */
type Seam = readonly [end: number, start: number];

const seamBefore = ({ words }: FlowPiece, index: number): Seam => [words[index - 1].right, words[index].left];

const isSame = (a: Seam, b: Seam) => a.every((at, side) => Math.abs(at - b[side]) < TOLERANCE);

/** A number at the start of a text, with the word that follows. */
interface LeadingNumber {
  seam: Seam;
  left: number;
  size: number;
  number: string;
  next: string;
  /** In its row. */
  isFirst: boolean;
  right: number;
  /** The row. */
  pieces: readonly FlowPiece[];
}

/** As in "11 Oct 2041", also with more behind it. */
const DATE = /^\d{1,2} \p{L}{3,}\.? (?:19|20)\d\d(?: |$)/u;

/** As in "10,000 to 14,999" and "65 or older". */
const GOES_ON = /^(?:to|or|and|bis|und|oder)$/;

/** As in "27,99 2 ku nach A 13", where a number of posts and a note on two of them stand in two columns. */
const beginsWithCount = ([amount, count, next]: readonly string[]) =>
  /^\d[\d.]*[.,]\d+$/.test(amount) && /^\d{1,2}$/.test(count) && /^\p{Ll}{2}/u.test(next ?? '');

function leadingNumber(piece: FlowPiece, index: number, pieces: readonly FlowPiece[]): LeadingNumber[] {
  const words = piece.words.map(({ text }) => text);
  const texts = beginsWithCount(words) ? [words[0], words.slice(1, 3).join(' ')] : words;
  const isText = (text: string) => /^\p{L}/u.test(text) || /^\d+ \p{L}/u.test(text);
  const count = texts.findIndex((text, index) => index > 0 && isText(text) && text !== 'EUR');
  const number = texts.slice(0, count).join(' ');
  // Items of lists begin with one too.
  const isOfItem = number.endsWith('.') || (index === 0 && /^\(\d{1,3}\)$/.test(number));
  if (count < 1 || GOES_ON.test(texts[count]) || !isNumeric(number) || isOfItem) return [];
  if (DATE.test(texts.join(' '))) return [];
  const { left, right, size } = piece;
  const seam = seamBefore(piece, count);
  return [{ seam, left, right, size, number, next: texts[count], isFirst: index === 0, pieces }];
}

/** Begins with the number of its row, as in "1. TSV Nord"; in "6 %" it has its unit, and "14 – 15" is a class. */
const isCounted = ({ words, text }: FlowPiece) =>
  words.length > 1 &&
  !(words.length === 2 && UNIT.test(words[1].text)) &&
  !DATE.test(text) &&
  /^\d{1,3}\.?$/.test(words[0].text) &&
  !/^(?:\d{3}(?:[.,]|$)|[-–—]$)/.test(words[1].text);

const NARROWER_THAN_BLANK = 0.9;

const AMOUNT = /\d[.,]\d\d(?: (?:€|EUR))?$/;

/** Says that a number is an estimate, provisional or the like, as in "12.5 p". */
const FLAG = /^\(?\p{Ll}\)?$/u;

/** Whether texts of their own follow the numbers, and not their units or the items that they count. */
function areParted(own: readonly LeadingNumber[], rows: readonly FlowRow[], blank: number): boolean {
  if (own.length < FEWEST_NUMBERS) return false;
  // Texts of several lines can begin above their numbers, which are centred beside them.
  const isLone = ({ text, left }: FlowPiece) => /^\p{L}/u.test(text) && Math.abs(left - own[0].seam[1]) < TOLERANCE;
  const isColumn = own.every(({ isFirst }) => !isFirst) && rows.filter(({ pieces }) => pieces.some(isLone)).length > 1;
  const lefts = own.map(({ left }) => left);
  // "Monat" and "Monate" are one unit.
  const isLonger = (next: string) => own.some((other) => other.next !== next && next.startsWith(other.next));
  const nexts = new Set(own.flatMap(({ next }) => (isLonger(next) ? [] : next)));
  const areCounted = own.every(
    ({ number }, index) => index === 0 || Number(number) === Number(own[index - 1].number) + 1,
  );
  // Between two cells there can be less room than between the words of one.
  const isNarrow = own.every(({ seam: [end, start], size }) => (start - end) / size < NARROWER_THAN_BLANK * blank);
  const areNumbers = own.every(({ number }) => AMOUNT.test(number));
  return (
    (isColumn || isNarrow || areNumbers || Math.max(...lefts) - Math.min(...lefts) > 2) &&
    (nexts.size > 1 || isColumn) &&
    ![...nexts].every((next) => FLAG.test(next)) &&
    [...nexts].some((next) => !isNumeric(`1 ${next}`)) &&
    !areCounted
  );
}

/**
 * As in "5 Jahre" and "10 Jahre" below each other: all begin at one place, and what follows a longer number stands further
 * right. Numbers of a column end at one place, and what fills the next column begins at one.
 */
function beginTogether(own: readonly LeadingNumber[], all: readonly LeadingNumber[]): boolean {
  const [{ left, number, seam }] = own;
  const isHere = (other: LeadingNumber) => Math.abs(other.left - left) < TOLERANCE;
  const isLonger = (other: LeadingNumber) =>
    isHere(other) && other.number.length > number.length && other.seam[1] > seam[1] + TOLERANCE;
  return own.every(isHere) && all.some(isLonger);
}

/** As in "in T€" and "in Mio. €": what a table is counted in, and no name of its first column. */
const UNIT_OF_TABLE = /^in \S/i;

/**
 * Two names of columns that meet at the same place, above the numbers and the texts behind them, other than their unit. A
 * mere sign, as in "Betrag in €", names no column.
 */
const areNamed = (seam: Seam, rows: readonly FlowRow[], unit?: string) =>
  rows.some(
    ({ pieces }) =>
      pieces.length > 1 &&
      pieces.some(
        (piece) =>
          /^\D*\p{L}\D*$/u.test(piece.text) &&
          !UNIT_OF_TABLE.test(piece.text) &&
          piece.words.some(
            ({ text }, at) => at > 0 && /\p{L}/u.test(text) && text !== unit && isSame(seam, seamBefore(piece, at)),
          ),
      ),
  );

/** Whether a name of a column begins exactly where the texts behind the numbers do, and another stands before it. */
const beginBelowName = ([, start]: Seam, rows: readonly FlowRow[]) =>
  rows.some(({ pieces }) =>
    pieces.some(
      ({ left, text }, index) =>
        index === 1 && Math.abs(left - start) < TOLERANCE && !/\d/.test(text) && !/\d/.test(pieces[0].text),
    ),
  );

/** Whether numbers of other rows end, and texts begin, exactly where a number and the text behind it meet. */
const isEdge = ([end, start]: Seam, rows: readonly FlowRow[]) =>
  rows.some(({ pieces }) =>
    pieces.some(({ text, right }, index) => index > 0 && isNumeric(text) && Math.abs(right - end) < SAME_PLACE),
  ) &&
  rows.filter(({ pieces }) =>
    pieces.some(({ text, left }, index) => index > 0 && /^\p{L}/u.test(text) && Math.abs(left - start) < SAME_PLACE),
  ).length > 1;

/** Whether rows are counted, as "46 16.03.2026", "47 16.03.2026" on a page without the names of the columns. */
function countRows(words: readonly (readonly FlowWord[])[]): boolean {
  const numbers = words.map(([{ text }]) => (/^\d+$/.test(text) ? Number(text) : Number.NaN));
  // As in "5 years", "6 years"; numbers of books begin with the same digits.
  const isUnit = new Set(words.map(([, { text }]) => text.slice(0, 3))).size === 1 && /^\p{L}/u.test(words[0][1].text);
  return (
    numbers.length >= FEWEST_COUNTED &&
    !isUnit &&
    numbers.slice(1).every((number, index) => number === numbers[index] + 1)
  );
}

/** Whether a single name above begins where the numbers do and reaches over the texts behind them, as "Wahlbezirk" above "01 Rathaus". */
function haveOneName([, start]: Seam, [first]: readonly FlowPiece[], rows: readonly FlowRow[]): boolean {
  const index = rows.findIndex(({ pieces }) => pieces.includes(first));
  return rows
    .slice(Math.max(0, index - MOST_NAME_LINES), index)
    .some(
      ({ pieces: [name, ...others] }) =>
        others.length > 0 &&
        /^\p{L}{4}/u.test(name.words[0].text) &&
        Math.abs(name.left - first.left) < TOLERANCE &&
        name.words[0].right > start + TOLERANCE,
    );
}

/** Whether one name stands above the numbers, and another above the texts behind them, which has nothing else below it. */
function haveOwnNames(own: readonly LeadingNumber[], rows: readonly FlowRow[]): boolean {
  const [[end, start]] = own.map(({ seam }) => seam);
  const [left, right] = [Math.min(...own.map((one) => one.left)), Math.max(...own.map((one) => one.right))];
  const first = rows.findIndex(({ pieces }) => pieces === own[0].pieces);
  const names = rows
    .slice(Math.max(0, first - MOST_NAME_LINES), first)
    .flatMap(({ pieces }) => (pieces.length > 1 ? pieces : []));
  const isFree = (name: FlowPiece) =>
    own.every((one) => !one.pieces.some((piece) => piece.left !== one.left && sharedWidth(piece, name) > 0));
  return (
    own.every(({ isFirst }) => !isFirst) &&
    names.some((name) => name.left < end && name.right > left && name.right < start) &&
    names.some((name) => name.left > start - TOLERANCE && name.right < right && isFree(name))
  );
}

/**
 * Parts numbers from the texts of the next column where only a blank is between them: the numbers begin anywhere and
 * end below each other, and there the texts begin.
 */
export function partAtRightEdges(parts: readonly FlowPart[]): FlowPart[] {
  const rows = parts.filter(isRow);
  const open = rows.flatMap(({ pieces }) => pieces.flatMap(leadingNumber));
  const all = [...open];
  const blank = usualBlank(rows);
  const seams: Seam[] = [];
  while (open.length > 0) {
    const own = open.filter(({ seam }) => isSame(seam, open[0].seam));
    const above = rows.slice(
      0,
      rows.findIndex(({ pieces }) => pieces === own[0].pieces),
    );
    const haveNames = () => areNamed(own[0].seam, above, own[0].next) || haveOwnNames(own, rows);
    // Mere dashes lead the items of lists.
    const holdNumbers = own.some(({ number }) => /\d/.test(number));
    // As "10821 Bäckerei Vogt" above the invoices of each customer.
    const areHeadings =
      own.every(({ pieces }) => pieces.length === 1) &&
      rows.filter(({ pieces }) => pieces.length > 1).length > own.length;
    if (
      holdNumbers &&
      !areHeadings &&
      !beginTogether(own, all) &&
      (isEdge(own[0].seam, rows) || areParted(own, rows, blank) || (own.length >= FEWEST_NUMBERS && haveNames()))
    ) {
      seams.push(own[0].seam);
    }
    for (const one of own) open.splice(open.indexOf(one), 1);
  }
  // Items of a list stand alone.
  const inTables = rows.filter(({ pieces }) => pieces.length > 1);
  const counted = inTables.flatMap(({ pieces }) =>
    pieces.filter(isCounted).map((piece) => ({ seam: seamBefore(piece, 1), piece })),
  );
  while (counted.length > 0) {
    const [{ seam }] = counted;
    const own = counted.filter((other) => isSame(other.seam, seam));
    const areRows = () =>
      areNamed(seam, rows) ||
      beginBelowName(seam, rows) ||
      (countRows(own.map(({ piece }) => piece.words)) &&
        !haveOneName(
          seam,
          own.map(({ piece }) => piece),
          rows,
        ));
    if (own.length >= FEWEST_NUMBERS && areRows()) seams.push(seam);
    for (const one of own) counted.splice(counted.indexOf(one), 1);
  }
  if (seams.length === 0) return [...parts];
  const part = (piece: FlowPiece): FlowPiece[] => {
    const { words } = piece;
    const index = words.findIndex((_, at) => at > 0 && seams.some((seam) => isSame(seam, seamBefore(piece, at))));
    if (index < 0) return [piece];
    return [withWords(piece, words.slice(0, index)), ...part(withWords(piece, words.slice(index)))];
  };
  // A line of the text above the table can have a blank there by chance.
  const isText = ({ pieces }: FlowRow) => pieces.length === 1 && pieces.flatMap(leadingNumber).length === 0;
  return parts.map((row) => (isRow(row) && !isText(row) ? { ...row, pieces: row.pieces.flatMap(part) } : row));
}

/**
 * Parts a number from the text behind it that fills the next column, in a row that seems to have nothing there: the
 * number ends exactly where those of other rows do, and these have their next texts further right.
 */
export function partBeforeEmpty(parts: readonly FlowPart[]): FlowPart[] {
  const ends = parts.filter(isRow).flatMap(({ pieces }) =>
    pieces.slice(1).flatMap((next, index) => {
      const { text, left, right } = pieces[index];
      return isNumeric(text) ? [{ first: pieces[0], left, right, next }] : [];
    }),
  );
  const part = (piece: FlowPiece, index: number, pieces: readonly FlowPiece[]): FlowPiece | FlowPiece[] => {
    const { words } = piece;
    const count = words.findIndex(({ text }) => !isNumeric(text) || /^\(\D*\)$/.test(text));
    if (count < 1 || FLAG.test(words[count].text)) return piece;
    const isBelow = ({ first, right }: (typeof ends)[number]) =>
      Math.abs(right - words[count - 1].right) < TOLERANCE && sharedWidth(first, pieces[0]) > 0;
    const above = ends.filter(isBelow);
    const lefts = above.map(({ left }) => left);
    const slot = Math.max(...above.map(({ next }) => next.right));
    const isEmpty = piece.right < slot + 1 && !(pieces[index + 1]?.left < slot);
    if (above.length < FEWEST_NUMBERS || Math.max(...lefts) - Math.min(...lefts) < 2 || !isEmpty) return piece;
    return [withWords(piece, words.slice(0, count)), withWords(piece, words.slice(count))];
  };
  return parts.map((row) => (isRow(row) ? { ...row, pieces: row.pieces.flatMap(part) } : row));
}

/** Parts them where a text that stands alone, as the name of the column does, begins exactly above or below the names. */
export function partNumberedNames(parts: readonly FlowPart[]): FlowPart[] {
  const rows = parts.filter(isRow);
  const names = rows
    .flatMap(({ pieces }) => pieces.map((piece) => nameAfterNumber(piece)))
    .filter((left) => left !== undefined);
  if (names.length < FEWEST_NUMBERS) return [...parts];
  const starts = rows.flatMap(({ pieces }) => pieces.slice(1).filter(({ text }) => /\p{L}/u.test(text)));
  const isStart = (left: number | undefined) => {
    const isHere = (other: number) => left !== undefined && Math.abs(other - left) < TOLERANCE;
    return starts.some((start) => isHere(start.left)) && names.filter(isHere).length >= FEWEST_NUMBERS;
  };
  // Among them, some numbers can be short.
  const part = (piece: FlowPiece) =>
    isStart(nameAfterNumber(piece, DIGITS))
      ? [withWords(piece, piece.words.slice(0, 1)), withWords(piece, piece.words.slice(1))]
      : piece;
  return parts.map((row) => (isRow(row) ? { ...row, pieces: row.pieces.flatMap(part) } : row));
}

/** Between two values: the parts of one stand a blank apart. */
const WIDEST_BLANK = 1.6;

/** The place of the wide blank in a text such as "15.02.2027  95,00 €", with a value before and one behind it. */
function seamOfValues(piece: FlowPiece, blank: number): { index: number; seam: Seam } | undefined {
  const { words, size } = piece;
  const index = words.findIndex(({ left }, at) => at > 0 && left - words[at - 1].right > WIDEST_BLANK * blank * size);
  const texts = [words.slice(0, index), words.slice(index)].map((part) => part.map(({ text }) => text).join(' '));
  return index > 0 && texts.every((text) => /\d/.test(text) && isNumeric(text))
    ? { index, seam: seamBefore(piece, index) }
    : undefined;
}

/** Parts the values of two narrow columns, where rows hold nothing else and the same room runs down between them. */
export function partPairs(parts: readonly FlowPart[]): FlowPart[] {
  const rows = parts.filter(isRow);
  const blank = usualBlank(rows);
  const pairs = rows.flatMap((row) => {
    const found = row.pieces.length === 1 ? seamOfValues(row.pieces[0], blank) : undefined;
    return found ? [{ row, ...found }] : [];
  });
  const isColumn = ({ row: { left } }: (typeof pairs)[number]) => {
    const own = pairs.filter(({ row }) => Math.abs(row.left - left) < TOLERANCE);
    const room = Math.min(...own.map(({ seam }) => seam[1])) - Math.max(...own.map(({ seam }) => seam[0]));
    return own.length >= FEWEST_NUMBERS && room > WIDEST_BLANK * blank * own[0].row.size;
  };
  const starts = new Map(pairs.filter(isColumn).map(({ row, index }) => [row, index]));
  return parts.map((row) => {
    const start = isRow(row) ? starts.get(row) : undefined;
    if (!isRow(row) || start === undefined) return row;
    const [piece] = row.pieces;
    return {
      ...row,
      pieces: [piece.words.slice(0, start), piece.words.slice(start)].map((words) => withWords(piece, words)),
    };
  });
}

const FEWEST_UNITS = 2;

/**
 * Keeps the sign of a currency with its amount where it is drawn with a letter, as in "79,00 C": it is the same behind
 * all amounts. Different letters are a column of their own.
 */
export function joinLetterUnits(parts: readonly FlowPart[]): FlowPart[] {
  const letterOf = ({ words }: FlowPiece) => {
    const [amount, letter] = words.slice(-2).map(({ text }) => text);
    return letter && /^\p{Lu}$/u.test(letter) && AMOUNT.test(amount) ? letter : undefined;
  };
  const letters = parts.filter(isRow).flatMap(({ pieces }) => pieces.flatMap((piece) => letterOf(piece) ?? []));
  if (letters.length < FEWEST_UNITS || new Set(letters).size > 1) return [...parts];
  const join = (piece: FlowPiece): FlowPiece => {
    if (!letterOf(piece)) return piece;
    const [amount, letter] = piece.words.slice(-2);
    return {
      ...piece,
      words: [...piece.words.slice(0, -2), { ...letter, text: `${amount.text} ${letter.text}`, left: amount.left }],
    };
  };
  return parts.map((row) => (isRow(row) ? { ...row, pieces: row.pieces.map(join) } : row));
}
