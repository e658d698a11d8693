/**
 * Puts the S (debit) or H (credit) behind the amounts of a ledger into a column of its own, so that the amounts can be
 * summed. Which side counts as minus differs from account to account.
 */

import type { FlowTable } from '../text/flow-text.ts';

const WITH_SIDE = /^(.*\d[.,]\d\d(?: ?(?:€|EUR))?) ([SH])$/;
/** An amount with any letter behind it. */
const LETTERED = /\d[.,]\d\d(?: ?(?:€|EUR))? \p{Lu}$/u;
const FEWEST_AMOUNTS = 2;

function holdsSides(texts: readonly string[]): boolean {
  const lettered = texts.filter((text) => LETTERED.test(text));
  return lettered.length >= FEWEST_AMOUNTS && lettered.every((text) => WITH_SIDE.test(text));
}

export function partSides(table: FlowTable): FlowTable {
  const width = Math.max(0, ...table.rows.map(({ length }) => length));
  let { rows, merged } = table;
  for (let column = width - 1; column >= 0; column--) {
    if (!holdsSides(rows.map((row) => row[column] ?? ''))) continue;
    rows = rows.map((row) => {
      const [, amount = row[column] ?? '', side = ''] = WITH_SIDE.exec(row[column] ?? '') ?? [];
      return [...row.slice(0, column), amount, side, ...row.slice(column + 1)];
    });
    merged = merged?.map((cell) => {
      if (cell.column > column) return { ...cell, column: cell.column + 1 };
      const isAcross = cell.columns > 1 && cell.column + cell.columns > column;
      return isAcross ? { ...cell, columns: cell.columns + 1 } : cell;
    });
  }
  return { ...table, rows, merged };
}
