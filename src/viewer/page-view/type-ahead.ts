/** Catches what is typed between a click or Tab and the moment its text box is there. */

/** Milliseconds. */
const LONGEST = 3000;

/** These end an entry; what follows them is meant for the next one. */
const ENDING_KEYS = new Set(['Tab', 'Enter']);

type CaughtKey = Pick<KeyboardEvent, 'key' | 'shiftKey'>;

let caught: CaughtKey[] = [];
let timer: ReturnType<typeof setTimeout> | undefined;

function isEditable(element: Element | null): boolean {
  return (element as HTMLElement | null)?.isContentEditable || !!element?.matches('input, textarea, select');
}

function catchKey(event: KeyboardEvent): void {
  const { key, shiftKey } = event;
  // The right Alt key writes letters such as "@" and counts as Strg and Alt together.
  const isShortcut = (event.ctrlKey || event.metaKey || event.altKey) && !event.getModifierState('AltGraph');
  if (isEditable(document.activeElement) || isShortcut) return;
  if ([...key].length === 1 || ENDING_KEYS.has(key)) caught.push({ key, shiftKey });
  else if (key === 'Backspace' && caught.length > 0) caught.pop();
  else return;
  event.preventDefault();
  event.stopPropagation();
}

let started = 0;

/**
 * Gives whether it is still for the same text box: a later click or Tab means another. `isSame` goes on with what was
 * caught since the last start.
 */
export function startTypeAhead(isSame = false): () => boolean {
  stopTypeAhead();
  const own = ++started;
  if (!isSame) caught = [];
  window.addEventListener('keydown', catchKey, true);
  timer = setTimeout(stopTypeAhead, LONGEST);
  return () => own === started;
}

export const isCatchingKeys = () => timer !== undefined;

function stopTypeAhead(): void {
  clearTimeout(timer);
  timer = undefined;
  window.removeEventListener('keydown', catchKey, true);
}

/** Ends the catching and forgets what was typed. */
export function dropTypeAhead(): void {
  stopTypeAhead();
  caught = [];
}

/**
 * Call it when the text box is there and has the focus: it gets what was typed for it, and the key that ended the entry.
 * The rest waits for the next box.
 */
export function replayTypeAhead(insert: (text: string) => void): void {
  const keys = caught;
  dropTypeAhead();
  const end = keys.findIndex(({ key }) => ENDING_KEYS.has(key));
  const letters = end < 0 ? keys : keys.slice(0, end);
  if (letters.length > 0) insert(letters.map(({ key }) => key).join(''));
  if (end < 0) return;
  document.activeElement?.dispatchEvent(
    new KeyboardEvent('keydown', { ...keys[end], bubbles: true, cancelable: true }),
  );
  // Whoever goes on to another box is catching keys again.
  if (timer !== undefined) caught.unshift(...keys.slice(end + 1));
}
