/** The names above the columns of a table: texts over several lines, and headings over several columns. */

import type { Barriers } from '../../pdf/text/rulings.ts';
import { type Atom, type Column, columnsUnder, isNumeric } from './table-columns.ts';
import { isDivided, type TableLine } from './table-rows.ts';

/** In text sizes. */
const WIDEST_PITCH = 1.6;
/** Taller headers are none. */
const MOST_LINES = 8;

const YEAR = /^(?:19|20)\d\d(?:[-–/]\d{2,4})?\*?$/;

/** Years name columns more often than they fill them. */
export const isNumber = ({ text }: { text: string }) =>
  isNumeric(text) && !text.split(' ').every((word) => YEAR.test(word));

function holdsData({ atoms }: TableLine, columns: readonly Column[]): boolean {
  const others = atoms.filter((atom) => columnsUnder(atom, columns)[0] > 0);
  return others.length > 0 && others.filter(isNumber).length >= 0.5 * others.length;
}

/** How many lines stand above the first with numbers; 0 for a table without numbers. */
export function countHeaderLines(lines: readonly TableLine[], columns: readonly Column[]): number {
  let count = lines.findIndex((line) => holdsData(line, columns));
  // A single text at the left is the heading of the rows below it.
  const isSubheading = ({ atoms }: TableLine) => atoms.length === 1 && columnsUnder(atoms[0], columns)[0] === 0;
  while (count > 1 && isSubheading(lines[count - 1])) count--;
  return count > MOST_LINES ? 0 : Math.max(0, count);
}

/** A text of the header, with all its lines. */
interface Heading {
  text: string[];
  /** Its last line. */
  last: Atom;
  baseline: number;
  columns: [first: number, last: number];
}

const overlap = (a: Atom, b: Atom) => Math.min(a.right, b.right) - Math.max(a.left, b.left);

function findHeadings(lines: readonly TableLine[], columns: readonly Column[], rulings?: Barriers): Heading[] {
  const open: Heading[] = [];
  const found: Heading[] = [];
  for (const { atoms, baseline } of lines) {
    for (const atom of atoms) {
      const under = columnsUnder(atom, columns);
      const above = open.filter(({ last }) => overlap(last, atom) > 0);
      const [heading] = above;
      const goesOn =
        above.length === 1 &&
        (heading.baseline - baseline) / atom.size < WIDEST_PITCH &&
        Math.abs(heading.last.size - atom.size) < 0.1 * atom.size &&
        atoms.filter((other) => overlap(heading.last, other) > 0).length === 1 &&
        !isDivided(heading.baseline, baseline, [atom.left, atom.right], rulings);
      for (const other of above) open.splice(open.indexOf(other), 1);
      if (goesOn) {
        heading.text.push(atom.text);
        heading.last = atom;
        heading.baseline = baseline;
        heading.columns = [Math.min(heading.columns[0], under[0]), Math.max(heading.columns[1], under[1])];
        open.push(heading);
      } else {
        const next: Heading = { text: [atom.text], last: atom, baseline, columns: under };
        found.push(next);
        open.push(next);
      }
    }
  }
  return found;
}

/** The rows of the header, from top to bottom, each with the lines of its texts by column. */
export function headerTexts(
  lines: readonly TableLine[],
  columns: readonly Column[],
  rulings: Barriers | undefined,
): string[][][] {
  const rows: string[][][] = [];
  // From the bottom: what has nothing below it stands directly above the columns.
  const heights = columns.map(() => 0);
  const headings = findHeadings(lines, columns, rulings);
  for (const { baseline } of lines.toReversed()) {
    const beside = headings.filter((heading) => heading.baseline === baseline);
    const own = beside.map(({ columns: [first, last] }) => Math.max(...heights.slice(first, last + 1)));
    for (const [
      index,
      {
        text,
        columns: [first, last],
      },
    ] of beside.entries()) {
      heights.fill(own[index] + 1, first, last + 1);
      rows[own[index]] ??= columns.map(() => []);
      rows[own[index]][first].push(...text);
    }
  }
  return rows.toReversed();
}
