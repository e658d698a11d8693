/** Attaches files to the open document, hands them out and removes them. */

import { attachFile, detachFile, forbidsAttachments } from '../../pdf/attachments/embedded-files.ts';
import { mimeTypeFor } from '../../pdf/attachments/mime-types.ts';
import { errorMessage } from '../../ui/error-message.ts';
import { notify } from '../../ui/notify.ts';
import { getDocument, isConfidential } from '../../workspace/documents/document-store.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { downloadBytes, readFileBytes } from '../../workspace/files/files.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { pickFiles } from '../../workspace/files/pick-files.ts';

export async function attachChosenFiles(documentId: string): Promise<void> {
  const picked = await pickFiles({ kinds: [] });
  if (picked.length === 0) return;
  let losesMark = false;
  const isDone = await editDocument(
    documentId,
    picked.length === 1 ? 'Datei anhängen' : 'Dateien anhängen',
    async (doc) => {
      losesMark = forbidsAttachments(doc);
      for (const { file } of picked) attachFile(doc, file.name, await readFileBytes(file));
    },
  );
  if (isDone && losesMark)
    notify.info(
      'Das Dokument war als PDF/A gekennzeichnet, das keine Anlagen erlaubt. Die Kennung ist entfernt; „Exportieren“ macht daraus PDF/A-3 mit Anlagen.',
    );
}

export function removeAttachment(documentId: string, id: string) {
  return editDocument(documentId, 'Anlage entfernen', (doc) => detachFile(doc, id));
}

export const isPdfName = (filename: string): boolean => /\.pdf$/i.test(filename);

type Content = Uint8Array | Promise<Uint8Array>;

export async function openAttachment(documentId: string, filename: string, content: Content): Promise<void> {
  const holder = getDocument(documentId);
  try {
    await openDocumentBytes(filename, await content, { confidential: holder && isConfidential(holder) });
  } catch (error) {
    notify.error(`„${filename}“ lässt sich nicht öffnen. ${errorMessage(error)}`);
  }
}

export async function saveAttachment(filename: string, content: Content): Promise<void> {
  try {
    downloadBytes(filename, await content, mimeTypeFor(filename));
  } catch (error) {
    notify.error(`„${filename}“ lässt sich nicht speichern. ${errorMessage(error)}`);
  }
}
