/** What a PDF/X-4 file says about itself: its printing condition, and its description in Info and XMP. */

import { type PDFDocument, PDFString } from '@cantoo/pdf-lib';
import { randomUuid } from '../../formats/uuid.ts';
import {
  readXmpPacket,
  setXmpProperty,
  writeXmpPacket,
  type XmpList,
  type XmpPacket,
  xmpDate,
  xmpPropertyText,
} from '../../pdf/metadata/xmp-packet.ts';
import type { XmpName } from '../../pdf/metadata/xmp-tree.ts';
import { deleteEntries, entryAt, hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText, escapePdfString, parsePdfDate, pdfText } from '../../pdf/pdf-strings.ts';
import { infoDictionary } from '../catalog-readers.ts';
import type { PrintProfile } from './print-profile.ts';

const VERSION = 'PDF/X-4';
const PRODUCER = 'Parvela';

/**
 * Expects a profile that `readPrintProfile` has accepted: `N: 4` states four components, which
 * fits CMYK alone.
 */
export function setOutputIntent(
  { context, catalog }: PDFDocument,
  { bytes, description, condition }: PrintProfile,
): void {
  // `PDFString.of` takes text that is already in the syntax of a literal string, so brackets and
  // backslashes have to be escaped first.
  const literal = (text: string) => PDFString.of(escapePdfString(text));
  // pdf-lib leaves out a key whose value is undefined, so a "Custom" condition gets no
  // RegistryName.
  const intent = context.obj({
    Type: 'OutputIntent',
    S: 'GTS_PDFX',
    OutputConditionIdentifier: literal(condition.identifier),
    OutputCondition: pdfText(description),
    Info: pdfText(description),
    RegistryName: condition.registry && literal(condition.registry),
    DestOutputProfile: context.register(context.flateStream(bytes, { N: 4 })),
  });
  // Replaces the whole array. Intents from before, such as one for PDF/A, don't survive beside the
  // new one.
  catalog.set(pdfName('OutputIntents'), context.obj([context.register(intent)]));
}

const newXmpUuid = () => `uuid:${randomUuid()}`;

/** A new packet: the old one may claim PDF/A or name attachments that are gone. Only the mark of PDF/UA is kept. */
export function writePdfXMetadata(doc: PDFDocument, fallbackTitle: string): void {
  // One moment serves for the modification date, the metadata date and a missing creation date, so
  // Info and XMP can't drift apart.
  const now = new Date();
  // pdf-lib creates the Info dictionary here if there is none. The `!` on the next line relies on
  // that, so this call has to stay first.
  doc.setModificationDate(now);
  const info = infoDictionary(doc)!;
  const text = (key: string) => decodePdfText(entryAt(info, key));
  // A title of nothing but spaces counts as missing and gives way to the fallback.
  const title = text('Title').trim() || fallbackTitle;
  // A creation date that is missing or can't be parsed becomes the current moment.
  const created = parsePdfDate(text('CreationDate')) ?? now;
  // The entry ends up as one of two names: whatever isn't "True", "Unknown" and a missing entry
  // included, becomes "False".
  const trapped = hasName(info, 'Trapped', 'True') ? 'True' : 'False';
  doc.setTitle(title);
  doc.setCreationDate(created);
  doc.setProducer(PRODUCER);
  info.set(pdfName('Trapped'), pdfName(trapped));
  info.set(pdfName('GTS_PDFXVersion'), PDFString.of(VERSION));
  deleteEntries(info, 'GTS_PDFXConformance');

  // Repeats the values just put into Info, so that both descriptions agree. The mark of PDF/UA is
  // read from the old packet, which therefore must not be overwritten until this list is built.
  const properties: [name: XmpName, text: string | undefined, list?: XmpList][] = [
    ['dc:format', 'application/pdf'],
    ['dc:title', title, 'Alt'],
    ['dc:creator', text('Author'), 'Seq'],
    ['xmp:CreateDate', xmpDate(created)],
    ['xmp:ModifyDate', xmpDate(now)],
    ['xmp:MetadataDate', xmpDate(now)],
    ['xmp:CreatorTool', text('Creator')],
    ['pdf:Producer', PRODUCER],
    ['pdf:Trapped', trapped],
    ['xmpMM:DocumentID', newXmpUuid()],
    ['xmpMM:InstanceID', newXmpUuid()],
    ['xmpMM:VersionID', '1'],
    ['xmpMM:RenditionClass', 'default'],
    ['pdfxid:GTS_PDFXVersion', VERSION],
    ['pdfuaid:part', xmpPropertyText(readXmpPacket(doc), 'pdfuaid:part') && '1'],
  ];
  const packet: XmpPacket = { properties: [], schemas: [] };
  for (const property of properties) setXmpProperty(packet, ...property);
  writeXmpPacket(doc, packet);
}

/** Writing the packet is left to the caller. */
export function removePdfXClaim(packet: XmpPacket, doc: PDFDocument): void {
  // An undefined text takes the property out. The claim stands in both XMP and Info, so both have
  // to lose it together.
  setXmpProperty(packet, 'pdfxid:GTS_PDFXVersion', undefined);
  deleteEntries(infoDictionary(doc), 'GTS_PDFXVersion');
}

/**
 * Reads the packet that is there and writes it back, so title, dates and identifiers outlive the
 * claim.
 */
export function dropPdfXClaim(doc: PDFDocument): void {
  const packet = readXmpPacket(doc);
  removePdfXClaim(packet, doc);
  writeXmpPacket(doc, packet);
}
