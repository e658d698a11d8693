/** The keys of the organiser's grid. */

import { matchesShortcut } from '../../ui/shortcut.ts';
import { pageRun } from '../page-range.ts';
import type { Organiser } from './organiser-store.ts';
import { copy, cut, paste } from './page-copies.ts';
import { duplicate, moveByOne, remove, rotate } from './page-edits.ts';
import { actedOnPages, afterArrow, afterClick, focusAfterKey, insertionPoint } from './selection.ts';

/** `pages` are those acted on, `place` is the insertion point. */
type KeyCommand = (organiser: Organiser, pages: number[], place: number) => unknown;

const selectAll = ({ store }: Organiser) =>
  store.setState(({ pages }) => ({ selected: new Set(pageRun(0, pages.length)) }));

const COMMANDS: [keys: string, run: KeyCommand][] = [
  ['Entf', (organiser, pages) => remove(organiser, pages)],
  ['Backspace', (organiser, pages) => remove(organiser, pages)],
  ['Strg+A', selectAll],
  ['Esc', ({ store }) => store.setState({ selected: new Set() })],
  ['Strg+C', copy],
  ['Strg+X', cut],
  ['Strg+V', (organiser, _, place) => paste(organiser, place)],
  ['Strg+D', duplicate],
  ['Strg+Umschalt+Plus', (organiser, pages) => rotate(organiser, pages, 90)],
  ['Strg+Umschalt+Minus', (organiser, pages) => rotate(organiser, pages, -90)],
  ['Alt+ArrowLeft', (organiser, pages) => moveByOne(organiser, pages, -1)],
  ['Alt+ArrowRight', (organiser, pages) => moveByOne(organiser, pages, 1)],
  // These would zoom the hidden page view, or the browser.
  ['Strg+Plus', () => {}],
  ['Strg+Minus', () => {}],
];

/** True when the key was the grid's: neither the program nor the browser may then act on it. */
export function runGridKey(organiser: Organiser, event: KeyboardEvent, columns: number): boolean {
  const { store } = organiser;
  const state = store.getState();
  const pageCount = state.pages.length;
  const command = COMMANDS.find(([keys]) => matchesShortcut(event, keys))?.[1];
  if (command) {
    command(organiser, actedOnPages(state), insertionPoint(state, pageCount));
    return true;
  }
  const modifiers = { shift: event.shiftKey, ctrl: event.ctrlKey || event.metaKey || event.key === ' ' };
  const focus = focusAfterKey(event.key, state.focus, pageCount, columns);
  if (focus !== undefined) store.setState(afterArrow(state, focus, modifiers));
  else if (event.key === ' ' || event.key === 'Enter') store.setState(afterClick(state, state.focus, modifiers));
  else return false;
  return true;
}

/** Whoever has used a button of the view since still means its pages, not the words around them. */
export function selectAllFrom(view: HTMLElement, organiser: Organiser): () => void {
  const onKeyDown = (event: KeyboardEvent) => {
    const isHere = event.target === document.body || view.contains(event.target as Node);
    if (event.defaultPrevented || !isHere || !matchesShortcut(event, 'Strg+A')) return;
    selectAll(organiser);
    event.preventDefault();
  };
  window.addEventListener('keydown', onKeyDown);
  return () => window.removeEventListener('keydown', onKeyDown);
}
