/** The validation data that a document carries for its signatures (its Document Security Store). */

import { decodePDFRawStream, type PDFDocument, PDFName, PDFRawStream } from '@cantoo/pdf-lib';
import { resolveDict, resolveItems, resolveObject } from '../../pdf/object-readers.ts';

/** Certificates, answers of responders or revocation lists, as DER. What can't be unpacked is left out. */
export function readDssStreams(doc: PDFDocument, key: 'Certs' | 'OCSPs' | 'CRLs'): Uint8Array[] {
  const store = resolveDict(doc, doc.catalog.get(PDFName.of('DSS')));
  const streams = new Set(resolveItems(doc, store?.get(PDFName.of(key))).map((item) => resolveObject(doc, item)));
  return [...streams].flatMap((stream) => {
    try {
      return stream instanceof PDFRawStream ? [decodePDFRawStream(stream).decode()] : [];
    } catch {
      return [];
    }
  });
}
