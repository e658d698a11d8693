/** Merged cells of a sheet: the text stands in the first cell that shows, the others only make room for it. */

import { COVERED_ABOVE, COVERED_LEFT, EMPTY_CELL, isFilled, MOST_CELLS, type SourceCell } from './source-sheet.ts';

/** Counted from 0, both ends included. */
export interface MergedArea {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** `rows` may have holes. Areas are cut where the sheet's own text ends, but not before the cell that shows theirs. */
export function joinMerged(
  rows: SourceCell[][],
  areas: readonly MergedArea[],
  isHidden: { row(index: number): boolean; column(index: number): boolean },
): void {
  let width = 0;
  rows.forEach((row) => {
    width = Math.max(width, row.length);
  });
  let joined = 0;
  for (const { left, top, right, bottom } of areas) {
    const text = rows[top]?.[left] ?? EMPTY_CELL;
    const hasText = isFilled(text);
    let isFirstRow = true;
    for (let row = top; row <= bottom && (row < rows.length || (hasText && isFirstRow)); row++) {
      // A forged file may cover the same cells again and again.
      if (++joined > MOST_CELLS) return;
      if (isHidden.row(row)) continue;
      let isFirstColumn = true;
      for (let column = left; column <= right && (column < width || (hasText && isFirstColumn)); column++) {
        if (++joined > MOST_CELLS) return;
        if (isHidden.column(column)) continue;
        rows[row] ??= [];
        const cells = rows[row];
        while (cells.length < column) cells.push(EMPTY_CELL);
        cells[column] = !isFirstColumn ? COVERED_LEFT : isFirstRow ? text : COVERED_ABOVE;
        isFirstColumn = false;
      }
      isFirstRow = false;
    }
  }
}
