/** Prints what the person sees: from a frame, as pictures of the pages, or as a form that only the engine can draw. */

import type { OpenDocument } from '../../documents/document-store.ts';
import { runDocumentTask, type TaskContext } from '../../documents/document-task.ts';
import { contributed } from '../../tools/contributed.ts';
import { bytesForPrinting } from './bytes-for-saving.ts';

const warn = (error: unknown): undefined => void console.warn(error);

/** Undefined when only the engine can keep them off the paper. */
async function withoutHiddenLayers({ id, proxy }: OpenDocument, bytes: Uint8Array): Promise<Uint8Array | undefined> {
  const takeOut = contributed.converters.printedLayers;
  return takeOut
    ? takeOut()
        .then((run) => run(bytes, proxy, id))
        .catch(warn)
    : bytes;
}

/** The view shows what comments and fields hold, paper how they are drawn. Failing to look must not keep anything from being printed. */
async function prepareComments({ proxy }: OpenDocument, bytes: Uint8Array): Promise<Uint8Array> {
  const draw = contributed.converters.bareComments?.();
  return (await draw?.then((run) => run(bytes, proxy)).catch(warn)) ?? bytes;
}

async function prepareFields({ proxy }: OpenDocument, bytes: Uint8Array): Promise<Uint8Array> {
  const { wholeEntries, cutFields } = contributed.converters;
  try {
    if (!(await proxy.getFieldObjects())) return bytes;
    // Paper doesn't scroll.
    void cutFields?.()
      .then((report) => report(bytes))
      .catch(warn);
    return (await (await wholeEntries?.())?.(bytes)) ?? bytes;
  } catch (error) {
    warn(error);
    return bytes;
  }
}

export async function printRecord(record: OpenDocument, context: TaskContext): Promise<void> {
  if (record.proxy.isPureXfa) {
    const { printXfaForm } = await import('./print-xfa-form.ts');
    return printXfaForm(record.proxy);
  }
  const whole = await bytesForPrinting(record);
  const visible = await withoutHiddenLayers(record, whole);
  const bytes = await prepareFields(record, await prepareComments(record, visible ?? whole));
  const drawPages = async (task: TaskContext) => (await import('./print-pictures.ts')).printPictures(bytes, task);
  // From the frame, the browser would save the file among the downloads, without its password, and print nothing.
  if (!navigator.pdfViewerEnabled || !visible) return drawPages(context);
  const { printInFrame } = await import('./print-in-frame.ts');
  await printInFrame(bytes, record, () => void runDocumentTask(record.id, 'Drucken', (_, task) => drawPages(task)));
}
