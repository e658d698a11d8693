/** The lines that are edited together: a paragraph, or the text of one cell where a table has no lines between its rows. */

import { columnAround, crossesHorizontalRuling, findParagraphLines } from '../../pdf/text/paragraphs.ts';
import { inRows, type PlacedLine, placeLine, sharedWidth } from '../../pdf/text/placed-lines.ts';
import type { Barriers } from '../../pdf/text/tables/rulings.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import { findWideLines } from '../../pdf/text/wide-lines.ts';
import { findRuledCell } from './ruled-cell.ts';
import { findWrappedCell } from './wrapped-cell.ts';

/** In text sizes: lines that stand further apart are no matter of where a text wraps. */
const FARTHEST_LINE = 1.75;
/** In text sizes, where a table has more room between its rows than within them. */
const FARTHEST_ROW = 3;
const FEWEST_ROWS = 2;
/** An amount, a quantity or a date: text that stands beside other text for another reason has words. */
const ENDS_IN_NUMBER = /^[^\p{L}]*\d[^\p{L}]*(?:€|EUR|Euro|%|Uhr)?$/u;

export function findEditedLines(
  lines: readonly TextLine[],
  line: TextLine,
  barriers: Barriers | undefined,
): TextLine[] {
  const found = findParagraphOrCell(lines, line, barriers);
  for (const findCell of [findWrappedCell, findRuledCell]) {
    const cell = findCell(lines, line, barriers) ?? [];
    if (cell.length > found.length && found.every((each) => cell.includes(each))) return cell;
  }
  return found.length > 1 ? found : findWideLines(lines, line, barriers);
}

function findParagraphOrCell(lines: readonly TextLine[], line: TextLine, barriers: Barriers | undefined): TextLine[] {
  const flowing = findParagraphLines(lines, line, barriers);
  const cell = linesOfCell(lines, line, flowing, FARTHEST_LINE);
  const found = cell ? findParagraphLines(cell, line, barriers) : flowing;
  const spaced = cell ? null : linesOfCell(lines, line, flowing, FARTHEST_ROW);
  const isWhole = spaced && spaced.length > flowing.length && flowing.every((each) => spaced.includes(each));
  if (isWhole && isOneText(spaced, barriers)) return spaced;
  const centred = centredLines(cell ?? columnAround(lines, line), line, barriers);
  return centred.length > 1 ? centred : found;
}

/** Numbers alone, as in a row of a table. */
const IS_FIGURES = /^\P{L}*\d\P{L}*$/u;

/** Neither notes nor fields, one below the other, nor the cells of several rows. */
function isOneText(lines: readonly TextLine[], barriers: Barriers | undefined): boolean {
  const [{ fontName, size, dir }] = lines;
  const isLike = lines.every((line) => line.fontName === fontName && line.size === size && !line.text.includes(' : '));
  const placed = lines.map((line) => placeLine(line, dir));
  const isDivided = placed.some((line, index) => index > 0 && isBorderBetween(placed[index - 1], line, barriers));
  const areFigures = lines.filter(({ text }) => IS_FIGURES.test(text)).length > 1;
  return isLike && !isDivided && !areFigures && lines.slice(0, -1).every(({ text }) => !/[.!?:]$/.test(text.trim()));
}

const isBorderBetween = (above: PlacedLine, below: PlacedLine, barriers: Barriers | undefined) =>
  crossesHorizontalRuling(
    barriers,
    above.baseline,
    below.baseline,
    Math.max(above.left, below.left),
    Math.min(above.right, below.right),
  );

/** With the blank before it. */
const widthOfFirstWord = ({ text, width }: TextLine) => (width * (text.trim().split(' ')[0].length + 1)) / text.length;

/** Fewer letters can be a line by themselves, as in a poem or an address. */
const FULL_LINE = 30;

/** A centred sentence has no edge that its lines share. */
function centredLines(lines: readonly TextLine[], line: TextLine, barriers: Barriers | undefined): TextLine[] {
  const { size, dir } = line;
  const rows = inRows(lines.map((other) => placeLine(other, dir)));
  const at = rows.findIndex((row) => row.some((placed) => placed.line === line));
  const room = Math.max(...lines.map(({ width }) => width));
  const goesOn = (upper: number): boolean => {
    if (rows[upper]?.length !== 1 || rows[upper + 1]?.length !== 1) return false;
    const [[above], [below]] = [rows[upper], rows[upper + 1]];
    const offCentre = (above.left + above.right - below.left - below.right) / 2;
    const isLike = above.line.fontName === below.line.fontName && Math.abs(above.line.size - below.line.size) < 0.1;
    const isNear = above.baseline - below.baseline < 1.5 * size;
    const [text, next] = [above.line.text.trim(), below.line.text.trim()];
    const isSentence = /^\p{Ll}/u.test(next) || text.length >= FULL_LINE;
    if (above.line.width + widthOfFirstWord(below.line) <= room) return false;
    if (Math.abs(offCentre) > 0.1 * size || Math.abs(above.left - below.left) < size) return false;
    return isLike && isNear && isSentence && !/[.!?:]$/.test(text) && !isBorderBetween(above, below, barriers);
  };
  let [first, last] = [at, at];
  while (goesOn(first - 1)) first--;
  while (goesOn(last)) last++;
  return first === last ? [line] : rows.slice(first, last + 1).map(([placed]) => placed.line);
}

