/** Whether the lines on both sides of a gap are columns of text, or the cells of a table or form. */

import { median } from '../../formats/arithmetic.ts';
import { inRows, LONE_MARKER, type PlacedLine } from './placed-lines.ts';

/**
 * Whether the text on both sides of a gap is read side after side: running text in columns, or running text beside a
 * box of its own, whose rows don't stand on the lines of the text. All else is a table or a form.
 */
export function areColumns(left: readonly PlacedLine[], right: readonly PlacedLine[]): boolean {
  const isText = (side: readonly PlacedLine[]) => strips(side).every((strip) => wordsPerRow(strip) >= 2);
  if (isText(left) && isText(right) && !endRows(left, right) && !areEntries(left, right)) return true;
  const [text, box] = wordsPerRow(left) > wordsPerRow(right) ? [left, right] : [right, left];
  if (text.length < 5 || wordsPerRow(text) < 5) return false;
  return !standsOnLines(box, text) || beginsBesideSentences(box, text);
}

/** With a blank between them. */
const NEXT_ITEMS = 2;

/**
 * Whether half of the rows on the right or more are the last cells of a table's rows, each written directly after the
 * cells on its left. A single line above them, such as the date of a letter, can close the gap between them.
 */
function endRows(left: readonly PlacedLine[], right: readonly PlacedLine[]): boolean {
  const rows = inRows(right);
  const cells = rows.filter(({ length }) => length > 1);
  const goesOn = ([{ line, baseline }]: readonly PlacedLine[]) =>
    left.some((cell) => Math.abs(cell.baseline - baseline) < SAME_LINE) &&
    left.some((cell) => {
      const step = line.items[0] - cell.line.items[cell.line.items.length - 1];
      return cell.baseline < baseline + SAME_LINE && step > 0 && step <= NEXT_ITEMS;
    });
  return (
    cells.length > 0 &&
    cells.length >= 0.5 * rows.length &&
    strips(cells.flat()).some((strip) => wordsPerRow(strip) < 2) &&
    cells.every(goesOn)
  );
}

const LEAST_SHARE_NAMED = 0.8;

/** Whether the texts on the right are the entries of a form, each written directly after its name and a colon. */
function areEntries(left: readonly PlacedLine[], right: readonly PlacedLine[]): boolean {
  const names = left.filter(({ line }) => /:\s*$/.test(line.text));
  const rows = inRows(right);
  const named = rows.filter(([{ line, baseline }]) =>
    names.some((name) => {
      const step = line.items[0] - name.line.items[name.line.items.length - 1];
      return Math.abs(name.baseline - baseline) < OFF_LINE && step > 0 && step <= NEXT_ITEMS;
    }),
  );
  return named.length >= FEWEST_WRITTEN_ROWS && named.length >= LEAST_SHARE_NAMED * rows.length;
}

/** In points. */
const OFF_LINE = 0.5;
const EVEN_STEP = 0.3;

/**
 * Whether the rows of a box stand on the lines of the text beside it. Smaller ones, such as the years in a curriculum
 * vitae, can all stand a little off the line that they belong to.
 */
function standsOnLines(box: readonly PlacedLine[], text: readonly PlacedLine[]): boolean {
  const steps = box.map(({ baseline }) =>
    text.reduce((nearest, other) => {
      const step = other.baseline - baseline;
      return Math.abs(step) < Math.abs(nearest) ? step : nearest;
    }, Number.POSITIVE_INFINITY),
  );
  const isEven = Math.max(...steps) - Math.min(...steps) < EVEN_STEP;
  const reach = OFF_LINE + (isEven ? Math.abs(text[0].line.size - box[0].line.size) : 0);
  return steps.filter((step) => Math.abs(step) < reach).length >= 0.5 * box.length;
}

const FEWEST_BESIDE_SENTENCES = 3;
const LEAST_BESIDE_SENTENCES = 0.75;

/** The rows of a column, and whether each goes on with the one above, which had no room for its first word. */
function wrappedRows(column: readonly PlacedLine[]) {
  const rows = inRows(column);
  const edge = Math.max(...column.map(({ right }) => right));
  return rows.map((row, index) => {
    const [{ line, left, right, baseline }] = row.length > 1 && LONE_MARKER.test(row[0].line.text) ? row.slice(1) : row;
    const above = rows[index - 1]?.at(-1);
    const wordEnd = line.text.search(/\s/);
    const firstWord = wordEnd < 0 ? right - left : ((right - left) * wordEnd) / line.text.length;
    return { baseline, size: line.size, isWrapped: !!above && above.right + firstWord + 0.2 * line.size > edge };
  });
}

/**
 * Whether items of a list begin beside the further lines of sentences, as ingredients do beside their recipe. In a table,
 * nothing begins there.
 */
