/**
 * Letters that nothing takes: mostly they are meant for a place on the page that didn't open, or for the next one after
 * Tab. No key of the program is a letter alone.
 */

import { toastStore } from '../../ui/notify.ts';
import { isDialogOpen, isTextEntryTarget, isTypingTarget } from '../../ui/shortcut.ts';
import { isCatchingKeys } from '../../viewer/page-view/text-boxes/type-ahead.ts';
import { isSearchAwaited } from '../../viewer/search/search-commands.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { editToolStore } from '../edit-tool-store.ts';

/** There a letter leads to the entry that begins with it. */
const FINDS_BY_LETTERS = '[role="menu"], [role="listbox"], [role="combobox"], [role="tree"], [role="grid"]';
/** They belong to the letter that follows. */
const BEFORE_LETTERS = new Set(['Shift', 'AltGraph', 'CapsLock', 'Dead']);
const ENDS_WORD = new Set([' ', 'Enter', 'Tab']);
/** Fewer may be a slip of the hand. */
const SURELY_TYPED = 3;

let count = 0;
let isBehindLetter = false;
let isTold = false;
let notice = 0;

export function tellStrayLetters(): void {
  const { active, patch } = documentStore.getState();
  if (isTold || !active) return;
  isTold = true;
  const { push, dismiss } = toastStore.getState();
  dismiss(notice);
  const run = () => {
    editToolStore.getState().set({ mode: 'add' });
    patch(active, { tool: 'edit' });
  };
  const text = 'Das Getippte steht nirgends, denn hier ist keine Stelle zum Ausfüllen.';
  notice = push({ tone: 'info', text, action: { label: 'Text hinzufügen', run } });
}

function startAfresh(): void {
  count = 0;
  isBehindLetter = false;
}

function onKeyDown(event: KeyboardEvent): void {
  const { key, target } = event;
  if (BEFORE_LETTERS.has(key)) return;
  const isShortcut = (event.ctrlKey || event.metaKey || event.altKey) && !event.getModifierState('AltGraph');
  const isTaken =
    isCatchingKeys() ||
    isSearchAwaited() ||
    isTypingTarget(event) ||
    (target instanceof Element && (isTextEntryTarget(target) || target.closest(FINDS_BY_LETTERS)));
  const isLetter = [...key].length === 1 && key !== ' ';
  const isEnd = ENDS_WORD.has(key);
  if (isShortcut || isTaken || !(isLetter || isEnd)) {
    startAfresh();
    return;
  }
  if (isEnd && isBehindLetter) {
    // It belongs to the text, and neither leaves the page nor presses the button that happens to have the focus.
    event.preventDefault();
    event.stopPropagation();
  }
  isBehindLetter = isLetter;
  if (isLetter) count++;
  if (count >= SURELY_TYPED && !isDialogOpen()) tellStrayLetters();
}

function onPress(): void {
  startAfresh();
  isTold = false;
}

/** For the whole window, however often it is called. */
export function watchStrayLetters(): void {
  window.addEventListener('keydown', onKeyDown, true);
  window.addEventListener('pointerdown', onPress, true);
}
