/** A page as an Office program is to show it: paragraphs at their places, measured in points from its top left corner. */

import { LIST_MARKER_PATTERN } from '../../../pdf/text/paragraphs.ts';
import type { Barriers } from '../../../pdf/text/tables/rulings.ts';
import { textWidthFractions } from '../../../pdf/text/text-item-quad.ts';
import type { DrawnGrid } from '../drawn-grids.ts';
import type { LayoutTarget, MeasureText } from '../fonts/text-fit.ts';
import type { InkedItem } from '../inked-items.ts';
import type { PaintedArea } from '../painted-areas.ts';
import { type Alignment, LEADER_PATTERN, layoutRuns, type TabStop, textMeasures } from './layout-runs.ts';
import { lineText, type PlacedLine } from './placed-lines.ts';
import {
  centerOf,
  isCode,
  type PageArea,
  type PlacedParagraph,
  placeParagraphs,
  rotationOf,
  type StyledRun,
} from './placed-paragraphs.ts';

export interface LayoutParagraph {
  /** Left edge of the lines after the first. */
  x: number;
  /** Indent of the first line; negative when it hangs. */
  first: number;
  /** Of the first line. */
  baseline: number;
  /** From `x`, or from an indented first line's start, to the right edge. */
  width: number;
  /** Room beyond the widest line, so that no line breaks early. */
  slack: number;
  leading: number;
  lines: number;
  size: number;
  align: Alignment;
  runs: StyledRun[];
  tabs: TabStop[];
  /** Which column of running text it stands in, where the page has some. */
  column?: number;
  /** Lies behind the other text, which it would cover now that it is no longer transparent. */
  pale?: boolean;
  /** Clockwise in degrees. Turned text is placed by its `center`; its `x` is 0 and its `baseline` its size. */
  rotation?: number;
  center?: [x: number, y: number];
}

export interface LayoutPage {
  width: number;
  height: number;
  /** The page without its text, as PNG. */
  background?: Uint8Array;
  /** What stands on the background lies between these distances from its top. */
  bands?: readonly [from: number, to: number][];
  /** What the background consists of. */
  areas?: readonly PaintedArea[];
  grids?: readonly DrawnGrid[];
  /** In reading order. */
  paras: LayoutParagraph[];
  /** Of a page whose text mostly can't be seen, such as a recognised scan. */
  hiddenText?: string;
}

function alignmentOf(placed: PlacedParagraph, x: number): Alignment {
  const { lines, size, end, hasOwnLines } = placed;
  // A justified line would push the end of its dots or dashes into the next one.
  const hasLeader = ({ items }: PlacedLine) => items.some(({ str }) => LEADER_PATTERN.test(str));
  if (lines.length < 2 || lines.some(hasLeader) || lines.every(isCode)) return 'left';
  const near = (a: number, b: number) => Math.abs(a - b) <= Math.max(1.5, 0.15 * size);
  const middle = (line: PlacedLine) => (line.start + line.end) / 2;
  const endsRight = (line: PlacedLine) => near(line.end, end);
  const isFlush = lines.slice(0, -1).every(endsRight) && lines.slice(1).every((line) => near(line.start, x));
  if (isFlush && !hasOwnLines && (lines.length > 2 || !endsRight(lines[1]))) return 'both';
  if (lines.every((line) => near(line.start, lines[0].start))) return 'left';
  if (lines.every((line) => near(middle(line), middle(lines[0])))) return 'center';
  return lines.every(endsRight) ? 'right' : 'left';
}

/** Below it, the further lines of a list item begin, once it has some. */
function itemTextStart(line: PlacedLine): number | undefined {
  const text = lineText(line);
  const marker = LIST_MARKER_PATTERN.exec(text)?.[0].length;
  if (!marker || marker >= text.length) return undefined;
  const [first, next] = line.items;
  if (next && first.str.trim().length <= marker) return next.start;
  return line.start + textWidthFractions(text)[marker] * (line.end - line.start);
}

const AMOUNT = /\d[.,][\d–—-][^\p{L}]*$/u;

/**
 * Single lines that keep their right edge when one grows: numbers below each other, and what ends at the right margin,
 * such as a date.
 */
function isSetRight(placed: PlacedParagraph, all: readonly PlacedParagraph[], pageWidth: number): boolean {
  const { lines, start, end, dir } = placed;
  if (lines.length > 1 || dir[0] < 0.99) return false;
  const isNear = (a: number, b: number) => Math.abs(a - b) < 1;
  const others = all.filter((other) => other !== placed && other.lines.length === 1 && other.dir[0] > 0.99);
  const belowEnd = others.filter((other) => isNear(other.end, end));
  if (AMOUNT.test(lineText(lines[0])) && belowEnd.length > 0) return true;
  if (all.some((other) => other !== placed && isNear(other.start, start))) return false;
  const margin = Math.min(...all.map((other) => other.start));
  return belowEnd.length > 0 || (start > pageWidth / 2 && isNear(end, pageWidth - margin));
}

export function buildLayoutParagraphs(
  items: readonly InkedItem[],
  page: PageArea,
  rulings: Barriers | undefined,
  measure: MeasureText,
  target: LayoutTarget = 'word',
): LayoutParagraph[] {
  const measures = textMeasures(items, measure, target);
  const all = placeParagraphs(items, page, rulings);
  return all.map((placed) => {
    const { lines, size, leading, start, end, dir, pale, column } = placed;
    const x =
      (lines.length === 1 && itemTextStart(lines[0])) ||
      Math.min(...lines.slice(lines.length > 1 ? 1 : 0).map((line) => line.start));
    const first = lines[0].start - x;
    const setRight = isSetRight(placed, all, page.width) ? layoutRuns(placed, 'right', measures) : undefined;
    // Tab stops count from the left: set right, what stands behind one moves to a line of its own.
    const align = setRight?.tabs.length === 0 ? 'right' : alignmentOf(placed, x);
    const { runs, tabs, slack } = align === 'right' && setRight ? setRight : layoutRuns(placed, align, measures);
    const width = end - x - Math.max(0, first);
    const paragraph = { first, width, leading, lines: lines.length, size, align, runs, pale, column, slack };
    if (Math.abs(dir[1]) < 0.01 && dir[0] > 0)
      return { ...paragraph, x, baseline: page.height - lines[0].across, tabs };
    return {
      ...paragraph,
      x: 0,
      baseline: size,
      tabs: tabs.map((stop) => ({ ...stop, at: stop.at - x })),
      rotation: rotationOf(placed),
      center: centerOf(placed, end - start, page.height),
    };
  });
}
