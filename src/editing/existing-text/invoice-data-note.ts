/** Said when text changes on the pages of an e-invoice: receivers book its data, which a change of the text leaves alone. */

import { notify } from '../../ui/notify.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { showingInvoice } from '../../workspace/files/open-notices.ts';
import { carriesInvoice } from '../../workspace/tools/carries-invoice.ts';

/** Documents of which it has been said. */
const told = new Set<string>();

export async function noteInvoiceData(documentId: string): Promise<void> {
  const record = getDocument(documentId);
  if (!record || told.has(documentId)) return;
  const isInvoice = await carriesInvoice(record.proxy);
  if (told.has(documentId) || !isInvoice) return;
  told.add(documentId);
  notify.info(
    'Geändert ist nur der Text auf der Seite. Die Daten der E-Rechnung bleiben, wie sie waren.',
    showingInvoice(documentId),
  );
}
