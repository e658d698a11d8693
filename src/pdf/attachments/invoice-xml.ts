/**
 * Whether an attached file holds the data of an invoice, and of which. Many keep the name that the seller gave them, such as
 * "RE-2026-0391.xml".
 */

import { decodeLatin1 } from '../../formats/bytes.ts';
import { decodeXmlFile } from '../../formats/text-decoding.ts';

/** Where a file's first element stands, in bytes: whole licences go before it as comments. */
const START = 65_536;

export const isXmlName = (name: string): boolean => /\.xml$/i.test(name);

export function isInvoiceXml(bytes: Uint8Array | null | undefined): boolean {
  if (!bytes) return false;
  // In UTF-16 every second byte is empty.
  const start = decodeLatin1(bytes.subarray(0, START)).replaceAll('\0', '');
  const root = /<(?:[\w.-]+:)?([a-z]\w*)[\s>]/i.exec(start.replace(/<!--.*?-->/gs, ''))?.[1] ?? '';
  return ['CrossIndustryInvoice', 'Invoice', 'CreditNote'].includes(root);
}

/** The text of the last element named, each of them the next of its name after the one before. */
function textAfter(xml: string, ...names: string[]): string {
  let rest = xml;
  for (const name of names) {
    const at = rest.search(new RegExp(`<(?:[\\w.-]+:)?${name}[\\s>]`));
    if (at < 0) return '';
    rest = rest.slice(at + 1);
  }
  return /^[^>]*>([^<]*)/.exec(rest)?.[1].trim() ?? '';
}

/** By number, date, seller and total: in CII and in UBL. */
const MARKS = [
  [
    ['(?:Header)?ExchangedDocument', 'ID'],
    ['IssueDateTime', 'DateTimeString'],
    ['SellerTradeParty', 'Name'],
    ['SpecifiedTradeSettlement(?:Header)?MonetarySummation', 'GrandTotalAmount'],
  ],
  [['ID'], ['IssueDate'], ['AccountingSupplierParty', 'RegistrationName'], ['TaxInclusiveAmount']],
];

/** The same for files that hold the same invoice, in whichever format. */
function invoiceKey(bytes: Uint8Array): string {
  const xml = decodeXmlFile(bytes).replace(/<!--.*?-->|<(\w+:)?UBLExtensions.*?<\/(\w+:)?UBLExtensions>/gs, '');
  for (const marks of MARKS) {
    const [number, date, seller, total] = marks.map((names) => textAfter(xml, ...names));
    if (number && date && seller && total) return [number, date.replace(/\D/g, ''), seller, Number(total)].join('\n');
  }
  return xml;
}

const LEVELS: [profile: RegExp, level: string][] = [
  [/:minimum$/i, 'MINIMUM'],
  [/:basicwl$/i, 'BASIC WL'],
  [/:basic$/i, 'BASIC'],
  [/:extended$/i, 'EXTENDED'],
  [/xrechnung/i, 'XRECHNUNG'],
];

/** As the description of a PDF names the profile that its invoice follows. */
export function conformanceLevel(bytes: Uint8Array): string {
  const xml = decodeXmlFile(bytes);
  const profile =
    textAfter(xml, 'GuidelineSpecifiedDocumentContextParameter', 'ID') || textAfter(xml, 'CustomizationID');
  return LEVELS.find(([pattern]) => pattern.test(profile))?.[1] ?? 'EN 16931';
}

/** Some sellers attach an invoice twice: under the name by which programs find it, and under its number. */
export const countInvoicesIn = (files: readonly Uint8Array[]): number => new Set(files.map(invoiceKey)).size;
