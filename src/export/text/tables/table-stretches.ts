/**
 * Tables whose cells hold several lines of text look like columns to read. What tells them apart: their rows begin on
 * one height, and between the rows there is room, or a line, across all columns.
 */

import { median } from '../../../formats/arithmetic.ts';
import { inRows, type PlacedLine, sharedWidth } from '../../../pdf/text/placed-lines.ts';
import type { Stretch } from '../../../pdf/text/reading-order.ts';
import { areWrittenApart } from '../../../pdf/text/side-by-side.ts';
import type { Barriers } from '../../../pdf/text/tables/rulings.ts';
import { partAtTables } from './across-columns.ts';
import { isPriced } from './cells/numeric-text.ts';
import { joinFramed } from './frames.ts';
import { isNumber } from './header/names-or-values.ts';
import { joinLastRows } from './last-rows.ts';
import { isDivided, NARROWEST_PITCH, WIDEST_INDENT, WIDEST_PITCH } from './rows/table-rows.ts';

const FEWEST_ROWS = 3;
/** In lines; columns of text have longer paragraphs. */
const MOST_LINES_OF_ROW = 8;
const LARGEST_SHARE_ACROSS = 0.2;
/** Of the distance of two lines. */
const ROOM_BETWEEN_ROWS = 1.25;
/** The same where texts are centred beside each other, and so stand between the lines of longer ones. */
const ROOM_BETWEEN_CENTRED = 1.1;
const LEAST_CENTRED_SHARE = 0.25;
/** Of the distances in a column, from the smallest. */
const LINE_PITCH = 0.25;

const extentOf = (lines: readonly PlacedLine[]) => ({
  left: Math.min(...lines.map(({ left }) => left)),
  right: Math.max(...lines.map(({ right }) => right)),
});

const pitchesOf = (lines: readonly PlacedLine[]) => {
  const heights = inRows(lines).map(([{ baseline }]) => baseline);
  return heights.slice(1).map((baseline, index) => heights[index] - baseline);
};

/** The distance of the lines of one text, where there are such; many texts of a table have a single line. */
const linePitchOf = (columns: readonly (readonly PlacedLine[])[]) =>
  Math.min(
    ...columns.map((column) => {
      // The names of its columns can be centred beside each other.
      const [{ line }] = column;
      const pitches = pitchesOf(column).filter((pitch) => pitch > NARROWEST_PITCH * line.size);
      return pitches.sort((a, b) => a - b)[Math.floor(LINE_PITCH * pitches.length)] ?? Number.POSITIVE_INFINITY;
    }),
  );

/** The lines that stand between two rooms, or two borders, across all columns. */
function bandsOf(columns: readonly (readonly PlacedLine[])[], rulings: Barriers | undefined): PlacedLine[][] {
  const rows = inRows(columns.flat());
  const extents = [columns.flat(), ...columns].map(extentOf);
  const pitch = linePitchOf(columns);
  const steps = pitchesOf(columns.flat());
  const between = steps.filter((step) => step > 0.3 * pitch && step < 0.7 * pitch);
  const room = between.length > LEAST_CENTRED_SHARE * steps.length ? ROOM_BETWEEN_CENTRED : ROOM_BETWEEN_ROWS;
  // The line below a heading in one column says nothing about the texts beside it.
  const isDividedAcross = (upper: number, lower: number) => {
    const [all, ...own] = extents.map(({ left, right }) => isDivided(upper, lower, [left, right], rulings));
    return all && own.filter(Boolean).length > 1;
  };
  const bands: PlacedLine[][] = [];
  for (const row of rows) {
    const above = bands.at(-1)?.at(-1);
    const isParted =
      !above || above.baseline - row[0].baseline > room * pitch || isDividedAcross(above.baseline, row[0].baseline);
    if (isParted) bands.push([...row]);
    else bands.at(-1)!.push(...row);
  }
  return bands;
}

const wordCount = ({ line }: PlacedLine) => line.text.trim().split(/\s+/).length;

/** How many of the rows below the first begin in the middle of a sentence from the row above. */
function sentencesAcross(column: readonly PlacedLine[], bands: readonly (readonly PlacedLine[])[]): number {
  const { left, right } = extentOf(column);
  return column.slice(1).filter((line, index) => {
    const above = column[index];
    const isCut = !bands.some((band) => band.includes(above) && band.includes(line));
    const isFull = above.right > right - 0.25 * (right - left) && Math.min(wordCount(above), wordCount(line)) > 3;
    return isCut && isFull && /^\p{Ll}/u.test(line.line.text);
  }).length;
}

