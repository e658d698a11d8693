/** Finds the tables among the rows of a page. */

import { median } from '../../formats/arithmetic.ts';
import { joinBlockLines } from '../../pdf/text/page-blocks.ts';
import { sharedWidth } from '../../pdf/text/reading-order.ts';
import type { Barriers } from '../../pdf/text/rulings.ts';
import { hasHeaderRow } from '../../pdf/text/text-tables.ts';
import type { FlowPage, FlowPart, FlowPiece, FlowRow } from './flow-rows.ts';
import type { FlowTable } from './flow-text.ts';
import {
  type Atom,
  type Column,
  columnsOf,
  columnsUnder,
  isNumeric,
  partAtColumns,
  rowAtoms,
  usualBlank,
} from './table-columns.ts';
import { countHeaderLines, headerTexts, isNumber } from './table-header.ts';
import { groupLines, isDivided, NARROWEST_PITCH, rowTexts, type TableLine } from './table-rows.ts';

const SMALLEST_FILLED_SHARE = 0.5;
const FEWEST_STEPS = 4;
/** Of a table with two columns and no numbers. */
const FEWEST_TEXT_ROWS = 4;
/** In text sizes. */
const LARGEST_ROW_DISTANCE = 3;
/** Of rows whose texts stand exactly below each other. */
const LARGEST_ALIGNED_DISTANCE = 8;
const HEADER_DISTANCE = 2.6;
const CONTINUED_CELL_DISTANCE = 1.75;
/** In words. */
const LONGEST_CELL_LINE = 7;
const LONGEST_SUBHEADING = 12;
const COMPARED_ROWS = 4;
const LONGEST_HEADER = 4;
/** Lines without a column beside them, between two rows of a table. */
const MOST_LONE_LINES = 3;
const CAPTION =
  /^(?:Table|Tabelle|Tab\.|Figure|Fig\.|Abbildung|Abb\.|Tableau|Diagramm|Exhibit)\s*[A-Z]{0,2}[.-]?\s?\d/i;

/** Dots lead to the pages, which only grow. */
function isContents(rows: readonly FlowRow[]): boolean {
  const numbers = rows.map(({ pieces }) => Number(/^\.?(\d{1,4})$/.exec(pieces.at(-1)!.text)?.[1]));
  const isEntry = (row: FlowRow, index: number) =>
    row.pieces.length === 2 && numbers[index] > 0 && !(numbers[index] < numbers[index - 1]);
  return rows.filter(({ hasLeader }) => hasLeader).length >= 0.5 * rows.length && rows.every(isEntry);
}

/** Running text in columns, and headings with their numbers. */
function isNoTable(rows: readonly FlowRow[]): boolean {
  if (isContents(rows.filter(({ pieces }) => pieces.length > 1))) return true;
  const isSentence = ({ text }: FlowPiece) => text.split(' ').length > LONGEST_CELL_LINE;
  const isOutline = rows.every(({ pieces }) => pieces.length === 2 && /^\d+(\.\d+)*\.?$/.test(pieces[0].text));
  return (
    rows.some(({ pieces }) => pieces.filter(isSentence).length > 1) ||
    (isOutline && rows.some(({ pieces }) => /\d\.\d/.test(pieces[0].text)))
  );
}

/** A table as it is found; rows can still join it. */
interface Found {
  rows: FlowRow[];
  /** As wide as a blank in its text. */
  blank: number;
  columns: Column[];
}

/** Rows on one height are one row, in whatever order they were read. */
function joinBeside(rows: readonly FlowRow[]): FlowRow[] {
  const joined: FlowRow[] = [];
  for (const row of rows.toSorted((a, b) => b.baseline - a.baseline)) {
    const last = joined.at(-1);
    if (!last || last.baseline - row.baseline > 0.25 * row.size) {
      joined.push(row);
      continue;
    }
    const pieces = [...last.pieces, ...row.pieces].sort((a, b) => a.left - b.left);
    const [left, right] = [Math.min(last.left, row.left), Math.max(last.right, row.right)];
    joined[joined.length - 1] = { ...last, pieces, left, right };
  }
  return joined;
}

const linesOf = ({ rows, blank, columns }: Found): TableLine[] =>
  rows.map((row) => ({
    atoms: rowAtoms(row, blank).flatMap((atom) => partAtColumns(atom, columns, blank)),
    baseline: row.baseline,
    size: row.size,
  }));

/** The labels of a chart stand in rows too, but hardly any of these fills its columns, and most are mere numbers. */
function isFilled(rows: readonly (readonly Atom[])[], columns: readonly Column[]): boolean {
  if (!rows.flat().some(({ text }) => /\p{L}{2}/u.test(text))) return false;
  const counts = rows.filter(({ length }) => length > 1).map(({ length }) => length);
  return median(counts)! >= SMALLEST_FILLED_SHARE * columns.length;
}

