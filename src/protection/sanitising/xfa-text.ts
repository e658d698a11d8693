/** An XFA form carries scripts and metadata of its own, inside its XML. */

import { PDFArray, type PDFDocument, PDFRef, PDFStream } from '@cantoo/pdf-lib';
import { decodeLatin1, encodeLatin1 } from '../../formats/bytes.ts';
import { dictAt, entryAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { replaceStreamContent, tryDecodeStream } from '../../pdf/resources/stream-content.ts';

/** Changes each of the form's streams as text with one character per byte, which keeps its encoding. */
export function rewriteXfa(doc: PDFDocument, change: (xml: string) => string): void {
  const form = dictAt(doc.catalog, 'AcroForm');
  const xfa = entryAt(form, 'XFA');
  for (const ref of xfa instanceof PDFArray ? xfa.asArray() : [form?.get(pdfName('XFA'))]) {
    const stream = doc.context.lookup(ref);
    const bytes = tryDecodeStream(doc, stream);
    if (!bytes || !(ref instanceof PDFRef) || !(stream instanceof PDFStream)) continue;
    const xml = decodeLatin1(bytes);
    const changed = change(xml);
    if (changed !== xml) replaceStreamContent(doc, ref, stream, encodeLatin1(changed));
  }
}