/** In distances of the lines. */
const OFF_LEVEL = 0.35;
const LEAST_LEVEL_SHARE = 0.6;

/** Whether the texts of most rows begin, end or have their middle on one height, as cells do and columns of text don't. */
function areLevel(
  bands: readonly (readonly PlacedLine[])[],
  columns: readonly (readonly PlacedLine[])[],
  pitch: number,
): boolean {
  const rows = bands.map((band) =>
    columns.flatMap((column) => {
      const heights = column.filter((line) => band.includes(line)).map(({ baseline }) => baseline);
      if (heights.length === 0) return [];
      const [top, bottom] = [Math.max(...heights), Math.min(...heights)];
      return { top, middle: (top + bottom) / 2, bottom };
    }),
  );
  const shared = rows.filter(({ length }) => length > 1);
  return (['top', 'middle', 'bottom'] as const).some((side) => {
    const level = shared.filter((cells) => {
      const heights = cells.map((cell) => cell[side]);
      return Math.max(...heights) - Math.min(...heights) < OFF_LEVEL * pitch;
    });
    return level.length >= LEAST_LEVEL_SHARE * shared.length;
  });
}

/** Without the sums at the end, as below the positions of an invoice: names and numbers in the last column only. */
function withoutSums(
  bands: readonly (readonly PlacedLine[])[],
  columns: readonly (readonly PlacedLine[])[],
): (readonly PlacedLine[])[] {
  const last = columns.toSorted((a, b) => extentOf(b).left - extentOf(a).left)[0];
  const isSum = (row: readonly PlacedLine[]) => row.length === 2 && isNumber({ text: row[1].line.text.trim() });
  const areSums = (band: readonly PlacedLine[]) =>
    band.every((line) => last.includes(line)) && inRows(band).every(isSum);
  return bands.slice(0, bands.findLastIndex((band) => !areSums(band)) + 1);
}

function areTable(columns: readonly (readonly PlacedLine[])[], rulings: Barriers | undefined): boolean {
  const bands = withoutSums(bandsOf(columns, rulings), columns);
  const isRow = (band: readonly PlacedLine[]) =>
    columns.filter((column) => column.some((line) => band.includes(line))).length > 1 &&
    inRows(band).length <= MOST_LINES_OF_ROW;
  const across = Math.max(...columns.map((column) => sentencesAcross(column, bands)));
  const pitch = linePitchOf(columns);
  return (
    bands.length >= FEWEST_ROWS &&
    areLevel(bands, columns, pitch) &&
    bands.filter(isRow).length >= 0.75 * bands.length &&
    across < LARGEST_SHARE_ACROSS * bands.length
  );
}

const FEWEST_NAMED_COLUMNS = 3;
/** In distances of the lines beside them. */
const ROOM_BETWEEN_NAMES = 1.5;

const onHeightOf = (line: PlacedLine) => (other: PlacedLine) =>
  Math.abs(other.baseline - line.baseline) < 0.2 * line.line.size;

/**
 * Rows without room between them: the short texts of one column stand apart, and beside each of them the texts of all
 * columns begin.
 */
function haveNames(all: readonly (readonly PlacedLine[])[]): boolean {
  // The names of the columns can stand above them.
  const columns = all.filter((lines) => inRows(lines).length > 1);
  return columns.some((names) => {
    const others = columns.filter((column) => column !== names);
    const pitch = median(others.flatMap(pitchesOf));
    const isLevel = (row: PlacedLine) => others.every((column) => column.some(onHeightOf(row)));
    // Below the name of a group stand those of its columns, beside which nothing does.
    const rows = inRows(names)
      .map(([first]) => first)
      .filter((row, index) => index !== 1 || isLevel(row));
    if (columns.length < FEWEST_NAMED_COLUMNS || rows.length < FEWEST_ROWS || !pitch) return false;
    const bands = rows.map((row, index) =>
      columns.flat().filter(({ baseline }) => {
        const next = rows[index + 1]?.baseline ?? Number.NEGATIVE_INFINITY;
        return baseline < row.baseline + 0.2 * pitch && baseline > next + 0.2 * pitch;
      }),
    );
    return (
      (median(pitchesOf(names)) ?? 0) > ROOM_BETWEEN_NAMES * pitch &&
      rows.every(isLevel) &&
      others.every((column) => sentencesAcross(column, bands) === 0)
    );
  });
}

/** Of the texts; the next line of one can begin with a number or a name. */
const LEAST_LEVEL_BEGINNINGS = 0.85;
const FEWEST_FURTHER_LINES = 3;
const MOST_LINES_OF_NAMES = 4;
/** In points. */
const SAME_INDENT = 0.3;

