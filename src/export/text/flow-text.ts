/** A document as its reading text, without the design of its pages. */

export interface FlowTextBlock {
  kind: 'heading' | 'item' | 'paragraph';
  /** Of headings only; 1 has the largest type. */
  level?: 1 | 2 | 3;
  /** Of items only: how many other items it lies in. */
  depth?: number;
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

/** In letters; longer texts take several lines. */
const LONGEST_COLUMN = 30;
/** In letters; longer words may be cut. */
const LONGEST_WORD = 24;
/** In letters of the usual size, across the page. */
const LINE_LENGTH = 74;
const CELL_MARGIN = 2;

/** In points. */
export const TEXT_SIZE = 11;
const SMALLEST_TABLE_SIZE = 6;

interface TableMeasures {
  /** How wide the columns are to each other; together about 100. */
  shares: number[];
  /** Of its text, in points. */
  size: number;
}

/** Every column has room for its numbers and words, if need be in smaller type; what is left goes to the long texts. */
export function tableMeasures(table: FlowTable): TableMeasures {
  const cells = table.rows.flatMap((_, row) => cellsOfRow(table, row)).filter(({ columns }) => columns === 1);
  const longest = (column: number, lengthOf: (text: string) => number) =>
    Math.max(0, ...cells.filter((cell) => cell.column === column).map(({ text }) => lengthOf(text)));
  const lengthOfWord = (text: string) => Math.max(...text.split(/\s/).map(({ length }) => length));
  const columns = table.rows[0].map((_, column) => {
    const needed = CELL_MARGIN + Math.min(LONGEST_WORD, longest(column, lengthOfWord));
    return {
      needed,
      wished: Math.max(
        needed,
        4 +
          Math.min(
            LONGEST_COLUMN,
            longest(column, ({ length }) => length),
          ),
      ),
    };
  });
  const needed = columns.reduce((sum, column) => sum + column.needed, 0);
  const wished = columns.reduce((sum, column) => sum + column.wished, 0);
  const granted = wished > LINE_LENGTH ? Math.max(0, LINE_LENGTH - needed) / (wished - needed || 1) : 1;
  const widths = columns.map((column) => column.needed + granted * (column.wished - column.needed));
  const total = widths.reduce((sum, width) => sum + width, 0);
  return {
    shares: widths.map((width) => Math.round((100 * width) / total)),
    size: Math.max(SMALLEST_TABLE_SIZE, Math.min(TEXT_SIZE, Math.floor((TEXT_SIZE * LINE_LENGTH) / needed))),
  };
}
