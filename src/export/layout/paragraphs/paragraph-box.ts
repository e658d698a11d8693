/** The room that a placed paragraph takes in an Office program, in points from the page's top left corner. */

import type { LayoutParagraph } from './layout-paragraphs.ts';

/** The share of the text size that is left below the baseline in a line of exact height. */
const DESCENT_RATIO = 0.212;

export function paragraphLineHeight({ lines, leading, size }: LayoutParagraph): number {
  return lines > 1 ? leading : Math.max(leading, 1.17 * size);
}

export function paragraphTop(paragraph: LayoutParagraph): number {
  return paragraph.baseline - (paragraphLineHeight(paragraph) - DESCENT_RATIO * paragraph.size);
}

const paragraphHeight = (paragraph: LayoutParagraph) => paragraphLineHeight(paragraph) * paragraph.lines;
export const paragraphBottom = (paragraph: LayoutParagraph) => paragraphTop(paragraph) + paragraphHeight(paragraph);
export const paragraphLeft = ({ x, first }: LayoutParagraph) => x + Math.min(0, first);
export const paragraphRight = ({ x, first, width }: LayoutParagraph) => x + Math.max(0, first) + width;

/** Between which edges the lines break. The slack goes where it doesn't move the text. */
export function lineEdges(paragraph: LayoutParagraph): [left: number, right: number] {
  const { align, slack } = paragraph;
  const [left, right] = [paragraphLeft(paragraph), paragraphRight(paragraph)];
  if (align === 'center') return [left - slack / 2, right + slack / 2];
  return align === 'right' ? [left - slack, right] : [left, right + slack];
}

/** Where lines are centred or set right, their differing starts are no indent. */
export const firstIndent = ({ align, first }: LayoutParagraph) => (align === 'center' || align === 'right' ? 0 : first);

/** The text box around a paragraph, before it is turned around its middle. */
export function paragraphBox(paragraph: LayoutParagraph): { x: number; y: number; width: number; height: number } {
  const { center, rotation = 0, align, slack } = paragraph;
  const [left, right] = lineEdges(paragraph);
  const [width, height] = [right - left, paragraphHeight(paragraph)];
  if (!center) return { x: left, y: paragraphTop(paragraph), width, height };
  // The slack moves the middle of the box away from the middle of the text.
  const shift = slack * { left: 0.5, both: 0.5, center: 0, right: -0.5 }[align];
  const angle = (rotation * Math.PI) / 180;
  const [x, y] = [center[0] + shift * Math.cos(angle), center[1] + shift * Math.sin(angle)];
  return { x: x - width / 2, y: y - height / 2, width, height };
}