/** The lines that go on with a text, as they are indented below its first. */
function hangingLines(column: readonly PlacedLine[]): Set<PlacedLine> {
  const hanging = new Set<PlacedLine>();
  for (const line of column) {
    const above = column.findLast((other) => other.baseline > line.baseline + 1 && sharedWidth(other, line) > 0);
    if (!above || above.baseline - line.baseline > WIDEST_PITCH * line.line.size) continue;
    const indent = line.left - above.left;
    if (indent > 2 || (indent > -SAME_INDENT && hanging.has(above))) hanging.add(line);
  }
  return hanging;
}

/** Whether the first word of a line would have fitted behind the one above, so that it begins a text. */
function hadRoom(line: PlacedLine, column: readonly PlacedLine[]): boolean {
  const { text } = line.line;
  const word = ((line.right - line.left) * (text.trimStart().indexOf(' ') + 1 || text.length)) / text.length;
  const above = column.findLast(({ baseline }) => baseline > line.baseline + 1);
  return above !== undefined && above.right + word < extentOf(column).right;
}

/**
 * The lines that begin a text. Beside a column in which each line does, as one of names, so do those with a small letter
 * on its heights, if most of them had room on the line above.
 */
function findBeginnings(columns: readonly (readonly PlacedLine[])[]): PlacedLine[][] {
  const hanging = columns.map(hangingLines);
  const plain = columns.map((column, index) =>
    column.filter((line) => !/^\p{Ll}/u.test(line.line.text) && !hanging[index].has(line)),
  );
  const names = columns.find((column, index) => plain[index].length === column.length && column.length > FEWEST_ROWS);
  if (!names) return plain;
  const small = columns.map((column, index) =>
    column.filter((line) => !plain[index].includes(line) && names.some(onHeightOf(line))),
  );
  const free = small.flatMap((lines, index) => lines.filter((line) => hadRoom(line, columns[index])));
  if (free.length <= 0.5 * small.flat().length) return plain;
  return columns.map((column, index) => column.filter((line) => [...plain[index], ...small[index]].includes(line)));
}

/** Texts begin only where they do in all columns, and go on between: a row reaches from one such height to the next. */
function beginTogether(columns: readonly (readonly PlacedLine[])[]): boolean {
  const beginnings = findBeginnings(columns);
  const isLevel = (line: PlacedLine) => beginnings.every((column) => column.some(onHeightOf(line)));
  // The names of the columns can end on one height instead.
  const first = beginnings[0].find(isLevel)?.baseline ?? 0;
  const names = columns.flat().filter(({ baseline }) => baseline > first + 1);
  const areNames = inRows(names).length <= MOST_LINES_OF_NAMES;
  const count = beginnings.flat().filter((line) => !areNames || !names.includes(line)).length;
  return (
    beginnings[0].filter(isLevel).length > FEWEST_ROWS &&
    columns.flat().length - count >= FEWEST_FURTHER_LINES &&
    beginnings.flat().filter(isLevel).length >= LEAST_LEVEL_BEGINNINGS * count
  );
}

const LEAST_ROWS_OF_TABLE = 0.7;
const BULLET = /^\s*[•●▪◦‣∙·○■□]\s*$/;

/** One column is a table by itself, and each of its rows goes on in the others. Bullets make none. */
const goOnBeside = (columns: readonly (readonly PlacedLine[])[]) =>
  columns.some((column) => {
    const rows = inRows(column.filter(({ line }) => !BULLET.test(line.text)));
    return (
      rows.length > FEWEST_ROWS &&
      rows.filter(({ length }) => length > 1).length >= LEAST_ROWS_OF_TABLE * rows.length &&
      rows.every(([first]) => columns.every((other) => other.some(onHeightOf(first)))) &&
      columns.every((other) => inRows(other).length === rows.length)
    );
  });

/** Of the rows with numbers; others are centred beside names of several lines. */
const LEAST_NAMED_ROWS = 0.8;

/** One column holds rows of numbers, and the other their names and nothing else. */
function areNamesBeside(columns: readonly (readonly PlacedLine[])[]): boolean {
  const [names, values] = columns;
  if (columns.length !== 2 || inRows(names).length !== names.length || sentencesAcross(names, []) > 0) return false;
  const rows = inRows(values);
  const numbered = rows.filter((row) => row.length > 1 && row.some(({ line }) => isNumber({ text: line.text.trim() })));
  const [pitch = 0] = [median(pitchesOf(names))];
  const [top, bottom] = [values[0].baseline + pitch, values[values.length - 1].baseline - pitch];
  return (
    numbered.length > FEWEST_ROWS &&
    names.every(({ baseline }) => baseline < top && baseline > bottom) &&
    numbered.filter(([first]) => names.some(onHeightOf(first))).length >= LEAST_NAMED_ROWS * numbered.length
  );
}

