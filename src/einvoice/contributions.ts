/** What the program gains by e-invoices. */

import type { Contributions } from '../workspace/tools/contributions.ts';

/**
 * Offers a view, a dialog and a converter under the key `invoice`; each function imports its
 * module only when called.
 */
export const einvoice: Contributions = {
  mainViews: { invoice: async () => (await import('./invoice-view.tsx')).InvoiceView },
  dialogs: { invoice: async () => (await import('./dialog/invoice-dialog.tsx')).InvoiceDialog },
  converters: { invoice: async () => (await import('./invoice-reader.ts')).invoiceReader },
};
