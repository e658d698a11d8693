/** The arrow keys in a list whose rows hold buttons: they lead from row to row, Pos1 and Ende to the first and last. */

import type { KeyboardEvent } from 'react';

const CONTROLS = 'button:enabled, input:enabled, select:enabled';
/** These have a use of their own for the keys. */
const KEEPS_KEYS = 'input:not([type=checkbox]), select, textarea, [aria-haspopup]';

/** The row that the key leads to from row `index`; nothing when it isn't the list's key. */
export function rowForKey(event: KeyboardEvent, index: number, count: number): number | undefined {
  const target = event.target as HTMLElement;
  const isOthers = event.defaultPrevented || !event.currentTarget.contains(target) || target.matches(KEEPS_KEYS);
  if (isOthers || event.ctrlKey || event.metaKey || event.altKey || event.shiftKey) return undefined;
  const next = { ArrowDown: index + 1, ArrowUp: index - 1, Home: 0, End: count - 1 }[event.key];
  if (next === undefined) return undefined;
  event.preventDefault();
  event.stopPropagation();
  return Math.max(0, Math.min(count - 1, next));
}

/** Gives the focus to a row's first control. */
export function focusRow(row: Element | null): void {
  row?.querySelector<HTMLElement>(CONTROLS)?.focus();
}

/** Whether Tab leads to the controls of a row. */
export function allowTab(row: Element, isAllowed: boolean): void {
  for (const control of row.querySelectorAll<HTMLElement>(CONTROLS)) control.tabIndex = isAllowed ? 0 : -1;
}

/** For the key handler of a list that is drawn whole, with one button in each row. */
export function stepThroughButtons(event: KeyboardEvent): void {
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>('button:enabled')];
  const next = rowForKey(event, buttons.indexOf(event.target as HTMLElement), buttons.length);
  if (next !== undefined) buttons[next]?.focus();
}
