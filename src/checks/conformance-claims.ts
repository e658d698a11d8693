/** The standards that a document says it follows. Whether it does is for the checks to find out. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { readPdfAPart, readXmpText, readXmpValue } from '../pdf/catalog-metadata.ts';

/** "PDF/A-2b", "PDF/UA-1", "PDF/X-4", in this order. */
export function readConformanceClaims(doc: PDFDocument): string[] {
  const xmp = readXmpText(doc);
  const archive = readPdfAPart(xmp);
  const level = readXmpValue(xmp, 'pdfaid:conformance', '[ABUabu]')?.toLowerCase() ?? '';
  const accessible = readXmpValue(xmp, 'pdfuaid:part', '\\d');
  const print = readXmpValue(xmp, 'GTS_PDFXVersion', `PDF/X-[^<"']+`);
  const claims = [archive && `PDF/A-${archive}${level}`, accessible && `PDF/UA-${accessible}`, print];
  return claims.filter((claim) => claim !== undefined);
}