/** The scale below a chart: numbers with even steps. The years above a table have them too. */
function endsWithScale(rows: readonly (readonly Atom[])[]): boolean {
  return rows.slice(-2).some((atoms) => {
    const numbers = atoms.flatMap(({ text }) => text.split(' ')).map((text) => Number(/^([\d.]+)%?$/.exec(text)?.[1]));
    const steps = numbers.slice(1).map((number, index) => number - numbers[index]);
    return steps.length >= FEWEST_STEPS && steps.every((step) => step > 0 && Math.abs(step - steps[0]) < 1e-6);
  });
}

/** A few words, each with a text that explains it. */
const areNotes = (rows: readonly FlowRow[]) =>
  rows.length < FEWEST_TEXT_ROWS && rows.every(({ pieces }) => pieces.length < 3 && !isNumeric(pieces.at(-1)!.text));

/** A note below the table, whose words happen to stand far apart. */
const isNote = (atoms: readonly Atom[], columns: readonly Column[]) =>
  atoms.some((atom) => {
    const [first, last] = columnsUnder(atom, columns);
    return last > first;
  }) && !atoms.slice(1).some(({ text }) => isNumeric(text));

function findTable(rows: FlowRow[], pageBlank: number): Found | undefined {
  if (rows.filter(({ pieces }) => pieces.length > 1).length < 2) return undefined;
  const blank = usualBlank(rows, pageBlank);
  const atoms = rows.map((row) => rowAtoms(row, blank));
  const columns = columnsOf(atoms);
  if (columns.length < 2 || isNoTable(rows) || !isFilled(atoms, columns)) return undefined;
  if (areNotes(rows) || (atoms.length > 2 && endsWithScale(atoms))) return undefined;
  return { rows, blank, columns };
}

function tableOf(table: Found, rulings: Barriers | undefined): FlowTable {
  const { rows, columns } = table;
  const lines = linesOf(table);
  const count = countHeaderLines(lines, columns);
  const header = headerTexts(lines.slice(0, count), columns, rulings);
  const body = groupLines(lines.slice(count), columns, rulings).map((group) => rowTexts(group, columns));
  const cells = [...header, ...body].map((texts) => texts.map(joinBlockLines));
  const isBoldRow = rows[0].pieces.every(({ bold }) => bold) && !rows.at(-1)!.pieces.every(({ bold }) => bold);
  return { kind: 'table', rows: cells, hasHeader: isBoldRow || hasHeaderRow(cells) };
}

const distance = (above: CentredRow, row: FlowRow) =>
  ((above.parts?.at(-1) ?? above).baseline - row.baseline) / Math.max(above.size, row.size);

/** The share of a row's texts that stand below those of the last rows. */
function alignedShare(row: FlowRow, run: readonly FlowRow[], blank: number): number {
  const above = run
    .filter((other) => other.pieces.length > 1)
    .slice(-COMPARED_ROWS)
    .flatMap((other) => rowAtoms(other, blank));
  const placesOf = ({ left, right }: Atom) => [left, right, (left + right) / 2];
  const isBelow = (atom: Atom) => {
    const places = placesOf(atom);
    return above.some((other) => placesOf(other).some((place, index) => Math.abs(place - places[index]) < 2));
  };
  const atoms = rowAtoms(row, blank);
  return atoms.filter(isBelow).length / atoms.length;
}

const hasNumbers = ({ pieces }: FlowRow) => pieces.slice(1).some(isNumber);

/** The header of the next table. */
const namesColumns = (row: FlowRow, run: readonly FlowRow[]) => !hasNumbers(row) && run.filter(hasNumbers).length > 1;

const usualDistance = (run: readonly FlowRow[]) =>
  median(run.slice(1).map((row, index) => distance(run[index], row))) ?? LARGEST_ROW_DISTANCE;

/** Whether a row can belong to the table above: rows far apart, or behind a line of text, have to fit its columns. */
function isNext(row: FlowRow, run: readonly FlowRow[], lone: readonly FlowRow[], blank: number): boolean {
  const above = lone.at(-1) ?? run[run.length - 1];
  const gap = distance(above, row);
  // Whether it does belong shows with the next row.
  if (row.pieces.length === 1) return gap < LARGEST_ALIGNED_DISTANCE;
  const share = alignedShare(row, run, blank);
  // The names of the columns may be centred above texts that are not.
  const isFirst = run.length === 1 && run[0].pieces.length === row.pieces.length;
  if (gap > LARGEST_ROW_DISTANCE) return gap < LARGEST_ALIGNED_DISTANCE && (share > 0.6 || isFirst);
  const isFar = gap > 1.3 * usualDistance(run);
  if (namesColumns(row, run) && (isFar || share < 0.5)) return false;
  const isHeader = run.length <= LONGEST_HEADER && !run.some(hasNumbers);
  return isFirst || isHeader || share > (lone.length > 0 ? 0.4 : isFar ? 0.3 : -1);
}

