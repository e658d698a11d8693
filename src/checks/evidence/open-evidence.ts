/** Writes the evidence for an open document and opens it as a new one. */

import { stripExtension } from '../../formats/file-names.ts';
import { isCertificateProtection } from '../../pdf/encryption/protection-record.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { isConfidential, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { checkedBytes } from './checked-bytes.ts';
import { collectEvidence } from './collect-evidence.ts';
import { writeEvidenceReport } from './evidence-report.ts';

/** From inside a document task. */
export async function openEvidence(record: OpenDocument, signal: AbortSignal): Promise<void> {
  const { name, protection } = record;
  // The bytes to check may differ from those in the program, so everything below works with this
  // result and not with `record.bytes`.
  const checked = await checkedBytes(record);
  const { bytes, password } = checked;
  // Certificates are asked for first, because any other protection that is set counts as a
  // password.
  const kind = isCertificateProtection(protection) ? 'certificates' : protection ? 'password' : 'none';
  // The open proxy fits only if these are the very same bytes; otherwise they get one of their
  // own.
  const proxy = bytes === record.bytes ? record.proxy : await openRenderDocument(bytes, { password });
  try {
    const report = await writeEvidenceReport(await collectEvidence(name, checked, proxy, kind));
    // Writing takes a while, so a run cancelled meanwhile stops here before a new document
    // appears.
    signal.throwIfAborted();
    await openDocumentBytes(`Konformitätsnachweis ${stripExtension(name)}.pdf`, report, {
      dirty: true,
      confidential: isConfidential(record),
    });
  } finally {
    // Only a proxy opened here is destroyed, on failure too. The record's own is still in use by
    // the open document.
    if (proxy !== record.proxy) await proxy.loadingTask.destroy();
  }
}
