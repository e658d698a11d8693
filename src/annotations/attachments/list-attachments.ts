/** The attached files as the rendering engine lists them. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { plainFileName } from '../../formats/file-names.ts';

export interface Attachment {
  /** Tells two files of one name apart. */
  id: string;
  /** Without folders. */
  filename: string;
  description?: string;
}

export async function listAttachments(proxy: PDFDocumentProxy): Promise<Attachment[]> {
  const attachments = (await proxy.getAttachments()) ?? [];
  return [...attachments].map(([id, { filename, description }]) => ({
    id,
    filename: plainFileName(filename),
    description,
  }));
}

export async function attachmentBytes(proxy: PDFDocumentProxy, id: string): Promise<Uint8Array> {
  const bytes = await proxy.getAttachmentContent(id);
  if (!bytes) throw new Error('Das Dokument nennt die Datei nur, es enthält sie nicht.');
  return bytes;
}
