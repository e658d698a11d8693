/** Headers and footers that repeat on the pages of a document. */

import { median } from '../../formats/arithmetic.ts';
import { groupBy } from '../../formats/group-by.ts';
import { cornersOf, type Rect } from '../geometry/rect.ts';
import type { PageTextItem } from './page-text-items.ts';
import { inRows, type PlacedLine, placeLine, sharedWidth } from './placed-lines.ts';
import { groupTextLines, type TextLine, withSingleBlanks } from './text-lines.ts';

/** The same for a header on every page, whatever page number or date it shows. */
export function runningLineKey(line: TextLine): string {
  const text = withSingleBlanks(line.text.replace(/\d+/g, '#')).trim().toLowerCase();
  return `${text}@${Math.round(placeLine(line).baseline / 12)}`;
}

/** A page's text, and the page that it stands on. */
export interface PlacedItems {
  items: readonly PageTextItem[];
  box: Rect;
}

interface PageLine {
  line: TextLine;
  pageNumber: number;
  place: PagePlace;
}

/** Headers stand at the top and footers at the foot. What repeats inside is the text of certificates, forms and the like. */
type PagePlace = 'top' | 'inside' | 'foot' | 'anywhere';

export const HAS_WORD = /\p{L}{4}/u;

/**
 * Whether pages are letters, certificates or forms that were filled in anew on each: half of the rows inside repeat as
 * well. A few do so by chance.
 */
export const isSeries = (rows: number, repeated: number) => repeated > 4 && 2 * repeated >= rows;

/** Tickets and labels hold little else than what repeats, so that it stands at the edges of their pages as well. */
export const isShortSeries = (pages: number, rows: number, repeated: number) =>
  repeated > 4 * pages && repeated >= 3 * (rows - repeated);

/** As a share of the page's height, at its top and at its foot. */
const MARGIN = 0.2;

export function pagePlace(baseline: number, bottom: number, top: number): PagePlace {
  const share = (baseline - bottom) / (top - bottom);
  return share < MARGIN ? 'foot' : share > 1 - MARGIN ? 'top' : 'inside';
}

function placeOnPage(line: TextLine, box: Rect | undefined): PagePlace {
  const [ux, uy] = line.dir;
  // Watermarks lie askew over the text.
  if (!box || Math.abs(ux * uy) > 0.01) return 'anywhere';
  const heights = cornersOf(box).map(([x, y]) => ux * y - uy * x);
  return pagePlace(placeLine(line).baseline, Math.min(...heights), Math.max(...heights));
}

/** Before a page number: nothing, a word for pages, or what parts it from the rest of the header. */
const BEFORE_PAGE_NUMBER =
  /(?:^|(?<!\p{L})(?:seite|blatt|folie|page|sheet|slide|bl\.|pg?\.|s\.)|[|·•–—]|\s-|\s{2})[\s([-]*$/iu;
const BEHIND_PAGE_NUMBER = /^(?:\s|[|·•–—/]|[)\]-]*\s*$)/;

/** "TOP 2", "§ 4" and "1. Platz" go on counting from page to page as well, and name what the page holds. */
function isPageNumber({ 0: number, index, input }: RegExpExecArray): boolean {
  return BEFORE_PAGE_NUMBER.test(input.slice(0, index)) && BEHIND_PAGE_NUMBER.test(input.slice(index + number.length));
}

/**
 * The numbers of a header stay or count the pages. Amounts and the numbers of articles that stand in the same place do
 * neither. Both texts have the same words, and the second stands so many pages behind the first.
 */
export function countsPages(
  first: string,
  second: string,
  distance: number,
  mayCount: (number: RegExpExecArray) => boolean = () => true,
): boolean {
  const before = [...first.matchAll(/\d+/g)].map(([number]) => Number(number));
  const goesOn = (number: RegExpExecArray, at: number) => {
    const step = Number(number[0]) - before[at];
    return step === 0 || (step === distance && mayCount(number));
  };
  return distance !== 0 && [...second.matchAll(/\d+/g)].every(goesOn);
}

/**
 * The same where a text that only looks like a header would be lost. Wide gaps in it are two blanks. At the foot of a page
 * nothing is named that follows, so its number may stand behind any word there.
 */
