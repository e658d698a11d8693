/** The rows at the top of a table that name its columns. */

import type { TextRun } from '../../pdf/content/text-runs.ts';
import { spreadTexts } from '../../pdf/text/tables/ruled-tables.ts';
import type { RulingLine } from '../../pdf/text/tables/rulings.ts';
import { hasHeaderRow, type TextTable } from '../../pdf/text/tables/text-tables.ts';

/** The style in which most of the letters are set; of equals the first. */
function heaviestStyle(runs: readonly TextRun[]): string | undefined {
  const weights = new Map<string, number>();
  for (const { info, fill, userSize, glyphs } of runs) {
    const style = `${info?.bold ? 'bold' : ''}|${fill.values.map((value) => value.toFixed(2))}|${Math.round(userSize)}`;
    weights.set(style, (weights.get(style) ?? 0) + glyphs);
  }
  return [...weights].sort((a, b) => b[1] - a[1])[0]?.[0];
}

/** Whether the one line inside the table stands below its first row, as books and theses set off the names of columns. */
function isHeadSetOff({ rows, columns, cells }: TextTable, rules: readonly RulingLine[]): boolean {
  if (rows.length < 3 || !cells[0].slice(1).every((text) => text?.trim())) return false;
  const [left, right] = [columns[0][0], columns[columns.length - 1][0]];
  const across = rules.filter(({ from, to }) => from < left + rows[0].size && to > right);
  const isRuledBelow = (row: number) => {
    const [above, below] = [rows[row], rows[row + 1]];
    const lowest = Math.min(above.y, ...(above.wrapped ?? []));
    return across.some(({ at }) => at < lowest && at > below.y + 0.5 * below.size);
  };
  return isRuledBelow(0) && !rows.slice(2).some((_, index) => isRuledBelow(index + 1));
}

const YEARS = /^(?:19|20)\d\d(?:\s?[/–-]\s?\d{2,4})?$/;

/** Whether the first row of two columns is a label with its value as those below are, such as the number of an invoice. */
function beginsWithValue({ columns, cells }: TextTable): boolean {
  const [[label, value = ''], ...others] = cells.map((row) => row.map((text) => text?.trim()));
  const isLabel = (text = '') => text.endsWith(':');
  const isCode = /\d/.test(value) && !/\p{L}/u.test(value) && !YEARS.test(value);
  return columns.length === 2 && (isCode || (isLabel(label) && others.some(([text]) => isLabel(text))));
}

/** `rows` are the texts of each row. Below a name that several columns share, each of them has one of its own. */
export function countHeadRows(
  table: TextTable,
  rows: readonly (readonly TextRun[])[],
  rules: () => readonly RulingLine[],
): number {
  if (beginsWithValue(table)) return 0;
  const styles = rows.map(heaviestStyle);
  const styleBelow = (row: number) => heaviestStyle(rows.slice(row).flat());
  const texts = spreadTexts(table);
  const isShared = (row: number) => table.placed?.some((cell) => cell.row + cell.rows === row && cell.cols > 1);
  const isNamed = (row: number) =>
    (styles[row] === styles[row - 1] && styles[row] !== styleBelow(row + 1)) || hasHeaderRow(texts.slice(row));
  const isHead =
    (styles[0] !== undefined && styles[0] !== styleBelow(1)) ||
    hasHeaderRow(texts) ||
    isHeadSetOff(table, rules()) ||
    (isShared(1) && hasHeaderRow(texts.slice(1)));
  if (!isHead) return 0;
  let count = 1;
  while (count + 1 < rows.length && isShared(count) && isNamed(count)) count++;
  return count;
}
