/** Of all that is set like a table, what is one: text in columns and lists with a tab behind their marks are not. */

import { median } from '../../formats/arithmetic.ts';
import { arePageNumbers, isContentsTitle } from '../../pdf/text/contents.ts';
import { justifiedLines } from '../../pdf/text/justified-lines.ts';
import { LIST_ITEM_START, type PageBlocks } from '../../pdf/text/page-blocks.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { placeLine } from '../../pdf/text/placed-lines.ts';
import type { Stretch } from '../../pdf/text/reading-order.ts';
import { detectTables, type TextTable } from '../../pdf/text/tables/text-tables.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import type { CellItems } from './close-cells.ts';
import { LARGER } from './heading-levels.ts';
import { areNotes, type JoinedRows } from './parted-blocks.ts';

const WORDS_OF_A_LINE = 4;

const columnTexts = ({ cells }: TextTable, column: number) => cells.map((row) => row[column]).filter(Boolean);

/** Mostly long lines, some of which begin in the middle of a sentence. */
function isProse(texts: readonly string[]): boolean {
  const lines = texts.filter((text) => (text.match(/\p{L}{2,}/gu)?.length ?? 0) >= WORDS_OF_A_LINE);
  return (
    lines.join('').length >= 0.5 * texts.join('').length && lines.some((text) => /^\p{Ll}|[,-]$/u.test(text.trim()))
  );
}

/** "1 Einleitung" in large type, right below a table of contents. With more beside it in its column of the page, it is a row. */
function numberedHeadings({ blocks, stretches }: PageBlocks): Set<TextLine> {
  const linesAround = (own: readonly TextLine[]) => {
    const column = stretches.find(({ isColumn, lines }) => isColumn && lines.some(({ line }) => own.includes(line)));
    return column?.lines ?? stretches.flatMap(({ lines }) => lines);
  };
  const size = median(stretches.flatMap(({ lines }) => lines.map(({ line }) => line.size))) ?? 0;
  return new Set(
    blocks.flatMap(({ kind, text, lines: own }) => {
      // In the type of the text, it can as well name the rows below it.
      if (kind !== 'heading' || own[0].size < LARGER * size || !/^\s*\d{1,2}(?:\.\d{1,2})*\.?\s+\p{L}/u.test(text))
        return [];
      const isBeside = ({ line, baseline }: Stretch['lines'][number]) =>
        !own.includes(line) && own.some(({ origin: [, y], size }) => Math.abs(baseline - y) < 0.3 * size);
      return linesAround(own).some(isBeside) ? [] : own;
    }),
  );
}

/**
 * The parts of the page in which a table can lie: it never reaches across columns of running text, nor holds its lines
 * or numbered headings.
 */
function areasOf(
  items: readonly PageTextItem[],
  text: PageBlocks,
  isWanted: (item: PageTextItem) => boolean,
): PageTextItem[][] {
  const areas: PageTextItem[][] = [];
  const headings = numberedHeadings(text);
  let isClosed = true;
  for (const { lines, isColumn } of text.stretches) {
    const isAlone = isColumn && isProse(lines.map(({ line }) => line.text));
    if (isAlone || isClosed) areas.push([]);
    const justified = new Set(justifiedLines(lines).flat());
    const others = lines.filter((placed) => !justified.has(placed) && !headings.has(placed.line));
    areas.at(-1)!.push(...others.flatMap(({ line }) => line.items.map((index) => items[index]).filter(isWanted)));
    isClosed = isAlone;
  }
  return areas;
}

/** "2" above "2.1": the headings of a chapter and of its first section. */
const isNumbering = (texts: readonly string[]) =>
  texts.every((text) => /^\d{1,2}(?:\.\d{1,2})*\.?$/.test(text)) &&
  texts.some((text, row) => row > 0 && text.startsWith(`${texts[row - 1].replace(/\.$/, '')}.`));

/** "1", "2", "3" before words, as programs number a list without a dot. No column has a name, so it is no table. */
function isCounted(table: TextTable): boolean {
  const marks = columnTexts(table, 0);
  return (
    table.columns.length === 2 &&
    marks.length > 1 &&
    marks.every((text, index) => text.trim() === String(index + 1)) &&
    columnTexts(table, 1).every((text) => /\p{L}{2}/u.test(text))
  );
}

function isList(table: TextTable): boolean {
  const isMark = (text: string) => !text.includes(' ') && (LIST_ITEM_START.test(`${text} `) || /^\p{Co}$/u.test(text));
  const marks = columnTexts(table, 0);
  return table.columns.length === 2 && (marks.every(isMark) || isNumbering(marks));
}

