/** The entries of the XMP packet that say which attachment is the document's invoice. They make it an e-invoice. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { declareXmpProperty, readXmpPacket, writeXmpPacket, type XmpPacket, xmpField } from './xmp-packet.ts';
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

/** What describes the file and nobody who worked on it: that it is an e-invoice, and that it follows PDF/A and PDF/UA. */
export function fileMarks(doc: PDFDocument): XmpPacket {
  const { pdfaid, pdfuaid } = XMP_NAMESPACES;
  return entriesIn(readXmpPacket(doc), (namespace) => isInvoice(namespace) || [pdfaid, pdfuaid].includes(namespace));
}

const FACTUR_X = { namespace: 'urn:factur-x:pdfa:CrossIndustryDocument:invoice:1p0#', prefix: 'fx' };

/** Says that the file attached under this name is the document as an invoice. */
export function declareInvoice(doc: PDFDocument, fileName: string, level: string): void {
  const packet = readXmpPacket(doc);
  const properties = [
    ['DocumentFileName', fileName, 'The name of the embedded XML document'],
    ['DocumentType', 'INVOICE', 'The type of the hybrid document in capital letters, e.g. INVOICE or ORDER'],
    ['Version', '1.0', 'The actual version of the standard applying to the embedded XML document'],
    ['ConformanceLevel', level, 'The conformance level of the embedded XML document'],
  ];
  for (const [name, text, description] of properties) {
    const property = { ...FACTUR_X, name, text, attributes: [], children: [] };
    packet.properties.push(property);
    declareXmpProperty(packet, property, {
      schema: 'Factur-X PDFA Extension Schema',
      valueType: 'Text',
      category: 'external',
      description,
    });
  }
  writeXmpPacket(doc, packet);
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

/** For a new document of this one's pages, also behind a letter. The first with such entries makes it its invoice. */
export function copyInvoiceEntries(source: PDFDocument, target: PDFDocument): void {
  const copied = invoiceEntries(readXmpPacket(source));
  const present = readXmpPacket(target);
  if (copied.properties.length === 0 || invoiceEntries(present).properties.length > 0) return;
  const { properties, schemas } = entriesIn(present, (namespace) => !isInvoice(namespace));
  writeXmpPacket(target, {
    properties: [...properties, ...copied.properties],
    schemas: [...schemas, ...copied.schemas],
  });
}
