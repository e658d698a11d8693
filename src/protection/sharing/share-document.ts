/** Makes the copy of an open document and hands it to the platform's share sheet or to the downloads. */

import { safeFileName, stripExtension } from '../../formats/file-names.ts';
import { notify } from '../../ui/notify.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { runReadingTask } from '../../workspace/documents/document-task.ts';
import { currentBytes } from '../../workspace/documents/edit-document.ts';
import { downloadBytes } from '../../workspace/files/files.ts';
import { isToldOf, warningsOf } from '../sanitising/staying-text.ts';
import { policyStore } from './policy-store.ts';
import { createShareCopy } from './share-copy.ts';
import { PolicyError } from './sharing-policy.ts';

export type ShareWay = 'sheet' | 'download';

/** False when the person closed the sheet. When the sheet doesn't open, say after long work, the copy is downloaded. */
async function handOver(name: string, bytes: Uint8Array, way: ShareWay): Promise<boolean> {
  const sheet = {
    files: [new File([bytes as Uint8Array<ArrayBuffer>], name, { type: 'application/pdf' })],
    title: name,
  };
  if (way === 'sheet' && navigator.canShare?.(sheet)) {
    try {
      await navigator.share(sheet);
      return true;
    } catch (error) {
      if (error instanceof DOMException && error.name === 'AbortError') return false;
    }
  }
  await downloadBytes(name, bytes);
  return true;
}

/** Long scans take a while to look through, and the person may have been faster. */
async function warnAfterwards({ bytes, password }: OpenDocument): Promise<void> {
  for (const warning of await warningsOf(bytes, password).catch(() => [])) notify.lasting(warning);
}

/** True when the copy went out. Other failures than the policy's are shown by the task. */
export function shareDocument(
  documentId: string,
  way: ShareWay,
  { recipient, password }: { recipient: string; password?: string },
): Promise<boolean | PolicyError | undefined> {
  return runReadingTask(documentId, 'Weitergeben', async (record, { signal }) => {
    const isTold = isToldOf(record.bytes);
    await policyStore.getState().load();
    const options = { recipient, password, hasHiddenPages: record.proxy.isPureXfa };
    try {
      const copy = await createShareCopy(
        await currentBytes(record),
        record.password,
        policyStore.getState().policy,
        options,
      );
      signal.throwIfAborted();
      const note = recipient.trim() ? `für ${safeFileName(recipient)}` : 'weitergegeben';
      const isOut = await handOver(`${stripExtension(record.name)} (${note}).pdf`, copy.bytes, way);
      if (isOut) {
        notify.ok(['Kopie erstellt.', ...copy.steps].join(' '));
        if (!isTold) void warnAfterwards(record);
      }
      return isOut;
    } catch (error) {
      if (error instanceof PolicyError) return error;
      throw error;
    }
  });
}
