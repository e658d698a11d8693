/** What a file says about itself, its pages and its pictures: who made it, when, where and with what. */

import { type PDFDocument, PDFRawStream, PDFStream } from '@cantoo/pdf-lib';
import { concatBytes } from '../../formats/bytes.ts';
import { resolveDict } from '../../pdf/object-readers.ts';
import { deleteEntries, dictOf, entryAt, hasName, itemsOf, pdfName } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { rewriteXfa } from './xfa-text.ts';

/** The last two are how typesetting programs note the path and the properties of a PDF they placed. */
const NOTES = ['Metadata', 'PieceInfo', 'LastModified', 'PTEX.InfoDict', 'PTEX.FileName'];

/** JPEG segments with camera data, place, preview and XMP (E1), captions and authors (ED), and comments (FE). */
const JPEG_NOTES = new Set([0xe1, 0xed, 0xfe]);
const START_OF_SCAN = 0xda;

/** The same array when there are none. The picture's own data aren't touched. */
function withoutJpegNotes(jpeg: Uint8Array): Uint8Array {
  const kept = [jpeg.subarray(0, 2)];
  let at = 2;
  let isChanged = false;
  while (at + 4 <= jpeg.length && jpeg[at] === 0xff && jpeg[at + 1] !== START_OF_SCAN && jpeg[at + 1] !== 0xff) {
    const end = at + 2 + jpeg[at + 2] * 256 + jpeg[at + 3];
    if (end > jpeg.length) return jpeg;
    if (JPEG_NOTES.has(jpeg[at + 1])) isChanged = true;
    else kept.push(jpeg.subarray(at, end));
    at = end;
  }
  return isChanged ? concatBytes(...kept, jpeg.subarray(at)) : jpeg;
}

function removePhotoNotes(doc: PDFDocument): void {
  for (const [ref, stream] of doc.context.enumerateIndirectObjects()) {
    if (!(stream instanceof PDFRawStream) || !hasName(stream.dict, 'Subtype', 'Image')) continue;
    const filter = entryAt(stream.dict, 'Filter');
    if ((itemsOf(filter)[0] ?? filter) !== pdfName('DCTDecode')) continue;
    const bare = withoutJpegNotes(stream.contents);
    if (bare !== stream.contents) doc.context.assign(ref, PDFRawStream.of(stream.dict, bare));
  }
}

export function removeMetadata(doc: PDFDocument): void {
  const info = resolveDict(doc, doc.context.trailerInfo.Info);
  for (const key of info?.keys() ?? []) info?.delete(key);
  for (const dict of [doc.catalog, ...doc.getPages().map(({ node }) => node)]) deleteEntries(dict, ...NOTES);
  walkDicts(doc, (dict, stream) => {
    const packet = entryAt(dict, 'Metadata');
    // In a list of resources the key may be the name of a picture.
    const isPacket = packet instanceof PDFStream && !entryAt(dictOf(packet), 'BBox') && !entryAt(packet.dict, 'Width');
    if (stream || isPacket) deleteEntries(dict, ...NOTES);
    // The program that made a layer.
    deleteEntries(dict, 'CreatorInfo');
  });
  removePhotoNotes(doc);
  rewriteXfa(doc, (xml) => xml.replace(/<x:xmpmeta\b.*?<\/x:xmpmeta\s*>/gs, '<x:xmpmeta xmlns:x="adobe:ns:meta/"/>'));
}
