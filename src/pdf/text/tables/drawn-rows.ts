/**
 * The rows of tables as a page draws them. Spreadsheets and word processors set the cells of a table without borders as
 * close together as words. They draw each cell by itself, though, and in rows below each other the cells begin or end in the
 * same places.
 */

import type { TextRun } from '../../content/text-runs.ts';

/** The room between two pieces of text that were drawn one after the other. */
export type Seam = [from: number, to: number];

export interface DrawnRow {
  y: number;
  /** The baseline of its last line, where a cell takes several. */
  bottom: number;
  size: number;
  seams: Seam[];
  /** What stands between them. */
  cells: [left: number, right: number][];
}

/** In text sizes. */
const LEAST_GAP = 0.1;
const WIDEST_OVERLAP = 0.3;
const WIDEST_PITCH = 2.2;
/** In points. */
const OFF_PLACE = 0.5;
/** Of the seams of a row: words that are drawn one by one stand below each other only by chance. */
const LEAST_SHARE = 0.6;
const FEWEST_ROWS = 3;
const MOST_NAME_ROWS = 2;
/** In rows. */
const NEARBY = 2;

type SeamRow = Pick<DrawnRow, 'size' | 'seams'>;

const gapOf = ([from, to]: Seam) => to - from;

/**
 * Seams without any room between their texts count where others, which have some, begin or end in the same place, or lie
 * around it in a row nearby.
 */
function openSeams(rows: readonly SeamRow[], before: readonly SeamRow[]): Seam[][] {
  const openOf = ({ size, seams }: SeamRow) => seams.filter((seam) => gapOf(seam) > LEAST_GAP * size);
  const open = rows.map(openOf);
  const all = [...before.flatMap(openOf), ...open.flat()];
  const places = [0, 1].map((side) => new Set(all.map((seam) => Math.round(seam[side] / OFF_PLACE))));
  const isShared = (seam: Seam) =>
    places.some((known, side) => [-1, 0, 1].some((off) => known.has(Math.round(seam[side] / OFF_PLACE) + off)));
  return rows.map(({ seams }, index) => {
    const near = open.slice(Math.max(0, index - NEARBY), index + NEARBY + 1).flat();
    const isInGap = (seam: Seam) => near.some(([from, to]) => seam.every((x) => x > from && x < to));
    return seams.filter((seam) => open[index].includes(seam) || isShared(seam) || isInGap(seam));
  });
}

interface DrawnTexts {
  /** No text ends within a word, so that two that touch can be those of two cells. */
  areWhole?: boolean;
  /** The table at the end of the page before. */
  before?: readonly DrawnRow[];
}

export function drawnRows(runs: readonly TextRun[], { areWhole, before = [] }: DrawnTexts = {}): DrawnRow[] {
  const rows: TextRun[][] = [];
  const level = runs.filter(({ dir, glyphs }) => dir[0] > 0.999 && glyphs > 0);
  for (const run of level.sort((a, b) => b.origin[1] - a.origin[1])) {
    const last = rows.at(-1)?.[0];
    if (last && last.origin[1] - run.origin[1] < 0.3 * last.userSize) rows.at(-1)!.push(run);
    else rows.push([run]);
  }
  const all = rows.map((row) => {
    const [{ userSize: size }] = row;
    row.sort((a, b) => a.origin[0] - b.origin[0]);
    const seams = row.slice(1).map((next, index): Seam => [row[index].end[0], next.origin[0]]);
    return { size, seams: seams.filter((seam) => gapOf(seam) > (areWhole ? -WIDEST_OVERLAP : LEAST_GAP) * size) };
  });
  const open = openSeams(all, before);
  const found = rows.map((row, index): DrawnRow => {
    const [{ origin, userSize: size }] = row;
    const seams = open[index];
    const starts = [row[0].origin[0], ...seams.map(([, to]) => to)];
    const ends = [...seams.map(([from]) => from), row[row.length - 1].end[0]];
    return { y: origin[1], bottom: origin[1], size, seams, cells: starts.map((start, index) => [start, ends[index]]) };
  });
  return found.reduce<DrawnRow[]>((whole, row) => {
    const above = whole.at(-1);
    if (above && goesOn(above, row)) above.bottom = row.y;
    else whole.push(row);
    return whole;
  }, []);
}

const isBelow = (above: DrawnRow, row: DrawnRow) =>
  above.bottom - row.y < WIDEST_PITCH * above.size && Math.abs(above.size - row.size) < 0.1 * above.size;

/** Whether a row is only a further line of one of the cells above. */
const goesOn = (above: DrawnRow, row: DrawnRow) =>
  row.seams.length === 0 &&
  above.seams.length > 0 &&
  isBelow(above, row) &&
  above.cells.some(([left]) => Math.abs(left - row.cells[0][0]) < OFF_PLACE);

const sharedSeams = (row: DrawnRow, other: DrawnRow) =>
  row.seams.filter((seam) => other.seams.some((same) => seam.some((x, side) => Math.abs(x - same[side]) < OFF_PLACE)));

/** Whether each cell begins, ends or has its middle where the one above does. */
const areCellsInLine = (above: DrawnRow, row: DrawnRow) =>
  above.cells.length === row.cells.length &&
  row.cells.every(([from, to], column) => {
    const [left, right] = above.cells[column];
    return [from - left, to - right, (from + to - left - right) / 2].some((off) => Math.abs(off) < OFF_PLACE);
  });

function areAlike(above: DrawnRow, row: DrawnRow): boolean {
  const most = Math.max(above.seams.length, row.seams.length);
  const shared = sharedSeams(row, above).length;
  return isBelow(above, row) && shared > 0 && (shared >= LEAST_SHARE * most || areCellsInLine(above, row));
}

/** The rows of each table with the seams between their cells. */
export function tablesOfRows(rows: readonly DrawnRow[]): DrawnRow[][] {
  const groups: DrawnRow[][] = [];
  for (const [index, row] of rows.entries()) {
    if (index > 0 && areAlike(rows[index - 1], row)) groups.at(-1)!.push(row);
    else groups.push([row]);
  }
  return groups.flatMap((group, index): DrawnRow[][] => {
    if (group.length < FEWEST_ROWS) return [];
    const [first] = group;
    const isEven = group.every(({ seams }) => seams.length === first.seams.length);
    const parted = group.map((row, at) => {
      const beside = [group[at - 1], group[at + 1]].filter((other) => other !== undefined);
      const shared = new Set(beside.flatMap((other) => sharedSeams(row, other)));
      return isEven ? row : { ...row, seams: row.seams.filter((seam) => shared.has(seam)) };
    });
    // The names of the columns are often set in another way than what stands below them, and some reach over several.
    const names: DrawnRow[] = [];
    for (const row of groups.slice(0, index).flat().slice(-MOST_NAME_ROWS).reverse()) {
      if (!isBelow(row, names[0] ?? first) || row.seams.length > first.seams.length) break;
      const isWhole = row.seams.length === first.seams.length;
      names.unshift({ ...row, seams: isWhole ? row.seams : sharedSeams(row, first) });
    }
    return [[...names, ...parted]];
  });
}
