/** Writes into a packet which standards its document follows. Making that true is the caller's work. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import {
  declareXmpProperty,
  readXmpPacket,
  setXmpProperty,
  writeXmpPacket,
  type XmpPacket,
  xmpItems,
  xmpPropertyText,
} from './xmp-packet.ts';
import { isNamed, XMP_NAMESPACES, type XmpNode, xmpNode } from './xmp-tree.ts';

/** PDF/A allows the mark of PDF/UA only together with its description. */
function declarePdfUaMark(packet: XmpPacket): void {
  if (!xmpPropertyText(packet, 'pdfaid:part') || !xmpPropertyText(packet, 'pdfuaid:part')) return;
  declareXmpProperty(packet, xmpNode('pdfuaid:part', ''), {
    schema: 'PDF/UA Universal Accessibility Schema',
    valueType: 'Integer',
    description: 'Indicates, which part of ISO 14289 standard is followed',
  });
}

/** Level B of the part; without a part the packet no longer claims PDF/A. */
export function setPdfAClaim(packet: XmpPacket, part: number | undefined): void {
  packet.properties = packet.properties.filter(({ prefix }) => prefix !== 'pdfaid');
  if (part === undefined) return;
  setXmpProperty(packet, 'pdfaid:part', String(part));
  setXmpProperty(packet, 'pdfaid:conformance', 'B');
  declarePdfUaMark(packet);
}

/** Strict readers take the title only as a list of languages. */
export function listedTitle({ properties }: XmpPacket): XmpNode | undefined {
  const title = properties.find((property) => isNamed(property, 'dc:title'));
  const hasLanguage = ({ attributes }: XmpNode) => attributes.some((attribute) => isNamed(attribute, 'xml:lang'));
  const isList = title?.children[0] && isNamed(title.children[0], 'rdf:Alt');
  return isList && xmpItems(title).some(hasLanguage) ? title : undefined;
}

/** Marks the document as PDF/UA-1, which also wants the title in the packet. A mark that stands already stays. */
export function claimPdfUa(doc: PDFDocument): void {
  const packet = readXmpPacket(doc);
  const part = xmpPropertyText(packet, 'pdfuaid:part')?.trim() ?? '';
  const isForeign = ({ namespace, prefix }: { namespace: string; prefix: string }) =>
    namespace === XMP_NAMESPACES.pdfuaid && prefix !== 'pdfuaid';
  packet.properties = packet.properties.filter((property) => !isForeign(property));
  // The second part is only for newer files.
  const isNewer = part === '2' && Number(doc.context.header.getVersionString()) >= 2;
  setXmpProperty(packet, 'pdfuaid:part', isNewer ? part : '1');
  const title = xmpPropertyText(packet, 'dc:title')?.trim();
  if (!title || !listedTitle(packet)) setXmpProperty(packet, 'dc:title', title || doc.getTitle(), 'Alt');
  declarePdfUaMark(packet);
  writeXmpPacket(doc, packet);
}

/** For a document whose pages were rebuilt and whose tags are gone. False when it claimed neither PDF/A nor PDF/UA. */
export function dropClaims(doc: PDFDocument): boolean {
  const packet = readXmpPacket(doc);
  const isClaim = ({ prefix }: { prefix: string }) => prefix === 'pdfaid' || prefix === 'pdfuaid';
  if (!packet.properties.some(isClaim)) return false;
  packet.properties = packet.properties.filter((property) => !isClaim(property));
  writeXmpPacket(doc, packet);
  return true;
}