function beginsBesideSentences(list: readonly PlacedLine[], text: readonly PlacedLine[]): boolean {
  const items = wrappedRows(list);
  const isText = (row: readonly PlacedLine[]) => row.some(({ line }) => /\p{L}{2}/u.test(line.text));
  if (!inRows(list).every(isText)) return false;
  const further = wrappedRows(text).filter(
    ({ baseline, size, isWrapped }) =>
      isWrapped && baseline < items[0].baseline && baseline > items[items.length - 1].baseline - 0.2 * size,
  );
  const beside = further.filter(({ baseline, size }) =>
    items.some((item) => !item.isWrapped && Math.abs(item.baseline - baseline) < 0.2 * size),
  );
  return beside.length >= FEWEST_BESIDE_SENTENCES && beside.length >= LEAST_BESIDE_SENTENCES * further.length;
}

/** In words, of a line that goes on in the next one. */
const SHORTEST_SENTENCE_LINE = 4;
const FEWEST_WRITTEN_ROWS = 2;

/** Lines with fewer words, as those of notes in the margin, are sentences where several begin in the middle of one. */
const FEWEST_CONTINUED = 3;
const SHORTEST_CONTINUED_LINE = 2;

const hasSentence = (column: readonly PlacedLine[]) => {
  const rows = inRows(column);
  const wrapped = wrappedRows(column).flatMap(({ isWrapped }, index) => (isWrapped ? index : []));
  const wordsAbove = (index: number) => wordsPerRow(rows[index - 1]);
  const isContinued = (index: number) =>
    wordsAbove(index) >= SHORTEST_CONTINUED_LINE && /^\s*\p{Ll}/u.test(rows[index][0].line.text);
  return (
    wrapped.some((index) => wordsAbove(index) >= SHORTEST_SENTENCE_LINE) ||
    wrapped.filter(isContinued).length >= FEWEST_CONTINUED
  );
};

/** Whether text runs on from row to row in all columns of one side. */
export const areSentences = (side: readonly PlacedLine[]) => strips(side).every(hasSentence);

/** Whether the texts of its rows were written one after the other, several times over. */
function isWrittenInRows(side: readonly PlacedLine[]): boolean {
  const columns = strips(side);
  const written = side.filter(({ line }) => line.items.length > 0).sort((a, b) => a.line.items[0] - b.line.items[0]);
  const places = written.map((line) => columns.findIndex((column) => column.includes(line)));
  return places.filter((place, index) => place < places[index - 1]).length >= FEWEST_WRITTEN_ROWS;
}

/** Its columns, also below a heading over several of them. */
const columnsOfRows = (side: readonly PlacedLine[]) =>
  strips(
    inRows(side)
      .filter(({ length }) => length > 1)
      .flat(),
  );

/** Whether its columns were written one after another, from left to right. */
function isWrittenInColumns(side: readonly PlacedLine[]): boolean {
  const columns = columnsOfRows(side).map((column) => column.flatMap(({ line }) => line.items));
  return (
    columns.length > 1 && columns.slice(1).every((items, index) => Math.max(...columns[index]) < Math.min(...items))
  );
}

const FEWEST_NUMBER_ROWS = 3;

const isFigures = ({ line }: PlacedLine) => /^\P{L}*\d\P{L}*$/u.test(line.text);

/** Whether numbers stand behind several texts, as in a table, whose title can reach over its columns. */
const holdsNumberRows = (side: readonly PlacedLine[]) =>
  inRows(side).filter((row) => row.slice(1).some(isFigures)).length >= FEWEST_NUMBER_ROWS;

/** In sizes of the text, for the cells of a row. */
const OFF_HEIGHT = 0.2;

/** In sizes of the text. The names of a table's columns are hardly larger than its cells. */
const LEAST_HEADING_SIZE = 1.15;

/** Whether each column begins with a heading of its own, as the panels of a leaflet or the days of a programme. */
function areHeaded(side: readonly PlacedLine[], textSize: number): boolean {
  const isHeading = ({ line }: PlacedLine) => line.size >= LEAST_HEADING_SIZE * textSize && /\p{L}{3}/u.test(line.text);
  return strips(side).every((column) => inRows(column)[0].some(isHeading));
}

/** Years and counts can be a table of their own. */
const isAmount = (cell: PlacedLine) => isFigures(cell) && /\d[.,]\d\d\D*$/.test(cell.line.text);

/**
 * Whether the right side holds only amounts below the names of its columns, each on the height of a text on the left.
 * Text recognition reads the columns of a table one after another, too.
 */
function areAmountsOfTexts(left: readonly PlacedLine[], right: readonly PlacedLine[]): boolean {
  const rows = inRows(right).slice(1);
  const isBesideText = ([{ baseline, line }]: readonly PlacedLine[]) =>
    left.some(
      (text) => Math.abs(text.baseline - baseline) < OFF_HEIGHT * line.size && /\p{L}{2}/u.test(text.line.text),
    );
  return rows.length >= FEWEST_NUMBER_ROWS && rows.flat().every(isAmount) && rows.every(isBesideText);
}

/**
 * Whether one side was written down to its end before the other began, as programs write columns, however short these
 * are. A table they write row by row. What text flows around can come before or after it.
 */
