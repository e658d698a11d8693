/** Rows that begin with a day and hold an amount, as on bank statements: the lines below go on with their text. */

import { median } from '../../../../formats/arithmetic.ts';
import { isNumeric } from '../cells/numeric-text.ts';
import { type Atom, atomOf, WIDER_THAN_BLANK } from '../cells/row-atoms.ts';
import { type Column, columnsUnder } from '../table-columns.ts';
import { NARROWEST_PITCH, type TableLine, textsByColumn } from './table-rows.ts';

const DAY = /^\d{1,2}\.\d{1,2}\.(?:\d{2}|\d{4})?(?= |$)/;
/** Of an account: what goes in or out. */
const SIGNED_AMOUNT = /^[-+\u2212\u2013\u2014] ?\d|\d ?[-+\u2212\u2013SH](?: ?(?:€|EUR))?$/;
/** The last row of a statement, with no purpose below it. */
const BALANCE = /kontostand|saldo/i;
const FEWEST_ROWS = 2;
/** Of the rows; a balance can stand without its day, and recognition misreads an amount here and there. */
const LEAST_SHARE = 0.7;
/** In text sizes. */
const SAME_WIDTH = 0.01;
/** In distances of the lines of one text. */
const ROOM_BETWEEN_ROWS = 1.08;

const isAmount = (text: string) => isNumeric(text) && !DAY.test(text);

/** Whether two texts are one in typewriter letters: between them is as much room as a letter takes. */
function areOneBlankApart(before: Atom, atom: Atom): boolean {
  const words = [before.words[before.words.length - 1], atom.words[0]];
  const room = atom.left - before.right;
  return words.every(({ text, left, right }) => Math.abs((right - left) / text.length - room) < SAME_WIDTH * atom.size);
}

/** A purpose runs on below what stands beside the kind of the booking, such as a code: only wide gaps part it. */
function withWholeTexts(line: TableLine, columns: readonly Column[], holdsAmounts: boolean[], blank: number) {
  const [first, ...others] = line.atoms;
  if (columnsUnder(first, columns)[0] === 0) return line;
  const atoms: Atom[] = [first];
  for (const atom of others) {
    const last = atoms[atoms.length - 1];
    const isApart = atom.gap > WIDER_THAN_BLANK * blank && !areOneBlankApart(last, atom);
    if (isApart || holdsAmounts[columnsUnder(atom, columns)[0]]) atoms.push(atom);
    else atoms[atoms.length - 1] = atomOf([...last.words, ...atom.words], last);
  }
  return atoms.length < line.atoms.length ? { ...line, atoms } : line;
}

/** The lines by row. `undefined` where the days may stand beside another line of their text than the first. */
export function datedRows(
  written: readonly TableLine[],
  columns: readonly Column[],
  blank: number,
): TableLine[][] | undefined {
  const cellsOf = (line: TableLine) => textsByColumn(line, columns);
  const isDated = written.map((line) => DAY.test(cellsOf(line).get(0)?.text ?? ''));
  // A purpose can end in a number.
  const holdsAmounts = columns.map((_, column) => {
    const own = written.flatMap((line, index) => (isDated[index] ? (cellsOf(line).get(column)?.text ?? []) : []));
    return column > 0 && own.filter(isAmount).length > 0.5 * own.length;
  });
  const lines = written.map((line) => withWholeTexts(line, columns, holdsAmounts, blank));
  const texts = lines.map(cellsOf);
  const hasAmount = texts.map((cells) =>
    [...cells].some(([column, { text }]) => holdsAmounts[column] && isAmount(text)),
  );
  const steps = lines.map((line, index) => (index > 0 ? lines[index - 1].baseline - line.baseline : 0));
  // A name and a purpose can go on beside each other.
  const pitch = Math.min(...steps.filter((_, index) => texts[index].size === 1 && !texts[index].has(0)));
  const begins = texts.map(
    (cells, index) => cells.has(0) || hasAmount[index] || (cells.size > 1 && steps[index] > ROOM_BETWEEN_ROWS * pitch),
  );
  const dated = isDated.filter(Boolean).length;
  const full = isDated.filter((is, index) => is && hasAmount[index]).length;
  const named = texts.filter((cells) => cells.has(0)).length;
  if (full < FEWEST_ROWS || full < LEAST_SHARE * dated || dated < LEAST_SHARE * named) return undefined;

  const within = median(steps.filter((_, index) => !begins[index])) ?? 0;
  const gaps = steps.filter((_, index) => index > 0 && begins[index] && !begins[index - 1]);
  // Banks set the day beside the first line. Elsewhere it can stand in the middle of its row, without room around that.
  const isOfBank = texts.some((cells) =>
    [...cells.values()].some(({ text }) => isAmount(text) && SIGNED_AMOUNT.test(text)),
  );
  const isBalance = texts.map((cells) => [...cells.values()].some(({ text }) => BALANCE.test(text)));
  const last = isDated.findLastIndex((is, index) => is && !(isBalance[index] && index === lines.length - 1));
  const endsWithText = isOfBank && begins[last + 1] === false;
  const between = (isOfBank ? median(gaps) : Math.min(...gaps)) ?? within;
  const isBelow = between > ROOM_BETWEEN_ROWS * within || (endsWithText && between > within / ROOM_BETWEEN_ROWS);
  // A page can begin with the rest of a text; but so does a table whose days stand in the middle of their rows.
  const goesOn = endsWithText && lines.every(({ end }) => end === undefined);
  if (within < NARROWEST_PITCH * lines[0].size || !isBelow || !(begins[0] || goesOn)) return undefined;

  const rows: TableLine[][] = [];
  for (const [index, line] of lines.entries()) {
    // What is set in bold below plain text names the rows that follow.
    const isHeading = line.atoms[0].bold && !lines[index - 1]?.atoms.some(({ bold }) => bold);
    if (index === 0 || begins[index] || isHeading) rows.push([line]);
    else rows[rows.length - 1].push(line);
  }
  return rows;
}
