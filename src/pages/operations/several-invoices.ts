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
import { conformanceLevel, countInvoicesIn, isInvoiceXml, isXmlName } from '../../pdf/attachments/invoice-xml.ts';
import { declareInvoice, dropInvoiceEntries } from '../../pdf/metadata/invoice-entries.ts';
import { resolveDict } from '../../pdf/object-readers.ts';
import { entryAt, hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText, pdfText } from '../../pdf/pdf-strings.ts';
import { INVOICE_ATTACHMENTS } from '../../workspace/files/open-notices.ts';
import { fileOrigins } from './file-origins.ts';

/** Programs find an invoice by such a name. */
const isFound = ({ name }: Pick<EmbeddedFile, 'name'>) => INVOICE_ATTACHMENTS.test(name);

/** Files of one name are numbered when they come together. */
const plainName = ({ name }: EmbeddedFile) => name.replace(/ \(\d+\)(?=\.xml$)/i, '');

/** Also those that were numbered here, and those under the names that their sellers gave them. */
export const invoiceFiles = (
  doc: PDFDocument,
  files: readonly EmbeddedFile[] = listEmbeddedFiles(doc),
): EmbeddedFile[] =>
  files.filter(
    (file) =>
      isFound({ name: plainName(file) }) || (isXmlName(file.name) && isInvoiceXml(embeddedFileBytes(doc, file))),
  );

export const isEInvoice = (doc: PDFDocument): boolean => listEmbeddedFiles(doc).some(isFound);

/** Invoices, not files. */
export function countInvoices(doc: PDFDocument, files: readonly EmbeddedFile[] = invoiceFiles(doc)): number {
  return countInvoicesIn(files.map((file) => embeddedFileBytes(doc, file) ?? new Uint8Array()));
}

/** What the file of an invoice was called before it came to others. */
const EARLIER_NAME = pdfName('PVName');

/** Programs no longer find them by their names. */
function makePlain(doc: PDFDocument, files: readonly EmbeddedFile[], firstNumber = 1): void {
  const taken = new Set(listEmbeddedFiles(doc).map(({ name }) => name));
  for (const file of files) {
    const spec = resolveDict(doc, file.spec);
    const earlierName = plainName(file);
    // Otherwise it has lost pages before, and was none any more.
    const wasInvoice = isFound({ name: earlierName }) && !hasName(spec, 'AFRelationship', 'Supplement');
    if (wasInvoice) spec?.set(EARLIER_NAME, pdfText(earlierName));
    spec?.set(pdfName('AFRelationship'), pdfName('Supplement'));
    if (!isFound(file)) continue;
    let numbered = file.name;
    for (let number = firstNumber; taken.has(numbered); number++)
      numbered = file.name.replace(/\.xml$/i, ` (${number})$&`);
    taken.add(numbered);
    renameFile(doc, file, numbered);
  }
}

/** For those among the files that came with some of their pages only, which needn't be the invoice's. */
export function endInvoices(doc: PDFDocument, files: readonly EmbeddedFile[]): void {
  const ended = invoiceFiles(doc, files);
  if (ended.length === 0) return;
  makePlain(doc, ended);
  for (const { spec } of ended) resolveDict(doc, spec)?.delete(EARLIER_NAME);
}

/** Before pages are deleted, with `isParted` those that show the document's invoice: it would be booked without them. */
export function endDeletedInvoices(doc: PDFDocument, leaving: readonly number[], isParted = false): void {
  const isGone = (pages: readonly number[] | undefined) => pages?.every((index) => leaving.includes(index));
  const ended = fileOrigins(doc).filter(({ file, pages }) => isGone(pages) || (isParted && isFound(file)));
  const wasInvoice = isEInvoice(doc);
  endInvoices(
    doc,
    ended.map(({ file }) => file),
  );
  if (wasInvoice && !isEInvoice(doc)) dropInvoiceEntries(doc);
}

/** For a new document that holds an invoice from among several, with all its pages and no other one: it is that again. */
export function restoreInvoice(doc: PDFDocument): void {
  const invoices = invoiceFiles(doc);
  const earlierName = ({ spec }: EmbeddedFile) => decodePdfText(entryAt(resolveDict(doc, spec), 'PVName'));
  const numbered = invoices.find(earlierName);
  if (!numbered || invoices.some(isFound) || countInvoices(doc, invoices) !== 1) return;
  const name = earlierName(numbered);
  const spec = resolveDict(doc, numbered.spec);
  spec?.delete(EARLIER_NAME);
  spec?.set(pdfName('AFRelationship'), pdfName('Alternative'));
  renameFile(doc, numbered, name);
  declareInvoice(doc, name, conformanceLevel(embeddedFileBytes(doc, numbered) ?? new Uint8Array()));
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
