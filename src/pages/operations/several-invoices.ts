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
import { countInvoicesIn, isInvoiceXml, isXmlName } from '../../pdf/attachments/invoice-xml.ts';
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

/** Programs find an invoice in it by its name. */
export const isEInvoice = (doc: PDFDocument): boolean => listEmbeddedFiles(doc).some(isFound);

/** Invoices, not files. */
export function countInvoices(doc: PDFDocument): number {
  return countInvoicesIn(invoiceFiles(doc).map((file) => embeddedFileBytes(doc, file) ?? new Uint8Array()));
}

/** Programs no longer find them by their names. */
function makePlain(doc: PDFDocument, files: readonly EmbeddedFile[], firstNumber = 1): void {
  const taken = new Set(listEmbeddedFiles(doc).map(({ name }) => name));
  for (const file of files) {
    resolveDict(doc, file.spec)?.set(pdfName('AFRelationship'), pdfName('Supplement'));
    if (!isFound(file)) continue;
    let numbered = file.name;
    for (let number = firstNumber; taken.has(numbered); number++)
      numbered = file.name.replace(/\.xml$/i, ` (${number})$&`);
    taken.add(numbered);
    renameFile(doc, file, numbered);
  }
}

/** For those that came with some of their pages only, which needn't be the invoice's. `own` are the ids of the others. */
export function endInvoices(doc: PDFDocument, own: ReadonlySet<string>): void {
  makePlain(
    doc,
    invoiceFiles(doc).filter(({ id }) => !own.has(id)),
  );
}

/**
 * Called when all pages and files are in; `own` are the ids of the files that were there before. The invoices that came to others
 * are numbered. Gives the sentence that people should read then, else an empty one.
 */
export function numberInvoices(doc: PDFDocument, own: ReadonlySet<string> = new Set()): string {
  const invoices = invoiceFiles(doc);
  const added = invoices.filter(({ id }) => !own.has(id));
  if (added.length === 0 || invoices.length < 2 || !invoices.some(isFound)) return '';
  const ownFound = invoices.find((file) => own.has(file.id) && isFound(file));
  if (countInvoices(doc) === 1) {
    const kept = ownFound ?? invoices.find(isFound);
    makePlain(
      doc,
      added.filter((file) => file !== kept && isFound(file)),
      2,
    );
    return '';
  }
  makePlain(doc, added, ownFound ? 2 : 1);
  return ownFound
    ? 'Als E-Rechnung gilt weiter nur die bisherige.'
    : 'Das PDF gilt nicht als E-Rechnung, weil es mehrere enthält.';
}
