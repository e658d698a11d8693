/** What can be done with an earlier state of a document. */

import { isConfidential, type OpenDocument, toggleTool } from '../../documents/document-store.ts';
import { runDocumentTask } from '../../documents/document-task.ts';
import { replaceDocumentBytes } from '../../documents/edit-document.ts';
import { handOffForCompare } from '../../documents/versions/compare-handoff.ts';
import type { VersionEntry } from '../../documents/versions/version-entries.ts';
import { openDocumentBytes, reportUnreadable } from '../../files/open-document.ts';

export function compareWithVersion({ id }: OpenDocument, { fileName, bytes }: VersionEntry): void {
  handOffForCompare(id, { name: fileName, bytes });
  toggleTool(id, 'compare');
}

/** The states of a protected document are plain after its first edit, so the copy takes the protection along. */
export async function openVersion(doc: OpenDocument, { fileName, bytes }: VersionEntry): Promise<void> {
  const options = { dirty: true, protection: doc.protection, confidential: isConfidential(doc) };
  await openDocumentBytes(fileName, bytes, options).catch((error) => reportUnreadable(fileName, error));
}

export function restoreVersion({ id }: OpenDocument, { bytes, restoreLabel, file }: VersionEntry): Promise<void> {
  return runDocumentTask(id, 'Wiederherstellen', () => replaceDocumentBytes(id, bytes, restoreLabel, undefined, file));
}
