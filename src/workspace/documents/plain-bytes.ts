/** Takes off a file what doesn't belong to its present state: its own encryption, and earlier revisions. */

import { decodeLatin1 } from '../../formats/bytes.ts';
import { PdfError } from '../../pdf/pdf-error.ts';
import type { OpenDocument } from './document-store.ts';
import { findKey, hasByteRange, lookForSignatures } from './file-marks.ts';

const objectLibrary = () => import('../../pdf/document.ts');

/** Most files lack the key, which spares them the full reading. */
export async function isEncrypted(bytes: Uint8Array): Promise<boolean> {
  return (await findKey(bytes, '/Encrypt')) && (await (await objectLibrary()).isEncryptedPdf(bytes));
}

export async function withoutEncryption(bytes: Uint8Array, password?: string): Promise<Uint8Array> {
  return (await isEncrypted(bytes)) ? (await objectLibrary()).modifyPdf(bytes, () => {}, password) : bytes;
}

/** Where the last revision says that it ends. */
const END_MARK = '%%EOF';
const END_LENGTH = 1024;

/**
 * What is typed or drawn on pages is appended, and what it replaces or deletes stays in the bytes before it. Signatures
 * need these; of any other changed document only the present state may go out. One that can't be written anew stays as
 * it is, and so does a file that was only opened. `bytes` are the record's own or hold its input, without encryption.
 */
export async function withoutRevisions(record: OpenDocument, bytes: Uint8Array): Promise<Uint8Array> {
  const isAsOpened = bytes === record.bytes && !record.dirty && !record.storedFile;
  const start = Math.max(0, bytes.length - END_LENGTH);
  const end = start + Math.max(0, decodeLatin1(bytes.subarray(start)).lastIndexOf(END_MARK));
  if (isAsOpened) return bytes;
  await lookForSignatures(bytes);
  if (hasByteRange(bytes) || !(await findKey(bytes.subarray(0, end), END_MARK))) return bytes;
  try {
    const [{ modifyPdf }, { pruneUnreachableObjects }, { forgetAppFontLetters }] = await Promise.all([
      objectLibrary(),
      import('../../pdf/prune.ts'),
      import('../../pdf/fonts/subsets/app-font-letters.ts'),
    ]);
    return await modifyPdf(bytes, (doc) => {
      // What an emptied field showed still names its letters.
      pruneUnreachableObjects(doc);
      forgetAppFontLetters(doc);
    });
  } catch (error) {
    if (error instanceof PdfError) return bytes;
    throw error;
  }
}
