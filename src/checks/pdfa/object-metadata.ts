/** Pictures, fonts and pages may bring a description of their own, for which the rules of the document's hold. */

import { type PDFDict, type PDFDocument, PDFStream } from '@cantoo/pdf-lib';
import { decodeXmp } from '../../pdf/catalog-metadata.ts';
import { parseXmpPacket, readXmpPacket } from '../../pdf/metadata/xmp-packet.ts';
import { deleteEntries, entryAt, nameAt } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { isSoundPacket } from './rules/xmp-form.ts';
import { hasOldPacketHead, xmpFaults } from './rules/xmp-rules.ts';

/**
 * Gathers the owners rather than the streams, since a caller needs the dictionary both to name the
 * object and to take the entry out.
 */
function ownersOfFaulty(doc: PDFDocument, part: number): PDFDict[] {
  const { schemas } = readXmpPacket(doc);
  const owners: PDFDict[] = [];
  walkDicts(doc, (dict) => {
    const stream = entryAt(dict, 'Metadata');
    // The catalog's packet is left out here and only lends its schemas; a `Metadata` entry that
    // isn't a stream is passed over.
    if (dict === doc.catalog || !(stream instanceof PDFStream)) return;
    // A stream that can't be decoded goes through the same checks as empty text instead of being
    // skipped.
    const text = decodeXmp(tryDecodeStream(doc, stream) ?? new Uint8Array());
    const packet = parseXmpPacket(text);
    // Schemas described in the document's packet count for the object's as well.
    const known = { ...packet, schemas: [...packet.schemas, ...schemas] };
    if (!isSoundPacket(text) || hasOldPacketHead(text) || xmpFaults(known, part).length > 0) owners.push(dict);
  });
  return owners;
}

export function objectsWithFaultyMetadata(doc: PDFDocument, part: number): string[] {
  // One line per owner, so two pictures with faulty packets both give "XMP-Angaben an Image".
  return ownersOfFaulty(doc, part).map(
    (dict) => `XMP-Angaben an ${nameAt(dict, 'Subtype') ?? nameAt(dict, 'Type') ?? 'einem Objekt'}`,
  );
}

export function dropFaultyMetadata(doc: PDFDocument): void {
  // The list is complete before the first entry goes, so nothing changes during the walk.
  for (const owner of ownersOfFaulty(doc, 2)) deleteEntries(owner, 'Metadata');
}
