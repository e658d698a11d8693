/** The XMP packet that describes a document. */

import { type PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { decodeStreamBytes } from './content/page-content.ts';

/** An empty text when there is none or it can't be read. */
export function readXmpText(doc: PDFDocument): string {
  try {
    const bytes = decodeStreamBytes(doc, doc.catalog.get(PDFName.of('Metadata')));
    return bytes ? new TextDecoder().decode(bytes) : '';
  } catch {
    return '';
  }
}

/** An encrypted file can't be PDF/A. Its description must not say so, or strict readers call it broken. */
export function dropPdfAClaim(doc: PDFDocument): void {
  const text = readXmpText(doc);
  const changed = text
    .replace(/<pdfaid:(\w+)[^<>]*>[^<]*<\/pdfaid:\1>\s*/g, '')
    .replace(/\spdfaid:\w+\s*=\s*("[^"]*"|'[^']*')/g, '');
  if (changed === text) return;
  const stream = doc.context.stream(new TextEncoder().encode(changed), { Type: 'Metadata', Subtype: 'XML' });
  doc.catalog.set(PDFName.of('Metadata'), doc.context.register(stream));
}
