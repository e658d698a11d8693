/** What only touch screens need. It loads after the rest. */

import { watchUnkeptChanges } from '../../documents/recovery/unkept-changes.ts';
import { keepAboveKeyboard } from './above-keyboard.ts';
import { keepPagesInViewWhenTurned } from './turned-screen.ts';

export function startOnTouchScreen(): void {
  keepAboveKeyboard();
  keepPagesInViewWhenTurned();
  // Phones close a page without asking first.
  watchUnkeptChanges();
}
