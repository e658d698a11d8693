/** Catches what is typed between a click or Tab and the moment its text box is there. */

/** Milliseconds. */
const LONGEST = 3000;

let buffer = '';
let timer: ReturnType<typeof setTimeout> | undefined;

function isEditable(element: Element | null): boolean {
  return (element as HTMLElement | null)?.isContentEditable || !!element?.matches('input, textarea, select');
}

function catchKey(event: KeyboardEvent): void {
  // The right Alt key writes letters such as "@" and counts as Strg and Alt together.
  const isShortcut = (event.ctrlKey || event.metaKey || event.altKey) && !event.getModifierState('AltGraph');
  if (isEditable(document.activeElement) || isShortcut) return;
  if ([...event.key].length === 1) buffer += event.key;
  else if (event.key === 'Backspace' && buffer) buffer = buffer.slice(0, -1);
  else return;
  event.preventDefault();
  event.stopPropagation();
}

let started = 0;

/** Gives whether it is still for the same text box: a later click or Tab means another. */
export function startTypeAhead(): () => boolean {
  stopTypeAhead();
  const own = ++started;
  buffer = '';
  window.addEventListener('keydown', catchKey, true);
  timer = setTimeout(stopTypeAhead, LONGEST);
  return () => own === started;
}

function stopTypeAhead(): void {
  clearTimeout(timer);
  window.removeEventListener('keydown', catchKey, true);
}

/** Ends the catching and gives what was typed. */
export function takeTypeAhead(): string {
  stopTypeAhead();
  const typed = buffer;
  buffer = '';
  return typed;
}
