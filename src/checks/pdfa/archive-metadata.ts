/** The XMP packet of a PDF/A file: it says what the document's own entries say, and describes whatever else it holds. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { INVOICE_NAMESPACES } from '../../pdf/metadata/invoice-entries.ts';
import {
  declareXmpProperty,
  isDeclaredXmpProperty,
  readXmpPacket,
  setXmpProperty,
  type XmpList,
  type XmpPacket,
  xmpDate,
  xmpItems,
  xmpPropertyText,
} from '../../pdf/metadata/xmp-packet.ts';
import { isNamed, type XmpName, type XmpNode } from '../../pdf/metadata/xmp-tree.ts';
import { deleteEntries, entryAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText, parsePdfDate, pdfText } from '../../pdf/pdf-strings.ts';
import { infoDictionary } from '../catalog-readers.ts';
import { isAllowedProperty, isCompleteSchema, isSimple } from './rules/xmp-rules.ts';
import { predefinedType, STANDARD_NAMESPACES } from './rules/xmp-schemas.ts';

/** Foreign texts are described and kept; only a structure that nobody described must go. */
function mayStay(packet: XmpPacket, property: XmpNode): boolean {
  // The claim describes its own mark.
  if (isAllowedProperty(packet, property) || isNamed(property, 'pdfuaid:part')) return true;
  const isOwnTrapped = isNamed(property, 'pdf:Trapped');
  if (predefinedType(property) || isDeclaredXmpProperty(packet, property)) return false;
  if (!isSimple(property) || !property.prefix || property.prefix === 'pdfaid') return false;
  if (STANDARD_NAMESPACES.test(property.namespace) && !isOwnTrapped) return false;
  declareXmpProperty(packet, property, { schema: property.prefix, valueType: 'Text', description: property.name });
  return true;
}

const INFO_TEXTS: [key: string, name: XmpName, list?: XmpList][] = [
  ['Title', 'dc:title', 'Alt'],
  ['Author', 'dc:creator', 'Seq'],
  ['Subject', 'dc:description', 'Alt'],
  ['Keywords', 'pdf:Keywords'],
  ['Creator', 'xmp:CreatorTool'],
  ['Producer', 'pdf:Producer'],
];

const INFO_DATES: [key: string, name: XmpName][] = [
  ['CreationDate', 'xmp:CreateDate'],
  ['ModDate', 'xmp:ModifyDate'],
];

/** With an apostrophe between the hours and minutes of its zone, which other readers can do without. */
const STRICT_DATE = /^D:\d{4}(\d\d){0,5}([Z+-](\d\d('(\d\d)?)?)?)?'?$/;

/** The entries that the packet doesn't repeat, which only PDF/A-1 asks for. */
export function unrepeatedEntries(doc: PDFDocument, packet: XmpPacket): string[] {
  const info = infoDictionary(doc);
  const texts = INFO_TEXTS.filter(([key, name]) => {
    const repeated = xmpPropertyText(packet, name);
    const isOther = key === 'Author' && packet.properties.some((one) => isNamed(one, name) && xmpItems(one).length > 1);
    // Some programs end a text as they do in their memory.
    const own = decodePdfText(entryAt(info, key)).replace(/\0$/, '');
    return entryAt(info, key) && (isOther || own !== repeated);
  });
  const dates = INFO_DATES.filter(([key, name]) => {
    const text = decodePdfText(entryAt(info, key));
    const own = STRICT_DATE.test(text) ? parsePdfDate(text)?.getTime() : undefined;
    const repeated = Date.parse(xmpPropertyText(packet, name) ?? '');
    return entryAt(info, key) !== undefined && !Number.isNaN(repeated) && own !== repeated;
  });
  return [...texts, ...dates].map(([key]) => key);
}

/** Lets the packet say what the document's own entries say; one that says nothing goes. */
export function repeatEntries(doc: PDFDocument, packet: XmpPacket): void {
  const info = infoDictionary(doc);
  const stored = (key: string) => decodePdfText(entryAt(info, key));
  // XML can't hold control characters, which some programs leave at the end of a title.
  const text = (key: string) => stored(key).replace(/[^\t\n\x20-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu, '');
  for (const [key, name, list] of INFO_TEXTS) {
    if (!text(key)) deleteEntries(info, key);
    else if (text(key) !== stored(key)) info?.set(pdfName(key), pdfText(text(key)));
    // One that agrees stays, with its translations and further authors.
    if (text(key) && text(key) !== xmpPropertyText(packet, name)) setXmpProperty(packet, name, text(key), list);
  }
  const created = parsePdfDate(text('CreationDate'));
  if (created) setXmpProperty(packet, 'xmp:CreateDate', xmpDate(created));
}

/** Without the claim, and not yet written. `keepsAttachments` is false when an invoice's data left the file. */
export function archivePacket(doc: PDFDocument, keepsAttachments: boolean): XmpPacket {
  const packet = readXmpPacket(doc);
  packet.schemas = packet.schemas.filter(isCompleteSchema);
  packet.properties = packet.properties.filter(
    (property) => (keepsAttachments || !INVOICE_NAMESPACES.test(property.namespace)) && mayStay(packet, property),
  );

  const now = new Date();
  doc.setModificationDate(now);
  repeatEntries(doc, packet);
  setXmpProperty(packet, 'xmp:ModifyDate', xmpDate(now));
  setXmpProperty(packet, 'xmp:MetadataDate', xmpDate(now));
  setXmpProperty(packet, 'dc:format', 'application/pdf');
  return packet;
}
