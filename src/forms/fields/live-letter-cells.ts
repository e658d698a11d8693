/**
 * Makes room for what is typed or pasted into a field of limited length, where the browser would cut off its end. Where
 * there is no room to make, it tells what of a pasted text is missing.
 */

import { useEffect } from 'react';
import { notify } from '../../ui/notify.ts';
import { getViewer } from '../../viewer/registry.ts';
import type { ViewPartProps } from '../../workspace/tools/contributions.ts';
import { textForCells } from './text-for-cells.ts';

/** While its year is typed. */
const BEGUN_DATE = /^\d\d\.\d\d\.\d{3}$/;

/** It fits into eight cells, but its dots would stand where the day and the month belong. */
const SHORT_DATE = /^\d\.\d\.\d{4}$/;

/** The whole text without its blanks or dots where only these keep it from fitting. */
function fittingText(whole: string, { maxLength: limit, classList }: HTMLInputElement): string | null {
  if (SHORT_DATE.test(whole) && classList.contains('comb')) {
    const digits = textForCells(whole, limit, true);
    return digits === whole ? null : digits;
  }
  if (whole.length <= limit) return null;
  const text = BEGUN_DATE.test(whole) ? whole.replaceAll('.', '') : textForCells(whole, limit, false);
  return text === whole || text.length > limit ? null : text;
}

type TextField = HTMLInputElement | HTMLTextAreaElement;

/** What stands before and behind the place that is written to. */
function around({ value, selectionStart, selectionEnd }: TextField): [before: string, after: string] {
  return [value.slice(0, selectionStart ?? value.length), value.slice(selectionEnd ?? value.length)];
}

const isLimited = (input: EventTarget | null): input is HTMLInputElement =>
  input instanceof HTMLInputElement && input.maxLength >= 0;

/** Letters that are typed one by one are seen to stay away; whoever pastes a text hardly reads it again. */
function tellCut({ target: field, data, inputType }: InputEvent): void {
  const isText = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
  if (!isText || !data || field.maxLength < 0 || !inputType.startsWith('insertFrom')) return;
  const room = field.maxLength - around(field).join('').length;
  const text = data.replaceAll('\r\n', '\n').trimEnd();
  if (text.length <= room) return;
  notify.info(`In dieses Feld passen nur ${field.maxLength} Zeichen. Der Schluss des eingefügten Textes fehlt.`);
}

/** True when it has written the text itself. */
function makeRoom(event: InputEvent): boolean {
  const { target: input, data } = event;
  if (!isLimited(input) || !data || !event.cancelable) return false;
  const [before, after] = around(input);
  const text = fittingText(before + data + after, input);
  if (text === null) return false;
  event.preventDefault();
  const caret = after ? (before + data).replace(/[ .]/g, '').length : text.length;
  input.select();
  // The only way that the browser can take back.
  document.execCommand('insertText', false, text);
  input.setSelectionRange(caret, caret);
  return true;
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
    const text = fittingText(before + data + after, input);
    if (text === null) return;
    input.value = text;
    const caret = after ? (before + data).replace(/[ .]/g, '').length : text.length;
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
    const limit = (event: InputEvent) => makeRoom(event) || tellCut(event);
    container?.addEventListener('beforeinput', limit, { signal: listening.signal });
    if (container) makeRoomForWords(container, listening.signal);
    return () => listening.abort();
  }, [viewId]);
  return null;
}
