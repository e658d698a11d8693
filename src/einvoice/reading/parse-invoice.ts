/** From the bytes or text of an XML file to an invoice record. Whether the invoice is complete and right is for the checks. */

import { type Invoice, InvoiceError } from '../invoice.ts';
import { readCii } from './read-cii.ts';
import { readUbl } from './read-ubl.ts';

const READERS: Record<string, (root: Element) => Invoice> = {
  CrossIndustryInvoice: readCii,
  Invoice: readUbl,
  CreditNote: readUbl,
};

const BYTE_ORDER_MARKS: [encoding: string, ...mark: number[]][] = [
  ['utf-8', 0xef, 0xbb, 0xbf],
  ['utf-16le', 0xff, 0xfe],
  ['utf-16be', 0xfe, 0xff],
];

function encodingOf(bytes: Uint8Array): string {
  const marked = BYTE_ORDER_MARKS.find(([, ...mark]) => mark.every((byte, index) => bytes[index] === byte));
  if (marked) return marked[0];
  const start = new TextDecoder('latin1').decode(bytes.subarray(0, 200));
  return /^<\?xml\s[^>]*?\sencoding\s*=\s*["']([\w.:-]+)["']/.exec(start)?.[1] ?? 'utf-8';
}

/** Text that was decoded no longer is what its declaration says. The line break stays, so that lines keep their number. */
export function withoutXmlDeclaration(text: string): string {
  return text.replace(/^<\?xml\s[^>]*>/, '');
}

/** By byte-order mark, else as declared, else UTF-8. */
export function decodeInvoiceXml(bytes: Uint8Array): string {
  let decoder = new TextDecoder();
  try {
    const declared = new TextDecoder(encodingOf(bytes));
    // Whoever could read the declaration byte by byte was not reading UTF-16.
    if (!declared.encoding.startsWith('utf-16') || bytes[0] >= 0xfe) decoder = declared;
  } catch {
    // No encoding of that name exists.
  }
  return withoutXmlDeclaration(decoder.decode(bytes));
}

export function parseInvoice(text: string): Invoice {
  // Entities may stand for endless text, and no invoice needs them.
  if (text.includes('<!ENTITY')) throw new InvoiceError('Die Datei ist kein gültiges XML.');
  const xml = new DOMParser().parseFromString(text, 'application/xml');
  const root = xml.documentElement;
  // A file that breaks off keeps its root and everything up to the break, with the report somewhere inside.
  if (!root || xml.getElementsByTagNameNS('*', 'parsererror').length > 0) {
    throw new InvoiceError('Die Datei ist kein gültiges XML.');
  }
  const read = Object.hasOwn(READERS, root.localName) ? READERS[root.localName] : undefined;
  if (!read) throw new InvoiceError('Das ist keine E-Rechnung nach EN 16931 (weder CII noch UBL).');
  return read(root);
}
