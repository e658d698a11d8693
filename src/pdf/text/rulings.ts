/** The ruling lines of a page: borders of tables and boxes, and the lines that people write on. */

/** `at` is the y of a horizontal or the x of a vertical line; `from` ≤ `to` is its extent. In points, y upwards. */
export interface RulingLine {
  at: number;
  from: number;
  to: number;
}

/** Where ruling lines keep texts apart; all that the grouping of text needs of them. */
export interface Barriers {
  horizontal: readonly RulingLine[];
  vertical: readonly RulingLine[];
}

export interface Rulings extends Barriers {
  /** The page's size. */
  width: number;
  height: number;
}
