/** Writes a finished invoice in its format and hands it over: a PDF as a new document, XML as a download. */

import { safeFileName } from '../../formats/file-names.ts';
import { notify } from '../../ui/notify.ts';
import { downloadBytes } from '../../workspace/files/files.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import type { Invoice } from '../invoice.ts';
import { renderInvoice } from '../invoice-pdf.ts';
import { writeCiiInvoice } from '../writing/write-cii.ts';
import { writeUblInvoice } from '../writing/write-ubl.ts';
import type { InvoiceFormat } from './invoice-form.ts';

function invoiceFileName(number: string): string {
  const name = safeFileName(number);
  return /[^-\s]/.test(name) ? name : 'Rechnung';
}

export async function createInvoice(invoice: Invoice, format: InvoiceFormat): Promise<void> {
  const name = invoiceFileName(invoice.number);
  const xml = format === 'xrechnung-ubl' ? writeUblInvoice(invoice) : writeCiiInvoice(invoice);
  if (format !== 'zugferd') {
    downloadBytes(`${name}.xml`, xml, 'application/xml');
    notify.ok(`${name}.xml wird heruntergeladen.`);
    return;
  }
  const pdf = await renderInvoice(invoice, new TextEncoder().encode(xml), 'factur-x.xml', { facturX: 'EN 16931' });
  await openDocumentBytes(`${name}.pdf`, pdf, { dirty: true });
  notify.ok('Die E-Rechnung ist erstellt. Speichere sie als PDF.');
}
