/**
 * The invoice that is being written. Phones end a page while another app is in front, and nobody types all of it twice.
 * It lies in the tab's own storage: that comes back with the tab, other tabs don't see it, and it goes when the tab closes.
 */

import { settingsStore } from '../../workspace/settings/settings.ts';
import type { InvoiceForm } from './invoice-form.ts';

const KEY = 'parvela.invoice.open';

export function keptInvoice(): InvoiceForm | undefined {
  try {
    return JSON.parse(sessionStorage.getItem(KEY) ?? 'null') ?? undefined;
  } catch {
    return undefined;
  }
}

/** Undefined once it is made, or thrown away. */
export function keepInvoice(form: InvoiceForm | undefined): void {
  try {
    if (form && settingsStore.getState().keepLocal) sessionStorage.setItem(KEY, JSON.stringify(form));
    else sessionStorage.removeItem(KEY);
  } catch {
    // Storage may be switched off; the browser then still asks before it leaves the page.
  }
}
