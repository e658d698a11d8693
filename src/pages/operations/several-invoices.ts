/**
 * Programs book the invoice that they find in a document by its file's name. Of several put together, only the one that
 * the document is itself may have such a name.
 */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { listEmbeddedFiles, renameFile } from '../../pdf/attachments/embedded-files.ts';
import { resolveDict } from '../../pdf/object-readers.ts';
import { pdfName } from '../../pdf/objects/dict-entries.ts';
import { INVOICE_ATTACHMENTS } from '../../workspace/files/open-notices.ts';

/** Also one that was numbered here. */
export const isInvoice = (name: string) => INVOICE_ATTACHMENTS.test(name.replace(/ \(\d+\)(?=\.xml$)/i, ''));

/**
 * Called when all pages and files are in; `own` are the ids of the files that were there before. The invoices that came to others
 * are numbered. Gives the sentence that people should read then, else an empty one.
 */
export function numberInvoices(doc: PDFDocument, own: ReadonlySet<string> = new Set()): string {
  const invoices = listEmbeddedFiles(doc).filter(({ name }) => isInvoice(name));
  const added = invoices.filter(({ id }) => !own.has(id));
  if (added.length === 0 || invoices.length < 2) return '';
  const taken = new Set(invoices.map(({ name }) => name));
  const keepsOwn = added.length < invoices.length;
  for (const file of added) {
    resolveDict(doc, file.spec)?.set(pdfName('AFRelationship'), pdfName('Supplement'));
    if (!INVOICE_ATTACHMENTS.test(file.name)) continue;
    let numbered = file.name;
    for (let number = keepsOwn ? 2 : 1; taken.has(numbered); number++)
      numbered = file.name.replace(/\.xml$/i, ` (${number})$&`);
    taken.add(numbered);
    renameFile(doc, file, numbered);
  }
  return keepsOwn
    ? 'Als E-Rechnung gilt weiter nur die bisherige.'
    : 'Das PDF gilt nicht als E-Rechnung, weil es mehrere enthält.';
}