/** A single text that can stand between the rows of a table: a subheading, or a cell's next line. */
function isLoneLine({ pieces: [piece] }: FlowRow, run: readonly FlowRow[]): boolean {
  // Notes are set in smaller type, headings of the text in larger.
  if (Math.abs(piece.size - run.at(-1)!.size) > 0.1 * piece.size) return false;
  const second = Math.min(...run.flatMap(({ pieces }) => pieces.slice(1).map(({ left }) => left)));
  if (piece.left > second - 1) return true;
  return piece.text.split(' ').length <= LONGEST_SUBHEADING && !CAPTION.test(piece.text);
}

/** Several rows that are one, because their texts are centred beside each other. */
interface CentredRow extends FlowRow {
  parts?: FlowRow[];
}

const plainRows = (rows: readonly CentredRow[]): FlowRow[] => rows.flatMap((row) => row.parts ?? row);

/** The texts of both rows, with those below each other put together. */
function joinTexts(upper: CentredRow, lower: FlowRow): CentredRow {
  const pieces = [...upper.pieces];
  for (const piece of lower.pieces) {
    const index = pieces.findIndex((other) => sharedWidth(other, piece) > 0);
    if (index < 0) pieces.push(piece);
    else {
      const other = pieces[index];
      const text = joinBlockLines([other.text, piece.text]);
      const [left, right] = [Math.min(other.left, piece.left), Math.max(other.right, piece.right)];
      pieces[index] = { ...other, text, left, right, words: [{ text, left, right }] };
    }
  }
  return {
    ...upper,
    pieces: pieces.sort((a, b) => a.left - b.left),
    left: Math.min(upper.left, lower.left),
    right: Math.max(upper.right, lower.right),
    parts: [...(upper.parts ?? [upper]), lower],
  };
}

/** A short text beside the middle of a long one stands between two of its lines. */
function joinCentred(rows: readonly FlowRow[]): CentredRow[] {
  const joined: CentredRow[] = [];
  const isBeside = (upper: FlowRow | undefined, lower: FlowRow | undefined) =>
    upper && lower && distance(upper, lower) < NARROWEST_PITCH && sharedWidth(upper, lower) < 0;
  for (const [index, row] of rows.entries()) {
    const [above, below] = [rows[index - 1], rows[index + 1]];
    const isMiddle = isBeside(above, row) && isBeside(row, below) && sharedWidth(above, below) > 0;
    const isEnd = isBeside(above, row) && joined.at(-1)?.parts?.at(-1) === above;
    if (isMiddle || isEnd) joined[joined.length - 1] = joinTexts(joined[joined.length - 1], row);
    else joined.push(row);
  }
  return joined;
}

function findInStretch(parts: readonly FlowPart[], blank: number): (FlowPart | Found)[] {
  const found: (FlowPart | Found)[] = [];
  let rows: FlowRow[] = [];
  for (const part of parts) {
    if ('kind' in part) {
      found.push(...findInRows(rows, blank), part);
      rows = [];
    } else rows.push(part);
  }
  return [...found, ...findInRows(rows, blank)];
}

function findInRows(rows: readonly FlowRow[], blank: number): (FlowRow | Found)[] {
  const found: (FlowRow | Found)[] = [];
  let run: CentredRow[] = [];
  let lone: CentredRow[] = [];
  const close = () => {
    const notes = [];
    let table = findTable(run, blank);
    while (table && isNote(rowAtoms(run.at(-1)!, blank), table.columns)) {
      notes.unshift(run.pop()!);
      while (run.at(-1)?.pieces.length === 1) notes.unshift(run.pop()!);
      table = findTable(run, blank);
    }
    if (table) found.push(table);
    else found.push(...plainRows(run));
    found.push(...plainRows([...notes, ...lone]));
    run = [];
    lone = [];
  };
  for (const row of joinCentred(rows)) {
    if (run.length > 0 && !isNext(row, run, lone, blank)) close();
    const fillsColumns = run.length > 0 && rowAtoms(row, blank).length > 1 && alignedShare(row, run, blank) > 0.6;
    if (row.pieces.length > 1 || fillsColumns) {
      run.push(...lone, row);
      lone = [];
    } else if (run.length > 0 && lone.length < MOST_LONE_LINES && isLoneLine(row, run)) lone.push(row);
    else {
      close();
      found.push(...plainRows([row]));
    }
  }
  close();
  return found;
}

const isFound = (part: FlowPart | Found): part is Found => 'columns' in part;
const isRow = (part: FlowPart | Found): part is FlowRow => 'pieces' in part;

