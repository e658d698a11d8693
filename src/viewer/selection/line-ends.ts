/**
 * Text is often selected from beside a line, or past its end. There a browser takes the end of some other line, or forgets
 * what lay between two of the mouse's moves. So both ends of a selection go to that end of the line which is next to them.
 */

import { CLICK_SLOP } from '../placing/placement-mode.ts';
import { pageViewAround, viewerAround } from '../registry.ts';
import { measureLetters, selectByLetters } from './letter-places.ts';
import { contentCorner } from './page-hit.ts';
import { caretRangeAt } from './selection.ts';

export interface Point {
  x: number;
  y: number;
}

type Place = [text: Text, offset: number];

/** What stands in the line of a point, on either side of it. */
interface Beside {
  left?: HTMLElement;
  right?: HTMLElement;
  /** Pixels to either. */
  toLeft: number;
  toRight: number;
}

/** Pixels. */
const NEAR = 6;

const isLevel = (text: HTMLElement) => !text.style.getPropertyValue('--rotate');

function lineAround(layer: HTMLElement, { x, y }: Point): Beside {
  const line: Beside = { toLeft: Number.POSITIVE_INFINITY, toRight: Number.POSITIVE_INFINITY };
  for (const text of layer.querySelectorAll<HTMLElement>('span[role="presentation"]')) {
    const { left, right, top, bottom, width } = text.getBoundingClientRect();
    if (y < top || y > bottom || width === 0 || !isLevel(text)) continue;
    if (right <= x && x - right < line.toLeft) [line.left, line.toLeft] = [text, x - right];
    else if (left >= x && left - x < line.toRight) [line.right, line.toRight] = [text, left - x];
  }
  return line;
}

function placeIn({ left, right }: Beside, prefersRight: boolean): Place | null {
  const atStart = !left || (prefersRight && !!right);
  const beside = atStart ? right : left;
  if (!beside) return null;
  // Words that the search marks lie in elements of their own.
  const texts = document.createTreeWalker(beside, NodeFilter.SHOW_TEXT);
  const text = (atStart ? texts.firstChild() : texts.lastChild()) as Text | null;
  return text && [text, atStart ? 0 : text.length];
}

function textAt({ x, y }: Point): Place | null {
  const caret = caretRangeAt({ clientX: x, clientY: y });
  const text = caret?.startContainer;
  return text instanceof Text && text.parentElement?.closest('.textLayer') ? [text, caret!.startOffset] : null;
}

/** The place in the text for a point beside a line, or a little below or above it. */
function placeNear(layer: HTMLElement, { x, y }: Point, asides: number[], prefersRight: (line: Beside) => boolean) {
  for (const aside of asides) {
    const point = { x, y: y + aside };
    const isOnText = document.elementFromPoint(x, point.y)?.closest('.textLayer span');
    const line = lineAround(layer, point);
    const place = isOnText ? textAt(point) : placeIn(line, prefersRight(line));
    if (place) return place;
  }
  return null;
}

/** The layer of upright text around a place that hits none of its texts. */
function layerBeside(target: EventTarget | null): HTMLElement | null {
  if (!(target instanceof Element) || target.closest('.textLayer span')) return null;
  const layer = target.closest('.page')?.querySelector<HTMLElement>('.textLayer');
  return layer?.dataset.mainRotation === '0' ? layer : null;
}

const isNearerToRight = ({ toLeft, toRight }: Beside) => toRight < toLeft;

function startBeside(target: EventTarget | null, start: Point): Place | null {
  const layer = layerBeside(target);
  return layer && placeNear(layer, start, [0, NEAR, -NEAR], isNearerToRight);
}

function endBeside(layer: HTMLElement, start: Point, end: Point): Place | null {
  return placeNear(layer, end, [0, -NEAR, NEAR], () => end.x < start.x);
}

/** Beside the pages, the line on the page where it began. */
function layerAtEnd(target: EventTarget | null, first: Element): HTMLElement | null {
  return layerBeside(target instanceof Element && target.closest('.page') ? target : first);
}

function selectionStart(): Place | undefined {
  const { anchorNode, anchorOffset } = getSelection()!;
  return anchorNode instanceof Text ? [anchorNode, anchorOffset] : undefined;
}

/** Selects what a drag from one point of the window to another would. */
export function selectBetween(start: Point, end: Point): void {
  const [first, last] = [start, end].map(({ x, y }) => document.elementFromPoint(x, y));
  const firstLayer = first?.closest('.textLayer');
  if (!firstLayer) return;
  const from = startBeside(first, start) ?? textAt(start);
  const layer = layerAtEnd(last, firstLayer);
  const to = layer ? endBeside(layer, start, end) : textAt(end);
  if (!from || !to) return;
  getSelection()!.setBaseAndExtent(...from, ...to);
  selectByLetters(start, end);
}

