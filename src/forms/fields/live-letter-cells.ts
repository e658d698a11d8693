/** Makes room for what is typed or pasted into a field of limited length, where the browser would cut off its end. */

import { useEffect } from 'react';
import { getViewer } from '../../viewer/registry.ts';
import type { ViewPartProps } from '../../workspace/tools/contributions.ts';
import { textForCells } from './text-for-cells.ts';

/** While its year is typed. */
const BEGUN_DATE = /^\d\d\.\d\d\.\d{3}$/;

/** The whole text without its blanks or dots where only these keep it from fitting. */
function fittingText(whole: string, limit: number): string | null {
  if (whole.length <= limit) return null;
  const text = BEGUN_DATE.test(whole) ? whole.replaceAll('.', '') : textForCells(whole, limit, false);
  return text === whole || text.length > limit ? null : text;
}

/** What stands before and behind the place that is written to. */
function around({ value, selectionStart, selectionEnd }: HTMLInputElement): [before: string, after: string] {
  return [value.slice(0, selectionStart ?? value.length), value.slice(selectionEnd ?? value.length)];
}

const isLimited = (input: EventTarget | null): input is HTMLInputElement =>
  input instanceof HTMLInputElement && input.maxLength >= 0;

function makeRoom(event: InputEvent): void {
  const { target: input, data } = event;
  if (!isLimited(input) || !data || !event.cancelable) return;
  const [before, after] = around(input);
  const text = fittingText(before + data + after, input.maxLength);
  if (text === null) return;
  event.preventDefault();
  const caret = (before + data).replace(/[ .]/g, '').length;
  input.select();
  // The only way that the browser can take back.
  document.execCommand('insertText', false, text);
  input.setSelectionRange(caret, caret);
}

/** Keyboards on phones hand over whole words, which can't be refused: the browser cuts them when they are complete. */
function makeRoomForWords(container: HTMLElement, signal: AbortSignal): void {
  let surroundings = ['', ''];
  const begin = ({ target }: CompositionEvent) => {
    if (isLimited(target)) surroundings = around(target);
  };
  const end = ({ target: input, data }: CompositionEvent) => {
    if (!isLimited(input)) return;
    const [before, after] = surroundings;
    const text = fittingText(before + data + after, input.maxLength);
    if (text === null) return;
    input.value = text;
    const caret = (before + data).replace(/[ .]/g, '').length;
    input.setSelectionRange(caret, caret);
    input.dispatchEvent(new InputEvent('input', { bubbles: true }));
  };
  container.addEventListener('compositionstart', begin, { signal });
  container.addEventListener('compositionend', end, { signal });
}

export function LiveLetterCells({ viewId }: ViewPartProps): null {
  useEffect(() => {
    const { container } = getViewer(viewId) ?? {};
    const listening = new AbortController();
    container?.addEventListener('beforeinput', makeRoom, { signal: listening.signal });
    if (container) makeRoomForWords(container, listening.signal);
    return () => listening.abort();
  }, [viewId]);
  return null;
}
