/** Headers and footers that repeat on the pages of a document. */

import { median } from '../../formats/arithmetic.ts';
import { groupBy } from '../../formats/group-by.ts';
import type { PageTextItem } from './page-text-items.ts';
import { inRows, type PlacedLine, placeLine, sharedWidth } from './reading-order.ts';
import { groupTextLines, type TextLine, withSingleBlanks } from './text-lines.ts';

/** The same for a header on every page, whatever page number or date it shows. */
export function runningLineKey(line: TextLine): string {
  const text = withSingleBlanks(line.text.replace(/\d+/g, '#')).trim().toLowerCase();
  return `${text}@${Math.round(placeLine(line).baseline / 12)}`;
}

interface PageLine {
  line: TextLine;
  pageNumber: number;
}

const numbersOf = (text: string): number[] => (text.match(/\d+/g) ?? []).map(Number);

/**
 * The numbers of a header stay or count the pages. Amounts and the numbers of articles that stand in the same place do
 * neither. Both texts have the same words, and the second stands so many pages behind the first.
 */
export function countsPages(first: string, second: string, distance: number): boolean {
  const before = numbersOf(first);
  return distance !== 0 && numbersOf(second).every((value, at) => [0, distance].includes(value - before[at]));
}

const goesOn = (a: PageLine, b: PageLine) => countsPages(a.line.text, b.line.text, b.pageNumber - a.pageNumber);

/** Above text of this size. Minutes and delivery notes in one file begin with a title, whose number counts the pages. */
export const isTitleSize = (size: number, textSize: number) => size > 1.25 * textSize;

function keysOnMost(lines: readonly PageLine[], pageCount: number): Set<string> {
  const needed = Math.max(2, Math.ceil(0.6 * pageCount));
  const keys = [...groupBy(lines, ({ line }) => runningLineKey(line))].flatMap(([key, group]) => {
    const shared = group.filter((line) => group.some((other) => goesOn(line, other)));
    return new Set(shared.map(({ pageNumber }) => pageNumber)).size >= needed ? key : [];
  });
  return new Set(keys);
}

/** In the first rows of a table. Texts that run on in columns are longer. */
const ROWS_BELOW_NAMES = 4;
const LONGEST_CELL = 25;
/** To the first row, as a share of the widest distance between the next ones; and between lines of names, in sizes. */
const FARTHEST_NAMES = { fromRow: 1.6, fromNames: 1.5 };

/** The names of columns, which a table repeats on every page: near to its first row, and over different texts of it. */
function columnNames(lines: readonly PlacedLine[], isOwn: (line: PlacedLine) => boolean): readonly PlacedLine[] {
  const rows = inRows(lines);
  const start = rows.findIndex((row) => row.some(isOwn));
  const table = rows.slice(start, start + ROWS_BELOW_NAMES);
  const cells = table.flat();
  const isRowOfTable = (row: readonly PlacedLine[]) =>
    row.length > 1 && row.some(({ line }) => line.text.length <= LONGEST_CELL);
  if (start < 1 || 2 * table.filter(isRowOfTable).length <= table.length) return [];
  const distances = table.slice(1).map(([{ baseline }], index) => table[index][0].baseline - baseline);
  let farthest = FARTHEST_NAMES.fromRow * Math.max(0, ...distances);
  let from = start;
  while (from > 0 && rows[from - 1][0].baseline - rows[from][0].baseline <= farthest) {
    from--;
    farthest = FARTHEST_NAMES.fromNames * rows[from][0].line.size;
  }
  const names = rows.slice(from, start).flat();
  const isOver = (cell: PlacedLine) => (name: PlacedLine) => sharedWidth(name, cell) > 0;
  const named = new Set(
    cells.map((cell) => names.filter(isOver(cell))).flatMap((over) => (over.length === 1 ? over : [])),
  );
  return named.size > 1 ? names : [];
}

/**
 * The cells beside the page's own text in its first and last row, as near to the next row as that to the one after. The
 * page number beside the name of a chapter stands farther off.
 */
