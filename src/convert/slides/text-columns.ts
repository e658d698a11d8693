/** Text boxes with columns: one column is filled after the other, so each becomes a box of its own. */

import type { SlideBox, SlideParagraph } from '../flow-document.ts';
import { joinRunText } from '../flow-runs.ts';

/** Of the font size. */
const LINE_HEIGHT = 1.2;
const GAP_BELOW = 0.3;
const LETTER_WIDTH = 0.5;

/** In points. */
const TOLERANCE = 2;

export interface TextColumns {
  count: number;
  /** Between two columns, in points. */
  gap: number;
  /** What the text was made smaller by to fit the box. */
  scale: number;
}

/** Text that has room in the first column keeps the whole box. */
export function inColumns(
  box: SlideBox,
  paragraphs: readonly SlideParagraph[],
  { count, gap, scale }: TextColumns,
): { box: SlideBox; paragraphs: SlideParagraph[] }[] {
  const width = (box.w - gap * (count - 1)) / count;
  const heightOf = ({ runs, size }: SlideParagraph) => {
    const letters = joinRunText(runs).length * size * scale * LETTER_WIDTH;
    return (Math.max(1, Math.ceil(letters / width)) * LINE_HEIGHT + GAP_BELOW) * size * scale;
  };
  const heights = paragraphs.map(heightOf);
  const whole = heights.reduce((sum, height) => sum + height, 0);
  if (!(width > 0) || whole <= box.h + TOLERANCE) return [{ box, paragraphs: [...paragraphs] }];
  const room = Math.max(box.h, whole / count);
  const columns: SlideParagraph[][] = [[]];
  let filled = 0;
  for (const [index, paragraph] of paragraphs.entries()) {
    if (filled > 0 && filled + heights[index] > room + TOLERANCE && columns.length < count) {
      columns.push([]);
      filled = 0;
    }
    columns.at(-1)!.push(paragraph);
    filled += heights[index];
  }
  return columns.map((column, at) => ({
    box: { ...box, x: box.x + at * (width + gap), w: width },
    paragraphs: column,
  }));
}
