/** Browsers put nothing in the place of selected text when the clipboard holds only a picture, such as a screenshot. */

import { isTypingTarget } from '../../../ui/shortcut.ts';

export function keepTextFromPictures(): void {
  const keepText = (event: ClipboardEvent) => {
    if (!isTypingTarget(event) || event.clipboardData?.getData('text/plain')) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('paste', keepText, { capture: true });
}