/** In words, above the texts of the items. */
const LONGEST_TITLE = 3;

/**
 * The items of an invoice with long texts: beside the names of the amounts stands that of the texts, and beside each price
 * and its amount an item begins.
 */
function areItemsBeside(columns: readonly (readonly PlacedLine[])[]): boolean {
  if (columns.length !== 2) return false;
  const [texts, values] = columns.map(inRows);
  const textOf = (row: readonly PlacedLine[]) => row.map(({ line }) => line.text.trim()).join(' ');
  // The sum of a tax can name its basis.
  const priced = values.filter((row) => /^\d/.test(textOf(row)) && isPriced(textOf(row)));
  const names = values[values.indexOf(priced[0]) - 1];
  if (!names || /\d/.test(textOf(names)) || !textOf(names).includes(' ')) return false;
  const [title, first, ...others] = [names, ...priced].map(([value]) =>
    texts.findIndex((row) => row.some(onHeightOf(value))),
  );
  return (
    title >= 0 && first === title + 1 && !others.includes(-1) && textOf(texts[title]).split(' ').length <= LONGEST_TITLE
  );
}

/**
 * The texts in the order they were written, parted wherever one stands in an earlier column than that before it: the rows
 * of a table that was written cell by cell.
 */
function writtenRows(columns: readonly (readonly PlacedLine[])[]): PlacedLine[][][] {
  const texts = columns
    .toSorted((a, b) => extentOf(a).left - extentOf(b).left)
    .flatMap((lines, column) => lines.map((line) => ({ line, column })))
    .sort((a, b) => a.line.line.items[0] - b.line.line.items[0]);
  const rows: PlacedLine[][][] = [];
  for (const [index, { line, column }] of texts.entries()) {
    if (index === 0 || column < texts[index - 1].column) rows.push(columns.map(() => []));
    rows.at(-1)![column].push(line);
  }
  return rows;
}

const FEWEST_WRAPPED_ROWS = 2;

/**
 * One column is a table by itself, and each of its rows was written together with the text beside it, whose further lines
 * reach below no other row. A page that was written line by line says nothing of its rows.
 */
function areWrittenInRows(columns: readonly (readonly PlacedLine[])[]): boolean {
  const rows = writtenRows(columns);
  const full = rows.filter((cells) => cells.every(({ length }) => length > 0));
  const heights = rows.map((cells) => cells.flat().map(({ baseline }) => baseline));
  const isTableRow = (cell: readonly PlacedLine[]) => inRows(cell).some(({ length }) => length > 1);
  const isWrapped = (cells: readonly (readonly PlacedLine[])[]) =>
    cells.slice(1).some(([first], index) => first.baseline > cells[index].at(-1)!.baseline + 1);
  return (
    full.length >= FEWEST_ROWS &&
    full.length >= LEAST_ROWS_OF_TABLE * rows.length &&
    heights.every((own, index) => index === 0 || Math.max(...own) < Math.min(...heights[index - 1])) &&
    full.filter(isWrapped).length >= FEWEST_WRAPPED_ROWS &&
    columns.some(
      (_, column) => full.filter((cells) => isTableRow(cells[column])).length >= LEAST_ROWS_OF_TABLE * full.length,
    )
  );
}

const areBeside = (a: readonly PlacedLine[], b: readonly PlacedLine[]) => {
  const [top, bottom] = [Math.min(a[0].baseline, b[0].baseline), Math.max(a.at(-1)!.baseline, b.at(-1)!.baseline)];
  return top >= bottom && sharedWidth(extentOf(a), extentOf(b)) < 0;
};

/** In distances of the columns' own rows. */
const FARTHEST_NEIGHBOUR = 2.4;

const MOST_CONTINUED = 4;

/** Running text, at least in part. */
const holdsProse = (column: readonly PlacedLine[]) => sentencesAcross(column, []) > MOST_CONTINUED;

