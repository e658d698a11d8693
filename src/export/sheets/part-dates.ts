/**
 * On scans, only a blank parts a date at the right edge of its cell from the text beside it, so both arrive in the date's
 * column. The next one has a name but stands empty: the text goes there, and the dates can be sorted again.
 */

import type { FlowTable } from '../text/flow-text.ts';

const DATE_WITH_TEXT = /^(\d{1,2}\.\d{1,2}\.(?:\d{4}|\d\d)) (.*\p{L}.*)$/u;
const FEWEST_DATES = 2;

export function partDates(table: FlowTable): FlowTable {
  const [header, ...body] = table.rows;
  if (!header || table.merged?.length) return table;
  const column = header.findIndex((name, at) => {
    const filled = body.filter((row) => row[at]);
    return (
      name &&
      header[at + 1] &&
      filled.length >= FEWEST_DATES &&
      filled.every((row) => DATE_WITH_TEXT.test(row[at])) &&
      body.every((row) => !row[at + 1])
    );
  });
  if (column < 0) return table;
  const rows = body.map((row) => {
    const [, date, text] = DATE_WITH_TEXT.exec(row[column]) ?? [];
    return date ? [...row.slice(0, column), date, text, ...row.slice(column + 2)] : row;
  });
  return { ...table, rows: [header, ...rows] };
}
