/** Makes a readable invoice a ZUGFeRD one: PDF/A-3 that names its attached XML as the invoice. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { makePdfA } from '../../checks/pdfa/make-pdfa.ts';
import { declareInvoice } from '../../pdf/metadata/invoice-entries.ts';
import { readXmpPacket, xmpPropertyText } from '../../pdf/metadata/xmp-packet.ts';

/** The XML is attached already, under `fileName`. */
export async function declareFacturX(doc: PDFDocument, fileName: string, level: string): Promise<void> {
  const notes = await makePdfA(doc, 3);
  if (xmpPropertyText(readXmpPacket(doc), 'pdfaid:part') !== '3') throw new Error(notes.join(' '));
  declareInvoice(doc, fileName, level);
}
