/** The text of a page as text boxes for a slide, one per paragraph. */

import type { InkedItem } from '../layout/inked-items.ts';
import {
  appendRun,
  centerOf,
  endsEarly,
  type PlacedParagraph,
  placeParagraphs,
  rotationOf,
  runOf,
  type StyledRun,
} from '../layout/placed-paragraphs.ts';

/** In points from the page's top left corner, before it is turned around its middle. */
export interface SlideTextBox {
  x: number;
  y: number;
  w: number;
  h: number;
  /** Clockwise, in degrees. */
  rotation: number;
  /** From baseline to baseline. */
  spacing: number;
  /** It has several lines. */
  wraps: boolean;
  runs: StyledRun[];
}

function slideRuns(paragraph: PlacedParagraph): StyledRun[] {
  const runs: StyledRun[] = [];
  for (const [lineIndex, { items, size }] of paragraph.lines.entries()) {
    for (const [index, item] of items.entries()) {
      const before = items[index - 1];
      const isApart = !before || item.start - before.start - before.width > 0.15 * size;
      const needsBlank = isApart && /\S$/.test(runs.at(-1)?.text ?? '') && /^\S/.test(item.str);
      appendRun(runs, runOf(item, needsBlank ? ` ${item.str}` : item.str));
    }
    if (endsEarly(paragraph, lineIndex)) runs.at(-1)!.text += '\n';
  }
  const last = runs.at(-1)!;
  last.text = last.text.trimEnd();
  return runs;
}

/** Pale text comes first, so that it lies behind the rest: it is no longer transparent. */
export function slideTextBoxes(items: readonly InkedItem[], pageHeight: number): SlideTextBox[] {
  const paragraphs = placeParagraphs(items).sort((a, b) => Number(b.pale) - Number(a.pale));
  return paragraphs.map((paragraph) => {
    const { start, end, top, bottom, size, leading, lines } = paragraph;
    // With room for a slightly wider font.
    const [w, h] = [1.06 * (end - start) + 0.2 * size, top - bottom];
    const [x, y] = centerOf(paragraph, w, pageHeight);
    const box = { x: x - w / 2, y: y - h / 2, w, h, rotation: rotationOf(paragraph) };
    return { ...box, spacing: leading, wraps: lines.length > 1, runs: slideRuns(paragraph) };
  });
}
