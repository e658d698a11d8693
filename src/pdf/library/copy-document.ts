/** A second document with the same objects, far quicker than reading the file again. */

import { PDFArray, PDFContext, PDFDict, PDFDocument, type PDFObject, PDFRawStream } from '@cantoo/pdf-lib';
import { breathe, isPauseDue } from '../pause.ts';
import { copyEncryption } from './decryption-repairs.ts';

/** Names, numbers, texts and the contents of streams never change, so both documents share them. */
function copyObject(object: PDFObject, context: PDFContext): PDFObject {
  if (object instanceof PDFRawStream) {
    return PDFRawStream.of(copyObject(object.dict, context) as PDFDict, object.contents);
  }
  if (object instanceof PDFDict) {
    const entries = object.asMap();
    for (const [key, value] of entries) entries.set(key, copyObject(value, context));
    // Catalog, page tree and pages are kinds of their own.
    return (object.constructor as unknown as typeof PDFDict).fromMapWithContext(entries, context);
  }
  if (!(object instanceof PDFArray)) return object;
  const array = PDFArray.withContext(context);
  for (const value of object.asArray()) array.push(copyObject(value, context));
  return array;
}

const Document = PDFDocument as unknown as new (
  context: PDFContext,
  ignoreEncryption: boolean,
  updateMetadata: boolean,
  preserveXFA: boolean,
) => PDFDocument;

/** For objects that were read without the library's own way of loading. */
export const documentFrom = (context: PDFContext): PDFDocument => new Document(context, false, false, true);

/** For a document as it was loaded, decrypted if it had to be. */
export async function copyDocument({ context: source }: PDFDocument): Promise<PDFDocument> {
  const context = PDFContext.create();
  for (const [ref, object] of source.enumerateIndirectObjects()) {
    context.assign(ref, copyObject(object, context));
    if (isPauseDue()) await breathe();
  }
  const trailer = Object.entries(source.trailerInfo).map(([key, value]) => [key, value && copyObject(value, context)]);
  context.trailerInfo = Object.fromEntries(trailer);
  context.header = source.header;
  context.largestObjectNumber = source.largestObjectNumber;
  copyEncryption(source, context);
  return documentFrom(context);
}
