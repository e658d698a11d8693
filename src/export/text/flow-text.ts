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
  /** Texts of some rows begin above that in the first column, as in cells that are filled from the bottom. */
  beginsAbove?: boolean;
  /** The names of the columns were read from several lines. */
  areNamesWrapped?: boolean;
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
/** In letters of the usual size, like what a cell leaves free beside its text. */
const CELL_MARGIN = 2;

/** In points. */
export const TEXT_SIZE = 11;
const SMALLEST_TABLE_SIZE = 6;

/** A4 with its margins. */
export interface FlowPage {
  isLandscape: boolean;
  /** Of the text, in twips. */
  width: number;
  /** In letters of the usual size, across the text. */
  lineLength: number;
}

const UPRIGHT: FlowPage = { isLandscape: false, width: 9072, lineLength: 74 };
const LANDSCAPE: FlowPage = { isLandscape: true, width: 14004, lineLength: 114 };

/** Of the usual letters; the names of columns are bold. */
const BOLD_WIDTH = 1.07;

/** In usual letters: wide ones take more room. */
const widthOf = (word: string) =>
  word.length + 0.5 * (word.match(/[mwMW%@]/g)?.length ?? 0) + 0.2 * (word.match(/(?![MW])\p{Lu}/gu)?.length ?? 0);

/** Of each column, in letters. */
function longestIn(table: FlowTable): { word: number; text: number }[] {
  const columns = table.rows[0].map(() => ({ word: 0, text: 0 }));
  for (const row of table.rows.keys()) {
    for (const { text, column, columns: span } of cellsOfRow(table, row)) {
      if (span > 1) continue;
      const longest = columns[column];
      longest.text = Math.max(longest.text, text.length);
      const weight = row < table.headerRows ? BOLD_WIDTH : 1;
      longest.word = Math.max(longest.word, ...text.split(/\s/).map((word) => weight * widthOf(word)));
    }
  }
  return columns;
}

interface TableMeasures {
  /** How wide the columns are to each other; together about 1000. */
  shares: number[];
  /** Of its text, in points. */
  size: number;
  /** Whether no number or word is cut. */
  fits: boolean;
}

/** Every column has room for its numbers and words, if need be in smaller type; what is left goes to the long texts. */
export function tableMeasures(table: FlowTable, { lineLength }: FlowPage = UPRIGHT): TableMeasures {
  const longest = longestIn(table);
  for (let size = TEXT_SIZE; ; size--) {
    const margin = (CELL_MARGIN * TEXT_SIZE) / size;
    const columns = longest.map(({ word, text }) => {
      const needed = margin + Math.min(LONGEST_WORD, word);
      return { needed, wished: Math.max(needed, 2 + margin + Math.min(LONGEST_COLUMN, text)) };
    });
    const sumOf = (of: 'needed' | 'wished') => columns.reduce((sum, column) => sum + column[of], 0);
    const [needed, wished, room] = [sumOf('needed'), sumOf('wished'), (lineLength * TEXT_SIZE) / size];
    const fits = needed <= room;
    if (!fits && size > SMALLEST_TABLE_SIZE) continue;
    const granted = wished > room ? Math.max(0, room - needed) / (wished - needed || 1) : 1;
    const widths = columns.map((column) => column.needed + granted * (column.wished - column.needed));
    const total = widths.reduce((sum, width) => sum + width, 0);
    return { shares: widths.map((width) => Math.round((1000 * width) / total)), size, fits };
  }
}

/** It lies on its side where an upright one would cut the numbers of a table. */
export function flowPageFor(blocks: readonly FlowBlock[]): FlowPage {
  return blocks.some((block) => block.kind === 'table' && !tableMeasures(block).fits) ? LANDSCAPE : UPRIGHT;
}
