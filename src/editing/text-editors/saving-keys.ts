/** Keys that save or print also from inside a text editor; whoever saves has the text written first. */

import { matchesShortcut } from '../../ui/shortcut.ts';

const SAVING_KEYS = ['Strg+S', 'Strg+Umschalt+S', 'Strg+P'];

export function isSavingKey(event: Parameters<typeof matchesShortcut>[0]): boolean {
  return SAVING_KEYS.some((keys) => matchesShortcut(event, keys));
}
