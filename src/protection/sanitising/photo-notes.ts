/** What cameras and editors write into a photo beside its picture: when, where and by whom it was taken. */

import { PDFArray, type PDFDict, type PDFDocument, type PDFObject, PDFRawStream } from '@cantoo/pdf-lib';
import { concatBytes, decodeLatin1 } from '../../formats/bytes.ts';
import { type SplitPhoto, splitJpeg } from '../../pdf/drawing/embed-photo.ts';
import { entryAt, hasName, itemsOf, pdfName } from '../../pdf/objects/dict-entries.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';

/** The boxes of a JPEG 2000 file with XMP and the like. */
const NOTE_BOXES = new Set(['xml ', 'uuid', 'uinf']);

function splitJpeg2000(file: Uint8Array): SplitPhoto {
  const view = new DataView(file.buffer, file.byteOffset, file.byteLength);
  const split: SplitPhoto = { notes: [], picture: [] };
  for (let at = 0; at < file.length; ) {
    const length = at + 8 <= file.length ? view.getUint32(at) : 0;
    // The last box may leave its length open, and one of 4 GB gives it elsewhere.
    const end = length < 8 ? file.length : at + length;
    if (end > file.length) return { notes: [], picture: [file] };
    const isNote = NOTE_BOXES.has(decodeLatin1(file.subarray(at + 4, at + 8)));
    (isNote ? split.notes : split.picture).push(file.subarray(at, end));
    at = end;
  }
  return split;
}

/** By how the file begins: a bare JPEG 2000 picture has no boxes. */
function splitPhoto(file: Uint8Array): SplitPhoto {
  if (file[0] === 0xff && file[1] === 0xd8) return splitJpeg(file);
  return decodeLatin1(file.subarray(4, 8)) === 'jP  ' ? splitJpeg2000(file) : { notes: [], picture: [file] };
}

const PHOTO_FILTERS = [pdfName('DCTDecode'), pdfName('JPXDecode')];

/** How the photo is packed once more, as some programs do. Undefined for a stream that is no photo. */
function packingOf({ dict }: PDFRawStream): PDFObject[] | undefined {
  const filter = entryAt(dict, 'Filter');
  const filters = filter instanceof PDFArray ? filter.asArray() : filter ? [filter] : [];
  const at = filters.findIndex(
    (one) => hasName(dict, 'Subtype', 'Image') && PHOTO_FILTERS.some((name) => name === one),
  );
  return at < 0 ? undefined : filters.slice(0, at);
}

/** Undefined when it can't be unpacked. */
function photoFile(doc: PDFDocument, { dict, contents }: PDFRawStream, packing: PDFObject[]): Uint8Array | undefined {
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
  const file = packing && photoFile(doc, stream, packing);
  const notes = file ? splitPhoto(file).notes : [];
  return notes.map((note) => new TextDecoder().decode(note).replaceAll('\0', '')).join('\n');
}

export function removePhotoNotes(doc: PDFDocument): void {
  for (const [ref, stream] of doc.context.enumerateIndirectObjects()) {
    const packing = stream instanceof PDFRawStream ? packingOf(stream) : undefined;
    if (!(stream instanceof PDFRawStream) || !packing) continue;
    const file = photoFile(doc, stream, packing);
    const { notes, picture } = splitPhoto(file ?? new Uint8Array());
    if (notes.length === 0) continue;
    dropFilters(stream.dict, packing.length);
    doc.context.assign(ref, PDFRawStream.of(stream.dict, concatBytes(...picture)));
  }
}
