/**
 * Programs book the invoice that they find in a document by its file's name. Of several put together, only the one that
 * the document is itself may have such a name.
 */

import type { PDFDocument } from '@cantoo/pdf-lib';
import {
  type EmbeddedFile,
  embeddedFileBytes,
  listEmbeddedFiles,
  renameFile,
} from '../../pdf/attachments/embedded-files.ts';
import { isInvoiceXml, isXmlName } from '../../pdf/attachments/invoice-xml.ts';
import { resolveDict } from '../../pdf/object-readers.ts';
import { pdfName } from '../../pdf/objects/dict-entries.ts';
import { INVOICE_ATTACHMENTS } from '../../workspace/files/open-notices.ts';

const isFound = ({ name }: EmbeddedFile) => INVOICE_ATTACHMENTS.test(name);

/** Also those that were numbered here, and those under the names that their sellers gave them. */
export const invoiceFiles = (doc: PDFDocument): EmbeddedFile[] =>
  listEmbeddedFiles(doc).filter(
    (file) =>
      isFound({ ...file, name: file.name.replace(/ \(\d+\)(?=\.xml$)/i, '') }) ||
      (isXmlName(file.name) && isInvoiceXml(embeddedFileBytes(doc, file))),
  );

/**
 * Called when all pages and files are in; `own` are the ids of the files that were there before. The invoices that came to others
 * are numbered. Gives the sentence that people should read then, else an empty one.
 */
export function numberInvoices(doc: PDFDocument, own: ReadonlySet<string> = new Set()): string {
  const invoices = invoiceFiles(doc);
  const added = invoices.filter(({ id }) => !own.has(id));
  if (added.length === 0 || invoices.length < 2 || !invoices.some(isFound)) return '';
  const taken = new Set(invoices.map(({ name }) => name));
  const keepsOwn = invoices.some((file) => own.has(file.id) && isFound(file));
  for (const file of added) {
    resolveDict(doc, file.spec)?.set(pdfName('AFRelationship'), pdfName('Supplement'));
    if (!isFound(file)) continue;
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
