/** Prints what the person sees, through an invisible frame and the platform's own print dialog. */

import { notify } from '../../../ui/notify.ts';
import type { OpenDocument } from '../../documents/document-store.ts';
import { runDocumentTask, type TaskContext } from '../../documents/document-task.ts';
import { writeDrafts } from '../../documents/open-drafts.ts';
import { contributed } from '../../tools/contributed.ts';
import { bytesForPrinting } from './bytes-for-saving.ts';

const FRAME_LIFETIME = 60_000;

/** Some browsers say that they show PDF files, and then neither do so in a frame nor report a failure. */
const FRAME_WAIT = 8000;

/** The print dialog reads from the frame for as long as it is open, and has the focus for as long. */
function onceDialogIsGone(run: () => void): void {
  setTimeout(() => (document.hasFocus() ? run() : onceDialogIsGone(run)), FRAME_LIFETIME);
}

function openInWindow(blob: Blob): void {
  const url = URL.createObjectURL(blob);
  setTimeout(() => URL.revokeObjectURL(url), FRAME_LIFETIME);
  if (!window.open(url)) {
    notify.error('Der Druck konnte nicht geöffnet werden. Erlaube Pop-ups für Parvela und versuche es erneut.');
  }
}

function printPdf(bytes: Uint8Array, name: string, onSilence: () => void): void {
  const blob = new Blob([bytes as Uint8Array<ArrayBuffer>], { type: 'application/pdf' });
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
      frame.contentWindow!.focus();
      frame.contentWindow!.print();
      // Else the frame, which nobody sees, would get all further keys.
      frame.blur();
      window.focus();
      if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
      onceDialogIsGone(remove);
    } catch {
      remove();
      openInWindow(blob);
    }
  });
  frame.src = url;
  document.body.append(frame);
}

/** Paper doesn't scroll. Failing to look must not keep anything from being printed. */
async function reportCutFields({ proxy }: OpenDocument, bytes: Uint8Array): Promise<void> {
  try {
    if (await proxy.getFieldObjects()) await (await contributed.converters.cutFields?.())?.(bytes);
  } catch (error) {
    console.warn(error);
  }
}

export async function printDocument(id: string): Promise<void> {
  await writeDrafts(id, true);
  await runDocumentTask(id, 'Drucken', async (record, context) => {
    if (record.proxy.isPureXfa) {
      const { printXfaForm } = await import('./print-xfa-form.ts');
      return printXfaForm(record.proxy);
    }
    const bytes = await bytesForPrinting(record);
    void reportCutFields(record, bytes);
    const drawPages = async (task: TaskContext) => (await import('./print-pictures.ts')).printPictures(bytes, task);
    // From the frame, the browser would save the file among the downloads, without its password, and print nothing.
    if (!navigator.pdfViewerEnabled) return drawPages(context);
    printPdf(bytes, record.name, () => void runDocumentTask(id, 'Drucken', (_, task) => drawPages(task)));
  });
}
