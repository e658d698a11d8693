/** The text of a page in the rows and columns of a spreadsheet. */

import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { extractTextTables } from '../../pdf/text/text-tables.ts';
import type { FlowPage } from '../text/flow-rows.ts';
import { withTables } from '../text/flow-tables.ts';

export type SheetContent = 'tables' | 'pages';

interface SheetRows {
  rows: string[][];
  /** Where in `rows` each table begins. */
  tableStarts: number[];
}

interface Block {
  kind: 'table' | 'led' | 'text';
  rows: string[][];
}

const isTable = ({ kind, rows }: Block) => kind !== 'text' && rows.length > 1;

function blocksOf({ stretches, rulings }: FlowPage): Block[] {
  const blocks: Block[] = [];
  for (const part of stretches.flatMap((rows) => withTables(rows, rulings))) {
    if ('kind' in part) {
      blocks.push({ kind: 'table', rows: part.rows });
      continue;
    }
    // The dots that lead from a text to its price or page have become a tab.
    const cells = part.pieces.flatMap(({ text }) => text.split('\t'));
    const isLed = cells.length > part.pieces.length;
    const last = blocks.at(-1);
    if (isLed && last?.kind === 'led') last.rows.push(cells);
    else blocks.push(isLed ? { kind: 'led', rows: [cells] } : { kind: 'text', rows: [[cells.join(' ')]] });
  }
  return blocks;
}

/** By the lines across the whole page: a table of short texts can be taken for two columns to read. */
function blocksByLines(items: readonly PageTextItem[]): Block[] {
  const { rows, tables, tableStarts } = extractTextTables(items);
  const blocks: Block[] = [];
  for (let at = 0; at < rows.length; at += blocks.at(-1)!.rows.length) {
    const table = tables[tableStarts.indexOf(at)];
    const isList = table?.every(([mark]) => /^[^\p{L}\d]?$/u.test(mark));
    blocks.push(table && !isList ? { kind: 'table', rows: table } : { kind: 'text', rows: [rows[at]] });
  }
  return blocks;
}

/** Tables alone stand one below the other, with an empty row between two. */
export function sheetRows(page: FlowPage, items: readonly PageTextItem[], content: SheetContent): SheetRows {
  const read = blocksOf(page);
  const rows: string[][] = [];
  const tableStarts: number[] = [];
  for (const block of read.some(isTable) ? read : blocksByLines(items)) {
    if (content === 'tables' && !isTable(block)) continue;
    if (content === 'tables' && rows.length > 0) rows.push([]);
    if (isTable(block)) tableStarts.push(rows.length);
    rows.push(...block.rows);
  }
  return { rows, tableStarts };
}
