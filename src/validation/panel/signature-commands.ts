/** Shows a signature on its page, and opens a signed revision or the check report as a document of its own. */

import { checkedBytes } from '../../checks/evidence/checked-bytes.ts';
import { stripExtension } from '../../formats/file-names.ts';
import { signedFileOf } from '../../pdf/encryption/original-file.ts';
import { flashStore } from '../../viewer/overlays/flash-store.ts';
import { goToPage, uncoverPages } from '../../viewer/view-commands.ts';
import { isConfidential, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { runReadingTask } from '../../workspace/documents/document-task.ts';
import { openDocumentBytes, reportUnreadable } from '../../workspace/files/open-document.ts';
import { type SignatureInfo, signedRevision } from '../read-signatures.ts';
import { checkSignatures, rateSignatures } from '../signature-checks.ts';
import { trustListStore } from '../trust/trust-list-store.ts';

export function showSignature(documentId: string, { page, rect }: SignatureInfo): void {
  if (!page || !rect) return;
  uncoverPages(documentId);
  goToPage(documentId, page);
  flashStore.getState().show({ docId: documentId, page, rect });
}

export async function openSignedRevision(doc: OpenDocument, signature: SignatureInfo, index: number): Promise<void> {
  const name = `${stripExtension(doc.name)} (signierte Fassung ${index + 1}).pdf`;
  const options = { confidential: isConfidential(doc) };
  await openDocumentBytes(name, signedRevision(signedFileOf(doc.bytes), signature), options).catch((error) =>
    reportUnreadable(name, error),
  );
}

export function openSignatureReport(documentId: string): Promise<void> {
  return runReadingTask(documentId, 'Prüfbericht', async (record, { signal }) => {
    const { name } = record;
    const { bytes, password, file = signedFileOf(bytes) } = await checkedBytes(record);
    const { writeSignatureReport } = await import('../signature-report.ts');
    const list = trustListStore.getState().store;
    const eidas = list ? await rateSignatures(bytes, list, password) : undefined;
    const checked = await checkSignatures(bytes, password);
    const report = await writeSignatureReport(name, file, checked, new Date(), eidas);
    signal.throwIfAborted();
    await openDocumentBytes(`Prüfbericht ${stripExtension(name)}.pdf`, report, {
      dirty: true,
      confidential: isConfidential(record),
    });
  });
}
