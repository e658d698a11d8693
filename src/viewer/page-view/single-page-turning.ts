/** Where one page shows at a time, wheel, arrows and space go on to the next page once there is nothing left to scroll. */

import { SCROLL_MODE_CODES } from '../engine-codes.ts';
import type { ViewerEntry } from '../registry.ts';

/** A touch pad reports one swipe as many events; after a turn, the wheel has to rest this long, in milliseconds. */
const WHEEL_REST_MS = 120;
/** A wheel that is turned on and on still turns a page this often. */
const WHEEL_REPEAT_MS = 900;

const KEYS: Record<string, { direction: 1 | -1; sideways?: boolean }> = {
  ArrowDown: { direction: 1 },
  ArrowUp: { direction: -1 },
  ArrowRight: { direction: 1, sideways: true },
  ArrowLeft: { direction: -1, sideways: true },
  ' ': { direction: 1 },
};

/** The margin around a page that fits is not worth scrolling. */
const SLACK = 24;

/** A click on a page gives the focus to its text. */
const isPageText = (target: unknown) => target instanceof Element && target.matches('.textLayer');

export function turnSinglePages({ viewer, container, eventBus }: ViewerEntry, signal: AbortSignal): void {
  const turnAtEdge = (direction: number, sideways = false): boolean => {
    if (viewer.scrollMode !== SCROLL_MODE_CODES.page) return false;
    const { scrollTop, scrollHeight, clientHeight, scrollWidth, clientWidth } = container;
    const left = direction > 0 ? scrollHeight - clientHeight - scrollTop : scrollTop;
    if ((sideways ? scrollWidth - clientWidth : left) > SLACK) return false;
    const turned = direction > 0 ? viewer.nextPage() : viewer.previousPage();
    if (turned && direction < 0 && !sideways) container.scrollTop = container.scrollHeight;
    return turned;
  };

  let turnedAt = Number.NEGATIVE_INFINITY;
  let wheeledAt = turnedAt;
  const followWheel = ({ ctrlKey, deltaX, deltaY, timeStamp }: WheelEvent) => {
    if (ctrlKey || Math.abs(deltaY) <= Math.abs(deltaX)) return;
    const isSameSwipe = timeStamp - wheeledAt < WHEEL_REST_MS && timeStamp - turnedAt < WHEEL_REPEAT_MS;
    wheeledAt = timeStamp;
    if (!isSameSwipe && turnAtEdge(deltaY)) turnedAt = timeStamp;
  };
  container.addEventListener('wheel', followWheel, { passive: true, signal });

  const followKey = (event: KeyboardEvent) => {
    const key = KEYS[event.key];
    const back = event.key === ' ' && event.shiftKey;
    const isInView = event.target === container || isPageText(event.target);
    if (!key || !isInView || event.ctrlKey || event.altKey || event.metaKey) return;
    if (event.shiftKey && !back) return;
    if (turnAtEdge(back ? -1 : key.direction, key.sideways)) event.preventDefault();
  };
  container.addEventListener('keydown', followKey, { signal });

  // The page that is left takes the focus away with it.
  const keepFocus = () => {
    const focused = document.activeElement;
    const isLeaving = viewer.scrollMode === SCROLL_MODE_CODES.page && container.contains(focused);
    if (isLeaving && isPageText(focused)) container.focus({ preventScroll: true });
  };
  eventBus.on('pagechanging', keepFocus, { signal });
}
