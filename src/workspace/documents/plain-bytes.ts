/** Takes a file's own encryption off, where there is any. */

import { findKey } from './file-marks.ts';

const objectLibrary = () => import('../../pdf/document.ts');

/** Most files lack the key, which spares them the full reading. */
export async function isEncrypted(bytes: Uint8Array): Promise<boolean> {
  return (await findKey(bytes, '/Encrypt')) && (await (await objectLibrary()).isEncryptedPdf(bytes));
}

export async function withoutEncryption(bytes: Uint8Array, password?: string): Promise<Uint8Array> {
  return (await isEncrypted(bytes)) ? (await objectLibrary()).modifyPdf(bytes, () => {}, password) : bytes;
}
