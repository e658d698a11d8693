/** Sections of a menu or price list with a single row, which their headings part from the tables of the others. */

import type { FlowPart, FlowRow } from '../flow-rows.ts';
import { rowAtoms } from './cells/row-atoms.ts';
import { plainRows } from './rows/centred-rows.ts';
import { joinWrappedNames } from './rows/wrapped-names.ts';
import { columnsUnder } from './table-columns.ts';
import type { Found } from './table-runs.ts';

/** As in "7,50 €" and "ab 12 €". */
const PRICE =
  /^(?:(?:ab|bis|ca\.|je) )?(?:(?:[€$£] ?)?\d[\d.' ]*[.,](?:\d\d|[-–—]{1,2})(?: ?(?:€|EUR|CHF))?|\d+ ?(?:€|EUR|CHF))$/;

/** Whether a row is set like those of a table that have a price at its right edge. */
function isLike(row: FlowRow, { rows, columns }: Found, blank: number): boolean {
  const atoms = rowAtoms(row, blank);
  const [name, price] = [atoms[0], atoms[atoms.length - 1]];
  const holdsPrice = ({ pieces, size }: FlowRow) =>
    size === row.size && pieces.length > 1 && PRICE.test(pieces[pieces.length - 1].text);
  return (
    atoms.length === columns.length &&
    atoms.every((atom, column) => columnsUnder(atom, columns).every((under) => under === column)) &&
    Math.abs(name.left - columns[0][0]) < 1 &&
    Math.abs(price.right - columns[columns.length - 1][1]) < 1 &&
    PRICE.test(price.text) &&
    rows.some(holdsPrice)
  );
}

/** What was found in a stretch of the page, with each such row as a table of its own. */
export function withLoneRows(found: readonly (FlowPart | Found)[], blank: number): (FlowPart | Found)[] {
  const tables = found.filter((part): part is Found => 'columns' in part);
  const parts: (FlowPart | Found)[] = [];
  let rows: FlowRow[] = [];
  const close = () => {
    for (const row of joinWrappedNames(rows)) {
      const table = tables.find((other) => row.pieces.length > 1 && isLike(row, other, blank));
      parts.push(...(table ? [{ ...table, rows: [row] }] : plainRows([row])));
    }
    rows = [];
  };
  for (const part of found) {
    if ('pieces' in part && !part.isLabel && !part.isInMargin) rows.push(part);
    else {
      close();
      parts.push(part);
    }
  }
  close();
  return parts;
}
