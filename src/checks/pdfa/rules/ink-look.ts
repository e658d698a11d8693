/** How a special colour looks where a reader lacks its ink, as a text that can be compared. */

import { PDFArray, PDFDict, type PDFDocument, type PDFObject, PDFStream } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../../formats/bytes.ts';
import { tryDecodeStream } from '../../../pdf/resources/stream-content.ts';

/** The same for objects that say the same, wherever they stand. */
function writtenOut(doc: PDFDocument, value: PDFObject | undefined, depth = 0): string {
  const object = doc.context.lookup(value);
  if (depth > 6 || !object) return '';
  const inner = (item: PDFObject) => writtenOut(doc, item, depth + 1);
  if (object instanceof PDFArray) return `[${object.asArray().map(inner).join(' ')}]`;
  const dict = object instanceof PDFStream ? object.dict : object;
  if (!(dict instanceof PDFDict)) return `${object}`;
  const packing = ['/Length', '/Filter', '/DecodeParms'];
  const entries = dict.entries().filter(([key]) => !packing.includes(`${key}`));
  const data = object instanceof PDFStream ? decodeLatin1(tryDecodeStream(doc, object) ?? new Uint8Array()) : '';
  return `<${entries
    .map(([key, item]) => `${key} ${inner(item)}`)
    .sort()
    .join(' ')}>${data}`;
}

/** For the space of a single ink. */
export const inkLook = (doc: PDFDocument, space: PDFArray) =>
  writtenOut(doc, space.get(2)) + writtenOut(doc, space.get(3));
