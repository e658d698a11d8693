/** The lines of one cell with borders on all sides, where a narrow column breaks a text after nearly every word. */

import { LIST_MARKER_PATTERN } from '../../pdf/text/paragraphs.ts';
import { type PlacedLine, placeLine } from '../../pdf/text/placed-lines.ts';
import type { Barriers, RulingLine } from '../../pdf/text/tables/rulings.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';

/** In text sizes: the distance of a cell's lines, and the most that a cell keeps free beside its text. */
const FARTHEST_LINE = 1.75;
const WIDEST_PADDING = 1.2;

interface Cell {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

const covers = ({ from, to }: RulingLine, at: number) => from < at && at < to;

/** Null where a side has no border. */
function cellAround({ left, right, baseline, line }: PlacedLine, { horizontal, vertical }: Barriers): Cell | null {
  const [x, y] = [(left + right) / 2, baseline + 0.3 * line.size];
  const rows = horizontal.filter((border) => covers(border, x)).map(({ at }) => at);
  const columns = vertical.filter((border) => covers(border, y)).map(({ at }) => at);
  const cell = {
    left: Math.max(...columns.filter((at) => at < x)),
    right: Math.min(...columns.filter((at) => at > x)),
    top: Math.min(...rows.filter((at) => at > y)),
    bottom: Math.max(...rows.filter((at) => at < y)),
  };
  return Object.values(cell).every(Number.isFinite) ? cell : null;
}

const holds = ({ left, right, top, bottom }: Cell, line: PlacedLine) =>
  line.left > left - 1 && line.right < right + 1 && line.baseline < top && line.baseline > bottom;

const isAligned = (a: PlacedLine, b: PlacedLine) =>
  [a.left - b.left, a.right - b.right, (a.left + a.right - b.left - b.right) / 2].some((apart) => Math.abs(apart) < 1);

const widthOfFirstWord = ({ text, width }: TextLine) => (width * (text.trim().split(/\s/)[0].length + 1)) / text.length;

/** Whether the cell had no room for the next word, so that the line had to end. */
function isFull({ left, right }: Cell, above: PlacedLine, below: PlacedLine): boolean {
  const gaps = [above, below].flatMap((line) => [line.left - left, right - line.right]);
  const padding = Math.min(...gaps, WIDEST_PADDING * above.line.size);
  return above.line.width + widthOfFirstWord(below.line) > right - left - 2 * padding;
}

/** Nouns begin the entries of a list as well, so only other words show that a text goes on. */
function goesOn(cell: Cell, above: PlacedLine, below: PlacedLine): boolean {
  const [{ line: upper }, { line: lower }] = [above, below];
  const [text, next] = [upper.text.trim(), lower.text.trim()];
  if (upper.fontName !== lower.fontName || Math.abs(upper.size - lower.size) > 0.1 || !isAligned(above, below))
    return false;
  if (above.baseline - below.baseline > FARTHEST_LINE * upper.size || LIST_MARKER_PATTERN.test(`${next} `))
    return false;
  const isOneText = /^\p{Ll}/u.test(next) || /[,-]$/.test(text);
  return isOneText && !/[.:!?;]$/.test(text) && isFull(cell, above, below);
}

/** Null where the line stands in no such cell, or where no borders part the rows of its table. */
export function findRuledCell(
  lines: readonly TextLine[],
  line: TextLine,
  barriers: Barriers | undefined,
): TextLine[] | null {
  // Borders are measured along the page.
  if (!barriers || line.dir[0] < 0.999) return null;
  const placed = lines
    .filter(({ text, dir }) => text.trim() && dir[0] > 0.999)
    .map((other) => placeLine(other))
    .sort((a, b) => b.baseline - a.baseline);
  const own = placed.find((other) => other.line === line);
  const cell = own && cellAround(own, barriers);
  if (!cell) return null;

  const row = placed.filter(({ baseline }) => baseline < cell.top && baseline > cell.bottom);
  const hasRows = row.some((above, index) => {
    const around = holds(cell, above) ? null : cellAround(above, barriers);
    const below = around && row.slice(index + 1).find((other) => holds(around, other));
    return below && !isFull(around, above, below);
  });
  if (hasRows) return null;

  const members = row.filter((other) => holds(cell, other));
  let [first, last] = [members.indexOf(own), members.indexOf(own)];
  if (first < 0) return null;
  while (first > 0 && goesOn(cell, members[first - 1], members[first])) first--;
  while (last < members.length - 1 && goesOn(cell, members[last], members[last + 1])) last++;
  return members.slice(first, last + 1).map((member) => member.line);
}
