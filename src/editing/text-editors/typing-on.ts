/**
 * A press that ends a new text opens no box for another one: mostly the person is done. Whoever types on means the place
 * that was pressed, so the first letter opens the box there.
 */

import { dropTypeAhead, startWithKey } from '../../viewer/page-view/text-boxes/type-ahead.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';

/** They come before a letter. */
const BEFORE_LETTERS = new Set(['Shift', 'AltGraph', 'CapsLock', 'Dead']);

let waiting = new AbortController();

/**
 * What the blank key does, which else scrolls the page: it is text too, or it scrolls and is written only with a letter
 * behind it.
 */
type Blanks = 'scroll' | 'open' | 'wait';

/** Any other press or key ends the waiting. `open` shows a text box, which gets the letter, and the blank `before` it. */
export function openWhenTyped(open: () => void, blanks: Blanks = 'scroll', before = ''): void {
  waiting.abort();
  waiting = new AbortController();
  const { signal } = waiting;
  const pressedIn = documentStore.getState().active;
  window.addEventListener('pointerdown', () => waiting.abort(), { capture: true, signal });
  window.addEventListener(
    'keydown',
    (event) => {
      // Another document may have been opened from outside.
      if (documentStore.getState().active !== pressedIn) return waiting.abort();
      if (BEFORE_LETTERS.has(event.key)) return;
      const isBlank = event.key === ' ' && blanks !== 'open';
      if (isBlank && blanks === 'wait' && !before) {
        before = ' ';
        return;
      }
      waiting.abort();
      if ([...event.key].length > 1 || isBlank) return;
      if (startWithKey(event, before)) open();
      else dropTypeAhead();
    },
    { capture: true, signal },
  );
}
