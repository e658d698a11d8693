/** The standards that a document says it follows. Whether it does is for the checks to find out. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { readXmpText } from '../pdf/catalog-metadata.ts';

/** The metadata give a value as an attribute or as an element. */
const readValue = (xmp: string, key: string, value: string) =>
  new RegExp(`${key}(?:\\s*=\\s*["']|>)\\s*(${value})`).exec(xmp)?.[1].trim();

/** "PDF/A-2b", "PDF/UA-1", "PDF/X-4", in this order. */
export function readConformanceClaims(doc: PDFDocument): string[] {
  const xmp = readXmpText(doc);
  const archive = readValue(xmp, 'pdfaid:part', '\\d');
  const level = readValue(xmp, 'pdfaid:conformance', '[ABU]')?.toLowerCase() ?? '';
  const accessible = readValue(xmp, 'pdfuaid:part', '\\d');
  const print = readValue(xmp, 'GTS_PDFXVersion', `PDF/X-[^<"']+`);
  const claims = [archive && `PDF/A-${archive}${level}`, accessible && `PDF/UA-${accessible}`, print];
  return claims.filter((claim) => claim !== undefined);
}
