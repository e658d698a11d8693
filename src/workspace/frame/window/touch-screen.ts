/** What only touch screens need. It loads after the rest. */

import { watchUnkeptChanges } from '../../documents/recovery/unkept-changes.ts';
import { keepAboveKeyboard } from './above-keyboard.ts';
import { focusTappedFields } from './selected-fields.ts';

export function startOnTouchScreen(): void {
  keepAboveKeyboard();
  focusTappedFields();
  // Phones close a page without asking first.
  watchUnkeptChanges();
}
