/** How the open path gets a document out of an e-invoice that is a plain XML file. */

import type { InvoiceReader } from '../workspace/files/converters.ts';
import { InvoiceError } from './invoice.ts';
import { renderInvoice } from './invoice-pdf.ts';
import { decodeInvoiceXml, parseInvoice } from './reading/parse-invoice.ts';

export const invoiceReader: InvoiceReader = {
  toPdf: async (xml, name) => renderInvoice(parseInvoice(decodeInvoiceXml(xml)), xml, name),
  isInvoiceError: (error) => error instanceof InvoiceError,
};
