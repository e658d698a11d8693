/**
 * Which bytes a report is about. Once all is saved it is the file that the person has, so that its checksum can be
 * compared; protection and typed input make that file differ from the bytes in the program.
 */

import { modifyPdf } from '../../pdf/document.ts';
import { originalOf } from '../../pdf/encryption/original-file.ts';
import { isCertificateProtection } from '../../pdf/encryption/protection-record.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { hasByteRange } from '../../workspace/documents/file-marks.ts';
import { currentBytes } from '../../workspace/documents/install-bytes.ts';
import { hasUnsavedInput } from '../../workspace/documents/pending-input.ts';

export interface CheckedBytes {
  bytes: Uint8Array;
  password?: string;
  /** For a file that only a certificate opens: `bytes` are then its readable form. */
  file?: Uint8Array;
}

export async function checkedBytes(record: OpenDocument): Promise<CheckedBytes> {
  const { storedFile, dirty, password, protection } = record;
  const bytes = await currentBytes(record);
  if (!storedFile || dirty || hasUnsavedInput(record)) return { bytes, password };
  if (!isCertificateProtection(protection)) return { bytes: storedFile, password: protection?.userPassword };
  // Encrypting has written the file anew, which no signature survives.
  const isRewritten = hasByteRange(bytes) && originalOf(bytes)?.file !== storedFile;
  return {
    bytes: isRewritten ? await modifyPdf(bytes, () => {}, password) : bytes,
    password,
    file: storedFile,
  };
}
