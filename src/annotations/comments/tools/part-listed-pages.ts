/**
 * A file may list one page several times. The engine writes drawings into that page, and they would stand on all of them.
 * Once written anew, each is a page of its own.
 */

import { pdfDocumentCache } from '../../../pdf/document-cache.ts';
import { partedPages } from '../../../pdf/library/page-tree-repair.ts';
import { notify } from '../../../ui/notify.ts';
import { getDocument, type OpenDocument } from '../../../workspace/documents/document-store.ts';
import { runDocumentTask } from '../../../workspace/documents/document-task.ts';
import { hasByteRange } from '../../../workspace/documents/file-marks.ts';
import { installBytes } from '../../../workspace/documents/install-bytes.ts';

async function hasPagesToPart({ bytes, password, proxy }: OpenDocument): Promise<boolean> {
  // A signature wouldn't outlast it.
  if (proxy.isPureXfa || hasByteRange(bytes)) return false;
  const doc = await pdfDocumentCache(bytes, password).catch(() => undefined);
  return !!doc && partedPages.has(doc.context);
}

/** Call it before the engine's tools are used. It is no step to undo, and nothing that has to be saved. */
export async function partListedPages(documentId: string): Promise<void> {
  const before = getDocument(documentId);
  if (!before || !(await hasPagesToPart(before))) return;
  await runDocumentTask(documentId, 'Seiten vorbereiten', async (record) => {
    if (!(await hasPagesToPart(record))) return;
    const { rewrite } = await import('../../../workspace/documents/write-change.ts');
    const { bytes, password } = record;
    const parted = await rewrite({ bytes, change: () => {}, password, isPureXfa: false });
    await installBytes(record, parted.bytes, new Map(), ({ dirty, storedFile }) => ({ dirty, storedFile }));
    for (const sentence of parted.lost) notify.info(sentence);
  });
}
