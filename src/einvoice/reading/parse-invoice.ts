/** From the bytes or text of an XML file to an invoice record. Whether the invoice is complete and right is for the checks. */

import { declaredXmlEncoding, decodeXmlFile } from '../../formats/text-decoding.ts';
import { parseXml, withoutXmlDeclaration } from '../../formats/xml.ts';
import { isOutdatedInvoice } from '../../workspace/files/open-notices.ts';
import { type Invoice, InvoiceError, OutdatedInvoiceError } from '../invoice.ts';
import { readInvoiceTerms } from './other-terms.ts';
import { readCii } from './read-cii.ts';
import { readUbl } from './read-ubl.ts';
import { findFaults } from './xml-faults.ts';

const READERS: Record<string, (root: Element) => Invoice> = {
  CrossIndustryInvoice: readCii,
  Invoice: readUbl,
  CreditNote: readUbl,
};

export function decodeInvoiceXml(bytes: Uint8Array): string {
  return withoutXmlDeclaration(decodeXmlFile(bytes));
}

/** Without a word about it, XML is UTF-8. Strict programs refuse a file whose umlauts are written otherwise. */
export function isWrittenAsDeclared(bytes: Uint8Array): boolean {
  const isMarkedUtf16 = bytes[0] >= 0xfe;
  if (isMarkedUtf16 || !/^utf-8$/i.test(declaredXmlEncoding(bytes) ?? 'utf-8')) return true;
  try {
    new TextDecoder('utf-8', { fatal: true }).decode(bytes);
    return true;
  } catch {
    return false;
  }
}

function readInvoice(text: string): Invoice {
  const root = parseXml(text);
  if (!root) throw new InvoiceError('Die Datei ist kein gültiges XML.');
  if (isOutdatedInvoice(root))
    throw new OutdatedInvoiceError('Die Rechnung hat das ältere Format ZUGFeRD 1.0. Es wird nicht gelesen.');
  const read = Object.hasOwn(READERS, root.localName) ? READERS[root.localName] : undefined;
  if (!read) throw new InvoiceError('Das ist keine E-Rechnung nach EN 16931 (weder CII noch UBL).');
  const record = read(root);
  const invoice: Invoice = { ...record, more: readInvoiceTerms(root, record) };
  const faults = findFaults(root, invoice);
  return faults.length > 0 ? { ...invoice, faults } : invoice;
}

/** An XML file that is opened is read for its pages and at once again for its view, which takes seconds for a long one. */
let lastRead: { text: string; invoice: Invoice } | undefined;

export function parseInvoice(text: string): Invoice {
  const known = lastRead?.text === text ? lastRead.invoice : undefined;
  const invoice = known ?? readInvoice(text);
  // Attached documents make some large, and hardly anybody reads one a third time.
  lastRead = known ? undefined : { text, invoice };
  return invoice;
}
