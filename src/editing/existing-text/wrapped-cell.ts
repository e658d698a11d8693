/** The lines of one cell where cells side by side wrap, in a table that may have no lines between its rows. */

import { columnAround, crossesHorizontalRuling, LIST_MARKER_PATTERN } from '../../pdf/text/paragraphs.ts';
import { inRows, type PlacedLine, placeLine, sharedWidth } from '../../pdf/text/placed-lines.ts';
import type { Barriers } from '../../pdf/text/tables/rulings.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';

/** In text sizes: the distance of a cell's lines, and of a table's rows. */
const FARTHEST_LINE = 1.9;
const FARTHEST_ROW = 4;
/** In points: the distance of a cell's lines differs no more, as browsers round it to pixels. */
const SLACK = 0.8;
/** In points: a greater difference may also be the little room between two rows. */
const EXACT = 0.35;
const FEWEST_ROWS = 2;

/** An amount, a quantity, a date or a time. */
const IS_FIGURE = /^[^\p{L}]*\d[^\p{L}]*(?:€|EUR|Euro|%|Uhr|Stk\.?|Std\.?|h|m²?|kg|g|l)?$/u;
const isFigure = ({ line }: PlacedLine) => IS_FIGURE.test(line.text.trim());

/** "USt-IdNr: DE123", or a website: one on each line. */
const IS_ENTRY = /^[^\s:]+(?:\s[^\s:]+)?\s?:\s?[^\s/]|^\S+(?:@|\.)\S+\.\p{L}{2,}$/u;
/** Texts with figures in the same places, such as codes, are entries of a list. */
const shapeOf = ({ line }: PlacedLine) =>
  line.text
    .trim()
    .replace(/\p{L}+/gu, 'a')
    .replace(/\d+/g, '0');
/** As "F", "S" and "frei" in a roster. */
const areSigns = (above: PlacedLine, below: PlacedLine) =>
  /^\p{Lu}{1,2}$/u.test(below.line.text.trim()) && above.line.text.trim().length < 5;
const areEntries = (above: PlacedLine, below: PlacedLine) =>
  areSigns(above, below) ||
  (isFigure(below) && above.line.text.trim().split(' ').length < 3) ||
  above.line.text.trim().endsWith(':') ||
  IS_ENTRY.test(below.line.text.trim()) ||
  (/\d/.test(below.line.text) && shapeOf(above) === shapeOf(below));

const isAligned = (a: PlacedLine, b: PlacedLine) =>
  [a.left - b.left, a.right - b.right, (a.left + a.right - b.left - b.right) / 2].some((apart) => Math.abs(apart) < 1);

const widthOfFirstWord = ({ text, width }: TextLine) => (width * (text.trim().split(/\s/)[0].length + 1)) / text.length;

/** The rows around a line that make a table, up to texts that run across several of its columns. */
function tableAround(rows: readonly PlacedLine[][], at: number): PlacedLine[][] {
  const { size } = rows[at][0].line;
  const runsAcross = (row: readonly PlacedLine[], next: readonly PlacedLine[]) =>
    row.some((line) => next.filter((other) => sharedWidth(line, other) > size).length > 1);
  let [first, last] = [at, at];
  const distance = (upper: number) =>
    rows[upper] && rows[upper + 1] ? rows[upper][0].baseline - rows[upper + 1][0].baseline : Infinity;
  const belongs = (row: readonly PlacedLine[]) =>
    !rows.slice(first, last + 1).some((member) => runsAcross(row, member) || runsAcross(member, row));
  for (;;) {
    const [above, below] = [distance(first - 1), distance(last)];
    // The nearer one first: the last line of a cell, by itself, doesn't tell a table from the text below it.
    const canRise = above < FARTHEST_ROW * size && belongs(rows[first - 1]);
    const canSink = below < FARTHEST_ROW * size && belongs(rows[last + 1]);
    if (canRise && (above <= below || !canSink)) first--;
    else if (canSink) last++;
    else break;
  }
  return rows.slice(first, last + 1);
}

