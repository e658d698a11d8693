/** Brings text to the clipboard, also what the window has only in part. */

import { notify } from '../../ui/notify.ts';
import { isTextEntryTarget } from '../../ui/shortcut.ts';
import { forPointer } from '../../ui/taps.ts';
import { contributed } from '../../workspace/tools/contributed.ts';
import type { ViewerEntry } from '../registry.ts';
import { followHiddenLayers, longSelectionText, selectedViewer, wholePagesSelected } from './long-selection.ts';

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

/** What is only covered on a page stands in the open in its copied text. The copy doesn't wait for the search. */
async function noteCoveredText(copied: ReturnType<typeof wholePagesSelected>): Promise<void> {
  if (!copied) return;
  const note = await contributed.converters.coveredTexts?.();
  await note?.(copied.proxy, copied.pageNumbers);
}

/** `text` is what the window has of it. */
export async function copySelection(text: string): Promise<void> {
  const whole = wholePagesSelected();
  await copyText(longSelectionText() ?? text);
  await noteCoveredText(whole);
}

/** The usual keys copy what the window has; where that isn't what is selected, they copy the selection as it is read. */
export function copyLongSelections(entry: ViewerEntry, signal: AbortSignal): void {
  followHiddenLayers(entry, signal);
  document.addEventListener(
    'copy',
    (event) => {
      if (selectedViewer() !== entry || isTextEntryTarget(document.activeElement)) return;
      const whole = wholePagesSelected();
      const text = longSelectionText();
      if (text) {
        event.preventDefault();
        event.stopPropagation();
      }
      void Promise.resolve(text && copyText(text)).then(() => noteCoveredText(whole));
    },
    // Before the page's own text, which would copy what the window has.
    { signal, capture: true },
  );
}
