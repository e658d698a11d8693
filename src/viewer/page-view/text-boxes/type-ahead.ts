/** Catches what is typed or pasted between a click or Tab and the moment its text box is there. */

import { documentStore } from '../../../workspace/documents/document-store.ts';

/** Milliseconds after the last letter. Only for a place that never says that no text box comes. */
const LONGEST = 8000;

/** These end an entry; what follows them is meant for the next one. */
const ENDING_KEYS = new Set(['Tab', 'Enter', 'Escape']);

type CaughtKey = Pick<KeyboardEvent, 'key' | 'shiftKey'>;

/** A press on another place ends an entry too. */
interface CaughtPress {
  answer: () => void;
}

const isPress = (entry: CaughtKey | CaughtPress): entry is CaughtPress => 'answer' in entry;

const letterOf = (entry: CaughtKey | CaughtPress) => (isPress(entry) ? '' : entry.key === 'Enter' ? '\n' : entry.key);

/** Places that are still being looked for. */
let sought = 0;

let caught: (CaughtKey | CaughtPress)[] = [];
let timer: ReturnType<typeof setTimeout> | undefined;

const shownDocument = () => documentStore.getState().active;

/** The document that the text box belongs to. */
let askedIn: string | null = null;

/** Whoever has gone on to another document no longer types for the text box, which still gets what came before. */
export const isCatchingKeys = () => timer !== undefined && askedIn === shownDocument();

/** Also while another document is shown. */
export const isBoxAwaited = (documentId = askedIn) => timer !== undefined && askedIn === documentId;

function isEditable(element: Element | null): boolean {
  return (element as HTMLElement | null)?.isContentEditable || !!element?.matches('input, textarea, select');
}

/** A dialog can ask first whether the text may be written at all. */
const isInDialog = (element: Element | null) => !!element?.closest('[role="dialog"], [role="alertdialog"]');

function catchKey(event: KeyboardEvent): void {
  const { key, shiftKey } = event;
  const { activeElement } = document;
  // The right Alt key writes letters such as "@" and counts as Strg and Alt together.
  const isShortcut = (event.ctrlKey || event.metaKey || event.altKey) && !event.getModifierState('AltGraph');
  if (isEditable(activeElement) || isInDialog(activeElement) || isShortcut || !isCatchingKeys()) return;
  // Before any letter, Escape means the tool or a dialog.
  const isEnd = ENDING_KEYS.has(key) && (key !== 'Escape' || hasTypedLetters());
  if ([...key].length === 1 || isEnd) caught.push({ key, shiftKey });
  else if (key === 'Backspace' && caught.length > 0 && !isPress(caught.at(-1)!)) caught.pop();
  else return;
  // A slow search through a scan can last longer than some lines take to type. Blanks may only be meant to scroll.
  if (key !== ' ') limitCatching();
  event.preventDefault();
  event.stopPropagation();
}

function limitCatching(): void {
  clearTimeout(timer);
  timer = setTimeout(() => {
    if (sought > 0) limitCatching();
    else if (caught.some(isPress)) missTypeAhead();
    else stopTypeAhead();
  }, LONGEST);
}

/** However long a busy device looks for the place, what is typed for it waits. */
export async function whileSought<T>(search: Promise<T>): Promise<T> {
  sought++;
  try {
    return await search;
  } finally {
    sought--;
  }
}

/** Each letter counts by itself: a word such as "Enter" is no key. */
function catchPaste(event: ClipboardEvent): void {
  const text = event.clipboardData?.getData('text/plain').trim();
  if (!text || isEditable(document.activeElement) || !isCatchingKeys()) return;
  caught.push(...Array.from(text.replace(/\r\n?/g, '\n'), (key) => ({ key, shiftKey: false })));
  event.preventDefault();
  event.stopPropagation();
}

let started = 0;

/**
 * Gives whether it is still for the same text box: a later click or Tab means another. `isSame` goes on with what was
 * caught since the last start. What asks for the document's box may have waited until another document was shown.
 */
export function startTypeAhead(isSame = false, documentId = shownDocument()): () => boolean {
  stopTypeAhead();
  const own = ++started;
  askedIn = documentId;
  if (!isSame) caught = [];
  window.addEventListener('keydown', catchKey, true);
  window.addEventListener('paste', catchPaste, true);
  limitCatching();
  return () => own === started;
}

