/** Finds the totals, balances and differences of a table that only come out right if its doubtful numbers count one way. */

type Grid = readonly (readonly (number | undefined)[])[];

/** A number whose sign, or whether it counts at all, the table doesn't say. */
type IsDoubtful = (row: number, column: number) => boolean;

const NEAR = 0.006;
const isSame = (one: number, other: number) => Math.abs(one - other) < NEAR;

/** Smaller whole numbers add up by chance. */
const LEAST_TOTAL = 100;
/** Rows that are looked at: comparing each column with each other takes its time. */
const MOST_ROWS = 300;
const MOST_COLUMNS = 16;
const FEWEST_ROWS = 2;
/** Of the rows that could show a balance or difference. */
const LEAST_SHARE = 0.7;

interface Term {
  n: number;
  isDoubtful: boolean;
}

/** How many totals below their numbers hold doubtful ones. */
function countTotals(terms: readonly Term[]): number {
  let count = 0;
  // Each total takes the place of what it sums, so that totals of totals are found too.
  let open: Term[] = [];
  for (const term of terms) {
    let sum = 0;
    let start = open.length - 1;
    let isFound = false;
    let terms = 0;
    for (; start >= 0; start--) {
      if (open[start].n === 0) continue;
      sum += open[start].n;
      terms++;
      const isTelling = terms > 2 || Math.abs(term.n) >= LEAST_TOTAL || !Number.isInteger(term.n);
      isFound = terms > 1 && isTelling && isSame(sum, term.n);
      if (isFound) break;
    }
    if (isFound) {
      const isDoubtful = term.isDoubtful || open.slice(start).some((one) => one.isDoubtful);
      if (isDoubtful) count++;
      open = open.slice(0, start);
    }
    open.push(term);
  }
  return count;
}

/** How often a relation between the columns of a row holds with doubtful numbers; 0 unless it holds in most rows. */
function countRows(
  { length }: Grid,
  isDoubtfulRow: (row: number) => boolean,
  holds: (row: number) => boolean | undefined,
): number {
  let [tried, held, telling] = [0, 0, 0];
  for (let row = 0; row < length; row++) {
    const result = holds(row);
    if (result === undefined) continue;
    tried++;
    if (!result) continue;
    held++;
    if (isDoubtfulRow(row)) telling++;
  }
  return held >= FEWEST_ROWS && held >= LEAST_SHARE * tried ? telling : 0;
}

/** For each column, how many totals, balances and differences with doubtful numbers come out right. */
export function countProofs(all: Grid, isDoubtful: IsDoubtful): number[] {
  const width = Math.max(0, ...all.map(({ length }) => length));
  const proofs = Array.from({ length: width }, (_, column) =>
    countTotals(all.flatMap((row, at) => (row[column] === undefined ? [] : [termAt(row[column], at, column)]))),
  );
  function termAt(n: number, row: number, column: number): Term {
    return { n, isDoubtful: isDoubtful(row, column) };
  }
  const grid = all.slice(0, MOST_ROWS);
  const columns = proofs
    .map((_, column) => column)
    .filter((column) => grid.filter((row) => row[column] !== undefined).length >= FEWEST_ROWS);
  if (columns.length > MOST_COLUMNS) return proofs;
  const prove = (involved: readonly number[], reach: number, holds: (row: number) => boolean | undefined) => {
    const isDoubtfulRow = (row: number) =>
      involved.some((column) => isDoubtful(row, column) || (reach > 0 && isDoubtful(row - 1, column)));
    const count = countRows(grid, isDoubtfulRow, holds);
    for (const column of count > 0 ? involved : []) proofs[column] += count;
  };
  for (const [at, total] of columns.entries()) {
    for (const other of columns) {
      if (other === total) continue;
      // A balance with the movement that leads to it; the newest row may be the first.
      for (const isNewestFirst of [false, true]) {
        prove([other, total], 1, (row) => {
          const [before, now] = [grid[row - 1]?.[total], grid[row][total]];
          const moved = grid[isNewestFirst ? row - 1 : row]?.[other];
          if (before === undefined || now === undefined || !moved) return undefined;
          return isSame(isNewestFirst ? before - now : now - before, moved);
        });
      }
      for (const taken of columns) {
        if (taken === total || taken === other) continue;
        prove([other, taken, total], 0, (row) => {
          const [from, off, rest] = [other, taken, total].map((column) => grid[row][column]);
          return !from || !off || !rest ? undefined : isSame(from - off, rest);
        });
      }
    }
    // The sum of all columns before it, from one of them on.
    for (let start = at - 2; start >= 0; start--) {
      const summed = columns.slice(start, at);
      prove([...summed, total], 0, (row) => {
        const parts = summed.flatMap((column) => grid[row][column] || []);
        const sum = parts.reduce((all, part) => all + part, 0);
        return parts.length < 2 || !grid[row][total] ? undefined : isSame(sum, grid[row][total]);
      });
    }
  }
  return proofs;
}
