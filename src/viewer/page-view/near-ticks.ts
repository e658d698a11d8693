/** On a phone the boxes to tick are a few pixels large: a finger that comes down beside one means it. */

import { DOUBLE_TAP_MS, FINGER_TARGET, listenForTaps } from '../../ui/taps.ts';

const TICKS = ':is(.annotationLayer, .xfaLayer) :is(input[type="checkbox"], input[type="radio"]):enabled';

/** These answer taps themselves. */
const OTHERS = 'a, button, input, select, textarea, [contenteditable], .annotationEditorLayer, .pv-overlay-root';

function tickNear(page: Element, x: number, y: number): HTMLInputElement | null {
  let nearest: HTMLInputElement | null = null;
  let least = Number.POSITIVE_INFINITY;
  for (const tick of page.querySelectorAll<HTMLInputElement>(TICKS)) {
    const { left, right, top, bottom, width, height } = tick.getBoundingClientRect();
    const distance = Math.hypot(Math.max(left - x, 0, x - right), Math.max(top - y, 0, y - bottom));
    if (distance > (FINGER_TARGET - Math.min(width, height)) / 2 || distance >= least) continue;
    nearest = tick;
    least = distance;
  }
  return nearest;
}

export function tickNearby(container: HTMLElement, signal: AbortSignal): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let waiting: HTMLInputElement | null = null;
  const tickWaiting = () => {
    clearTimeout(timer);
    waiting?.click();
    waiting = null;
  };
  listenForTaps(
    container,
    ({ target, clientX, clientY, isDouble, isHeld }) => {
      // Two taps on one place zoom, and nothing may be ticked by that.
      if (isDouble) waiting = null;
      tickWaiting();
      const isFree = target instanceof Element && !target.closest(OTHERS);
      if (isDouble || isHeld || !isFree || container.matches('.pv-placing, .pv-textedit')) return false;
      const page = target.closest('.page');
      const tick = page && tickNear(page, clientX, clientY);
      if (!tick) return false;
      waiting = tick;
      timer = setTimeout(tickWaiting, DOUBLE_TAP_MS);
      return true;
    },
    signal,
  );
}
