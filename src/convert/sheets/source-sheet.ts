/** A sheet as its readers give it: texts as the spreadsheet shows them. */

import type { FlowImage, FlowRun } from '../flow-document.ts';
import type { SheetMargins } from './sheet-margins.ts';

export interface SourceCell {
  text: string;
  /** Numbers, dates and amounts stand on the right. */
  numeric: boolean;
  strike?: boolean;
  /** White on white. */
  unseen?: boolean;
  /** The text in pieces, where only a part of it is struck out. */
  parts?: FlowRun[];
  /** Belongs to the merged cell on that side. */
  covered?: 'left' | 'above';
  /** Stands in it in place of a text. */
  picture?: FlowImage;
  /** How many columns of the sheet a long text takes up when those beside it are empty. */
  reach?: number;
}

export interface SourceSheet {
  name: string;
  /** Rows may be shorter than others. The list has holes where rows are empty. */
  rows: SourceCell[][];
  pictures: FlowImage[];
  margins?: SheetMargins;
  /** What its text boxes say, by paragraph. */
  boxes?: FlowRun[][];
}

export const EMPTY_CELL: SourceCell = { text: '', numeric: false };
export const COVERED_LEFT: SourceCell = { ...EMPTY_CELL, covered: 'left' };
export const COVERED_ABOVE: SourceCell = { ...EMPTY_CELL, covered: 'above' };

export const isFilled = ({ text, picture }: SourceCell): boolean => !!picture || /\S/.test(text);

/** In letters. */
export const longestLine = (text: string): number =>
  text.split('\n').reduce((most, line) => Math.max(most, line.length), 0);

/** A handful of short elements may stand for any number of cells: repeated ones, or the empty ones before a far one. */
export const MOST_CELLS = 5_000_000;
export const SHEET_TOO_LARGE = 'Die Tabelle ist zu groß, um sie umzuwandeln.';
