/**
 * Keys that the window answers also from inside a text editor; whoever saves has the text written first. Without an
 * answer the browser would save, print, search or open a file in place of the program.
 */

import { matchesShortcut } from '../../ui/shortcut.ts';

const WINDOW_KEYS = ['Strg+S', 'Strg+Umschalt+S', 'Strg+P', 'Strg+O', 'Strg+F', 'F3', 'Umschalt+F3'];

export function isWindowKey(event: Parameters<typeof matchesShortcut>[0]): boolean {
  return WINDOW_KEYS.some((keys) => matchesShortcut(event, keys));
}