/** Null where the line stands in no table, or where nothing tells the table's rows apart. */
export function findWrappedCell(
  lines: readonly TextLine[],
  line: TextLine,
  barriers: Barriers | undefined,
): TextLine[] | null {
  const { size, dir } = line;
  const column = columnAround(lines, line).map((other) => placeLine(other, dir));
  const allRows = inRows(column);
  const at = allRows.findIndex((row) => row.some((placed) => placed.line === line));
  if (at < 0) return null;
  const rows = tableAround(allRows, at);
  const own = allRows[at].find((placed) => placed.line === line)!;
  if (rows.filter((row) => row.length > 1).length < FEWEST_ROWS) return null;

  const rowOf = new Map(rows.flatMap((row, index) => row.map((placed) => [placed, index] as const)));
  const cells = [...rowOf.keys()];
  /** The nearest text above in the same column. */
  const aboveOf = new Map<PlacedLine, PlacedLine>();
  for (const [index, cell] of cells.entries()) {
    let above = index - 1;
    while (above >= 0 && sharedWidth(cells[above], cell) <= 0) above--;
    if (above >= 0) aboveOf.set(cell, cells[above]);
  }
  const gapAbove = (cell: PlacedLine) => (aboveOf.get(cell)?.baseline ?? Infinity) - cell.baseline;
  const gaps = cells.map(gapAbove).filter((gap) => gap > 0.9 * size && gap < FARTHEST_ROW * size);
  const pitch = Math.min(...gaps);
  if (pitch > FARTHEST_LINE * size) return null;
  const isNear = (cell: PlacedLine) => gapAbove(cell) < pitch + SLACK;
  /** Two numbers and more that each stand right below another. */
  const isCloseRow = (row: readonly PlacedLine[]) =>
    row.filter((cell) => isFigure(cell) && gapAbove(cell) < pitch + EXACT && isFigure(aboveOf.get(cell)!)).length > 1;
  /** The table has more room between its rows than between the lines of a cell. */
  const isSpaced =
    !rows.some(isCloseRow) &&
    gaps.filter((gap) => Math.abs(gap - pitch * Math.round(gap / pitch)) > SLACK).length >= FEWEST_ROWS;

  const flows = (cell: PlacedLine): boolean => {
    const above = aboveOf.get(cell);
    if (!above || !isNear(cell) || !isAligned(above, cell)) return false;
    if (areEntries(above, cell) || LIST_MARKER_PATTERN.test(`${cell.line.text} `)) return false;
    if (above.line.fontName !== cell.line.fontName || Math.abs(above.line.size - cell.line.size) > 0.1) return false;
    const from = Math.max(above.left, cell.left);
    const to = Math.min(above.right, cell.right);
    if (crossesHorizontalRuling(barriers, above.baseline, cell.baseline, from, to)) return false;
    const room = Math.max(...cells.filter((other) => isAligned(other, cell)).map((other) => other.line.width));
    return above.line.text.trim().endsWith('-') || above.line.width + widthOfFirstWord(cell.line) > room - 0.5 * size;
  };
  const startOf = (cell: PlacedLine): PlacedLine => (goesOn(cell) ? startOf(aboveOf.get(cell)!) : cell);
  const known = new Map<PlacedLine, boolean>();
  const goesOn = (cell: PlacedLine): boolean => {
    const result = known.get(cell) ?? isContinued(cell);
    known.set(cell, result);
    return result;
  };
  const isContinued = (cell: PlacedLine): boolean => {
    if (!flows(cell)) return false;
    const beside = rows[rowOf.get(cell)!].filter((other) => other !== cell);
    if (beside.some((other) => isNear(other) && !flows(other))) return false;
    const startRow = rows[rowOf.get(startOf(aboveOf.get(cell)!))!];
    // The date of the next entry, say, below that of this one.
    if (beside.some((other) => !isNear(other) && startRow.includes(aboveOf.get(other)!))) return false;
    const isFull = beside.length + 1 >= startRow.length;
    if (isFull && [aboveOf.get(cell)!, cell].every(({ line }) => !/\s/.test(line.text.trim()))) return false;
    if (isSpaced && gapAbove(cell) < pitch + EXACT) return true;
    if (beside.some((other) => !isNear(other))) return false;
    return !isFull;
  };
  const start = startOf(own);
  const found = [start];
  for (;;) {
    const next = cells.find((cell) => aboveOf.get(cell) === found.at(-1) && goesOn(cell));
    if (!next) break;
    found.push(next);
  }
  return found.map((placed) => placed.line);
}
