/** Whether an open document has the data of an invoice among its attachments, under whatever name. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { isInvoiceXml, isXmlName } from '../../pdf/attachments/invoice-xml.ts';
import { INVOICE_ATTACHMENTS, listAttachments } from '../files/open-notices.ts';

export async function carriesInvoice(proxy: PDFDocumentProxy): Promise<boolean> {
  const files = (await listAttachments(proxy)).filter(([, { filename }]) => isXmlName(filename));
  if (files.some(([, { filename }]) => INVOICE_ATTACHMENTS.test(filename))) return true;
  for (const [id, { content }] of files)
    if (isInvoiceXml(content ?? (await proxy.getAttachmentContent(id).catch(() => null)))) return true;
  return false;
}
