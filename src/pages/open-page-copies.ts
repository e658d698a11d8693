/** New documents made from the pages of an open one. They are as confidential as it is. */

import { notify } from '../ui/notify.ts';
import type { OpenDocument } from '../workspace/documents/document-store.ts';
import type { TaskContext } from '../workspace/documents/document-task.ts';
import { openDocumentBytes } from '../workspace/files/open-document.ts';

/** Each opens unsaved, with the protection of `source`. `onProgress` counts them, and ends the opening by throwing. */
export async function openPageCopies(
  source: OpenDocument,
  copies: readonly { name: string; bytes: Uint8Array }[],
  onProgress?: TaskContext['onProgress'],
): Promise<void> {
  const { protection, confidential } = source;
  // Only the last comes to the front: each would set up a page view just to lose it again.
  for (const [index, { name, bytes }] of copies.entries()) {
    await openDocumentBytes(name, bytes, { dirty: true, protection, confidential, behind: index < copies.length - 1 });
    onProgress?.(index + 1, copies.length);
  }
  if (!protection || copies.length === 0) return;
  const subject = copies.length === 1 ? 'Das neue Dokument wird' : 'Die neuen Dokumente werden';
  notify.info(`${subject} beim Speichern verschlüsselt wie ${source.name}.`);
}