/** Starts with this key already, behind the blanks before it; false when it isn't one for a text box. */
export function startWithKey(event: KeyboardEvent, blanks = ''): boolean {
  startTypeAhead();
  catchKey(event);
  const isCaught = hasTypedAhead();
  if (isCaught) caught.unshift(...Array.from(blanks, (key) => ({ key, shiftKey: false })));
  return isCaught;
}

export const hasTypedAhead = () => timer !== undefined && caught.length > 0;

/** Blanks alone may only be meant to scroll. */
export const hasTypedWord = () => hasTypedAhead() && caught.some((entry) => isPress(entry) || entry.key !== ' ');

/** Whether something is lost when no text box comes. */
export const hasTypedLetters = () =>
  hasTypedAhead() && caught.some((entry) => !isPress(entry) && entry.key !== ' ' && !ENDING_KEYS.has(entry.key));

/** What was typed for the text box that opens next. */
export function typedAhead(): string {
  const end = caught.findIndex((entry) => isPress(entry) || ENDING_KEYS.has(entry.key));
  return caught
    .slice(0, end < 0 ? undefined : end)
    .map(letterOf)
    .join('');
}

let whenTaken: (() => void)[] = [];

/** Ends when what was typed ahead is in its text box, or when none came. */
export function typeAheadTaken(): Promise<void> {
  if (!hasTypedAhead()) return Promise.resolve();
  return new Promise((resolve) => whenTaken.push(resolve));
}

function stopTypeAhead(): void {
  clearTimeout(timer);
  timer = undefined;
  // A key that was caught may lead on to the next box, for which the rest is meant.
  setTimeout(() => {
    if (timer !== undefined) return;
    for (const resolve of whenTaken) resolve();
    whenTaken = [];
  });
  window.removeEventListener('keydown', catchKey, true);
  window.removeEventListener('paste', catchPaste, true);
}

/** Ends the catching and forgets what was typed. */
export function dropTypeAhead(): void {
  stopTypeAhead();
  caught = [];
}

/** Whether the press has to wait, since letters were typed for a text box that isn't there yet. */
export function waitBehindTypeAhead(answer: () => void): boolean {
  if (!hasTypedAhead()) return false;
  askedIn = shownDocument();
  caught.push({ answer });
  return true;
}

/** No text box comes for the letters before the next press. */
function answerNextPress(entries: readonly (CaughtKey | CaughtPress)[]): void {
  const next = entries.findIndex(isPress);
  if (next < 0) return;
  (entries[next] as CaughtPress).answer();
  if (timer !== undefined) caught.unshift(...entries.slice(next + 1));
}

/** No text box comes: what was typed for it is forgotten, and a press that waited behind it has its turn. */
export function missTypeAhead(): void {
  const entries = caught;
  dropTypeAhead();
  answerNextPress(entries);
}

/**
 * Call it when the text box is there and has the focus: it gets what was typed for it, and the key that ended the entry.
 * The rest waits for the next box. With `hasLines`, Enter begins a new line and ends nothing.
 */
export function replayTypeAhead(insert: (text: string) => void, hasLines = false): void {
  const entries = caught;
  dropTypeAhead();
  const isEnd = ({ key }: CaughtKey) => ENDING_KEYS.has(key) && !(hasLines && key === 'Enter');
  const end = entries.findIndex((entry) => isPress(entry) || isEnd(entry));
  const letters = end < 0 ? entries : entries.slice(0, end);
  if (letters.length > 0) insert(letters.map(letterOf).join(''));
  if (end < 0) return;
  const ending = entries[end];
  const rest = entries.slice(end + 1);
  if (isPress(ending)) ending.answer();
  else {
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { ...ending, bubbles: true, cancelable: true }));
  }
  // Whoever goes on to another box is catching keys again.
  if (timer !== undefined) caught.unshift(...rest);
  else if (isPress(ending)) {
    // It was a press on this very box.
    caught = rest;
    replayTypeAhead(insert, hasLines);
  } else answerNextPress(rest);
}
