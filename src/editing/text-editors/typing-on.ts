/**
 * A press that ends a new text opens no box for another one: mostly the person is done. Whoever types on means the place
 * that was pressed, so the first letter opens the box there.
 */

import { dropTypeAhead, startWithKey } from '../../viewer/page-view/text-boxes/type-ahead.ts';

/** They come before a letter. */
const BEFORE_LETTERS = new Set(['Shift', 'AltGraph', 'CapsLock', 'Dead']);

let waiting = new AbortController();

/** Any other press or key ends the waiting. `open` shows a text box, which gets the letter; with `isText`, a blank too. */
export function openWhenTyped(open: () => void, isText = false): void {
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
      if ([...event.key].length > 1 || (event.key === ' ' && !isText)) return;
      if (startWithKey(event)) open();
      else dropTypeAhead();
    },
    { capture: true, signal },
  );
}