export const isSameHeader = (first: string, second: string, distance: number, footOfPage?: number) =>
  countsPages(first, second, distance, (number) => isPageNumber(number) || Number(number[0]) === footOfPage);

const goesOn = (a: PageLine, b: PageLine) =>
  isSameHeader(a.line.text, b.line.text, b.pageNumber - a.pageNumber, b.place === 'foot' ? b.pageNumber : undefined);

/** Above text of this size. Minutes and delivery notes in one file begin with a title, whose number counts the pages. */
export const isTitleSize = (size: number, textSize: number) => size > 1.25 * textSize;

const fewestPages = (pageCount: number) => Math.max(2, Math.ceil(0.6 * pageCount));

function keysOnMost(lines: readonly PageLine[], pageCount: number): Set<string> {
  const needed = fewestPages(pageCount);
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
    if (!own.includes(true)) return group;
    const above = sorted.slice(0, own.indexOf(true)).filter(({ place }) => place !== 'foot');
    const below = sorted.slice(own.lastIndexOf(true) + 1).filter(({ place }) => place !== 'top');
    return [...above, ...below];
  });
}

/** Whether a line is directly followed by a text of its size that belongs to this page alone. */
function beginsOwnText({ line }: PageLine, page: readonly PageLine[], repeated: ReadonlySet<string>): boolean {
  const mark = placeLine(line);
  return page.some(({ line: other }) => {
    const { left, baseline } = placeLine(other);
    const gap = (left - mark.right) / line.size;
    return (
      gap > 0 &&
      gap < 3 &&
      Math.abs(baseline - mark.baseline) < 0.1 * line.size &&
      Math.abs(other.size - line.size) < 0.05 * line.size &&
      !repeated.has(runningLineKey(other))
    );
  });
}

/** The number of a chapter that begins a page, and goes on counting on the next one as a page number does. */
const CHAPTER_NUMBER = /^\s*\d+(?:\.\d+)*\.?\s*$/;

/** The bullet or number of a list item by itself. Those of several pages can stand in the same place, and their texts differ. */
const ITEM_MARK = /^\s*(?:[•●▪◦‣∙·○■□–-]|\(?(?:\d{1,3}|[a-z])[.)])\s*$/;

/** An item with its bullet, or the last words of a sentence that begins on the page before. */
const ITEM_OR_REST = /^[•●▪◦‣∙·○■□]\s*\S|^(?:\p{Ll}|\d+\s).*\p{Ll}{2}\.$/u;
/** In text sizes, between paragraphs and items. Headers are often no farther from the text. */
export const NEAR_TEXT = 2.6;

/** Items and ends of sentences right beside a page's own text. Long lists and contracts say the same on several pages. */
function restsOfText(page: readonly PageLine[], repeated: ReadonlySet<string>): TextLine[] {
  const rows = inRows(page.map(({ line }) => placeLine(line)));
  return rows.flatMap((row, at) => {
    const { line, baseline } = row[row.length - 1];
    const isText = (other: PlacedLine) =>
      Math.abs(other.baseline - baseline) < NEAR_TEXT * line.size &&
      Math.abs(other.line.size - line.size) < 0.05 * line.size &&
      !repeated.has(runningLineKey(other.line));
    const text = row.map((part) => part.line.text.trim()).join(' ');
    const isRest = ITEM_OR_REST.test(text) && [rows[at - 1], rows[at + 1]].some((beside) => beside?.some(isText));
    return isRest ? row.map((part) => part.line) : [];
  });
}

/** Small type, a number that is raised or set apart, and a sentence: "2 Ebd., S. 13." ends many a page. */
const NOTE = /^\s*\d{1,3}\)?\s*[\p{L}„"(].*(?:[\p{L}\d]{2}|\d|\d f)\.$/u;
const NOTE_NUMBER = /^\s*\d{1,3}\)?\s*$/;
/** In text sizes. */
const HIGHEST_NOTE_NUMBER = 0.5;
const FARTHEST_NOTE_NUMBER = 2;

