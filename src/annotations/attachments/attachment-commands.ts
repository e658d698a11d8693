/** Attaches files to the open document, hands them out and removes them. */

import { numberInvoices } from '../../pages/operations/several-invoices.ts';
import { attachFile, detachFile, forbidsAttachments, listEmbeddedFiles } from '../../pdf/attachments/embedded-files.ts';
import { mimeTypeFor } from '../../pdf/attachments/mime-types.ts';
import { dropInvoiceEntries } from '../../pdf/metadata/invoice-entries.ts';
import { errorMessage } from '../../ui/error-message.ts';
import { notify } from '../../ui/notify.ts';
import { getDocument, isConfidential } from '../../workspace/documents/document-store.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { downloadBytes, readFileBytes } from '../../workspace/files/files.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { INVOICE_ATTACHMENTS } from '../../workspace/files/open-notices.ts';
import { pickFiles } from '../../workspace/files/pick-files.ts';

export async function attachChosenFiles(documentId: string): Promise<void> {
  const picked = await pickFiles({ kinds: [] });
  if (picked.length === 0) return;
  // Both are set inside the edit but shown after it, and only if it was carried out.
  let losesMark = false;
  let severalInvoices = '';
  const isDone = await editDocument(
    documentId,
    picked.length === 1 ? 'Datei anhängen' : 'Dateien anhängen',
    async (doc) => {
      // Asked before a file goes in, because the message tells what the document was until now.
      losesMark = forbidsAttachments(doc);
      // The ids from before let `numberInvoices` tell the files that were there from the new ones.
      const own = new Set(listEmbeddedFiles(doc).map(({ id }) => id));
      for (const { file } of picked) attachFile(doc, file.name, await readFileBytes(file));
      severalInvoices = numberInvoices(doc, own);
    },
  );
  if (isDone && severalInvoices) notify.info(severalInvoices);
  if (isDone && losesMark)
    notify.info(
      'Das Dokument war als PDF/A gekennzeichnet, das keine Anlagen erlaubt. Die Kennung ist entfernt; „Exportieren“ macht daraus PDF/A-3 mit Anlagen.',
    );
}

export function removeAttachment(documentId: string, id: string) {
  // Whether there was an invoice has to be known before the file is detached. The entries go only
  // when the last matching attachment has gone: with two of them, removing one keeps the entries,
  // and so does removing another kind of file from a document that never had an invoice.
  return editDocument(documentId, 'Anlage entfernen', (doc) => {
    const isInvoice = ({ name }: { name: string }) => INVOICE_ATTACHMENTS.test(name);
    const wasInvoice = listEmbeddedFiles(doc).some(isInvoice);
    detachFile(doc, id);
    // Readers would go on looking for the file that made it one.
    if (wasInvoice && !listEmbeddedFiles(doc).some(isInvoice)) dropInvoiceEntries(doc);
  });
}

export const isPdfName = (filename: string): boolean => /\.pdf$/i.test(filename);

/**
 * Callers may pass a promise that is still running. Both functions below await it inside their
 * `try`, so a file that can't be read ends in the same message as one that can't be opened or
 * saved.
 */
type Content = Uint8Array | Promise<Uint8Array>;

export async function openAttachment(documentId: string, filename: string, content: Content): Promise<void> {
  // A file from a confidential document is opened as confidential too. The holder is looked up
  // before the first wait, so closing it meanwhile doesn't lose that.
  const holder = getDocument(documentId);
  try {
    await openDocumentBytes(filename, await content, { confidential: holder && isConfidential(holder) });
  } catch (error) {
    notify.error(`„${filename}“ lässt sich nicht öffnen. ${errorMessage(error)}`);
  }
}

export async function saveAttachment(filename: string, content: Content): Promise<void> {
  try {
    await downloadBytes(filename, await content, mimeTypeFor(filename));
  } catch (error) {
    notify.error(`„${filename}“ lässt sich nicht speichern. ${errorMessage(error)}`);
  }
}
