/** Rows that are told apart by the room between them alone, wherever their texts stand beside each other. */

import type { Barriers } from '../../../../pdf/text/tables/rulings.ts';
import { isNumeric } from '../cells/numeric-text.ts';
import type { Atom } from '../cells/row-atoms.ts';
import type { Column } from '../table-columns.ts';
import {
  beginsAnew,
  haveBorders,
  leavesColumn,
  NARROWEST_PITCH,
  ROUNDING,
  type TableLine,
  textsByColumn,
} from './table-rows.ts';

/** In distances of the lines of one text. Numbers in smaller type can stand a point above the text that they are beside. */
const ROOM_BETWEEN_ROWS = 1.1;
const FEWEST_ROWS = 3;
/** Of the rows; subheadings have no number. */
const LEAST_FILLED_SHARE = 0.7;

/** Columns with one number in every row. */
const FEWEST_CERTAIN = 2;

/** In distances of the lines of one text; rows that stand nearer can be parted by less than browsers round. */
const CLEAR_ROOM = 1.25;

const endOf = ({ baseline, end }: TableLine) => end ?? baseline;

/** Of the lines of one text, in points. */
function pitchOf(columns: readonly (readonly TableLine[])[]): number {
  const distances = columns.flatMap((lines) =>
    lines.slice(1).map((line, index) => endOf(lines[index]) - line.baseline),
  );
  return Math.min(...distances);
}

/**
 * Whether the values of every row stand beside the last line of its text, or all beside the first, and nothing but one text
 * beside the others.
 */
function areBesideText(
  groups: readonly (readonly number[])[],
  texts: readonly ReadonlyMap<number, Atom>[],
  columns: readonly Column[],
  isOfNumbers: (column: number) => boolean,
): boolean {
  // A text can end in a number: "310 ml".
  const holdsValue = (index: number) =>
    [...texts[index]].some(([column, { text }]) => column > 0 && isOfNumbers(column) && isNumeric(text));
  const isFull = (index: number) => texts[index].size > 0.5 * columns.length && holdsValue(index);
  const areOneText = (lines: readonly number[], least: number) => {
    const [column] = lines.length > 0 ? texts[lines[0]].keys() : [least];
    return (
      column >= least &&
      lines.every((index) => texts[index].size === 1 && texts[index].has(column) && !holdsValue(index))
    );
  };
  const tall = groups.filter(({ length }) => length > 1);
  // As "Hauptgang" above a dish and its price.
  const isHeading = (upper: number, lower: number) => {
    const [name, next] = [texts[upper].get(0), texts[lower].get(0)];
    return name !== undefined && next !== undefined && beginsAnew(name, next, columns[0]);
  };
  const isFromFoot = (group: readonly number[]) =>
    isFull(group.at(-1)!) && areOneText(group.slice(0, -1), 0) && !isHeading(group[0], group[1]);
  // Below a name in the first column, the next one may begin.
  const isFromTop = (group: readonly number[]) => isFull(group[0]) && areOneText(group.slice(1), 1);
  return tall.length > 0 && (tall.every(isFromFoot) || groups.every(isFromTop));
}

/**
 * The lines by row, where a column of numbers shows that there is one row between two rooms: it has one number in each.
 * `undefined` where the rows stand as close as the lines of a text.
 */
export function spacedRows(
  lines: readonly TableLine[],
  columns: readonly Column[],
  rulings: Barriers | undefined,
): TableLine[][] | undefined {
  if (lines.length < FEWEST_ROWS || haveBorders(lines, columns, rulings)) return undefined;
  const texts = lines.map((line) => textsByColumn(line, columns));
  const filled = columns.map((_, column) => lines.filter((_line, index) => texts[index].has(column)));
  const pitch = pitchOf(filled);
  const steps = lines.slice(1).map(({ baseline }, index) => endOf(lines[index]) - baseline);
  const areClose = steps.some((step) => step > pitch + ROUNDING && step < CLEAR_ROOM * pitch);
  const room = Math.max(ROOM_BETWEEN_ROWS * pitch, areClose ? 0 : pitch + ROUNDING);
  const groups: number[][] = [];
  for (const [index, line] of lines.entries()) {
    const above = lines[index - 1];
    if (above && endOf(above) - line.baseline < room) groups.at(-1)!.push(index);
    else groups.push([index]);
  }
  if (pitch < NARROWEST_PITCH * lines[0].size || groups.length < FEWEST_ROWS || groups.length === lines.length) {
    return undefined;
  }
  const numbers = columns.map((_, column) => {
    const isNumber = (index: number) => isNumeric(texts[index].get(column)?.text ?? '');
    return filled[column].filter((line) => isNumber(lines.indexOf(line))).length > 0.5 * filled[column].length
      ? groups.map((group) => group.filter(isNumber).length)
      : [];
  });
  // Headings of rows, and rows without numbers, can stand as close.
  const beginsAgain = (upper: number, lower: number) =>
    columns.some((column, place) => {
      const [text, next] = [texts[upper].get(place), texts[lower].get(place)];
      return text && next && beginsAnew(text, next, column);
    });
  const isNewRow = (index: number, upper: number) =>
    beginsAgain(upper, index) || leavesColumn(lines[index], [lines[upper]], columns);
  const beginsWithin = groups.some((group) => group.slice(1).some((index, above) => isNewRow(index, group[above])));
  if (beginsWithin && !areBesideText(groups, texts, columns, (column) => numbers[column].length > 0)) return undefined;
  // The number of an account or a phone can take several lines, beside others of which each row has one.
  const broken = numbers.slice(1).filter((counts) => counts.some((count) => count > 1));
  const certain = numbers.filter((counts) => counts.length > 0 && counts.every((count) => count === 1));
  const areSingle = broken.length === 0 || (broken.length === 1 && certain.length >= FEWEST_CERTAIN);
  const isFilled = (counts: readonly number[]) =>
    counts.filter((count) => count === 1).length >= LEAST_FILLED_SHARE * groups.length;
  return areSingle && numbers.some(isFilled) ? groups.map((group) => group.map((index) => lines[index])) : undefined;
}
