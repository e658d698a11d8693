/** The entries of the XMP packet that say which attachment is the document's invoice. They make it an e-invoice. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { readXmpPacket, writeXmpPacket, type XmpPacket, xmpField } from './xmp-packet.ts';

export const INVOICE_NAMESPACES = /^urn:(factur-x|zugferd|ferd):/;

function invoiceEntries({ properties, schemas }: XmpPacket): XmpPacket {
  return {
    properties: properties.filter(({ namespace }) => INVOICE_NAMESPACES.test(namespace)),
    schemas: schemas.filter((schema) =>
      INVOICE_NAMESPACES.test(xmpField(schema, 'pdfaSchema:namespaceURI')?.text.trim() ?? ''),
    ),
  };
}

/** The first document whose pages come into `target` makes it its invoice; with a second invoice it is none of both. */
export function copyInvoiceEntries(source: PDFDocument, target: PDFDocument, isFirst: boolean): void {
  const copied = invoiceEntries(readXmpPacket(source));
  if (copied.properties.length === 0) return;
  const packet = readXmpPacket(target);
  const present = invoiceEntries(packet);
  const [properties, schemas] = (['properties', 'schemas'] as const).map((key) => [
    ...packet[key].filter((entry) => !present[key].includes(entry)),
    ...(isFirst ? copied[key] : []),
  ]);
  writeXmpPacket(target, { properties, schemas });
}
