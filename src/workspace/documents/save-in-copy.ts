/**
 * For files that the rendering engine shows but can't save, such as forms with all of their XFA in one stream: what was
 * entered is saved into a copy whose parts lie as the engine needs them.
 */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { withXfaPackets } from '../../pdf/xfa/xfa-packets.ts';
import type { OpenDocument } from './document-store.ts';
import { hasByteRange } from './file-marks.ts';
import { rewrite } from './write-change.ts';

type File = Pick<OpenDocument, 'bytes' | 'password'>;

async function savableCopy({ bytes, password }: File): Promise<Uint8Array> {
  const apart = await withXfaPackets(bytes, password);
  // Written anew, a signed file would lose its signatures.
  if (apart !== bytes || hasByteRange(bytes)) return apart;
  return (await rewrite({ bytes, change: () => {}, password, isPureXfa: false })).bytes;
}

/** `save` writes into a document and its bytes what was entered into the original. */
export async function saveInCopy(
  file: File,
  save: (proxy: PDFDocumentProxy, bytes: Uint8Array) => Promise<Uint8Array>,
): Promise<Uint8Array> {
  const copy = await savableCopy(file);
  const proxy = await openRenderDocument(copy, { password: file.password });
  try {
    return await save(proxy, copy);
  } finally {
    void proxy.loadingTask.destroy();
  }
}
