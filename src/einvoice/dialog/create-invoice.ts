/** Writes a finished invoice in its format and hands it over: a PDF as a new document, XML as a download. */

import { safeFileName } from '../../formats/file-names.ts';
import { listWithMore } from '../../formats/list-text.ts';
import { withoutXmlDeclaration } from '../../formats/xml.ts';
import { notify } from '../../ui/notify.ts';
import { downloadBytes } from '../../workspace/files/files.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import type { Invoice } from '../invoice.ts';
import { renderInvoice } from '../invoice-pdf.ts';
import { parseInvoice } from '../reading/parse-invoice.ts';
import { checkInvoiceRules } from '../rules/check-rules.ts';
import { checkInvoiceSchema } from '../schema/schema-check.ts';
import { writeCiiInvoice } from '../writing/write-cii.ts';
import { writeUblInvoice } from '../writing/write-ubl.ts';
import type { InvoiceFormat } from './invoice-form.ts';

/**
 * A name left empty or with nothing but hyphens and blanks, such as "- -", becomes "Rechnung".
 */
function invoiceFileName(number: string): string {
  const name = safeFileName(number);
  return /[^-\s]/.test(name) ? name : 'Rechnung';
}

/** Fails with what a receiver would refuse the invoice for. */
async function expectValid(xml: string): Promise<void> {
  // The schema check gets the whole XML, while the parser gets it without its declaration.
  const results = [await checkInvoiceSchema(xml), ...checkInvoiceRules(parseInvoice(withoutXmlDeclaration(xml)))];
  // Warnings and a missing result add nothing; only failed results that are no warnings stop the
  // invoice.
  const faults = results.flatMap((result) => (!result || result.ok || result.level === 'warning' ? [] : result.text));
  if (faults.length > 0) throw new Error(`Empfänger würden sie ablehnen: ${listWithMore(faults, 3)}.`);
}

/**
 * The check comes before any handing over, so a refused invoice rejects the promise and leaves
 * neither a download nor a new document.
 */
export async function createInvoice(invoice: Invoice, format: InvoiceFormat): Promise<void> {
  const name = invoiceFileName(invoice.number);
  // Only "xrechnung-ubl" is written as UBL; every other format, "zugferd" included, gets CII.
  const xml = format === 'xrechnung-ubl' ? writeUblInvoice(invoice) : writeCiiInvoice(invoice);
  await expectValid(xml);
  if (format !== 'zugferd') {
    await downloadBytes(`${name}.xml`, xml, 'application/xml');
    notify.ok(`${name}.xml wird heruntergeladen.`);
    return;
  }
  // The PDF carries the same XML that was checked, encoded as UTF-8 bytes.
  const pdf = await renderInvoice(invoice, new TextEncoder().encode(xml), 'factur-x.xml', { facturX: 'EN 16931' });
  // The PDF exists only in the program so far, so it opens as unsaved and the message asks the
  // person to save it.
  await openDocumentBytes(`${name}.pdf`, pdf, { dirty: true });
  notify.ok('Die E-Rechnung ist erstellt. Speichere sie als PDF.');
}
