/** The foot of a Word page: frames, which stay at their place while the text above them grows and flows around them. */

import type { LayoutParagraph } from '../layout/paragraphs/layout-paragraphs.ts';
import {
  lineEdges,
  paragraphBottom,
  paragraphLeft,
  paragraphLineHeight,
  paragraphRight,
  paragraphTop,
} from '../layout/paragraphs/paragraph-box.ts';
import { layoutParagraphXml, twips } from './paragraph-xml.ts';

/** Paragraphs below each other, in points from the page's top left corner. */
interface Frame {
  paragraphs: LayoutParagraph[];
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** How far apart the lines of a column are, in text sizes; below 0 where they overlap. */
const COLUMN_GAP = { least: -0.25, most: 0.5 };

/** For texts that grow to the left, such as page numbers; in text sizes. */
const ROOM_AT_LEFT = 3;

/** In points. */
const ROUNDING = 0.1;

function frameOf(paragraphs: LayoutParagraph[]): Frame {
  const edges = paragraphs.map(lineEdges);
  return {
    paragraphs,
    left: Math.min(...edges.map(([left]) => left)),
    right: Math.max(...edges.map(([, right]) => right)),
    top: paragraphTop(paragraphs[0]),
    bottom: paragraphBottom(paragraphs.at(-1)!),
  };
}

/** Lines of a column begin below each other, or are centred. */
function areInLine(a: LayoutParagraph, b: LayoutParagraph): boolean {
  const offsets = [a.x - b.x, (paragraphLeft(a) + paragraphRight(a) - paragraphLeft(b) - paragraphRight(b)) / 2];
  return offsets.some((offset) => Math.abs(offset) < ROUNDING * a.size);
}

function framesOf(sorted: readonly LayoutParagraph[]): Frame[] {
  const columns: LayoutParagraph[][] = [];
  for (const found of sorted) {
    const { align, slack, size } = found;
    const paragraph = align === 'right' ? { ...found, slack: Math.min(slack, ROOM_AT_LEFT * size) } : found;
    const column = columns.find((members) => {
      const last = members.at(-1)!;
      const gap = (paragraphTop(paragraph) - paragraphBottom(last)) / paragraph.size;
      return gap > COLUMN_GAP.least && gap < COLUMN_GAP.most && areInLine(last, paragraph);
    });
    if (column) column.push(paragraph);
    else columns.push([paragraph]);
  }
  return columns.map(frameOf);
}

const areBeside = (a: Frame, b: Frame) => a.top < b.bottom + ROUNDING && b.top < a.bottom + ROUNDING;
const areOverlapping = (a: Frame, b: Frame) =>
  areBeside(a, b) && a.left < b.right + ROUNDING && b.left < a.right + ROUNDING;

/** The text of a frame may grow up to the next one. */
function withoutOverlap(frame: Frame, frames: readonly Frame[]): Frame {
  const textEnd = Math.max(...frame.paragraphs.map((paragraph) => paragraphRight(paragraph) + 0.5 * paragraph.size));
  const neighbours = frames.filter((other) => areBeside(frame, other) && other.left > textEnd + 2 * ROUNDING);
  const end = Math.min(...neighbours.map(({ left }) => left - 2 * ROUNDING));
  const isLeft = frame.paragraphs.every(({ align }) => align === 'left' || align === 'both');
  if (!isLeft || end > frame.right) return frame;
  const shorten = (paragraph: LayoutParagraph) => ({
    ...paragraph,
    slack: Math.min(paragraph.slack, end - paragraphRight(paragraph)),
  });
  return frameOf(frame.paragraphs.map(shorten));
}

/** Neighbours with the same frame properties share one frame. */
function frameXml({ paragraphs, left, right, top }: Frame): string {
  const properties = `<w:framePr w:w="${twips(right - left)}" w:wrap="around" w:vAnchor="page" w:hAnchor="page" \
w:x="${twips(left)}" w:y="${twips(top)}"/>`;
  let cursor = top;
  const texts = paragraphs.map((paragraph) => {
    const before = paragraphTop(paragraph) - cursor;
    cursor = paragraphBottom(paragraph);
    // A line that reaches into the one above it is made lower, so that it keeps its place.
    const lineHeight = paragraphLineHeight(paragraph) + Math.min(0, before) / paragraph.lines;
    return layoutParagraphXml(paragraph, { left, right, before: Math.max(0, before), lineHeight }, properties);
  });
  return texts.join('');
}

/** Word moves frames that overlap, so their paragraphs become text boxes. `sorted` goes from top to bottom. */
export function footXml(sorted: readonly LayoutParagraph[], boxXml: (paragraphs: LayoutParagraph[]) => string) {
  const columns = framesOf(sorted);
  const frames = columns.map((frame) => withoutOverlap(frame, columns));
  const isOverlapping = (frame: Frame) => frames.some((other) => other !== frame && areOverlapping(frame, other));
  const overlapping = frames.filter(isOverlapping);
  return {
    boxes: overlapping.map(({ paragraphs }) => boxXml(paragraphs)).join(''),
    frames: frames
      .filter((frame) => !overlapping.includes(frame))
      .map(frameXml)
      .join(''),
  };
}
