/** A document as its reading text, without the design of its pages. */

export interface FlowTextBlock {
  kind: 'heading' | 'item' | 'paragraph';
  /** Of headings only; 1 has the largest type. */
  level?: 1 | 2 | 3;
  /** A line feed stands for a line that was ended on purpose, as in an address. */
  text: string;
}

/** A cell over several rows or columns; its text stands in the first of each, and the others are empty. */
export interface MergedCell {
  row: number;
  column: number;
  rows: number;
  columns: number;
}

export interface FlowTable {
  kind: 'table';
  /** Each with a text per column. */
  rows: string[][];
  /** How many of them name the columns. */
  headerRows: number;
  merged?: readonly MergedCell[];
}

interface TableCell {
  text: string;
  column: number;
  /** How many it takes, itself included. */
  rows: number;
  columns: number;
  /** The merged cell that hides this one. */
  coveredBy?: MergedCell;
}

export function cellsOfRow({ rows, merged = [] }: FlowTable, row: number): TableCell[] {
  const covers = (cell: MergedCell, column: number) =>
    row >= cell.row && row < cell.row + cell.rows && column >= cell.column && column < cell.column + cell.columns;
  return rows[row].map((text, column) => {
    const cell = merged.find((other) => covers(other, column));
    if (cell?.row === row && cell.column === column) return { ...cell, text };
    return { text, column, rows: 1, columns: 1, coveredBy: cell };
  });
}

export type FlowBlock = FlowTextBlock | FlowTable;

export interface FlowTextDocument {
  title: string;
  /** A language tag such as "de-DE". */
  lang: string;
  blocks: readonly FlowBlock[];
}

/** In points, for the levels 1 to 3. */
export const HEADING_SIZES = [18, 15, 13];

/** The writers' signs for a tab and a line break in a text that is escaped already. */
export function withSigns(escaped: string, tab: string, lineBreak: string): string {
  return escaped.replaceAll('\t', tab).replaceAll('\n', lineBreak);
}

/** In letters; longer texts take several lines, so that no word of the other columns is cut. */
const LONGEST_COLUMN = 30;

/** How wide the columns of a table are to each other, by what stands in them; together about 100. */
export function columnShares({ rows }: FlowTable): number[] {
  const lengths = rows[0].map(
    (_, column) => 4 + Math.max(...rows.map((row) => Math.min(LONGEST_COLUMN, row[column].length))),
  );
  const total = lengths.reduce((sum, length) => sum + length, 0);
  return lengths.map((length) => Math.round((100 * length) / total));
}