/** Whether a row above a table is a part of its header, rather than its title or the text before it. */
function isHeaderPart(row: FlowRow, { rows, columns }: Found, rulings: Barriers | undefined): boolean {
  const [top, second] = rows;
  const [left, right] = [columns[0][0], columns.at(-1)![1]];
  if (row.left < left - row.size || row.right > right + row.size) return false;
  if (row.baseline <= top.baseline) return row.baseline > rows.at(-1)!.baseline;
  const reach = Math.max(HEADER_DISTANCE, second ? 1.4 * distance(top, second) : 0);
  if (distance(row, top) > reach || Math.abs(row.size - top.size) > 0.1 * top.size) return false;
  if (isDivided(row.baseline, top.baseline, columns[0], rulings) || CAPTION.test(row.pieces[0].text)) return false;
  const isAtLeft = row.pieces.length === 1 && row.left < columns[0][1];
  const isTitle = isAtLeft && (row.right > columns[1][0] || distance(row, top) > 1.35 || top.left > columns[0][1]);
  const isCentred = row.pieces.length === 1 && Math.abs(row.left + row.right - left - right) < 6;
  return !isTitle && !isCentred && row.pieces.every(({ text }) => text.split(' ').length <= LONGEST_CELL_LINE);
}

/** How many of the lines begin in the middle of a sentence. */
const isProse = (rows: readonly FlowRow[]) =>
  rows.slice(1).filter((row, index) => {
    const [above, below] = [rows[index].pieces[0].text, row.pieces[0].text];
    return /^\p{Ll}/u.test(below) && above.split(' ').length > 3 && !/[.:;]$/.test(above);
  }).length >
  0.25 * rows.length;

/**
 * The column of a table that was taken for a column of the page: its texts stand beside the rows, on their heights.
 */
function columnBeside({ rows, columns }: Found, loose: ReadonlySet<FlowRow>, isLeft: boolean): FlowRow[] {
  const [top, bottom] = [rows[0], rows[rows.length - 1]];
  const isInReach = (row: FlowRow) =>
    row.baseline < top.baseline + 0.3 * top.size &&
    row.baseline > bottom.baseline - CONTINUED_CELL_DISTANCE * bottom.size &&
    row.pieces.length === 1 &&
    (isLeft ? row.right < columns[0][0] : row.left > columns.at(-1)![1]);
  const beside = [...loose].filter(isInReach).sort((a, b) => b.baseline - a.baseline);
  const isMatched = (row: FlowRow) => beside.some((other) => Math.abs(other.baseline - row.baseline) < 0.3 * row.size);
  const filled = rows.filter(({ pieces }) => pieces.length > 1);
  return filled.filter(isMatched).length >= 0.7 * filled.length && !isProse(beside) ? beside : [];
}

/** A header of several rows can be read apart from its table. */
function isHeaderOf({ rows: names }: Found, { rows, columns }: Found): boolean {
  const [last, top] = [names[names.length - 1], rows[0]];
  return (
    names.length <= LONGEST_HEADER &&
    !names.some(hasNumbers) &&
    last.baseline > top.baseline &&
    distance(last, top) < HEADER_DISTANCE &&
    names.every(({ left, right }) => left > columns[0][0] - last.size && right < columns.at(-1)![1] + last.size)
  );
}

/** The rows with those that make a table put together. */
export function withTables(stretches: FlowPage, rulings?: Barriers): FlowPage {
  const blank = usualBlank(stretches.flat().filter(isRow));
  const found = stretches.map((stretch) => findInStretch(stretch, blank));
  const tables = found.flat().filter(isFound);
  const parts = found.map((stretch) =>
    stretch.flatMap((part) => (isFound(part) && tables.some((table) => isHeaderOf(part, table)) ? part.rows : part)),
  );
  // Headings over several columns look like columns of their own, and then stand in another stretch.
  const loose = new Set(parts.flat().filter(isRow));
  const upwards = [...loose].sort((a, b) => a.baseline - b.baseline);
  for (const table of parts.flat().filter(isFound)) {
    for (const isLeft of [true, false]) {
      const beside = columnBeside(table, loose, isLeft);
      const wider = beside.length > 0 && findTable(joinBeside([...table.rows, ...beside]), blank);
      if (!wider) continue;
      Object.assign(table, wider);
      for (const row of beside) loose.delete(row);
    }
    for (const row of upwards) {
      if (!loose.has(row) || !isHeaderPart(row, table, rulings)) continue;
      loose.delete(row);
      table.rows = joinBeside([...table.rows, row]);
    }
  }
  const partOf = (part: FlowPart | Found): FlowPart[] =>
    isFound(part) ? [tableOf(part, rulings)] : !isRow(part) || loose.has(part) ? [part] : [];
  return parts.map((stretch) => stretch.flatMap(partOf)).filter(({ length }) => length > 0);
}
