/**
 * Footnote marks, exponents and indices. The engine reports them as lines of their own; for a person they belong to the
 * text around them and move with its words.
 */

import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import { mergeRuns, type RichRun } from '../rich-text/rich-runs.ts';

export interface LineMark {
  line: TextLine;
  script: 'super' | 'sub';
  /** Where the mark stands in the lines' texts, joined by blanks. */
  at: number;
  /** The text has a blank there that is only the mark's room. */
  fillsBlank: boolean;
}

/** Shares of the text size. */
const LARGEST_MARK = 0.85;
const LOWEST = -0.35;
const SAME_HEIGHT = 0.08;
const HIGHEST = 0.55;
const NEAR = 0.4;
const LONGEST_TEXT = 8;

/** The marks in lines of a page, in reading order; `all` are the page's lines. */
export function marksInLines(
  all: readonly TextLine[],
  lines: readonly TextLine[],
  items: readonly PageTextItem[],
): LineMark[] {
  const marks: LineMark[] = [];
  let before = 0;
  for (const host of lines) {
    const [ux, uy] = host.dir;
    const along = (x: number, y: number) => (x - host.origin[0]) * ux + (y - host.origin[1]) * uy;
    for (const line of all) {
      const [x, y] = line.origin;
      const raised = (y - host.origin[1]) * ux - (x - host.origin[0]) * uy;
      const left = along(x, y);
      const isMark =
        line.size < LARGEST_MARK * host.size &&
        line.text.trim().length <= LONGEST_TEXT &&
        line.dir[0] * ux + line.dir[1] * uy > 0.99 &&
        Math.abs(raised) > SAME_HEIGHT * host.size &&
        raised > LOWEST * host.size &&
        raised < HIGHEST * host.size &&
        left > 0 &&
        left < host.width + NEAR * host.size;
      if (!isMark) continue;
      const place = placeInText(host, items, left + line.width, (item) => along(item.transform[4], item.transform[5]));
      marks.push({ line, script: raised < 0 ? 'sub' : 'super', ...place, at: before + place.at });
    }
    before += host.text.length + 1;
  }
  return marks.sort((a, b) => a.at - b.at);
}

function placeInText(
  { text, items: parts, size }: TextLine,
  items: readonly PageTextItem[],
  right: number,
  leftOf: (item: PageTextItem) => number,
): Pick<LineMark, 'at' | 'fillsBlank'> {
  let position = 0;
  for (const index of parts) {
    const item = items[index];
    const found = text.indexOf(item.str, position);
    if (found < 0) continue;
    const gap = leftOf(item) - right;
    if (gap > -0.1 * size) {
      const hasBlank = text[found - 1] === ' ';
      return { at: hasBlank ? found - 1 : found, fillsBlank: hasBlank && gap < 0.12 * size };
    }
    position = found + item.str.length;
  }
  return { at: text.length, fillsBlank: false };
}

/** The text's runs with the marks in their places. */
export function withMarks(runs: readonly RichRun[], marks: readonly (LineMark & { look: RichRun })[]): RichRun[] {
  const result: RichRun[] = [];
  const waiting = [...marks];
  let position = 0;
  for (const run of runs) {
    let { text } = run;
    while (waiting.length > 0 && waiting[0].at <= position + text.length) {
      const [{ at, look, script, fillsBlank }] = waiting.splice(0, 1);
      const cut = at - position;
      result.push({ ...run, text: text.slice(0, cut) }, { ...look, script });
      text = text.slice(cut + (fillsBlank ? 1 : 0));
      position = at + (fillsBlank ? 1 : 0);
    }
    result.push({ ...run, text });
    position += text.length;
  }
  return mergeRuns(result);
}

/** An offset in the lines' texts as one in the text with the marks. */
export function offsetWithMarks(offset: number, marks: readonly LineMark[]): number {
  return marks.reduce(
    (total, { at, line, fillsBlank }) => (at < offset ? total + line.text.trim().length - (fillsBlank ? 1 : 0) : total),
    offset,
  );
}
