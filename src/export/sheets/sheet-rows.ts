/** The text of a page in the rows and columns of a spreadsheet. */

import type { FlowPage } from '../text/flow-rows.ts';

export type SheetContent = 'tables' | 'pages';

interface SheetRows {
  rows: string[][];
  /** Where in `rows` each table begins. */
  tableStarts: number[];
}

/** Tables alone stand one below the other, with an empty row between two. */
export function sheetRows(page: FlowPage, content: SheetContent): SheetRows {
  const rows: string[][] = [];
  const tableStarts: number[] = [];
  for (const part of page.flat()) {
    if ('kind' in part) {
      if (content === 'tables' && rows.length > 0) rows.push([]);
      tableStarts.push(rows.length);
      rows.push(...part.rows);
    } else if (content === 'pages') rows.push([part.pieces.map(({ text }) => text).join(' ')]);
  }
  return { rows, tableStarts };
}
