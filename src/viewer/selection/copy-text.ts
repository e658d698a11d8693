/** Brings text to the clipboard, also what the window has only in part. */

import { notify } from '../../ui/notify.ts';
import { isTextEntryTarget } from '../../ui/shortcut.ts';
import { forPointer } from '../../ui/taps.ts';
import { longSelectionText, selectedViewer } from './long-selection.ts';

/** Browsers allow copying right after a press only: what is still being read has to be promised to them. */
function writeToClipboard(text: string | Promise<string>): Promise<void> {
  if (typeof text === 'string') return navigator.clipboard.writeText(text);
  const type = 'text/plain';
  return navigator.clipboard.write([new ClipboardItem({ [type]: text.then((read) => new Blob([read], { type })) })]);
}

export async function copyText(text: string | Promise<string>): Promise<void> {
  try {
    await writeToClipboard(text);
    notify.ok('Kopiert.');
  } catch {
    notify.error(
      forPointer(
        'Der Browser hat das Kopieren nicht erlaubt; mit Strg+C geht es.',
        'Der Browser hat das Kopieren nicht erlaubt.',
      ),
    );
  }
}

/** `text` is what the window has of it. */
export const copySelection = (text: string) => copyText(longSelectionText() ?? text);

/** The usual keys copy what the window has; where that isn't all, they copy the whole selection. */
export function copyLongSelections(container: HTMLElement, signal: AbortSignal): void {
  document.addEventListener(
    'copy',
    (event) => {
      const isOurs = selectedViewer()?.container === container && !isTextEntryTarget(document.activeElement);
      const text = isOurs && longSelectionText();
      if (!text) return;
      event.preventDefault();
      event.stopPropagation();
      void copyText(text);
    },
    // Before the page's own text, which would copy what the window has.
    { signal, capture: true },
  );
}