/**
 * Lists beside each other, as on slides: most of what stands in each column begins with a bullet of its own, and one
 * column is read after the other.
 */
function areLists({ rows, columns }: TextTable, { blocks }: PageBlocks): boolean {
  const columnOf = (left: number, size: number) => columns.findLastIndex(([from]) => left > from - size);
  const inTable = blocks.flatMap(({ kind, lines: [line] }) => {
    const { left, baseline } = placeLine(line);
    const isInRow = rows.some(({ y }) => Math.abs(y - baseline) < 0.3 * line.size);
    return isInRow ? { isItem: kind === 'item', column: columnOf(left, line.size) } : [];
  });
  return (
    inTable.every(({ column }, at) => at === 0 || column >= inTable[at - 1].column) &&
    columns.every((_, column) => {
      const own = inTable.filter((block) => block.column === column);
      return own.filter(({ isItem }) => isItem).length > 0.5 * own.length;
    })
  );
}

const MATH_SIGN = /[=<>≤≥≈≡∼∝±×·∑∏∫√∂∇∞∈∀∃→⇒]/;
const FUNCTIONS = /\b(?:sin|cos|tan|log|exp|lim|max|min|sup|inf|det|arg|mod)\b/g;

/** The parts of fractions, sums and matrices stand in rows and columns too, but name nothing. */
function isFormula({ cells }: TextTable): boolean {
  const texts = cells.flat().map((text) => text.replace(FUNCTIONS, ''));
  return texts.some((text) => MATH_SIGN.test(text)) && !texts.some((text) => /\p{L}{4}/u.test(text));
}

const LEADER = /(?:[.…·_]\s?){4,}\s*$/;

/** Whether the last column holds the numbers of pages, to which dots lead, or below a heading that says so. */
function isContents({ rows, cells }: TextTable, { blocks }: PageBlocks): boolean {
  const pages = cells.map((row) => row[row.length - 1].replace(/^[.…·_\s]+/, '').trim());
  const isLed = cells.some((row) => LEADER.test(row.slice(0, -1).join(' ')) || /^[.…·_]{2}/.test(row[row.length - 1]));
  const isBelowTitle = () => blocks.some(({ text, top }) => top > rows[0].y + rows[0].size && isContentsTitle(text));
  return arePageNumbers(pages) && (isLed || isBelowTitle());
}

const holdsNotes = ({ rows, columns, cells }: TextTable, stretches: readonly Stretch[]) =>
  columns.length === 2 &&
  areNotes(
    cells.map(([number], row) => ({ number, size: rows[row].size })),
    { stretches: [...stretches] },
  );

/** A table that stands in one column of the page shows only when that column is looked at alone. */
function tablesInColumns({ rows, columns }: TextTable, { items, starts }: CellItems): TextTable[] {
  const [top, bottom] = [rows[0].y + 1, rows.at(-1)!.y - 1];
  return columns.flatMap(([left, right]) =>
    detectTables(
      items.filter(({ transform: [, , , , x, y] }) => x >= left - 1 && x <= right && y >= bottom && y <= top),
      starts,
    ),
  );
}

interface DataTables {
  tables: TextTable[];
  /** The rows at which the items of lists begin that are numbered without a dot. */
  items: TextTable['rows'];
  /** The entries of a table of contents, and formulas. */
  joined: JoinedRows[];
}

export function findDataTables(
  items: readonly PageTextItem[],
  text: PageBlocks,
  isWanted: (item: PageTextItem) => boolean,
  inCells: (items: readonly PageTextItem[]) => CellItems,
): DataTables {
  const found = areasOf(items, text, isWanted)
    .map(inCells)
    .flatMap((area) =>
      detectTables(area.items, area.starts).flatMap((table) =>
        table.columns.every((_, column) => isProse(columnTexts(table, column)))
          ? tablesInColumns(table, area)
          : [table],
      ),
    )
    .filter((table) => !isList(table) && !areLists(table, text) && !holdsNotes(table, text.stretches));
  const lists = found.filter(isCounted);
  const contents = found.filter((table) => isContents(table, text));
  const formulas = found.filter(isFormula);
  const others = new Set([...lists, ...contents, ...formulas]);
  const extentOf = ({ columns }: TextTable) => ({ left: columns[0][0], right: columns[columns.length - 1][1] });
  return {
    tables: found.filter((table) => !others.has(table)),
    joined: [
      ...contents.flatMap((table) => table.rows.map((row) => ({ rows: [row], ...extentOf(table) }))),
      ...formulas.map((table) => ({ rows: table.rows, ...extentOf(table) })),
    ],
    items: lists.flatMap(({ rows, cells }) => rows.filter((_, row) => cells[row][0])),
  };
}
