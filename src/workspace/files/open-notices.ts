/** After a document has opened: what else is in the file. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { plainFileName } from '../../formats/file-names.ts';
import { notify } from '../../ui/notify.ts';
import { documentStore, showPanel } from '../documents/document-store.ts';

/** The names under which PDFs carry their e-invoice. */
export const INVOICE_ATTACHMENTS = /^(factur-x|zugferd-invoice|xrechnung|zugferd_invoice)\.xml$/i;

/** A document that can't be asked has none. */
export async function attachmentNames(proxy: PDFDocumentProxy): Promise<string[]> {
  const attachments: Map<string, { filename: string }> | null = await proxy.getAttachments().catch(() => null);
  return [...(attachments?.values() ?? [])].map(({ filename }) => plainFileName(filename));
}

export async function announceEmbeddedInvoice(id: string, proxy: PDFDocumentProxy): Promise<void> {
  if (!(await attachmentNames(proxy)).some((name) => INVOICE_ATTACHMENTS.test(name))) return;
  notify.info('Dieses PDF enthält eine E-Rechnung.', {
    label: 'Rechnung anzeigen',
    run: () => documentStore.getState().patch(id, { tool: 'invoice' }),
  });
}

export async function showRequestedAttachments(id: string, proxy: PDFDocumentProxy): Promise<void> {
  if ((await proxy.getPageMode().catch(() => null)) !== 'UseAttachments') return;
  const { length } = await attachmentNames(proxy);
  if (length === 0) return;
  showPanel(id, 'attachments');
  const files = length === 1 ? 'Eine Datei ist' : `${length} Dateien sind`;
  notify.info(`${files} in diesem PDF enthalten. Du findest sie links unter „Anlagen“.`);
}