/** Lists of them have one on each line. */
const IN_ADDRESS = /@|\/\d|\p{L}[./]\p{L}/u;

const isAligned = (a: PlacedLine, b: PlacedLine) =>
  [a.left - b.left, a.right - b.right, (a.left + a.right - b.left - b.right) / 2].some((apart) => Math.abs(apart) < 1);

/**
 * Lines of the table's column that can be of the same cell, or null where there is no table. `flowing` are those that
 * look like one paragraph, `farthest` the distance of the table's rows in text sizes.
 */
function linesOfCell(
  lines: readonly TextLine[],
  line: TextLine,
  flowing: readonly TextLine[],
  farthest: number,
): TextLine[] | null {
  const { size, dir } = line;
  const rows = inRows(columnAround(lines, line).map((other) => placeLine(other, dir)));
  const at = rows.findIndex((row) => row.some((placed) => placed.line === line));
  if (at < 0) return null;
  const isFar = (upper: number) => rows[upper][0].baseline - rows[upper + 1][0].baseline > farthest * size;
  let [first, last] = [at, at];
  while (first > 0 && !isFar(first - 1)) first--;
  while (last < rows.length - 1 && !isFar(last)) last++;
  const table = rows.slice(first, last + 1);

  const own = rows[at].find((placed) => placed.line === line)!;
  const column = table.map((row) => row.find((placed) => isAligned(placed, own)));
  const others = table.map((row, index) => row.filter((placed) => placed !== column[index]));
  /** Texts beside the column that stand below or above others of their own column. */
  const beside = others.map((row, index) =>
    column[index]
      ? row.filter((placed) =>
          others.some((other, at) => at !== index && column[at] && other.some((each) => isAligned(each, placed))),
        )
      : [],
  );
  const isTableRow = (row: readonly PlacedLine[]) =>
    row.length > 1 || (row.length === 1 && ENDS_IN_NUMBER.test(row[0].line.text));
  if (beside.filter(isTableRow).length < FEWEST_ROWS) return null;

  const next = Math.min(...beside.flat().map(({ left }) => (left > own.left + size ? left : Infinity)));
  const edge = Math.max(...column.map((placed) => (placed && placed.right < next ? placed.right : -Infinity)));
  const hasBeside = (row: number, placed: PlacedLine) => others[row].some((other) => sharedWidth(other, placed) > 0);
  /** Whether the cell that begins in the row `start` goes on here. */
  const goesOn = (row: number, start: number): boolean => {
    const [above, below] = [column[row - 1], column[row]];
    if (!above || !below || above.baseline - below.baseline > FARTHEST_LINE * size) return false;
    const [first, last, now] = [start, row - 1, row].map((index) => others[index].length);
    if (first === 0 && last === 0 && now === 0) return true;
    // Amounts may stand beside the first or the last line of a cell.
    if (first === 0 && last > 0) return false;
    if (now === 0 && flowing.includes(above.line) && flowing.includes(below.line)) return true;
    const words = below.line.text.trim().split(' ');
    if (above.right + widthOfFirstWord(below.line) <= edge) return false;
    const shown = `${above.line.text.trim()} ${below.line.text.trim()}`;
    if (now === 0) return shown.split(' ').length > 2 || !IN_ADDRESS.test(shown);
    const again = others[row].filter((placed) => hasBeside(start, placed));
    const isNewRow = again.some((placed) => !hasBeside(row - 1, placed) || /\d/.test(placed.line.text));
    return !isNewRow && (again.length === 0 || now < first) && /^\p{Ll}/u.test(words[0]);
  };
  let start = 0;
  const starts = table.map((_, row) => {
    if (row > 0 && !goesOn(row, start)) start = row;
    return start;
  });
  return column.flatMap((placed, row) => (placed && starts[row] === starts[at - first] ? placed.line : []));
}
