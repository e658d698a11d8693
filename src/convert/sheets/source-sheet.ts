/** A sheet as its readers give it: texts as the spreadsheet shows them. */

export interface SourceCell {
  text: string;
  /** Numbers, dates and amounts stand on the right. */
  numeric: boolean;
}

export interface SourceSheet {
  name: string;
  /** Rows may be shorter than others. The list has holes where rows are empty. */
  rows: SourceCell[][];
}

export const EMPTY_CELL: SourceCell = { text: '', numeric: false };

export const isFilled = ({ text }: SourceCell): boolean => /\S/.test(text);
