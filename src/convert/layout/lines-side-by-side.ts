/**
 * Invoices often hold all their items in one row of a table: an item in each line, and its amount beside it. Such lines
 * have to stay side by side, also where a text takes more or fewer lines here than in the program that wrote it.
 */

import type { LayoutToken } from '../../pdf/typesetting/typesetter.ts';

type Line = LayoutToken[];

/** What stands between two line breaks that somebody typed. */
export function typedLines(tokens: readonly LayoutToken[]): LayoutToken[][] {
  const typed: LayoutToken[][] = [];
  let isNew = true;
  for (const token of tokens) {
    if (isNew) typed.push([]);
    typed.at(-1)!.push(token);
    isNew = token.after === 'end';
  }
  return typed;
}

const isFilled = (lines: readonly Line[]) => lines.some((tokens) => tokens.some(({ text }) => text !== ''));

/**
 * `cells` hold the typed lines of a row's cells, each broken to the width of its cell. They belong together where all cells
 * have as many filled ones and one has no others: empty ones then stand for the second line of a long text beside them.
 */
export function linesSideBySide(cells: readonly Line[][][]): Line[][] {
  const several = cells.filter((typed) => typed.length > 1);
  const count = several.reduce((least, { length }) => Math.min(least, length), Number.POSITIVE_INFINITY);
  const belongTogether = several.length > 1 && several.every((typed) => typed.filter(isFilled).length === count);
  if (!belongTogether) return cells.map((typed) => typed.flat());
  const placed = cells.map((typed): Line[] => (typed.length > 1 ? [] : typed.flat()));
  const left = cells.flatMap((typed, index) => (typed.length > 1 ? { lines: placed[index], typed, next: 0 } : []));
  for (let item = 0; item < count; item++) {
    for (const cell of left) {
      while (!isFilled(cell.typed[cell.next])) cell.lines.push(...cell.typed[cell.next++]);
    }
    const start = left.reduce((most, { lines }) => Math.max(most, lines.length), 0);
    for (const cell of left) {
      while (cell.lines.length < start) cell.lines.push([]);
      for (const line of cell.typed[cell.next++]) cell.lines.push(line);
    }
  }
  return placed;
}
