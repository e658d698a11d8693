/** What can go from a file, or be written once, without anybody seeing a difference. */

import { PDFArray, PDFDict, type PDFDocument, type PDFObject, PDFRawStream, type PDFRef } from '@cantoo/pdf-lib';
import { bytesEqual } from '../../formats/bytes.ts';
import { groupBy } from '../../formats/group-by.ts';
import { contentStreams } from '../../pdf/copying/used-resources.ts';
import { deleteEntries, hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { keyOf, redirect } from '../../pdf/objects/twins.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { breathe } from '../../pdf/pause.ts';

/** In bytes, as a reference takes some too. */
const WORTH_MOVING = 60;

/** Small pictures of the pages, and notes of other programs for themselves. */
function dropNotes(doc: PDFDocument): void {
  walkDicts(doc, (dict) => deleteEntries(dict, 'PieceInfo'));
  for (const { node } of doc.getPages()) deleteEntries(node, 'Thumb');
}

/** Pictures, fonts, profiles and the like. Content and forms stay apart: a change of one would show in the other. */
function* shareableStreams(doc: PDFDocument): Generator<[PDFRef, PDFRawStream]> {
  const contents = new Set<PDFObject>(doc.getPages().flatMap(contentStreams));
  for (const [ref, stream] of doc.context.enumerateIndirectObjects()) {
    if (!(stream instanceof PDFRawStream) || contents.has(ref)) continue;
    if (hasName(stream.dict, 'Subtype', 'Image') || !stream.dict.has(pdfName('Type'))) yield [ref, stream];
  }
}

function findTwins(streams: readonly [PDFRef, PDFRawStream][]): Map<PDFObject, PDFRef> {
  const twins = new Map<PDFObject, PDFRef>();
  for (const alike of groupBy(streams, ([, stream]) => keyOf(stream)).values()) {
    const [[first, { contents }], ...others] = alike;
    for (const [ref, other] of others) if (bytesEqual(contents, other.contents)) twins.set(ref, first);
  }
  return twins;
}

async function mergeTwins(doc: PDFDocument): Promise<void> {
  // A picture equals its twin only once both have the same mask.
  for (;;) {
    const twins = findTwins([...shareableStreams(doc)]);
    if (twins.size === 0) return;
    for (const ref of twins.keys()) doc.context.delete(ref as PDFRef);
    for (const [, object] of doc.context.enumerateIndirectObjects()) redirect(object, twins);
    await breathe();
  }
}

/** Only objects of their own are written compressed, not what pages and streams hold themselves. */
function moveOutLists(doc: PDFDocument): void {
  const holders = doc.context
    .enumerateIndirectObjects()
    .flatMap(([, object]) => (object instanceof PDFRawStream ? object.dict : []));
  for (const dict of [...holders, ...doc.getPages().map(({ node }) => node)]) {
    for (const key of ['Resources', 'Annots'].map(pdfName)) {
      const list = dict.get(key);
      if (!(list instanceof PDFDict || list instanceof PDFArray) || list.sizeInBytes() < WORTH_MOVING) continue;
      dict.set(key, doc.context.register(list));
    }
  }
}

export async function tidyObjects(doc: PDFDocument): Promise<void> {
  dropNotes(doc);
  await mergeTwins(doc);
  moveOutLists(doc);
}