/** Whether one of the rows next to columns has its texts where these begin: then they are the columns of one table. */
function goOnAsRows(columns: readonly Stretch[], beside: readonly (Stretch | undefined)[]): boolean {
  if (columns.every(({ lines }) => holdsProse(lines))) return false;
  const lines = columns.flatMap((column) => column.lines);
  const first = Math.min(...lines.map(({ left }) => left));
  const starts = new Set(lines.map(({ left }) => left).filter((left) => left > first + 1.5));
  const heights = lines.map(({ baseline }) => baseline);
  const [top, bottom] = [Math.max(...heights), Math.min(...heights)];
  const reach = FARTHEST_NEIGHBOUR * Math.max(...columns.map((column) => median(pitchesOf(column.lines)) ?? 0));
  const begins = columns.map((column) => extentOf(column.lines).left);
  // The further lines of a text can stand a little to the right of its first.
  const isHanging = (row: readonly PlacedLine[]) =>
    row.some(({ left, line }) => {
      const indent = begins[0] - left;
      const isBelow = (begin: number) => row.some((text) => Math.abs(begin - indent - text.left) < SAME_INDENT);
      return indent > 0 && indent < WIDEST_INDENT * line.size && begins.every(isBelow);
    });
  const isStart = ({ left }: PlacedLine) => [...starts].some((start) => Math.abs(start - left) < 1.5);
  return beside.some((stretch) => {
    const isNear = ({ baseline }: PlacedLine) => baseline < top + reach && baseline > bottom - reach;
    const near = stretch?.isColumn === false ? stretch.lines.filter(isNear) : [];
    // The number of a row can be centred beside the lines of its text.
    const isNumbered = (text: PlacedLine) =>
      near.some(
        ({ right, baseline, line }) =>
          right < text.left &&
          /^\d{1,3}\.?$/.test(line.text.trim()) &&
          Math.abs(baseline - text.baseline) < NARROWEST_PITCH * text.line.size,
      );
    const isRow = (row: readonly PlacedLine[]) => row.slice(1).some(isStart) || isHanging(row);
    return inRows(near).some(isRow) || near.some((text) => isStart(text) && isNumbered(text));
  });
}

/** Columns that are those of a table are put in rows again, together with the lines above and below them. */
export function joinTableColumns(read: readonly Stretch[], rulings: Barriers | undefined): Stretch[] {
  const inFrames = joinLastRows(read).map((stretch) => ({
    ...stretch,
    isColumn: stretch.isColumnOfFrame ?? stretch.isColumn,
  }));
  const frames: Stretch[][] = [];
  const parted = partAtTables(inFrames, rulings, holdsProse);
  for (const stretch of joinFramed(parted, rulings, ({ lines }) => holdsProse(lines))) {
    const last = frames.at(-1);
    if (last && last[0].frame === stretch.frame) last.push(stretch);
    else frames.push([stretch]);
  }
  return frames.flatMap((stretches) => joinColumns(stretches, rulings));
}

function joinColumns(stretches: readonly Stretch[], rulings: Barriers | undefined): Stretch[] {
  const joined: Stretch[] = [];
  let columns: Stretch[] = [];
  let isTableAbove = false;
  const add = (stretch: Stretch, isTable: boolean) => {
    const last = joined.at(-1);
    // Their rows can stand beside those of the columns before.
    if (last && !last.isColumn && !stretch.isColumn && (isTable || isTableAbove))
      last.lines = inRows([...last.lines, ...stretch.lines]).flat();
    else joined.push({ ...stretch, lines: [...stretch.lines] });
    isTableAbove = isTable;
  };
  const isOneTable = (columns: readonly Stretch[], next?: Stretch) => {
    const lines = columns.map((column) => column.lines);
    if (lines.slice(1).every((column, index) => areWrittenApart(lines[index], column))) return false;
    return (
      areTable(lines, rulings) ||
      haveNames(lines) ||
      beginTogether(lines) ||
      goOnBeside(lines) ||
      areNamesBeside(lines) ||
      areItemsBeside(lines) ||
      areWrittenInRows(lines) ||
      goOnAsRows(columns, [joined.at(-1), next])
    );
  };
  const close = (next?: Stretch) => {
    const lines = columns.map((column) => column.lines);
    if (columns.length > 1 && isOneTable(columns, next))
      add({ lines: inRows(lines.flat()).flat(), isColumn: false }, true);
    else for (const column of columns) add(column, false);
    columns = [];
  };
  for (const [index, stretch] of stretches.entries()) {
    if (!stretch.isColumn) {
      close(stretch);
      add(stretch, false);
      continue;
    }
    if (columns.length > 0 && !columns.some((column) => areBeside(column.lines, stretch.lines))) {
      // Where one column stands beside all others, these can be parts of one table, which was parted more than once.
      const end = stretches.findIndex((other, at) => at > index && !other.isColumn);
      const all = [...columns, ...stretches.slice(index, end < 0 ? stretches.length : end)];
      const isBesideAll = (one: Stretch) => all.every((other) => other === one || areBeside(one.lines, other.lines));
      if (!(all.some(isBesideAll) && isOneTable(all, stretches[end]))) close();
    }
    columns.push(stretch);
  }
  close();
  return joined;
}
