/** On a touch screen a whole page is too small to type on: it is brought closer, and what is typed above the keyboard. */

import { clickOfTap, isTouchScreen } from '../ui/taps.ts';
import { getPageView, getViewer, pixelsPerPoint, type ViewerEntry } from './registry.ts';

/** Pixels. Platforms zoom the window themselves for anything smaller that is typed into. */
const READABLE = 16;
/** Where the text then begins: beside the left edge, above the keyboard. */
const LEFT = 24;
const TOP_SHARE = 0.2;
/** Of the view's height: from there on a keyboard may cover it. */
const COVERED = 0.5;
/** Of the view's width: what a field asks for mostly stands left of it, and has to be seen too. */
const LABEL_SHARE = 0.55;
/** That much has to do for a field that is wider than the view. */
const LEAST_LABEL_SHARE = 0.4;

const TEXT_BOXES = '.freeTextEditor [contenteditable]';
/** Of the tools, which call `zoomForTyping` before they open one. */
const EDITORS = '.pv-overlay-root :is([contenteditable], textarea)';
const TYPED_FIELDS = `${EDITORS}, ${TEXT_BOXES}, :is(.annotationLayer, .xfaLayer) :is(input:not([type="checkbox"], [type="radio"], [type="button"]), textarea)`;

/** `size` is that of the letters and `point` their start, both in units of the page. `page` counts from 1. */
export function zoomForTyping(
  viewId: string,
  page: number,
  point: readonly [x: number, y: number],
  size: number,
): void {
  const entry = getViewer(viewId);
  const view = getPageView(entry, page);
  if (!entry || !view || !isTouchScreen()) return;
  const factor = READABLE / (size * pixelsPerPoint(view.viewport));
  if (!(factor > 1)) return;
  const { viewer, container } = entry;
  viewer.updateScale({ scaleFactor: factor });
  const [x, y] = view.viewport.convertToViewportPoint(...point);
  const [pageBox, frame] = [view.div.getBoundingClientRect(), container.getBoundingClientRect()];
  container.scrollLeft += pageBox.left + x - frame.left - LEFT;
  container.scrollTop += pageBox.top + y - frame.top - TOP_SHARE * frame.height;
}

/** On the view while something on its pages is typed into. */
const TYPING_CLASS = 'pv-typing';

/** Pixels from the view's left edge to a field that the view is moved to. */
function leftOfField(fieldWidth: number, viewWidth: number): number {
  const whole = viewWidth - fieldWidth - LEFT;
  return whole < LEFT ? LEAST_LABEL_SHARE * viewWidth : Math.min(whole, LABEL_SHARE * viewWidth);
}

/** A long line is shown from its start, which may leave the word that was tapped outside of the view. */
function showCaret(container: HTMLElement): void {
  const selection = getSelection();
  if (!selection?.rangeCount) return;
  const { left, height } = selection.getRangeAt(0).getBoundingClientRect();
  const frame = container.getBoundingClientRect();
  if (height > 0 && left > frame.right - LEFT) container.scrollLeft += left - frame.left - LABEL_SHARE * frame.width;
}

/** Does the same for the form fields and text boxes of a view, whenever one gets the focus, and makes room for the keyboard. */
export function zoomForFields({ viewer, container }: ViewerEntry, signal: AbortSignal): void {
  let pressed: EventTarget | null = null;
  const bringClose = (field: HTMLElement, isPressed: boolean) => {
    if (document.activeElement !== field) return;
    container.classList.add(TYPING_CLASS);
    const isEditor = field.matches(EDITORS);
    const factor = isEditor ? 1 : READABLE / Number.parseFloat(getComputedStyle(field).fontSize);
    if (factor > 1) viewer.updateScale({ scaleFactor: factor });
    const [box, frame] = [field.getBoundingClientRect(), container.getBoundingClientRect()];
    // What is large enough and under the finger stays there.
    const left = field.matches(TEXT_BOXES) ? LEFT : leftOfField(box.width, frame.width);
    if (factor > 1 || !(isPressed || isEditor)) container.scrollLeft += box.left - frame.left - left;
    const isInSight = box.top >= frame.top && box.bottom <= frame.top + COVERED * frame.height;
    if (!isInSight) container.scrollTop += box.top - frame.top - TOP_SHARE * frame.height;
    if (isEditor) showCaret(container);
  };
  const press = ({ target }: Event) => {
    pressed = target;
  };
  const release = () => {
    pressed = null;
  };
  const leave = () =>
    requestAnimationFrame(() => {
      const isTyping = container.contains(document.activeElement) && document.activeElement?.matches(TYPED_FIELDS);
      container.classList.toggle(TYPING_CLASS, isTyping);
    });
  container.addEventListener('focusout', leave, { signal });
  container.addEventListener('pointerdown', press, { capture: true, signal });
  container.addEventListener('click', release, { signal });
  container.addEventListener(
    'focusin',
    async ({ target }) => {
      if (!isTouchScreen() || !(target instanceof HTMLElement) || !target.matches(TYPED_FIELDS)) return;
      const isPressed = pressed === target;
      if (pressed) await clickOfTap();
      requestAnimationFrame(() => bringClose(target, isPressed));
    },
    { signal },
  );
}
