/** Finds the footnotes of a page, which end up beside other sentences whenever the text before them grows. */

import type { PageTextItem } from '../../pdf/text/page-text-items.ts';

/** Of the text's size. */
const LARGEST_NOTE = 0.93;
/** In letters, on average. Cells of a table in small type are shorter. */
const SHORTEST_LINES = 15;
/** Footers and page numbers below the notes. */
const MOST_BELOW = 3;

interface Line {
  /** Of its first item. */
  start: number;
  text: string;
  size: number;
  baseline: number;
}

function linesOf(items: readonly PageTextItem[]): Line[] {
  const lines: Line[] = [];
  let open: Line | undefined;
  let longest = 0;
  for (const [index, { str, hasEOL, transform }] of items.entries()) {
    const length = str.trim().length;
    if (length > 0 && transform) {
      if (!open) {
        open = { start: index, text: '', size: 0, baseline: 0 };
        lines.push(open);
        longest = 0;
      }
      open.text += str;
      // The number of a note is smaller and stands higher than its text.
      if (length > longest) {
        longest = length;
        open.size = Math.hypot(transform[2], transform[3]);
        open.baseline = transform[5];
      }
    }
    if (hasEOL) open = undefined;
  }
  return lines;
}

/** The size in which most of the page is set. */
function mainSize(lines: readonly Line[]): number {
  const letters = new Map<number, number>();
  for (const { text, size } of lines) letters.set(size, (letters.get(size) ?? 0) + text.length);
  return [...letters].reduce((most, one) => (one[1] > most[1] ? one : most), [0, 0])[0];
}

/** The first item of the notes below the text, and the first one behind them. */
export function findFootnotes(items: readonly PageTextItem[]): [from: number, to: number] | undefined {
  const lines = linesOf(items);
  const main = mainSize(lines);
  const isSmall = ({ size }: Line) => size < LARGEST_NOTE * main;
  const end = lines.findLastIndex(isSmall) + 1;
  if (end === 0 || lines.length - end > MOST_BELOW) return undefined;
  const before = lines.slice(0, end).findLastIndex((line) => !isSmall(line));
  const start = lines.findIndex(({ text }, at) => at > before && /^\s*(?:[\d⁰¹²³⁴-⁹]{1,3}|[*†])(?![\d.,])/.test(text));
  if (before < 0 || start < 0 || start >= end) return undefined;
  if (lines[start].baseline > lines[before].baseline) return undefined;
  const letters = lines.slice(start, end).reduce((sum, { text }) => sum + text.trim().length, 0);
  if (letters < SHORTEST_LINES * (end - start)) return undefined;
  return [lines[start].start, lines[end]?.start ?? items.length];
}
