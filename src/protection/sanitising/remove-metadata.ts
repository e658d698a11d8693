/** What a file says about itself, its pages and its pictures: who made it, when, where and with what. */

import { type PDFDocument, PDFStream } from '@cantoo/pdf-lib';
import { dropParts, partsThat, placesOf } from '../../pdf/carried-parts.ts';
import { fileMarks } from '../../pdf/metadata/invoice-entries.ts';
import { writeXmpPacket } from '../../pdf/metadata/xmp-packet.ts';
import { resolveDict } from '../../pdf/object-readers.ts';
import { deleteEntries, dictAt, dictOf, dictsAt, entryAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { removePhotoNotes } from './photo-notes.ts';
import { rewriteXfa } from './xfa-text.ts';

/** The last two are how typesetting programs note the path and the properties of a PDF they placed. */
const FOREIGN_NOTES = ['PieceInfo', 'LastModified', 'PTEX.InfoDict', 'PTEX.FileName'];
const NOTES = ['Metadata', ...FOREIGN_NOTES];

/** What other programs keep in the file for themselves: sources, previews, the authors of what they placed. */
export function removeForeignNotes(doc: PDFDocument): void {
  for (const dict of [doc.catalog, ...doc.getPages().map(({ node }) => node)]) deleteEntries(dict, ...FOREIGN_NOTES);
  walkDicts(doc, (dict, stream) => stream && deleteEntries(dict, ...FOREIGN_NOTES));
}

/** Keeps the protection level, and the marks that say what kind of file it is. */
export function removeMetadata(doc: PDFDocument): void {
  const marks = fileMarks(doc);
  const info = resolveDict(doc, doc.context.trailerInfo.Info);
  const places = partsThat(doc, 'cleaning', 'none').flatMap((part) => placesOf(doc, part));
  const kept = places.filter(({ holder }) => holder === info).map(({ key }) => pdfName(key));
  for (const key of info?.keys() ?? []) if (!kept.includes(key)) info?.delete(key);
  for (const dict of [doc.catalog, ...doc.getPages().map(({ node }) => node)]) deleteEntries(dict, ...NOTES);
  walkDicts(doc, (dict, stream) => {
    const packet = entryAt(dict, 'Metadata');
    // In a list of resources the key may be the name of a picture.
    const isPacket = packet instanceof PDFStream && !entryAt(dictOf(packet), 'BBox') && !entryAt(packet.dict, 'Width');
    if (stream || isPacket) deleteEntries(dict, ...NOTES);
    // The program that made a layer, and for whom the pages of a print run are.
    deleteEntries(dict, 'CreatorInfo', 'DPM');
  });
  // Where pages were loaded from, and who wrote which article or arranged the layers.
  deleteEntries(doc.catalog, 'SpiderInfo');
  for (const thread of dictsAt(doc.catalog, 'Threads')) deleteEntries(thread, 'I');
  deleteEntries(dictAt(dictAt(doc.catalog, 'OCProperties'), 'D'), 'Creator');
  dropParts(doc, partsThat(doc, 'cleaning', 'metadata'));
  if (marks.properties.length > 0) writeXmpPacket(doc, marks);
  removePhotoNotes(doc);
  rewriteXfa(doc, (xml) => xml.replace(/<x:xmpmeta\b.*?<\/x:xmpmeta\s*>/gs, '<x:xmpmeta xmlns:x="adobe:ns:meta/"/>'));
}
