/** Prints a PDF through an invisible frame and the platform's own print dialog. */

import { blobInPieces } from '../../../formats/large-blob.ts';
import { notify } from '../../../ui/notify.ts';
import type { OpenDocument } from '../../documents/document-store.ts';

const FRAME_LIFETIME = 60_000;

/** Some browsers draw the pages only after their dialog is gone, and leave out what they haven't when the frame goes. */
const PAGE_TIME = 3000;

/** Some browsers say that they show PDF files, and then neither do so in a frame nor report a failure. */
const FRAME_WAIT = 8000;

/** The print dialog reads from the frame for as long as it is open, and has the focus for as long. */
function onceDialogIsGone(run: () => void): void {
  setTimeout(() => (document.hasFocus() ? run() : onceDialogIsGone(run)), FRAME_LIFETIME);
}

/** Texts that are being written on a page would take it for being left, and end. */
function focusUnnoticed(target: Window): void {
  const quiet = new AbortController();
  const hush = (event: Event) => event.stopImmediatePropagation();
  for (const type of ['blur', 'focusout']) {
    window.addEventListener(type, hush, { capture: true, signal: quiet.signal });
  }
  target.focus();
  quiet.abort();
}

function openInWindow(blob: Blob): void {
  const url = URL.createObjectURL(blob);
  setTimeout(() => URL.revokeObjectURL(url), FRAME_LIFETIME);
  if (!window.open(url)) {
    notify.error('Der Druck konnte nicht geöffnet werden. Erlaube Pop-ups für Parvela und versuche es erneut.');
  }
}

export async function printInFrame(
  bytes: Uint8Array,
  { name, proxy }: OpenDocument,
  onSilence: () => void,
): Promise<void> {
  const drawingTime = proxy.numPages * PAGE_TIME;
  const blob = await blobInPieces(bytes, 'application/pdf');
  const url = URL.createObjectURL(blob);
  const frame = document.createElement('iframe');
  frame.title = `Druck: ${name}`;
  frame.style.cssText = 'position:fixed;right:0;bottom:0;width:1px;height:1px;border:0;opacity:0';
  const remove = () => {
    frame.remove();
    URL.revokeObjectURL(url);
  };
  const silence = setTimeout(() => {
    remove();
    onSilence();
  }, FRAME_WAIT);
  frame.addEventListener('load', () => {
    clearTimeout(silence);
    const focused = document.activeElement;
    try {
      focusUnnoticed(frame.contentWindow!);
      frame.contentWindow!.print();
      // Else the frame, which nobody sees, would get all further keys.
      frame.blur();
      window.focus();
      if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
      onceDialogIsGone(() => setTimeout(remove, drawingTime));
    } catch {
      remove();
      openInWindow(blob);
    }
  });
  frame.src = url;
  document.body.append(frame);
}
