/** Makes room for what is typed or pasted into a field of limited length, where the browser would cut off its end. */

import { useEffect } from 'react';
import { getViewer } from '../../viewer/registry.ts';
import type { ViewPartProps } from '../../workspace/tools/contributions.ts';
import { textForCells } from './text-for-cells.ts';

/** While its year is typed. */
const BEGUN_DATE = /^\d\d\.\d\d\.\d{3}$/;

function makeRoom(event: InputEvent): void {
  const { target: input, data } = event;
  if (!(input instanceof HTMLInputElement) || input.maxLength < 0 || !data || !event.cancelable) return;
  const { value, maxLength, selectionStart, selectionEnd } = input;
  const before = value.slice(0, selectionStart ?? value.length) + data;
  const whole = before + value.slice(selectionEnd ?? value.length);
  if (whole.length <= maxLength) return;
  const text = BEGUN_DATE.test(whole) ? whole.replaceAll('.', '') : textForCells(whole, maxLength, false);
  if (text === whole || text.length > maxLength) return;
  event.preventDefault();
  const caret = before.replace(/[ .]/g, '').length;
  input.select();
  // The only way that the browser can take back.
  document.execCommand('insertText', false, text);
  input.setSelectionRange(caret, caret);
}

export function LiveLetterCells({ viewId }: ViewPartProps): null {
  useEffect(() => {
    const listening = new AbortController();
    getViewer(viewId)?.container.addEventListener('beforeinput', makeRoom, { signal: listening.signal });
    return () => listening.abort();
  }, [viewId]);
  return null;
}
