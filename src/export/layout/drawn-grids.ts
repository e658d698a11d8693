/** The lines and areas behind a page's text, as what a table can be drawn from; measured from the page's top. */

import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import type { Barriers } from '../../pdf/text/tables/rulings.ts';
import { findTablesOfText } from '../../pdf/text/tables/tall-rows.ts';
import type { PaintedArea } from './painted-areas.ts';

/** A cell between lines, with how many columns and rows it covers. */
export interface DrawnCell {
  row: number;
  column: number;
  rows: number;
  columns: number;
}

export interface DrawnGrid {
  /** Where columns meet, from the first one's left to the last one's right. */
  xs: number[];
  /** Where rows meet, from top to bottom. */
  ys: number[];
  cells: DrawnCell[];
}

export const fromTop = (areas: readonly PaintedArea[], height: number): PaintedArea[] =>
  areas.map((area) => ({ ...area, y1: height - area.y2, y2: height - area.y1 }));

/** The tables with lines around every cell. */
export function drawnGrids(
  items: readonly PageTextItem[],
  rulings: Barriers,
  { width, height }: { width: number; height: number },
): DrawnGrid[] {
  return findTablesOfText({ ...rulings, width, height }, items).map(({ placed, columns, rows }) => ({
    xs: [...columns.map(([left]) => left), columns[columns.length - 1][1]],
    ys: [...rows.map(({ y }) => height - y), height - Math.min(...placed.map(({ y1 }) => y1))],
    cells: placed.map((cell) => ({ row: cell.row, column: cell.col, rows: cell.rows, columns: cell.cols })),
  }));
}
