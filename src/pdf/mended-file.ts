/** For files that the rendering engine can't open: the same document with a sound structure, as far as it is there. */

import { loadPdf, savePdf, wasEncrypted } from './document.ts';

/** Undefined when there is nothing to show. An encrypted file stays as it is, or it would look unprotected. */
export async function mendedFile(bytes: Uint8Array): Promise<Uint8Array | undefined> {
  const doc = await loadPdf(bytes);
  return wasEncrypted(doc) || doc.getPageCount() === 0 ? undefined : savePdf(doc);
}
