/** Whether an open document has the data of invoices among its attachments, under whatever names. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { countInvoicesIn, isInvoiceXml, isXmlName } from '../../pdf/attachments/invoice-xml.ts';
import { INVOICE_ATTACHMENTS, listAttachments } from '../files/open-notices.ts';

/** Invoices, not files. */
async function countInvoices(proxy: PDFDocumentProxy): Promise<number> {
  const files = (await listAttachments(proxy)).filter(([, { filename }]) => isXmlName(filename));
  const found = await Promise.all(
    files.map(async ([id, { filename, content }]) => {
      const xml = content ?? (await proxy.getAttachmentContent(id).catch(() => null));
      return INVOICE_ATTACHMENTS.test(filename) || isInvoiceXml(xml) ? [xml ?? new Uint8Array()] : [];
    }),
  );
  return countInvoicesIn(found.flat());
}

export const carriesInvoice = async (proxy: PDFDocumentProxy) => (await countInvoices(proxy)) > 0;
