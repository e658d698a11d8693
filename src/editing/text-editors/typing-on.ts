/**
 * A press that ends a new text opens no box for another one: mostly the person is done. Whoever types on means the place
 * that was pressed, so the first letter opens the box there.
 */

import { dropTypeAhead, startWithKey } from '../../viewer/page-view/text-boxes/type-ahead.ts';
import type { TextPlacement } from '../placement/text-placement.ts';
import { openPlacement } from './open-text.ts';

/** They come before a letter. */
const BEFORE_LETTERS = new Set(['Shift', 'AltGraph', 'CapsLock', 'Dead']);

let waiting = new AbortController();

/** Any other press or key ends the waiting. */
export function openWhenTyped(place: TextPlacement): void {
  waiting.abort();
  waiting = new AbortController();
  const { signal } = waiting;
  window.addEventListener('pointerdown', () => waiting.abort(), { capture: true, signal });
  window.addEventListener(
    'keydown',
    (event) => {
      if (BEFORE_LETTERS.has(event.key)) return;
      waiting.abort();
      // A blank scrolls the page.
      if ([...event.key].length > 1 || event.key === ' ') return;
      if (startWithKey(event)) openPlacement(place);
      else dropTypeAhead();
    },
    { capture: true, signal },
  );
}
