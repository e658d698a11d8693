/** Paragraphs with the line distance of a thesis or a draft, which is half as much again as the font's own. */

import { median } from '../../formats/arithmetic.ts';
import { columnAround, crossesHorizontalRuling, LEADS_TO_NUMBER, LIST_MARKER_PATTERN } from './paragraphs.ts';
import { inRows, type PlacedLine, placeLine } from './placed-lines.ts';
import type { Barriers } from './tables/rulings.ts';
import type { TextLine } from './text-lines.ts';

/** In text sizes. Nearer lines are found by their distance; fonts with tall letters have the widest. */
const DISTANCE = [1.7, 2.5];
const SAME_PITCH = 0.05;
const DEEPEST_INDENT = 3;
/** Fewer letters can be a line by themselves, as in a form. */
const FULL_LINE = 30;

const widthOfFirstWord = ({ text, width }: TextLine) => (width * (text.trim().split(/\s/)[0].length + 1)) / text.length;

/** At least the line itself. As such lines stand apart, each has to be so full that the next word had no room. */
export function findWideLines(lines: readonly TextLine[], line: TextLine, barriers: Barriers | undefined): TextLine[] {
  const { size, dir } = line;
  const rows = inRows(columnAround(lines, line).map((other) => placeLine(other, dir)));
  const at = rows.findIndex((row) => row.some((placed) => placed.line === line));
  if (rows[at]?.length !== 1) return [line];
  const alone = rows.map((row) => (row.length === 1 && Math.abs(row[0].line.size - size) < 0.1 ? row[0] : undefined));
  const edge = Math.max(...alone.map((placed) => placed?.right ?? -Infinity));
  const distance = (upper: number) => alone[upper]!.baseline - alone[upper + 1]!.baseline;

  const isFull = (above: PlacedLine, below: PlacedLine) =>
    above.line.text.trim().length >= FULL_LINE && above.right + widthOfFirstWord(below.line) >= edge;
  const endsSentence = ({ line: { text } }: PlacedLine) => /[.!?:][)"'“”‘’«»]*\s*$/.test(text);
  // Where sentences go on in closer lines, or in none, wide room is that before a paragraph or the foot of the page.
  const distances = alone.slice(1).flatMap((below, upper) => {
    const above = alone[upper];
    return above && below && isFull(above, below) && !endsSentence(above) ? above.baseline - below.baseline : [];
  });
  const usual = median(distances);
  const isUsual = (apart: number) => usual !== undefined && Math.abs(apart - usual) < SAME_PITCH * size;
  const isCommon = distances.filter(isUsual).length > 1;

  const flows = (above: PlacedLine | undefined, below: PlacedLine | undefined): boolean => {
    const text = above?.line.text.trim() ?? '';
    if (!above || !below || !isFull(above, below) || !/\p{Ll}/u.test(text)) return false;
    // Behind underscores, the next place to write begins.
    if (/[?!:_]$/.test(text) || LEADS_TO_NUMBER.test(text)) return false;
    const apart = above.baseline - below.baseline;
    if (apart < DISTANCE[0] * size || apart > DISTANCE[1] * size) return false;
    // Two lines of a heading stand alone like two headings.
    if (!isUsual(apart) || !(isCommon || /^\s*\p{Ll}/u.test(below.line.text))) return false;
    const indent = above.left - below.left;
    if (indent < -0.1 * size || indent > DEEPEST_INDENT * size) return false;
    if (LIST_MARKER_PATTERN.test(below.line.text)) return false;
    return !crossesHorizontalRuling(barriers, above.baseline, below.baseline, below.left, below.right);
  };
  let [first, last] = [at, at];
  let pitch: number | undefined;
  const joins = (upper: number) => {
    if (!flows(alone[upper], alone[upper + 1])) return false;
    pitch ??= distance(upper);
    return Math.abs(distance(upper) - pitch) < SAME_PITCH * size;
  };
  while (joins(last)) last++;
  while (joins(first - 1)) first--;
  return rows.slice(first, last + 1).map(([placed]) => placed.line);
}