interface Drag {
  start: Point;
  layer: Element;
  /** Where the selection has to begin, if the browser doesn't know. */
  anchor: Place | null;
  /** A double press selects whole words, and one with Shift goes on from an earlier start. */
  isPlain?: boolean;
  /** Where the press put the selection's start. */
  pressed?: Place;
  isExtended?: boolean;
}

/** They lie over the text they mark. */
const TEXT_MARKS =
  '.annotationLayer :is(.highlightAnnotation, .underlineAnnotation, .squigglyAnnotation, .strikeoutAnnotation)';

/** The engine's own sign that text is being selected: marks let the pointer through until it is released. */
const SELECTING = 'selecting';

/** Marked text can be selected too, though the press meets its mark. A click has to stay with the mark. */
function dragOnMark(target: EventTarget | null, start: Point, isPlain: boolean): Drag | null {
  const mark = target instanceof Element ? target.closest(TEXT_MARKS) : null;
  const layer = mark?.closest('.page')?.querySelector('.textLayer');
  if (!layer) return null;
  layer.classList.add(SELECTING);
  const anchor = textAt(start);
  layer.classList.remove(SELECTING);
  return anchor && { start, layer, anchor, isPlain };
}

/** Between two pixels at the upper edge of letters, Chromium forgets with every move where the selection began. */
function lostStart(drag: Drag): Place | null {
  const now = selectionStart();
  drag.pressed ??= now;
  const { isPlain, pressed } = drag;
  if (!isPlain || !pressed?.[0].isConnected) return null;
  return now?.[0] === pressed[0] && now[1] === pressed[1] ? null : pressed;
}

export function selectToLineEnds(container: HTMLElement, signal: AbortSignal): void {
  let drag: Drag | null = null;
  /** Where the content's corner was then: the view may scroll meanwhile. */
  let corner: readonly number[] = [0, 0];

  const begin = ({ target, button, defaultPrevented, clientX, clientY, detail, shiftKey }: MouseEvent) => {
    const layer = target instanceof Element && target.closest('.textLayer');
    drag = null;
    if (button !== 0 || defaultPrevented) return;
    const start = { x: clientX, y: clientY };
    const isPlain = detail === 1 && !shiftKey;
    drag = layer ? { start, layer, anchor: startBeside(target, start), isPlain } : dragOnMark(target, start, isPlain);
    corner = contentCorner(container);
  };

  const extend = ({ type, target, pointerType, clientX, clientY }: PointerEvent) => {
    // On pages that an edit has swapped meanwhile, nothing can be selected.
    if (!drag?.layer.closest('.page[data-page-number]') || pointerType === 'touch') return;
    const { start } = drag;
    drag.anchor ??= lostStart(drag);
    const { anchor } = drag;
    const pointer = { x: clientX, y: clientY };
    // A click may have opened an editor, which a selection would take the keys from.
    if (Math.hypot(pointer.x - start.x, pointer.y - start.y) <= CLICK_SLOP) return;
    void measureLetters(pageViewAround(viewerAround(container), drag.layer));
    // On release the engine has just taken it away, so that the marks and fields can be pressed again.
    if (type === 'pointermove') drag.layer.classList.add(SELECTING);
    const layer = layerAtEnd(target, drag.layer);
    const place = layer ? endBeside(layer, start, pointer) : textAt(pointer);
    if (!place) return;
    if (anchor) getSelection()!.setBaseAndExtent(...anchor, ...place);
    else if (layer && getSelection()!.anchorNode) {
      getSelection()!.extend(...place);
      drag.isExtended = true;
    }
  };

  const end = (event: PointerEvent) => {
    extend(event);
    const { start, isPlain } = drag ?? {};
    drag = null;
    const { clientX, clientY, pointerType } = event;
    if (!start || !isPlain || pointerType === 'touch') return;
    const [x, y] = contentCorner(container);
    const from = { x: start.x + x - corner[0], y: start.y + y - corner[1] };
    if (Math.hypot(clientX - start.x, clientY - start.y) > CLICK_SLOP)
      selectByLetters(from, { x: clientX, y: clientY });
  };

  container.addEventListener('mousedown', begin, { signal });
  // Where text is selected by now, the press would drag it away.
  const keep = (event: DragEvent) => (drag?.anchor || drag?.isExtended) && event.preventDefault();
  container.addEventListener('dragstart', keep, { signal });
  // Past the edge of the view, the browser goes on to the texts of the window.
  window.addEventListener('pointermove', extend, { signal });
  window.addEventListener('pointerup', end, { signal });
}
