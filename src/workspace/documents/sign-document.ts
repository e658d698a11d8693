/** Signs an open document. How a signature is made is handed in. */

import { notify } from '../../ui/notify.ts';
import type { OpenDocument } from './document-store.ts';
import { runDocumentTask } from './document-task.ts';
import { currentBytes, replaceDocumentBytes } from './edit-document.ts';
import { isSigned } from './file-marks.ts';
import { isEncrypted, withoutEncryption, withoutRevisions } from './plain-bytes.ts';

/** Its encryption only restricts its use, and it would be written without that anyway. */
async function unsignedBytes(record: OpenDocument, current: Uint8Array): Promise<Uint8Array> {
  const bytes = await withoutEncryption(current, record.password);
  return bytes === current ? withoutRevisions(record, current) : bytes;
}

/** `sign` appends the signature to the bytes it gets. True when the document is signed, nothing when it failed. */
export function signDocument(id: string, sign: (bytes: Uint8Array) => Promise<Uint8Array>): Promise<true | undefined> {
  return runDocumentTask(id, 'Signieren', async (record, { signal }) => {
    const current = await currentBytes(record);
    // Taking the protection off a signed file would break its signatures: `sign` says that.
    const isLockedForGood = isSigned(current) && (await isEncrypted(current));
    if (record.protection && !isLockedForGood) {
      throw new Error(
        'Für dieses Dokument ist ein Kennwortschutz eingestellt; er würde die Signatur beim Speichern ungültig machen. Entferne ihn unter „Schützen“ und signiere dann.',
      );
    }
    const bytes = isSigned(current) ? current : await unsignedBytes(record, current);
    await replaceDocumentBytes(id, await sign(bytes), 'Signieren', current);
    signal.throwIfAborted();
    notify.ok('Signiert. Speichere das Dokument jetzt, bevor du weiter daran arbeitest.');
    return true as const;
  });
}
