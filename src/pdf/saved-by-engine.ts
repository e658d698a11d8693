/** A document as the engine saves it, with what was entered into its fields or drawn on its pages. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { appendBytes } from '../formats/append-bytes.ts';

/** What the engine has read in place of a damaged file: the changes that it saves fit only behind these bytes. */
export const mendedBytes = new WeakMap<PDFDocumentProxy, Uint8Array>();

/**
 * `bytes` are what the document was opened from. The engine's worker is patched to give only what it appends to them; of
 * an XFA form, which it may have opened from others, it gives the whole file.
 */
export async function savedByEngine(proxy: PDFDocumentProxy, bytes: Uint8Array): Promise<Uint8Array> {
  const saved = (await proxy.saveDocument()) as Uint8Array | { appended: Uint8Array };
  return saved instanceof Uint8Array ? saved : appendBytes(mendedBytes.get(proxy) ?? bytes, saved.appended);
}
