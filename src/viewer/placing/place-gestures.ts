/**
 * Turns the pointer's next gesture on a view's pages into the answer to a placing request. A finger places with a tap and
 * draws alone: one that scrolls, and two that zoom, place nothing.
 */

import { clamp } from '../../formats/arithmetic.ts';
import { FINGER_SLOP, listenForTaps, type Tap } from '../../ui/taps.ts';
import { pagesInPlace } from '../page-view/freeze-frame.ts';
import { isCatchingKeys, missTypeAhead, startTypeAhead } from '../page-view/text-boxes/type-ahead.ts';
import { getPageView, pixelsPerPoint, type ViewerEntry } from '../registry.ts';
import { pageHitAt } from '../selection/page-hit.ts';
import {
  constrainPlacePoint,
  endsSeries,
  type PlacePage,
  pickOfDrag,
  pickOfPoints,
  type ScreenPoint,
} from './placement-gesture.ts';
import {
  CLICK_SLOP,
  type PlacementMode,
  type PlacePick,
  placementModeStore,
  setPlacementMode,
} from './placement-mode.ts';
import {
  createOutline,
  createPlacePreview,
  createReadout,
  drawOutline,
  positionPlacePreview,
  showReadout,
} from './placement-preview.ts';

interface Drag {
  page: HTMLElement;
  pointerId: number;
  start: ScreenPoint;
  /** Pixels: a shorter way is a click. */
  slop: number;
  preview: ReturnType<typeof createPlacePreview> | null;
}

interface Series {
  page: HTMLElement;
  outline: SVGSVGElement;
  points: ScreenPoint[];
  lastTime: number;
}

/** What part of the page's width and height a frame takes that nobody draws. */
const FRAME_PART = [4, 16];

type Pointer = Pick<PointerEvent, 'clientX' | 'clientY'>;

/** The pointer's place inside a page, never outside of it. */
function pointIn(page: HTMLElement, { clientX, clientY }: Pointer): ScreenPoint {
  const { left, top } = page.getBoundingClientRect();
  return [
    clamp(clientX - left - page.clientLeft, 0, page.clientWidth),
    clamp(clientY - top - page.clientTop, 0, page.clientHeight),
  ];
}

/** A press on a scroll bar, which may lie over a page that is wider than the view. */
function isOnScrollBar({ container }: ViewerEntry, event: PointerEvent): boolean {
  const { left, top } = container.getBoundingClientRect();
  return (
    event.target === container &&
    (event.clientX - left >= container.clientWidth || event.clientY - top >= container.clientHeight)
  );
}

function placePageOf(entry: ViewerEntry, page: HTMLElement): PlacePage | null {
  const view = getPageView(entry, Number(page.dataset.pageNumber));
  if (!view || view.div !== page) return null;
  const { viewport, id } = view;
  const toPdf = ([x, y]: ScreenPoint) => viewport.convertToPdfPoint(x, y) as [number, number];
  return { page: id, scale: pixelsPerPoint(viewport), toPdf };
}

