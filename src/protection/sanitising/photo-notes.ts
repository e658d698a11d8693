/** What cameras and editors write into a photo beside its picture: when, where and by whom it was taken. */

import { PDFArray, type PDFDict, type PDFDocument, type PDFObject, PDFRawStream } from '@cantoo/pdf-lib';
import { concatBytes } from '../../formats/bytes.ts';
import { entryAt, hasName, itemsOf, pdfName } from '../../pdf/objects/dict-entries.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';

/** JPEG segments with camera data, place, preview and XMP (E1), captions and authors (ED), and comments (FE). */
const NOTES = new Set([0xe1, 0xed, 0xfe]);
const START_OF_SCAN = 0xda;

/** The picture's own data aren't touched. */
function splitJpeg(jpeg: Uint8Array): { notes: Uint8Array[]; picture: Uint8Array[] } {
  const picture = [jpeg.subarray(0, 2)];
  const notes: Uint8Array[] = [];
  let at = 2;
  while (at + 4 <= jpeg.length && jpeg[at] === 0xff && jpeg[at + 1] !== START_OF_SCAN && jpeg[at + 1] !== 0xff) {
    const end = at + 2 + jpeg[at + 2] * 256 + jpeg[at + 3];
    if (end > jpeg.length) return { notes: [], picture: [jpeg] };
    (NOTES.has(jpeg[at + 1]) ? notes : picture).push(jpeg.subarray(at, end));
    at = end;
  }
  return { notes, picture: [...picture, jpeg.subarray(at)] };
}

/** How the photo is packed once more, as some programs do. Undefined for a stream that is no photo. */
function packingOf({ dict }: PDFRawStream): PDFObject[] | undefined {
  const filter = entryAt(dict, 'Filter');
  const filters = filter instanceof PDFArray ? filter.asArray() : filter ? [filter] : [];
  const at = hasName(dict, 'Subtype', 'Image') ? filters.indexOf(pdfName('DCTDecode')) : -1;
  return at < 0 ? undefined : filters.slice(0, at);
}

/** Undefined when it can't be unpacked. */
function jpegOf(doc: PDFDocument, { dict, contents }: PDFRawStream, packing: PDFObject[]): Uint8Array | undefined {
  if (packing.length === 0) return contents;
  const DecodeParms = itemsOf(entryAt(dict, 'DecodeParms')).slice(0, packing.length);
  return tryDecodeStream(doc, PDFRawStream.of(doc.context.obj({ Filter: packing, DecodeParms }), contents));
}

/** The same stream without its first filters. */
function dropFilters(dict: PDFDict, count: number): void {
  for (const key of ['Filter', 'DecodeParms']) {
    const list = entryAt(dict, key);
    if (list instanceof PDFArray) dict.set(pdfName(key), dict.context.obj(list.asArray().slice(count)));
  }
}

/** "" for a stream that is no photo or has none. */
export function photoNotes(doc: PDFDocument, stream: PDFRawStream): string {
  const packing = packingOf(stream);
  const jpeg = packing && jpegOf(doc, stream, packing);
  const notes = jpeg ? splitJpeg(jpeg).notes : [];
  return notes.map((note) => new TextDecoder().decode(note).replaceAll('\0', '')).join('\n');
}

export function removePhotoNotes(doc: PDFDocument): void {
  for (const [ref, stream] of doc.context.enumerateIndirectObjects()) {
    const packing = stream instanceof PDFRawStream ? packingOf(stream) : undefined;
    if (!(stream instanceof PDFRawStream) || !packing) continue;
    const jpeg = jpegOf(doc, stream, packing);
    const { notes, picture } = splitJpeg(jpeg ?? new Uint8Array());
    if (notes.length === 0) continue;
    dropFilters(stream.dict, packing.length);
    doc.context.assign(ref, PDFRawStream.of(stream.dict, concatBytes(...picture)));
  }
}