export function areWrittenApart(left: readonly PlacedLine[], right: readonly PlacedLine[]): boolean {
  const [first, second] = [left, right]
    .map((side) => side.flatMap(({ line }) => line.items))
    .sort((a, b) => Math.min(...a) - Math.min(...b));
  if (first.length === 0 || second.length === 0 || Math.max(...first) > Math.min(...second)) return false;
  if (areAmountsOfTexts(left, right)) return false;
  // The columns of a single table can be written one after another, too; then no further names begin on the right.
  const areOfTable = [left, right].every((side) => holdsNumberRows(side) && isWrittenInColumns(side));
  const [next] = areOfTable ? columnsOfRows(right) : [];
  if (next && next.filter(isFigures).length > 0.5 * next.length) return false;
  // All the text on the title page of a leaflet can be large.
  const textSize = Math.min(...[left, right].map((side) => median(side.map(({ line }) => line.size)) ?? 0));
  return [left, right].every(
    (side) =>
      isWrittenInRows(side) ||
      holdsNumberRows(side) ||
      strips(side).every((column) => hasSentence(column) || areHeaded(column, textSize)),
  );
}

const FEWEST_UNEVEN_ROWS = 12;
const LEAST_SHARE_WITH_WORDS = 0.6;
const LARGEST_LEVEL_SHARE = 0.6;

/** In points. */
const SAME_LINE = 0.05;
const FEWEST_FIGURES = 3;
const FEWEST_ITEMS = 2;

/**
 * Whether quantities, prices and amounts stand on the line of a text on the left, as in the items of an invoice, whose
 * dates and totals above and below them have nothing beside them.
 */
function holdsItems(left: readonly PlacedLine[], right: readonly PlacedLine[]): boolean {
  const isFigure = ({ line }: PlacedLine) => /\d/.test(line.text);
  const isNamed = ([{ baseline }]: readonly PlacedLine[]) =>
    left.some((name) => Math.abs(name.baseline - baseline) < SAME_LINE && /\p{L}{2}/u.test(name.line.text));
  const items = inRows(right).filter((row) => row.length >= FEWEST_FIGURES && row.every(isFigure) && isNamed(row));
  return items.length >= FEWEST_ITEMS;
}

/**
 * Whether the rows on both sides stand on heights of their own, as in the side column of a curriculum vitae. Those of a
 * table share theirs, or stand in the middle between two where texts are centred beside each other.
 */
export function areUneven(left: readonly PlacedLine[], right: readonly PlacedLine[]): boolean {
  const [fewer, more] = [left, right].map(inRows).sort((a, b) => a.length - b.length);
  if (fewer.length < FEWEST_UNEVEN_ROWS) return false;
  // Numbers belong to the texts beside them, however they stand.
  const hasWords = (rows: readonly PlacedLine[][]) =>
    rows.filter((row) => row.some(({ line }) => /\p{L}{3}/u.test(line.text))).length >=
    LEAST_SHARE_WITH_WORDS * rows.length;
  if (!hasWords(fewer) || !hasWords(more) || holdsItems(left, right)) return false;
  const heights = more.map(([{ baseline }]) => baseline);
  const pitch = median(heights.slice(1).map((baseline, index) => heights[index] - baseline)) ?? 0;
  const level = fewer.filter(([{ baseline }]) => {
    const off = Math.min(...heights.map((height) => Math.abs(height - baseline))) / pitch;
    return off < 0.1 || Math.abs(off - 0.5) < 0.1;
  });
  return level.length < LARGEST_LEVEL_SHARE * fewer.length;
}

/** The lines divided wherever a gap runs through all of them. */
function strips(lines: readonly PlacedLine[]): PlacedLine[][] {
  const found: PlacedLine[][] = [];
  let end = Number.NEGATIVE_INFINITY;
  for (const line of [...lines].sort((a, b) => a.left - b.left)) {
    if (line.left - end >= 0.8 * line.line.size) found.push([]);
    found[found.length - 1].push(line);
    end = Math.max(end, line.right);
  }
  return found;
}

/** How many words most rows hold; 0 when the rows don't fill their width, as in a table. */
export function wordsPerRow(lines: readonly PlacedLine[]): number {
  const rows = inRows(lines).map((row) => ({
    left: row[0].left,
    right: Math.max(...row.map((line) => line.right)),
    filled: row.reduce((sum, line) => sum + line.right - line.left, 0),
    words: row.reduce((sum, { line }) => sum + (line.text.match(/\p{L}{2,}/gu)?.length ?? 0), 0),
  }));
  const width = Math.max(...rows.map((row) => row.right)) - Math.min(...rows.map((row) => row.left));
  const fillsColumn = (median(rows.map((row) => row.right - row.left)) ?? 0) >= 0.5 * width;
  const hasWideGaps = (median(rows.map((row) => row.filled / (row.right - row.left || 1))) ?? 0) < 0.6;
  return fillsColumn && !hasWideGaps ? (median(rows.map((row) => row.words)) ?? 0) : 0;
}
