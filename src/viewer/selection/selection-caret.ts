/** Where the selection begins in a view's text, for what is typed or placed there. */

import type { PagePoint } from '../placing/placement-mode.ts';
import { getViewer, pageViewAround } from '../registry.ts';
import { lettersIn, type SelectedLetters } from './selected-items.ts';
import { clientToPdf } from './selection-quads.ts';
import { caretAt, caretEnds } from './text-direction.ts';

export interface CaretInfo {
  /** 1-based. */
  page: number;
  /** On the text's baseline, in PDF units. */
  point: PagePoint;
  /** Its place among the very letters, which stand beside the point by some units. What is written goes through `caretOnLetters`. */
  letter?: SelectedLetters;
  /** Height of the text in PDF units. */
  height: number;
  /** Up to 24 characters that stand before it. */
  before: string;
}

/** The part of a caret that lies below the baseline. */
const DESCENT = 0.22;
const SAME_LINE = 4;
const CONTEXT = 24;

function textBefore(element: Element, range: Range): string {
  const own = range.startContainer instanceof Text ? range.startContainer.data.slice(0, range.startOffset) : '';
  if (own.trim()) return own;
  const previous = element.previousElementSibling;
  if (!previous?.textContent) return own;
  const [last, box] = [previous, element].map((piece) => piece.getBoundingClientRect());
  // The piece drawn before this one may stand anywhere, also at the other end of the line.
  const isBefore = Math.abs(last.top - box.top) <= SAME_LINE && Math.abs(last.right - box.left) <= box.height;
  return isBefore ? previous.textContent + own : own;
}

/** A selection that starts in an element instead of its text stands behind that text. */
function startOf(range: Range, element: Element): [Text, number] | null {
  const start = range.startContainer;
  const node = start instanceof Text ? start : element.firstChild;
  return node instanceof Text ? [node, start === node ? range.startOffset : node.length] : null;
}

export function selectionCaret(viewId: string): CaretInfo | null {
  const entry = getViewer(viewId);
  const selection = getSelection();
  if (!entry || !selection?.rangeCount) return null;
  const range = selection.getRangeAt(0);
  const start = range.startContainer;
  const element = start instanceof Element ? start : start.parentElement;
  if (!element || !entry.container.contains(element) || !element.closest('.textLayer')) return null;
  const page = pageViewAround(entry, element);
  const place = startOf(range, element);
  const caret = place && caretAt(...place);
  if (!page || !caret?.height) return null;
  const [node, from] = place!;
  const ends = caretEnds(caret, node);

  const top = clientToPdf(page, ...ends.top);
  const bottom = clientToPdf(page, ...ends.bottom);
  return {
    page: page.id,
    point: [bottom[0] + (top[0] - bottom[0]) * DESCENT, bottom[1] + (top[1] - bottom[1]) * DESCENT],
    letter: lettersIn([{ node, from, to: from }])?.[0],
    height: Math.hypot(top[0] - bottom[0], top[1] - bottom[1]),
    before: textBefore(element, range).slice(-CONTEXT),
  };
}