/** Listens until the returned function is called; that also drops a gesture in progress. */
export function listenForPlace(entry: ViewerEntry, documentId: string, mode: PlacementMode): () => void {
  const { container } = entry;
  const draws = mode.mode === 'drag' && !mode.fitsClick;
  const readout = createReadout();
  let drag: Drag | null = null;
  let series: Series | null = null;

  const dropGesture = () => {
    drag?.preview?.remove();
    series?.outline.remove();
    readout.remove();
    drag = null;
    series = null;
  };

  const answer = async (pick: PlacePick | null) => {
    if (!pick) return;
    // First of all, so that the answer may ask for the next place.
    if (!mode.sticky) setPlacementMode(documentId, null);
    if (mode.opensText) startTypeAhead(isCatchingKeys());
    await mode.onPlace(pick);
  };

  /** While an edit swaps the pages, there are none to click on for a moment. */
  const placeOnNextPage = async (event: PointerEvent) => {
    if (mode.mode !== 'click' || !container.querySelector('.pv-freeze')) return;
    if (mode.opensText) startTypeAhead();
    const { clientX, clientY } = event;
    // The request is filed anew for the new pages, so that `signal` ends too early.
    await pagesInPlace(container);
    const page = placementModeStore.getState().byDoc[documentId] && pageUnder({ clientX, clientY, target: null });
    if (page) await finishDrag(page, pointIn(page, event), pointIn(page, event));
    else if (mode.opensText) missTypeAhead();
  };

  const updateReadout = (page: HTMLElement, points: ScreenPoint[]) => {
    const place = mode.readout && placePageOf(entry, page);
    if (place) showReadout(readout, page, mode.readout!(points.map(place.toPdf), place.page), points.at(-1)!);
  };

  const finishDrag = (page: HTMLElement, start: ScreenPoint, end: ScreenPoint, slop?: number) => {
    dropGesture();
    const place = placePageOf(entry, page);
    return answer(place && pickOfDrag(place, start, end, slop));
  };

  const finishSeries = () => {
    const { page, points } = series!;
    dropGesture();
    const place = placePageOf(entry, page);
    return answer(place && pickOfPoints(mode, place, points));
  };

  const addPoint = (page: HTMLElement, point: ScreenPoint, time: number) => {
    if (!series) {
      series = { page, outline: createOutline(mode), points: [], lastTime: 0 };
      page.append(series.outline);
    }
    series.points.push(point);
    series.lastTime = time;
    drawOutline(series.outline, series.points);
  };

  /** Nobody sees what lies there. */
  const isBelowHint = ({ clientX: x, clientY: y }: Pointer) => {
    const hint = container.parentElement
      ?.querySelector('.pv-place-hint:not([data-seen-through])')
      ?.getBoundingClientRect();
    return !!hint && x >= hint.left && x <= hint.right && y >= hint.top && y <= hint.bottom;
  };
  const pageUnder = (pointer: Pointer & { target: EventTarget | null }) => {
    if (isBelowHint(pointer)) return;
    return series?.page ?? pageHitAt(container, pointer.clientX, pointer.clientY, pointer.target)?.pageEl;
  };

  const onTap = (tap: Tap) => {
    const page = draws ? undefined : pageUnder(tap);
    if (!page) return false;
    const point = pointIn(page, tap);
    if (mode.mode !== 'points') void finishDrag(page, point, point);
    else if (series && tap.isDouble) void finishSeries();
    else {
      addPoint(page, point, 0);
      updateReadout(page, series!.points);
    }
    return true;
  };

  const onDown = (event: PointerEvent) => {
    const isFinger = event.pointerType === 'touch';
    // Two fingers zoom, whatever the first one has begun.
    if (isFinger && !event.isPrimary && drag) dropGesture();
    if (event.button !== 0 || drag || isOnScrollBar(entry, event)) return;
    const page = pageUnder(event);
    if (!page) return placeOnNextPage(event);
    event.preventDefault();
    event.stopPropagation();
    if (isFinger && !(draws && event.isPrimary)) return;
    const start = pointIn(page, event);
    if (mode.mode === 'points') {
      const isEnd = series && endsSeries(series.points.at(-1), series.lastTime, start, event.timeStamp);
      return isEnd ? finishSeries() : addPoint(page, start, event.timeStamp);
    }
    if (mode.mode === 'click') return finishDrag(page, start, start);
    const preview = mode.preview === 'none' ? null : createPlacePreview(mode);
    if (preview) {
      positionPlacePreview(preview, mode, start, start);
      page.append(preview);
    }
    drag = { page, pointerId: event.pointerId, start, slop: isFinger ? FINGER_SLOP : CLICK_SLOP, preview };
    container.setPointerCapture(event.pointerId);
  };

  const onMove = (event: PointerEvent) => {
    if (series) {
      if (event.pointerType === 'touch') return;
      const points = [...series.points, pointIn(series.page, event)];
      drawOutline(series.outline, points);
      updateReadout(series.page, points);
    } else if (drag?.preview && event.pointerId === drag.pointerId) {
      const { page, start, preview } = drag;
      const current = constrainPlacePoint(mode, start, pointIn(page, event), event.shiftKey);
      positionPlacePreview(preview, mode, start, current);
      updateReadout(page, [start, current]);
    }
  };

  const onUp = (event: PointerEvent) => {
    if (event.pointerId !== drag?.pointerId) return;
    const { page, start, slop } = drag;
    return finishDrag(page, start, constrainPlacePoint(mode, start, pointIn(page, event), event.shiftKey), slop);
  };

  const onCancel = (event: PointerEvent) => {
    if (event.pointerId === drag?.pointerId) dropGesture();
  };

  /** Without a pointer: in the middle of what is seen of the page. From there it can be moved. */
  const placeInMiddle = (target: Element) => {
    const view = container.getBoundingClientRect();
    const [x, y] = [view.x + container.clientWidth / 2, view.y + container.clientHeight / 2];
    const page = pageHitAt(container, x, y, target)?.pageEl;
    if (!page) return;
    const box = page.getBoundingClientRect();
    const clientX = (Math.max(view.left, box.left) + Math.min(view.right, box.right)) / 2;
    const clientY = (Math.max(view.top, box.top) + Math.min(view.bottom, box.bottom)) / 2;
    const [left, top] = pointIn(page, { clientX, clientY });
    const [dx, dy] = draws ? [page.clientWidth / FRAME_PART[0], page.clientHeight / FRAME_PART[1]] : [0, 0];
    return finishDrag(page, [left - dx / 2, top - dy / 2], [left + dx / 2, top + dy / 2]);
  };

  /** Not a field or a link on one of them. */
  const isPages = (target: EventTarget | null): target is Element =>
    target === container || (target instanceof Element && target.matches('.textLayer') && container.contains(target));

  const onKey = (event: KeyboardEvent) => {
    if (event.key === 'Enter' && mode.mode !== 'points' && !drag && isPages(event.target)) {
      event.preventDefault();
      void placeInMiddle(event.target);
    } else if (event.key === 'Escape') {
      event.preventDefault();
      setPlacementMode(documentId, null);
    } else if (series && event.key === 'Enter') {
      event.preventDefault();
      void finishSeries();
    } else if (series && event.key === 'Backspace') {
      event.preventDefault();
      series.points.pop();
      drawOutline(series.outline, series.points);
    }
  };

  const listening = new AbortController();
  const { signal } = listening;
  container.classList.add('pv-placing');
  // A finger that draws must not scroll the pages away beneath it.
  container.style.touchAction = draws ? 'none' : '';
  // Nor a pen, which draws where a finger scrolls.
  const keepStill = (event: TouchEvent) => drag && event.cancelable && event.preventDefault();
  container.addEventListener('touchstart', keepStill, { signal, passive: false });
  listenForTaps(container, onTap, signal);
  container.addEventListener('pointerdown', onDown, { capture: true, signal });
  container.addEventListener('pointermove', onMove, { signal });
  container.addEventListener('pointerup', onUp, { signal });
  container.addEventListener('pointercancel', onCancel, { signal });
  window.addEventListener('keydown', onKey, { signal });

  return () => {
    listening.abort();
    dropGesture();
    container.classList.remove('pv-placing');
    container.style.touchAction = '';
  };
}
