/**
 * While an edit swaps the pages, there is no text that a drag could select, and one that began before has lost its start:
 * the browser would select from the top of the page. Such a drag is kept here, and selects once the new pages have text.
 */

import { isTextEntryTarget } from '../../ui/shortcut.ts';
import { nextFrame, pagesInPlace, textInPlace } from '../page-view/freeze-frame.ts';
import { CLICK_SLOP } from '../placing/placement-mode.ts';
import { pageViewAround, viewerAround } from '../registry.ts';
import { measureLetters } from './letter-places.ts';
import { type Point, selectBetween } from './line-ends.ts';
import { contentCorner } from './page-hit.ts';

interface Drag {
  /** Pixels from the corner of all that scrolls. */
  start: Point;
  /** What it began on, if that can be selected. */
  layer: Element | null;
  /** An earlier one still waits to select its text, and would take this one's away in the middle. */
  isBehind: boolean;
  isMoved: boolean;
}

const TEXT = '.page[data-page-number] .textLayer:has(.endOfContent)';
const OWN_ANSWER = 'a, button, input, textarea, select, [contenteditable]';

const drags = new WeakMap<HTMLElement, Drag>();
const waiting = new WeakMap<HTMLElement, Promise<boolean>>();

/** Whether text is being selected with the mouse. What is selected so far is not yet what the person wants. */
export const isSelecting = (container: HTMLElement) => drags.get(container)?.isMoved === true;

/**
 * Ends as soon as a drag that has just been released has selected its text, and tells whether it began on some, not
 * beside it. Undefined if the browser did it all.
 */
export const lateSelection = (container: HTMLElement) => waiting.get(container);

export function keepLateSelections(container: HTMLElement, signal: AbortSignal): void {
  const inContent = ({ clientX, clientY }: MouseEvent): Point => {
    const [x, y] = contentCorner(container);
    return { x: clientX - x, y: clientY - y };
  };
  const inWindow = (point: Point): Point => {
    const [x, y] = contentCorner(container);
    return { x: point.x + x, y: point.y + y };
  };

  const select = async (start: Point, end: Point) => {
    // The selection before it has to be taken first.
    await nextFrame();
    await pagesInPlace(container, signal);
    for (const point of [start, end]) {
      const target = () => {
        const { x, y } = inWindow(point);
        return document.elementFromPoint(x, y);
      };
      await textInPlace(target, () => !signal.aborted);
      await measureLetters(pageViewAround(viewerAround(container), target()));
    }
    // A text editor that has opened meanwhile would lose its caret.
    if (signal.aborted || isTextEntryTarget(document.activeElement)) return false;
    const from = inWindow(start);
    selectBetween(from, inWindow(end));
    return !!document.elementFromPoint(from.x, from.y)?.closest('.textLayer span');
  };

  const onDown = (event: MouseEvent) => {
    drags.delete(container);
    const { target, button, defaultPrevented } = event;
    if (button !== 0 || defaultPrevented || !(target instanceof Element) || target.closest(OWN_ANSWER)) return;
    const layer = target.closest(TEXT);
    const page = target.closest('.page[data-page-number]');
    const isLate = page
      ? !page.querySelector('.textLayer .endOfContent, .xfaLayer')
      : container.querySelector('.pv-freeze');
    const isOnPages = target === container || target.closest('.pdfViewer');
    const isBehind = waiting.has(container);
    if (layer || (isLate && isOnPages))
      drags.set(container, { start: inContent(event), layer, isBehind, isMoved: false });
  };

  /** The drag, if the browser can't go on with it, or has to leave it for its turn. */
  const lateDrag = (event: MouseEvent): Drag | undefined => {
    const drag = drags.get(container);
    if (!drag) return;
    const { x, y } = inContent(event);
    drag.isMoved ||= Math.hypot(x - drag.start.x, y - drag.start.y) > CLICK_SLOP;
    return drag.isMoved && (drag.isBehind || !drag.layer?.matches(TEXT)) ? drag : undefined;
  };
  const onMove = (event: MouseEvent) => {
    // The release may have gone to another window.
    if (event.buttons === 0) drags.delete(container);
    if (!lateDrag(event)) return;
    event.preventDefault();
    getSelection()?.removeAllRanges();
  };
  const onUp = (event: MouseEvent) => {
    const drag = lateDrag(event);
    drags.delete(container);
    if (!drag) return;
    getSelection()?.removeAllRanges();
    const end = inContent(event);
    const selected = Promise.resolve(waiting.get(container))
      .then(() => select(drag.start, end))
      .finally(() => waiting.get(container) === selected && waiting.delete(container));
    waiting.set(container, selected);
  };

  container.addEventListener('mousedown', onDown, { signal });
  window.addEventListener('mousemove', onMove, { signal, capture: true });
  window.addEventListener('mouseup', onUp, { signal, capture: true });
}
