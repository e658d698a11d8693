/** Whether an attached file holds the data of an invoice. Many keep the name that the seller gave them, such as "RE-2026-0391.xml". */

import { decodeLatin1 } from '../../formats/bytes.ts';

/** Where a file's first element stands, in bytes: comments may go before it. */
const START = 4096;

export const isXmlName = (name: string): boolean => /\.xml$/i.test(name);

export function isInvoiceXml(bytes: Uint8Array | null | undefined): boolean {
  if (!bytes) return false;
  // In UTF-16 every second byte is empty.
  const start = decodeLatin1(bytes.subarray(0, START)).replaceAll('\0', '');
  const root = /<(?:[\w.-]+:)?([a-z]\w*)[\s>]/i.exec(start.replace(/<!--.*?-->/gs, ''))?.[1] ?? '';
  return ['CrossIndustryInvoice', 'Invoice', 'CreditNote'].includes(root);
}
