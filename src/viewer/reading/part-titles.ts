/** Parts titles from the text right below them: in the size of that text, only their font sets them apart. */

import { joinBlockLines, type PageBlock } from '../../pdf/text/page-blocks.ts';
import { placeLine } from '../../pdf/text/placed-lines.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';

const MOST_LINES = 3;
const LONGEST = 100;

type Block = PageBlock & { lines: readonly TextLine[] };

/**
 * A line without a list of fonts is set in one font.
 */
const fontsOf = ({ fonts, fontName }: TextLine) => fonts ?? [fontName];

/** The first word of the next line would have had room at the end of this one. */
function endsEarly(line: TextLine, next: TextLine, edge: number): boolean {
  const [word] = next.text.trim().split(' ');
  // The width of the word is estimated from the average character of its line, with one more for
  // the space. If that line is 200 wide with 40 characters, "Das" needs 5 × 4 = 20: a line that
  // ends at 100 is early if the edge lies beyond 120.
  return placeLine(line).right + (next.width * (word.length + 1)) / Math.max(1, next.text.length) < edge;
}

/**
 * Gives how many lines at the top are the title, or 0 for none. The block needs at least one line.
 */
function countTitleLines({ kind, lines }: Block): number {
  const [font, ...others] = fontsOf(lines[0]);
  if (kind !== 'paragraph' || others.length > 0) return 0;
  // The first line without the title's font; -1 if there is none, which the next check turns away.
  const count = lines.findIndex((line) => !fontsOf(line).includes(font));
  if (count < 1 || count > MOST_LINES || lines.slice(0, count).some((line) => fontsOf(line).length > 1)) return 0;
  const title = joinBlockLines(lines.slice(0, count).map(({ text }) => text));
  const next = lines[count];
  const isTitle = title.length <= LONGEST && /^[^\p{Ll}]*\p{L}{2}/u.test(title) && !/[.,;:-]$/.test(title);
  const edge = Math.max(...lines.map((line) => placeLine(line).right));
  // Baselines grow upwards. At size 10 the text must lie more than 5 lower; otherwise the font
  // merely changes within a row.
  const isBelow = placeLine(lines[count - 1]).baseline - placeLine(next).baseline > 0.5 * next.size;
  return isTitle && isBelow && /^\P{Ll}/u.test(next.text.trim()) && endsEarly(lines[count - 1], next, edge) ? count : 0;
}

/**
 * Splits a block into title and rest, both of the same kind. The rest needs its own `top`, as the
 * block's belongs to the title. Lines are dropped from the result.
 */
export function partTitles(blocks: readonly Block[]): PageBlock[] {
  return blocks.flatMap((block) => {
    const { lines, ...own } = block;
    const count = countTitleLines(block);
    if (count === 0) return [own];
    const textOf = (part: readonly TextLine[]) => joinBlockLines(part.map(({ text }) => text));
    const rest = lines.slice(count);
    const top = placeLine(rest[0]).baseline + rest[0].size;
    return [
      { ...own, text: textOf(lines.slice(0, count)) },
      { ...own, text: textOf(rest), top },
    ];
  });
}
