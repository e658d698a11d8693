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

/** XMP gives a value as an attribute or as an element; `value` is a pattern. */
export function readXmpValue(xmp: string, key: string, value: string): string | undefined {
  return new RegExp(`${key}(?:\\s*=\\s*["']|>)\\s*(${value})`).exec(xmp)?.[1].trim();
}

/** The part of PDF/A that the document says it follows. */
export function readPdfAPart(xmp: string): string | undefined {
  return readXmpValue(xmp, 'pdfaid:part', '\\d');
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
