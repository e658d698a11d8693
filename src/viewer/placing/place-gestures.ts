/**
 * Turns the pointer's next gesture on a view's pages into the answer to a placing request. A finger places with a tap and
 * draws alone: one that scrolls, and two that zoom, place nothing.
 */

import { clamp } from '../../formats/arithmetic.ts';
import { FINGER_SLOP, listenForTaps, type Tap } from '../../ui/taps.ts';
import { runInOrder } from '../../workspace/documents/waiting-commands.ts';
import { fieldAt, pressChoice } from '../page-view/fields/late-press.ts';
import { keptViews, pagesInPlace } from '../page-view/freeze-frame.ts';
import { isBoxAwaited, missTypeAhead, startTypeAhead } from '../page-view/text-boxes/type-ahead.ts';
import { getPageView, type PageView, pixelsPerPoint, type ViewerEntry } from '../registry.ts';
import { pageAt, pageHitAt } from '../selection/page-hit.ts';
import { noteGivenUp } from '../undo-commands.ts';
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
  cancelPlacement,
  type PagePoint,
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

/** In points of the file, which hold while one zooms and while an edit puts new pages in the place of the old. */
interface Gesture {
  view: PageView;
  points: PagePoint[];
  drawing: HTMLElement | SVGSVGElement | null;
}

interface Drag extends Gesture {
  pointerId: number;
  /** Pixels: a shorter way is a click. */
  slop: number;
}

interface Series extends Gesture {
  drawing: SVGSVGElement;
  lastTime: number;
}

/** Tools ask anew after an edit, while the next thing may be half drawn already. */
const unfinished = new WeakMap<Element, Drag>();

/** While an edit swaps the pages, one sees the old ones. */
const KEPT_PAGE = '.pv-freeze:not(.pv-freeze-out) .page';

const OPEN_FIELD = '.annotationLayer :is(input, textarea, select):enabled';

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

function viewOf(entry: ViewerEntry, page: HTMLElement): PageView | undefined {
  const view = keptViews.get(page) ?? getPageView(entry, Number(page.dataset.pageNumber));
  return view?.div === page ? view : undefined;
}

const toPdf = ({ viewport }: PageView, [x, y]: ScreenPoint) => viewport.convertToPdfPoint(x, y) as PagePoint;

const placePageOf = (view: PageView): PlacePage => ({
  page: view.id,
  scale: pixelsPerPoint(view.viewport),
  toPdf: (point) => toPdf(view, point),
});

