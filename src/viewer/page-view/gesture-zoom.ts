/**
 * Strg with the wheel, two fingers on a touch pad or screen and a double tap zoom the pages instead of the whole window.
 */

import { DOUBLE_TAP_MS, listenForTaps } from '../../ui/taps.ts';
import { getPageView, pageViewAround, type ViewerEntry } from '../registry.ts';
import { ZOOM_STEPS } from '../view-commands.ts';

/** Client coordinates. */
type Point = [x: number, y: number];

/** Pages are stretched at once and drawn sharply when the gesture rests this long, in milliseconds. */
const REST_MS = 300;

/** How much larger than a page that fills the width a double tap makes it, and from where on the next one takes that back. */
const DOUBLE_TAP_ZOOM = 2.5;
const CLOSE = 1.2;

/** These answer taps themselves. */
const NOT_ZOOMED = 'a, button, input, select, textarea, [contenteditable], .annotationEditorLayer, .pv-text-edit';

/** A notch of a wheel counts many times what a touch pad reports; this keeps it at a tenth of the size. */
const MOST_PER_EVENT = 10;

/** Safari tells two fingers on a touch pad in this way, and everyone else as a wheel with Strg. */
interface PinchEvent extends MouseEvent {
  /** Since the gesture began. */
  scale: number;
}

export function zoomByGestures(entry: ViewerEntry, signal: AbortSignal): void {
  const { viewer, container } = entry;
  /** What the gesture has reached so far. The engine rounds each scale, and small steps would be lost. */
  let wanted = 0;
  let last = 0;

  /** The place on the page that lies under `from` is under `to` afterwards. */
  const zoom = (factor: number, from: Point, to: Point = from) => {
    if (!viewer.pagesCount) return;
    const now = performance.now();
    if (now - last > REST_MS) wanted = viewer.currentScale;
    last = now;
    wanted = Math.min(Math.max(wanted * factor, ZOOM_STEPS[0]), ZOOM_STEPS.at(-1)!);

    // Between two pages the current one counts.
    const hit = pageViewAround(entry, document.elementFromPoint(...from));
    const page = (hit ?? getPageView(entry, viewer.currentPageNumber)!).div;
    const before = page.getBoundingClientRect();
    viewer.updateScale({ scaleFactor: wanted / viewer.currentScale, drawingDelay: REST_MS });
    const after = page.getBoundingClientRect();
    container.scrollLeft += after.left + ((from[0] - before.left) / before.width) * after.width - to[0];
    container.scrollTop += after.top + ((from[1] - before.top) / before.height) * after.height - to[1];
  };

  container.addEventListener(
    'wheel',
    (event) => {
      if (!event.ctrlKey) return;
      event.preventDefault();
      const turn = Math.min(Math.max(event.deltaY, -MOST_PER_EVENT), MOST_PER_EVENT);
      zoom(Math.exp(-turn / 100), [event.clientX, event.clientY]);
    },
    { passive: false, signal },
  );

  const fitWidth = () => {
    const page = getPageView(entry, viewer.currentPageNumber)!;
    return (viewer.currentScale * container.clientWidth) / page.div.offsetWidth;
  };
  let tapped = Number.NEGATIVE_INFINITY;
  listenForTaps(
    container,
    ({ isDouble, target, clientX, clientY }) => {
      const isOnPages = target instanceof Element && !target.closest(NOT_ZOOMED);
      if (!isDouble || !isOnPages || !viewer.pagesCount || container.matches('.pv-placing')) return false;
      const fit = fitWidth();
      const isClose = viewer.currentScale > CLOSE * fit;
      zoom((isClose ? fit : fit * DOUBLE_TAP_ZOOM) / viewer.currentScale, [clientX, clientY]);
      tapped = performance.now();
      return true;
    },
    signal,
  );
  // Who goes on tapping, as down a list of boxes, hasn't seen yet that the pages have moved, and would tick others.
  const ignoreTap = (event: TouchEvent) => {
    const { target, touches, timeStamp } = event;
    const isOnPages = target instanceof Element && container.contains(target);
    if (timeStamp - tapped > DOUBLE_TAP_MS || touches.length > 1 || !isOnPages) return;
    tapped = timeStamp;
    event.stopPropagation();
    target.addEventListener('touchend', (end) => end.cancelable && end.preventDefault(), { once: true, signal });
  };
  window.addEventListener('touchstart', ignoreTap, { capture: true, passive: true, signal });

  // The engine would go on dragging the text box that the first finger has taken, and keep the touches to itself.
  let dragging: PointerEvent | null = null;
  const endDrag = (event: PointerEvent) => {
    if (event.isPrimary) {
      const editor = event.target instanceof Element && event.target.closest('.annotationEditorLayer > *');
      dragging = editor && container.contains(editor) ? event : null;
    } else if (dragging && event.pointerType === 'touch') {
      event.stopPropagation();
      window.dispatchEvent(new PointerEvent('pointerup', dragging));
    }
  };
  window.addEventListener('pointerdown', endDrag, { capture: true, signal });

  let fingers: { middle: Point; distance: number } | null = null;
  const followFingers = (event: TouchEvent) => {
    const before = fingers;
    fingers = null;
    if (event.touches.length !== 2) return;
    const [a, b] = event.touches;
    fingers = {
      middle: [(a.clientX + b.clientX) / 2, (a.clientY + b.clientY) / 2],
      distance: Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY) || 1,
    };
    if (event.type !== 'touchmove' || !before) return;
    event.preventDefault();
    zoom(fingers.distance / before.distance, before.middle, fingers.middle);
  };
  for (const type of ['touchstart', 'touchmove', 'touchend', 'touchcancel'] as const) {
    container.addEventListener(type, followFingers, { passive: false, signal });
  }

  let pinched = 1;
  const followPinch = (event: Event) => {
    const { scale, clientX, clientY } = event as PinchEvent;
    event.preventDefault();
    // On a touch screen it comes besides the touches.
    if (event.type === 'gesturechange' && !fingers) zoom(scale / pinched, [clientX, clientY]);
    pinched = scale;
  };
  for (const type of ['gesturestart', 'gesturechange']) {
    container.addEventListener(type, followPinch, { passive: false, signal });
  }
}
