/** What cameras and editors write into a photo beside its picture: when, where and by whom it was taken. */

import { type PDFDocument, PDFRawStream, type PDFStream } from '@cantoo/pdf-lib';
import { concatBytes } from '../../formats/bytes.ts';
import { entryAt, hasName, itemsOf, pdfName } from '../../pdf/objects/dict-entries.ts';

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

function isPhoto({ dict }: PDFStream): boolean {
  const filter = entryAt(dict, 'Filter');
  return hasName(dict, 'Subtype', 'Image') && (itemsOf(filter)[0] ?? filter) === pdfName('DCTDecode');
}

/** "" for a stream that is no photo or has none. */
export function photoNotes(stream: PDFRawStream): string {
  const notes = isPhoto(stream) ? splitJpeg(stream.contents).notes : [];
  return notes.map((note) => new TextDecoder().decode(note).replaceAll('\0', '')).join('\n');
}

export function removePhotoNotes(doc: PDFDocument): void {
  for (const [ref, stream] of doc.context.enumerateIndirectObjects()) {
    if (!(stream instanceof PDFRawStream) || !isPhoto(stream)) continue;
    const { notes, picture } = splitJpeg(stream.contents);
    if (notes.length > 0) doc.context.assign(ref, PDFRawStream.of(stream.dict, concatBytes(...picture)));
  }
}