/** Listens until the returned function is called; that also drops a gesture in progress. */
export function listenForPlace(entry: ViewerEntry, documentId: string, mode: PlacementMode): () => void {
  const { container } = entry;
  const draws = mode.mode === 'drag' && !mode.fitsClick;
  const readout = createReadout();
  let drag = unfinished.get(container) ?? null;
  let series: Series | null = null;
  unfinished.delete(container);

  const dropGesture = () => {
    drag?.drawing?.remove();
    series?.drawing.remove();
    readout.remove();
    drag = null;
    series = null;
  };

  const answer = async (pick: PlacePick | null) => {
    if (!pick) return;
    // First of all, so that the answer may ask for the next place.
    if (!mode.sticky) setPlacementMode(documentId, null);
    if (mode.opensText) startTypeAhead(isBoxAwaited(documentId), documentId);
    await mode.onPlace(pick);
  };

  /** While an edit swaps the pages, there are no fields to click on for a moment. */
  const placeOnNextPage = async (event: PointerEvent) => {
    if (mode.mode !== 'click' || !container.querySelector('.pv-freeze')) return;
    if (mode.opensText) startTypeAhead();
    const { clientX, clientY } = event;
    // The request is filed anew for the new pages, so that `signal` ends too early.
    await pagesInPlace(container);
    const field = mode.leavesFields ? await fieldAt(container, event) : null;
    if (field?.matches(OPEN_FIELD)) {
      if (!pressChoice(field)) (field as HTMLElement).focus({ preventScroll: true });
      return;
    }
    const view = viewUnder({ clientX, clientY, target: null });
    if (view) await finishDrag(view, pointIn(view.div, event), pointIn(view.div, event));
    else if (mode.opensText) missTypeAhead();
  };

  /** Where its points lie on the page as it is shown now, which gets the drawing if it has lost it. */
  const pixelsOf = (gesture: Gesture): ScreenPoint[] => {
    if (!gesture.view.div.isConnected) gesture.view = getPageView(entry, gesture.view.id) ?? gesture.view;
    const { view, drawing, points } = gesture;
    if (drawing && drawing.parentElement !== view.div) view.div.append(drawing);
    return points.map(([x, y]) => view.viewport.convertToViewportPoint(x, y) as ScreenPoint);
  };

  const updateReadout = (view: PageView, points: ScreenPoint[]) => {
    const shown = mode.readout?.(
      points.map((point) => toPdf(view, point)),
      view.id,
    );
    if (shown !== undefined) showReadout(readout, view.div, shown, points.at(-1)!);
  };

  const finishDrag = (view: PageView, start: ScreenPoint, end: ScreenPoint, slop?: number) => {
    dropGesture();
    return answer(pickOfDrag(placePageOf(view), start, end, slop));
  };

  const finishSeries = () => {
    const points = pixelsOf(series!);
    const { view } = series!;
    dropGesture();
    noteSeries();
    return answer(pickOfPoints(mode, placePageOf(view), points));
  };

  const takeBackPoint = () => {
    if (!series) return;
    series.points.pop();
    drawOutline(series.drawing, pixelsOf(series));
    noteSeries();
  };

  /** There may be no keyboard. Undo must not take back what was finished before the series instead. */
  const offerToUndoPoint = () => noteGivenUp(documentId, series?.points.length ? takeBackPoint : null);

  const noteSeries = () => {
    mode.series?.write(series?.points.length ? { page: series.view.id, points: [...series.points] } : undefined);
    offerToUndoPoint();
  };

  /** The series that was begun before the view was left. */
  const takeUpSeries = () => {
    const begun = series ? undefined : mode.series?.read();
    const view = begun && getPageView(entry, begun.page);
    if (!view) return;
    series = { view, drawing: createOutline(mode), points: [...begun.points], lastTime: 0 };
    offerToUndoPoint();
  };

  const addPoint = (view: PageView, point: ScreenPoint, time: number) => {
    series ??= { view, drawing: createOutline(mode), points: [], lastTime: 0 };
    series.points.push(toPdf(view, point));
    series.lastTime = time;
    drawOutline(series.drawing, pixelsOf(series));
    noteSeries();
  };

  /** Nobody sees what lies there. */
  const isBelowHint = ({ clientX: x, clientY: y }: Pointer) => {
    const hint = container.parentElement
      ?.querySelector('.pv-place-hint:not([data-seen-through])')
      ?.getBoundingClientRect();
    return !!hint && x >= hint.left && x <= hint.right && y >= hint.top && y <= hint.bottom;
  };
  const viewUnder = (pointer: Pointer & { target: EventTarget | null }): PageView | undefined => {
    if (isBelowHint(pointer)) return;
    if (series) {
      pixelsOf(series);
      return series.view;
    }
    const { clientX: x, clientY: y, target } = pointer;
    const kept = mode.leavesFields ? undefined : pageAt(container, x, y, KEPT_PAGE);
    const page = kept ?? pageHitAt(container, x, y, target)?.pageEl;
    return page && viewOf(entry, page);
  };

  const isForField = ({ target }: Pick<Event, 'target'>) =>
    mode.leavesFields && target instanceof Element && target.matches(OPEN_FIELD);

  const onTap = (tap: Tap) => {
    if (isForField(tap)) return false;
    const view = draws ? undefined : viewUnder(tap);
    if (!view) return false;
    const point = pointIn(view.div, tap);
    if (mode.mode !== 'points') void finishDrag(view, point, point);
    else if (series && tap.isDouble) void finishSeries();
    else {
      addPoint(view, point, 0);
      updateReadout(view, pixelsOf(series!));
    }
    return true;
  };

  const onDown = (event: PointerEvent) => {
    const isFinger = event.pointerType === 'touch';
    // Two fingers zoom, whatever the first one has begun.
    if (isFinger && !event.isPrimary && drag) dropGesture();
    if (event.button !== 0 || drag || isOnScrollBar(entry, event) || isForField(event)) return;
    const view = viewUnder(event);
    if (!view) {
      // Whoever saves or closes means this place, too.
      const placing = placeOnNextPage(event);
      return runInOrder(documentId, () => placing);
    }
    event.preventDefault();
    event.stopPropagation();
    if (isFinger && !(draws && event.isPrimary)) return;
    const start = pointIn(view.div, event);
    if (mode.mode === 'points') {
      const isEnd = series && endsSeries(pixelsOf(series).at(-1), series.lastTime, start, event.timeStamp);
      return isEnd ? finishSeries() : addPoint(view, start, event.timeStamp);
    }
    if (mode.mode === 'click') return finishDrag(view, start, start);
    const drawing = mode.preview === 'none' ? null : createPlacePreview(mode);
    if (drawing) positionPlacePreview(drawing, mode, start, start);
    const slop = isFinger ? FINGER_SLOP : CLICK_SLOP;
    drag = { view, points: [toPdf(view, start)], drawing, pointerId: event.pointerId, slop };
    pixelsOf(drag);
    container.setPointerCapture(event.pointerId);
  };

  const onMove = (event: PointerEvent) => {
    if (series) {
      if (event.pointerType === 'touch') return;
      const points = pixelsOf(series);
      points.push(pointIn(series.view.div, event));
      drawOutline(series.drawing, points);
      updateReadout(series.view, points);
    } else if (drag?.drawing && event.pointerId === drag.pointerId) {
      const [start] = pixelsOf(drag);
      const { view, drawing } = drag;
      const current = constrainPlacePoint(mode, start, pointIn(view.div, event), event.shiftKey);
      positionPlacePreview(drawing, mode, start, current);
      updateReadout(view, [start, current]);
    }
  };

  const onUp = (event: PointerEvent) => {
    if (event.pointerId !== drag?.pointerId) return;
    const [start] = pixelsOf(drag);
    const { view, slop } = drag;
    return finishDrag(view, start, constrainPlacePoint(mode, start, pointIn(view.div, event), event.shiftKey), slop);
  };

  const onCancel = (event: PointerEvent) => {
    if (event.pointerId === drag?.pointerId) dropGesture();
  };

  /** Without a pointer: in the middle of what is seen of the page. From there it can be moved. */
  const placeInMiddle = (target: Element) => {
    const view = container.getBoundingClientRect();
    const [x, y] = [view.x + container.clientWidth / 2, view.y + container.clientHeight / 2];
    const page = pageHitAt(container, x, y, target)?.pageEl;
    const shown = page && viewOf(entry, page);
    if (!shown) return;
    const box = page.getBoundingClientRect();
    const clientX = (Math.max(view.left, box.left) + Math.min(view.right, box.right)) / 2;
    const clientY = (Math.max(view.top, box.top) + Math.min(view.bottom, box.bottom)) / 2;
    const [left, top] = pointIn(page, { clientX, clientY });
    const [dx, dy] = draws ? [page.clientWidth / FRAME_PART[0], page.clientHeight / FRAME_PART[1]] : [0, 0];
    const pick = pickOfDrag(placePageOf(shown), [left - dx / 2, top - dy / 2], [left + dx / 2, top + dy / 2]);
    return answer({ ...pick, byKey: true });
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
      cancelPlacement(documentId);
    } else if (series && event.key === 'Enter') {
      event.preventDefault();
      void finishSeries();
    } else if (series && event.key === 'Backspace') {
      event.preventDefault();
      takeBackPoint();
    }
  };

  const listening = new AbortController();
  const { signal } = listening;
  container.classList.add('pv-placing');
  container.classList.toggle('pv-beside-fields', mode.leavesFields === true);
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
  // A page that is drawn anew, in another size perhaps, has lost what was on it. A large plan takes seconds to be drawn.
  const redrawSeries = () => {
    takeUpSeries();
    if (!series) return;
    drawOutline(series.drawing, pixelsOf(series));
    offerToUndoPoint();
  };
  for (const event of ['pagerender', 'pagerendered']) entry.eventBus.on(event, redrawSeries, { signal });
  redrawSeries();

  return () => {
    listening.abort();
    const next = placementModeStore.getState().byDoc[documentId];
    if (drag && next?.mode === mode.mode && next.preview === mode.preview) {
      unfinished.set(container, drag);
      drag = null;
    }
    if (series) noteGivenUp(documentId, null);
    dropGesture();
    container.classList.remove('pv-placing', 'pv-beside-fields');
    container.style.touchAction = '';
  };
}
