/** What a form field on the pages holds, and entering something there as if the person had. */

import type { ViewerEntry } from '../../registry.ts';

export type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** The shown text, whether it is ticked, or the chosen values. */
export type FieldState = string | boolean | string[];

export const FIELDS = '.annotationLayer :is(input, textarea, select)[data-element-id]';

export const fieldOf = ({ target }: Event) =>
  target instanceof Element && target.matches(FIELDS) ? (target as Field) : null;

export const isTick = (field: Field): field is HTMLInputElement => field.type === 'checkbox' || field.type === 'radio';

export function stateOf(field: Field): FieldState {
  if (field instanceof HTMLSelectElement) return [...field.selectedOptions].map(({ value }) => value);
  return isTick(field) ? field.checked : field.value;
}

export const isSame = (one: FieldState | undefined, other: FieldState) => JSON.stringify(one) === JSON.stringify(other);

/** Behind the last letter that changed. */
export function placeCaret(field: HTMLInputElement | HTMLTextAreaElement, before: string): void {
  const { value } = field;
  const shorter = Math.min(value.length, before.length);
  let same = 0;
  while (same < shorter && value.at(-1 - same) === before.at(-1 - same)) same++;
  field.setSelectionRange(value.length - same, value.length - same);
}

/** As if the person had entered it: what is calculated from it follows. */
export function enter({ viewer }: ViewerEntry, field: Field, state: FieldState): void {
  if (field instanceof HTMLSelectElement) {
    const isChosen = (option: HTMLOptionElement) => (state as string[]).includes(option.value);
    // The browser would choose the first instead of none.
    if (field.multiple) for (const option of field.options) option.selected = isChosen(option);
    else field.selectedIndex = [...field.options].findIndex(isChosen);
  } else if (isTick(field)) field.checked = state as boolean;
  else field.value = state as string;
  if (!isTick(field)) field.dispatchEvent(new Event('input', { bubbles: true }));
  // Of no choice the engine stores null, and then can't draw the page's fields any more.
  const isEmpty = field instanceof HTMLSelectElement && !field.multiple && field.selectedIndex < 0;
  if (isEmpty) viewer.pdfDocument?.annotationStorage.setValue(field.dataset.elementId!, { value: '' });
  field.dispatchEvent(new Event('change', { bubbles: true }));
}