function cellsAtEdge(lines: readonly PlacedLine[], isOwn: (line: PlacedLine) => boolean): PlacedLine[] {
  const rows = inRows(lines);
  const isEven = (at: number, step: number) => {
    const [edge, next, after] = [0, 1, 2].map((count) => rows[at + count * step]?.[0].baseline);
    return Math.abs(edge - next) <= 1.2 * Math.abs(next - after);
  };
  const hasOwn = rows.map((row) => row.some(isOwn));
  const edges = [[hasOwn.indexOf(true), 1] as const, [hasOwn.lastIndexOf(true), -1] as const];
  return edges.flatMap(([at, step]) => (at >= 0 && isEven(at, step) ? rows[at] : []));
}

/** Those before and after a page's own text. What repeats in between belongs to a form, such as each month's payslip. */
function outerLines(lines: readonly PageLine[], isOwn: (line: PageLine) => boolean): PageLine[] {
  return [...groupBy(lines, ({ line }) => line.dir.map(Math.round).join()).values()].flatMap((group) => {
    const sorted = group.toSorted((a, b) => placeLine(b.line).baseline - placeLine(a.line).baseline);
    const ofLine = new Map(group.map((line) => [line.line, line]));
    const placed = group.map(({ line }) => placeLine(line));
    const isOwnLine = ({ line }: PlacedLine) => isOwn(ofLine.get(line)!);
    const inText = [...columnNames(placed, isOwnLine), ...cellsAtEdge(placed, isOwnLine)];
    const cells = new Set(inText.map(({ line }) => line));
    const own = sorted.map((line) => isOwn(line) || cells.has(line.line));
    return own.includes(true)
      ? [...sorted.slice(0, own.indexOf(true)), ...sorted.slice(own.lastIndexOf(true) + 1)]
      : group;
  });
}

/** The number of a chapter that begins a page, and goes on counting on the next one as a page number does. */
function beginsHeading({ line }: PageLine, page: readonly PageLine[], repeated: ReadonlySet<string>): boolean {
  if (!/^\s*\d+(?:\.\d+)*\.?\s*$/.test(line.text)) return false;
  const number = placeLine(line);
  return page.some(({ line: other }) => {
    const { left, baseline } = placeLine(other);
    const gap = (left - number.right) / line.size;
    return (
      gap > 0 &&
      gap < 3 &&
      Math.abs(baseline - number.baseline) < 0.1 * line.size &&
      Math.abs(other.size - line.size) < 0.05 * line.size &&
      !repeated.has(runningLineKey(other))
    );
  });
}

/** The keys of the texts that are larger than those around them and have another number on each page. */
function numberedTitles(pages: readonly (readonly PageLine[])[]): Set<string> {
  const large = pages.flatMap((lines) => {
    const textSize = median(lines.map(({ line }) => line.size)) ?? 0;
    return lines.filter(({ line }) => /\p{L}{4}/u.test(line.text) && isTitleSize(line.size, textSize));
  });
  const titles = [...groupBy(large, ({ line }) => runningLineKey(line))].filter(
    ([, group]) => new Set(group.map(({ line }) => line.text)).size > 1,
  );
  return new Set(titles.map(([key]) => key));
}

/** The keys of the lines that most of the given pages share above or below their own text. */
export function findRunningLines(
  pages: readonly (readonly PageTextItem[])[],
  pageNumbers: readonly number[] = pages.map((_, index) => index + 1),
): Set<string> {
  const linesOfPages = pages.map((items, index) =>
    groupTextLines(items).flatMap((line) => (line.text.trim() ? { line, pageNumber: pageNumbers[index] } : [])),
  );
  // A page that stands twice says nothing about what is a header.
  const distinct = [
    ...new Map(linesOfPages.map((lines) => [lines.map(({ line }) => line.text).join('\n'), lines])).values(),
  ];
  const repeated = keysOnMost(distinct.flat(), distinct.length);
  const isOwn = ({ line }: PageLine) => !repeated.has(runningLineKey(line));
  // Pages that differ only in their numbers, such as tickets: what repeats is their text.
  if (!distinct.flat().some(isOwn)) return new Set();
  const titles = numberedTitles(distinct);
  const isText = (line: PageLine) => isOwn(line) || titles.has(runningLineKey(line.line));
  const outer = distinct.flatMap((lines) =>
    outerLines(lines, isText).filter((line) => !beginsHeading(line, lines, repeated)),
  );
  return keysOnMost(
    outer.filter(({ line }) => line.text.length <= 100),
    distinct.length,
  );
}
