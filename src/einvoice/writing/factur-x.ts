/** Makes a readable invoice a ZUGFeRD one: PDF/A-3 that names its attached XML as the invoice. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { makePdfA } from '../../checks/pdfa/make-pdfa.ts';
import { declareXmpProperty, readXmpPacket, writeXmpPacket, xmpPropertyText } from '../../pdf/metadata/xmp-packet.ts';

const FACTUR_X = { namespace: 'urn:factur-x:pdfa:CrossIndustryDocument:invoice:1p0#', prefix: 'fx' };

/** The XML is attached already, under `fileName`. */
export async function declareFacturX(doc: PDFDocument, fileName: string, level: string): Promise<void> {
  const notes = await makePdfA(doc, 3);
  const packet = readXmpPacket(doc);
  if (xmpPropertyText(packet, 'pdfaid:part') !== '3') throw new Error(notes.join(' '));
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
