/** Rows of several lines that stand as close as those of a text, where every one of them has its numbers on one line. */

import type { Barriers } from '../../../../pdf/text/tables/rulings.ts';
import { isNumeric } from '../cells/numeric-text.ts';
import type { Column } from '../table-columns.ts';
import { beginsAnew, ITEM_NUMBER, isDivided, type TableLine, textsByColumn, WIDEST_PITCH } from './table-rows.ts';

const FEWEST_ROWS = 3;
const MOST_FURTHER_LINES = 4;

/** As "-121" below "473 04": no row begins with it. */
const REST_OF_CODE = /^[-–/(]/;

/**
 * The lines by row, where each has further lines below that with its numbers, or begins with a code of two lines. `undefined`
 * for all other tables: a single row without further lines shows that others can be rows without numbers.
 */
export function pairedRows(
  lines: readonly TableLine[],
  columns: readonly Column[],
  rulings: Barriers | undefined,
): TableLine[][] | undefined {
  const texts = lines.map((line) => textsByColumn(line, columns));
  const isNumber = (cells: ReadonlyMap<number, { text: string }>, column: number) =>
    isNumeric(cells.get(column)?.text ?? '');
  const numbered = columns.findIndex((_, column) => {
    const filled = texts.filter((cells) => cells.has(column));
    return (
      column > 0 && filled.length >= FEWEST_ROWS && filled.every((cells) => cells.has(0) && isNumber(cells, column))
    );
  });
  if (numbered < 0) return undefined;
  const holdsNumbers = texts.map((cells) => cells.has(numbered));
  // As "1.25)" below "0.50 (0.31–".
  const goesOn = (index: number, column: number) => /[-–(]$/.test(texts[index - 1]?.get(column)?.text ?? '');
  const isPlain = texts.every(
    (cells, index) =>
      holdsNumbers[index] ||
      [...cells.keys()].every((column) => column === 0 || !isNumber(cells, column) || goesOn(index, column)),
  );
  const names = texts.map((cells) => cells.get(0)?.text ?? '');
  const areCodes = names.every((text, index) => !holdsNumbers[index] || REST_OF_CODE.test(text));
  const begins = areCodes ? names.map((text) => /^\d/.test(text)) : holdsNumbers;
  const starts = begins.flatMap((is, index) => (is ? index : []));
  const hasFurther = (start: number, index: number) => {
    const end = starts[index + 1] ?? lines.length;
    const isLast = end === lines.length;
    return end - start - 1 <= MOST_FURTHER_LINES && (end - start > 1 || (isLast && !areCodes));
  };
  const isFurther = ({ baseline, size }: TableLine, index: number) => {
    if (begins[index]) return true;
    const { baseline: above } = lines[index - 1];
    const next = lines[index + 1];
    const isNear = !next || !begins[index + 1] || above - baseline < 1.1 * (baseline - next.baseline);
    return isNear && above - baseline < WIDEST_PITCH * size && !isDivided(above, baseline, extent, rulings);
  };
  const extent: Column = [columns[0][0], columns[columns.length - 1][1]];
  // The name of the rows that follow, as "II. Sachanlagen".
  const isHeading = (name: string, index: number) => {
    const [above, own] = [texts[index - 1]?.get(0), texts[index].get(0)];
    if (begins[index] || !own) return false;
    return ITEM_NUMBER.test(name) || (above && /^\p{Lu}\p{Ll}{2}/u.test(name) && beginsAnew(above, own, columns[0]));
  };
  // What stands below every row alike, as "davon Frauen", names a row without numbers.
  const further = new Set(names.filter((text, index) => text && !begins[index]));
  if (names.some(isHeading)) return undefined;
  if (starts[0] !== 0 || !isPlain || further.size < 2 || !starts.every(hasFurther) || !lines.every(isFurther)) {
    return undefined;
  }
  return starts.map((start, index) => lines.slice(start, starts[index + 1]));
}
