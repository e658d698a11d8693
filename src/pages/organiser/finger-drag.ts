/** Moving pages by finger: one that rests on a page picks it up, one that moves at once scrolls. */

import { FINGER_SLOP } from '../../ui/taps.ts';
import type { Organiser } from './organiser-store.ts';
import { createPageDrag, gapBeside, tileAround } from './page-drag.ts';

const HOLD_MS = 350;
/** Pixels from the upper and lower edge of the grid where it scrolls along, and how far for each picture drawn. */
const EDGE = 56;
const SCROLL_STEP = 10;

export function dragPagesByFinger(area: HTMLElement, organiser: Organiser): () => void {
  const drag = createPageDrag(organiser, true);
  const listening = new AbortController();
  const { signal } = listening;
  let at: { x: number; y: number } | null = null;
  let isDragging = false;
  let place: number | undefined;
  let timer = 0;
  let frame = 0;
  let held = new AbortController();

  const showPlace = () => {
    const tile = at && tileAround(document.elementFromPoint(at.x, at.y));
    // Between two rows the last gap stays.
    if (at && tile && area.contains(tile)) place = gapBeside(tile, at.x);
    drag.over(place);
  };
  const scrollAlong = () => {
    frame = requestAnimationFrame(scrollAlong);
    const { top, bottom } = area.getBoundingClientRect();
    const direction = at!.y < top + EDGE ? -1 : at!.y > bottom - EDGE ? 1 : 0;
    if (!direction) return;
    area.scrollTop += direction * SCROLL_STEP;
    showPlace();
  };
  const end = () => {
    clearTimeout(timer);
    cancelAnimationFrame(frame);
    if (isDragging) drag.end();
    isDragging = false;
    at = null;
  };

  const start = ({ touches, target }: TouchEvent) => {
    end();
    const tile = tileAround(target);
    if (!tile || touches.length > 1) return;
    at = { x: touches[0].clientX, y: touches[0].clientY };
    timer = window.setTimeout(() => {
      isDragging = true;
      place = undefined;
      drag.start(tile);
      navigator.vibrate?.(10);
      showPlace();
      scrollAlong();
    }, HOLD_MS);
  };
  const follow = (event: TouchEvent) => {
    if (!at) return;
    const { clientX: x, clientY: y } = event.touches[0];
    if (!isDragging) {
      if (Math.hypot(x - at.x, y - at.y) > FINGER_SLOP) end();
      return;
    }
    event.preventDefault();
    at = { x, y };
    showPlace();
  };
  const release = (event: TouchEvent) => {
    if (isDragging) {
      event.preventDefault();
      if (place !== undefined) drag.drop(place);
    }
    end();
  };
  const keepMenuAway = (event: MouseEvent) => {
    if (at) event.preventDefault();
  };
  const answers = { touchmove: follow, touchend: release, touchcancel: end };
  /** A page that is scrolled far away leaves the grid, and from then on only its own tile hears of the finger on it. */
  const hearOnTile = ({ target, touches }: TouchEvent) => {
    if (touches.length > 1) return;
    held.abort();
    held = new AbortController();
    for (const [type, answer] of Object.entries(answers)) {
      const onTile = (event: Event) => event.composedPath().includes(area) || answer(event as TouchEvent);
      target?.addEventListener(type, onTile, { passive: false, signal: held.signal });
    }
  };
  area.addEventListener('touchstart', start, { passive: true, signal });
  area.addEventListener('touchstart', hearOnTile, { passive: true, signal });
  for (const [type, answer] of Object.entries(answers)) {
    area.addEventListener(type, answer as EventListener, { passive: false, signal });
  }
  area.addEventListener('contextmenu', keepMenuAway, { signal });
  return () => {
    listening.abort();
    held.abort();
    end();
  };
}
