/*
 * Checks, with events and carets set by hand, that a drag ends up selecting from where its press
 * began.
 */
import { afterEach, expect, test } from 'vitest';
import { selectToLineEnds } from './line-ends.ts';

const listening = new AbortController();
const view = document.createElement('div');
afterEach(() => {
  listening.abort();
  view.remove();
});

test('a selection keeps its start where the browser forgets it with every move', () => {
  view.innerHTML =
    '<div class="page" data-page-number="1"><div class="textLayer"><span>Konto 4711 von</span></div></div>';
  document.body.append(view);
  selectToLineEnds(view, listening.signal);
  const span = view.querySelector('span')!;
  const text = span.firstChild as Text;
  const { left, top, width, height } = span.getBoundingClientRect();
  const at = (share: number) => ({ clientX: left + width * share, clientY: top + height / 2, bubbles: true });

  span.dispatchEvent(new MouseEvent('mousedown', { ...at(0.1), detail: 1 }));
  getSelection()!.collapse(text, 1);
  // The collapse plays the forgetful browser: after the move at 0.3 the caret stands at 14 * 0.3,
  // cut to 4, instead of 1. The move at 0.5 notices and goes back to 1, which then stays the
  // start.
  for (const share of [0.3, 0.5, 0.99]) {
    span.dispatchEvent(new PointerEvent('pointermove', { ...at(share), pointerType: 'mouse' }));
    if (share < 0.9) getSelection()!.collapse(text, 14 * share);
  }

  expect(`${getSelection()}`).toBe('onto 4711 von');
});
