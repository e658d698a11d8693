/** Signs an open document. How a signature is made is handed in. */

import { notify } from '../../ui/notify.ts';
import { runDocumentTask } from './document-task.ts';
import { currentBytes, replaceDocumentBytes } from './edit-document.ts';
import { isSigned } from './file-marks.ts';
import { withoutEncryption } from './plain-bytes.ts';

/** `sign` appends the signature to the bytes it gets. True when the document is signed, nothing when it failed. */
export function signDocument(id: string, sign: (bytes: Uint8Array) => Promise<Uint8Array>): Promise<true | undefined> {
  return runDocumentTask(id, 'Signieren', async (record, { signal }) => {
    if (record.protection) {
      throw new Error(
        'Für dieses Dokument ist ein Kennwortschutz eingestellt; er würde die Signatur beim Speichern ungültig machen. Entferne ihn unter „Schützen“ und signiere dann.',
      );
    }
    const current = await currentBytes(record);
    // A file that only restricts its use would be written without that anyway; where signatures exist, it stays.
    const bytes = isSigned(current) ? current : await withoutEncryption(current, record.password);
    await replaceDocumentBytes(id, await sign(bytes), 'Signieren', current);
    signal.throwIfAborted();
    notify.ok('Signiert. Speichere das Dokument jetzt, bevor du weiter daran arbeitest.');
    return true as const;
  });
}
