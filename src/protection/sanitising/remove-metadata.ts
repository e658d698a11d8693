/** What a file says about itself, its pages and its pictures: who made it, when, where and with what. */

import { type PDFDocument, PDFStream } from '@cantoo/pdf-lib';

import { resolveDict } from '../../pdf/object-readers.ts';
import { deleteEntries, dictOf, entryAt } from '../../pdf/objects/dict-entries.ts';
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
