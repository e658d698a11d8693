/** Keeps what floats over the pages inside the part of them that is seen. */

/** Screen pixels. */
const MARGIN = 8;
const WIDEST = 640;

export function scrollParent(element: Element): Element | null {
  for (let parent = element.parentElement; parent; parent = parent.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(parent);
    if (/auto|scroll/.test(overflowX + overflowY)) return parent;
  }
  return null;
}

/** How far to move sideways, so that what reaches from `left` to `right` stays inside the frame. */
export function shiftInside(left: number, right: number, frameLeft: number, frameRight: number): number {
  const over = right - (frameRight - MARGIN);
  if (over > 0) return -Math.min(over, Math.max(0, left - frameLeft - MARGIN));
  return Math.max(0, frameLeft + MARGIN - left);
}

/** Room for the handle that moves the text. */
export const ABOVE_TEXT = 40;

/**
 * Moves an element sideways until it lies in the visible part of what it scrolls with, and from below its text to above
 * it where the view ends.
 */
export function keepInView(element: HTMLElement, text?: Element): void {
  const frame = scrollParent(element);
  if (!frame) return;
  element.style.translate = 'none';
  element.style.maxWidth = `${Math.min(WIDEST, frame.clientWidth - 2 * MARGIN)}px`;
  const own = element.getBoundingClientRect();
  const outer = frame.getBoundingClientRect();
  const shift = shiftInside(own.left, own.right, outer.left, outer.left + frame.clientWidth);
  let up = 0;
  if (text && own.bottom > outer.bottom - MARGIN) {
    const above = own.bottom - text.getBoundingClientRect().top + ABOVE_TEXT;
    if (own.top - above > outer.top + MARGIN) up = above;
  }
  element.style.translate = shift || up ? `${shift}px ${-up}px` : '';
}

/** Between a selection and its bar. */
const GAP = 10;

/** Room for the handles of a selection made by finger. */
const HANDLES = 32;

/**
 * Centres a bar above the place where it stands; where the view ends, below what is `height` tall there. By finger it
 * stands below wherever it can, as the platform has a bar of its own above.
 */
export function standAbove(bar: HTMLElement, height: number, byFinger = false): void {
  bar.style.translate = 'none';
  const own = bar.getBoundingClientRect();
  const frame = scrollParent(bar) ?? document.documentElement;
  const outer = frame.getBoundingClientRect();
  const left = own.left - own.width / 2;
  const shift = shiftInside(left, left + own.width, outer.left, outer.left + frame.clientWidth);
  const highest = outer.top + MARGIN - own.top;
  const lowest = outer.top + frame.clientHeight - MARGIN - own.bottom;
  const above = -own.height - GAP;
  const below = height + (byFinger ? HANDLES : GAP);
  const isBelow = above < highest || (byFinger && below <= lowest);
  const down = isBelow ? Math.max(highest, Math.min(below, lowest)) : above;
  bar.style.translate = `${shift - own.width / 2}px ${down}px`;
}
