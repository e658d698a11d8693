/** The entries of the XMP packet that say which attachment is the document's invoice. They make it an e-invoice. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { readXmpPacket, writeXmpPacket, type XmpPacket, xmpField } from './xmp-packet.ts';
import { XMP_NAMESPACES } from './xmp-tree.ts';

export const INVOICE_NAMESPACES = /^urn:(factur-x|zugferd|ferd):/;

/** The packet's entries in those namespaces, with their descriptions. */
function entriesIn({ properties, schemas }: XmpPacket, isWanted: (namespace: string) => boolean): XmpPacket {
  return {
    properties: properties.filter(({ namespace }) => isWanted(namespace)),
    schemas: schemas.filter((schema) => isWanted(xmpField(schema, 'pdfaSchema:namespaceURI')?.text.trim() ?? '')),
  };
}

const isInvoice = (namespace: string) => INVOICE_NAMESPACES.test(namespace);
const invoiceEntries = (packet: XmpPacket) => entriesIn(packet, isInvoice);

export const namesInvoice = (doc: PDFDocument) => invoiceEntries(readXmpPacket(doc)).properties.length > 0;

/** What describes the file and nobody who worked on it: that it is an e-invoice, and that it follows PDF/A. */
export function fileMarks(doc: PDFDocument): XmpPacket {
  return entriesIn(readXmpPacket(doc), (namespace) => isInvoice(namespace) || namespace === XMP_NAMESPACES.pdfaid);
}

/** For a document that loses its invoice. */
export function dropInvoiceEntries(doc: PDFDocument): void {
  const packet = readXmpPacket(doc);
  if (packet.properties.some(({ namespace }) => isInvoice(namespace)))
    writeXmpPacket(
      doc,
      entriesIn(packet, (namespace) => !isInvoice(namespace)),
    );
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
