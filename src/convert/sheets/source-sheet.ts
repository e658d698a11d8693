/** A sheet as its readers give it: texts as the spreadsheet shows them. */

import type { FlowImage } from '../flow-document.ts';

export interface SourceCell {
  text: string;
  /** Numbers, dates and amounts stand on the right. */
  numeric: boolean;
}

export interface SourceSheet {
  name: string;
  /** Rows may be shorter than others. The list has holes where rows are empty. */
  rows: SourceCell[][];
  pictures: FlowImage[];
}

export const EMPTY_CELL: SourceCell = { text: '', numeric: false };

export const isFilled = ({ text }: SourceCell): boolean => /\S/.test(text);

/** A handful of short elements may stand for any number of cells: repeated ones, or the empty ones before a far one. */
export const MOST_CELLS = 5_000_000;
export const SHEET_TOO_LARGE = 'Die Tabelle ist zu groß, um sie umzuwandeln.';
