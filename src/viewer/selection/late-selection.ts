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
  isMoved: boolean;
}

const TEXT = '.page[data-page-number] .textLayer:has(.endOfContent)';
const OWN_ANSWER = 'a, button, input, textarea, select, [contenteditable]';

const drags = new WeakMap<HTMLElement, Drag>();
/** Released drags that have still to select their text. */
const waiting = new WeakMap<HTMLElement, Drag>();

/** Whether text is being selected with the mouse. What is selected so far is not yet what the person wants. */
export const isSelecting = (container: HTMLElement) => drags.get(container)?.isMoved === true;

/** For tools that know by themselves what a drag that has just been released meant. */
export const dropLateSelection = (container: HTMLElement) => waiting.delete(container);

export function keepLateSelections(container: HTMLElement, signal: AbortSignal): void {
  const inContent = ({ clientX, clientY }: MouseEvent): Point => {
    const [x, y] = contentCorner(container);
    return { x: clientX - x, y: clientY - y };
  };
  const inWindow = (point: Point): Point => {
    const [x, y] = contentCorner(container);
    return { x: point.x + x, y: point.y + y };
  };

  const select = async (drag: Drag, end: Point) => {
    const { start } = drag;
    const isWanted = () => !signal.aborted && waiting.get(container) === drag;
    await nextFrame();
    await pagesInPlace(container, signal);
    for (const point of [start, end]) {
      const target = () => {
        const { x, y } = inWindow(point);
        return document.elementFromPoint(x, y);
      };
      await textInPlace(target, isWanted);
      await measureLetters(pageViewAround(viewerAround(container), target()));
    }
    // A text editor that has opened meanwhile would lose its caret.
    if (isWanted() && !isTextEntryTarget(document.activeElement)) selectBetween(inWindow(start), inWindow(end));
  };

  const onDown = (event: MouseEvent) => {
    drags.delete(container);
    waiting.delete(container);
    const { target, button, defaultPrevented } = event;
    if (button !== 0 || defaultPrevented || !(target instanceof Element) || target.closest(OWN_ANSWER)) return;
    const layer = target.closest(TEXT);
    const page = target.closest('.page[data-page-number]');
    const isLate = page
      ? !page.querySelector('.textLayer .endOfContent, .xfaLayer')
      : container.querySelector('.pv-freeze');
    const isOnPages = target === container || target.closest('.pdfViewer');
    if (layer || (isLate && isOnPages)) drags.set(container, { start: inContent(event), layer, isMoved: false });
  };

  /** The drag, if the browser can't go on with it. */
  const lateDrag = (event: MouseEvent): Drag | undefined => {
    const drag = drags.get(container);
    if (!drag) return;
    const { x, y } = inContent(event);
    drag.isMoved ||= Math.hypot(x - drag.start.x, y - drag.start.y) > CLICK_SLOP;
    return drag.isMoved && !drag.layer?.matches(TEXT) ? drag : undefined;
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
    waiting.set(container, drag);
    void select(drag, inContent(event));
  };

  container.addEventListener('mousedown', onDown, { signal });
  window.addEventListener('mousemove', onMove, { signal, capture: true });
  window.addEventListener('mouseup', onUp, { signal, capture: true });
}