/** The footnotes of a page with their numbers. Few words such as "Ebd." repeat on many pages, in the place of a footer. */
function footnotes(page: readonly PageLine[]): Set<PageLine> {
  const foot = page.filter(({ place }) => place === 'foot');
  const numbers = foot.filter(({ line }) => NOTE_NUMBER.test(line.text));
  return new Set(
    foot.flatMap((note) => {
      const { left, baseline, line } = placeLine(note.line);
      if (NOTE.test(line.text)) return [note];
      const number = numbers.find((other) => {
        const { right, baseline: height } = placeLine(other.line);
        const [gap, rise] = [(left - right) / line.size, (height - baseline) / line.size];
        return gap > -0.1 && gap < FARTHEST_NOTE_NUMBER && rise > -0.1 && rise < HIGHEST_NOTE_NUMBER;
      });
      return number && NOTE.test(`${number.line.text} ${line.text}`) ? [number, note] : [];
    }),
  );
}

/** The keys of the lines that have another number on each page. */
function numberedKeys(lines: readonly PageLine[]): Set<string> {
  const numbered = [...groupBy(lines, ({ line }) => runningLineKey(line))].filter(
    ([, group]) => new Set(group.map(({ line }) => line.text)).size > 1,
  );
  return new Set(numbered.map(([key]) => key));
}

/** Those that are larger than the text around them. */
function numberedTitles(pages: readonly (readonly PageLine[])[]): Set<string> {
  const large = pages.flatMap((lines) => {
    const textSize = median(lines.map(({ line }) => line.size)) ?? 0;
    return lines.filter(({ line }) => HAS_WORD.test(line.text) && isTitleSize(line.size, textSize));
  });
  return numberedKeys(large);
}

/** Whole rows, because columns of tables often say the same. Amounts, names and dates differ, and the words around them don't. */
function arePagesFilledIn(pages: readonly (readonly PageLine[])[]): boolean {
  const pagesOf = groupBy(pages.flat(), ({ line }) => runningLineKey(line));
  const isRepeated = ({ line }: PlacedLine) =>
    new Set(pagesOf.get(runningLineKey(line))!.map(({ pageNumber }) => pageNumber)).size >= fewestPages(pages.length);
  const countRows = (isCounted: (line: PageLine) => boolean) => {
    const rows = pages.flatMap((lines) => inRows(lines.filter(isCounted).map(({ line }) => placeLine(line))));
    const repeated = rows.filter((row) => row.every(isRepeated) && row.some(({ line }) => HAS_WORD.test(line.text)));
    return [rows.length, repeated.length] as const;
  };
  return (
    isSeries(...countRows(({ place }) => place === 'inside')) || isShortSeries(pages.length, ...countRows(() => true))
  );
}

/** The keys of the lines that most of the given pages share above or below their own text. */
export function findRunningLines(
  pages: readonly (readonly PageTextItem[])[],
  pageNumbers: readonly number[] = pages.map((_, index) => index + 1),
  boxes: readonly Rect[] = [],
): Set<string> {
  const linesOfPages = pages.map((items, index) =>
    groupTextLines(items).flatMap((line) =>
      line.text.trim() ? { line, pageNumber: pageNumbers[index], place: placeOnPage(line, boxes[index]) } : [],
    ),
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
  const notes = new Set(distinct.flatMap((lines) => [...footnotes(lines)]));
  const isText = (line: PageLine) =>
    line.place === 'inside' || isOwn(line) || titles.has(runningLineKey(line.line)) || notes.has(line);
  const beginsHeading = (line: PageLine, lines: readonly PageLine[]) =>
    CHAPTER_NUMBER.test(line.line.text) && beginsOwnText(line, lines, repeated);
  const outer = distinct.flatMap((lines) => outerLines(lines, isText).filter((line) => !beginsHeading(line, lines)));
  const marks = distinct.flatMap((lines) => [
    ...lines.flatMap((line) =>
      ITEM_MARK.test(line.line.text) && beginsOwnText(line, lines, repeated) ? line.line : [],
    ),
    ...restsOfText(lines, repeated),
  ]);
  const ofItems = new Set(marks.map(runningLineKey));
  const counting = arePagesFilledIn(distinct) ? numberedKeys(outer) : undefined;
  const mayRun = ({ line }: PageLine) =>
    line.text.length <= 100 && !ofItems.has(runningLineKey(line)) && (counting?.has(runningLineKey(line)) ?? true);
  return keysOnMost(outer.filter(mayRun), distinct.length);
}
