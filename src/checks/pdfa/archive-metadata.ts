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
  xmpField,
  xmpFields,
  xmpItems,
  xmpPropertyText,
} from '../../pdf/metadata/xmp-packet.ts';
import { isNamed, type XmpName, type XmpNode } from '../../pdf/metadata/xmp-tree.ts';
import { entryAt } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText, parsePdfDate } from '../../pdf/pdf-strings.ts';
import { infoDictionary } from './precheck.ts';

type Shape = XmpList | 'Text' | 'Date' | 'Boolean';

const shaped = (shape: Shape, names: string) => names.split(' ').map((name) => [name, shape] as const);

/** The everyday properties that PDF/A knows without a description, and the form each must have. */
const PREDEFINED = new Map([
  ...shaped('Alt', 'dc:title dc:description dc:rights xmpRights:UsageTerms'),
  ...shaped('Seq', 'dc:creator dc:date'),
  ...shaped(
    'Bag',
    'dc:subject dc:contributor dc:language dc:publisher dc:relation dc:type xmp:Identifier xmpRights:Owner',
  ),
  ...shaped('Date', 'xmp:CreateDate xmp:ModifyDate xmp:MetadataDate'),
  ...shaped('Boolean', 'xmpRights:Marked'),
  ...shaped(
    'Text',
    'dc:format dc:coverage dc:identifier dc:source xmp:CreatorTool xmp:Label xmp:Nickname xmp:BaseURL pdf:Keywords ' +
      'pdf:Producer pdf:PDFVersion xmpMM:DocumentID xmpMM:InstanceID xmpMM:VersionID xmpMM:RenditionClass ' +
      'xmpRights:WebStatement xmpRights:Certificate',
  ),
]);

/** The standard defines further properties in these, with types that aren't checked here: those can't be vouched for. */
const STANDARD_NAMESPACES =
  /^http:\/\/(purl\.org\/dc|ns\.adobe\.com\/(xap|xmp|pdf|photoshop|tiff|exif|camera-raw-settings))\//;

const XMP_DATE = /^\d{4}(-\d\d(-\d\d(T\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:\d\d)?)?)?)?$/;

const isSimple = (node: XmpNode) =>
  node.children.length === 0 && node.attributes.every((attribute) => isNamed(attribute, 'xml:lang'));

function hasShape(property: XmpNode, shape: Shape): boolean {
  if (shape === 'Text') return isSimple(property);
  if (shape === 'Date') return isSimple(property) && XMP_DATE.test(property.text);
  if (shape === 'Boolean') return isSimple(property) && /^(True|False)$/.test(property.text);
  const fits = (item: XmpNode) =>
    isSimple(item) &&
    (shape !== 'Alt' || item.attributes.length > 0) &&
    (property.name !== 'date' || XMP_DATE.test(item.text));
  return (
    property.children.length === 1 && isNamed(property.children[0], `rdf:${shape}`) && xmpItems(property).every(fits)
  );
}

/** A description that lacks what the standard asks of it would itself break the file. */
function isCompleteSchema(schema: XmpNode): boolean {
  const has = (node: XmpNode, prefix: string, names: string) => {
    const fields = xmpFields(node).map((field) => `${field.prefix}:${field.name}`);
    return names.split(' ').every((name) => fields.includes(`${prefix}:${name}`));
  };
  const items = (node: XmpNode, name: XmpName) => xmpItems(xmpField(node, name));
  return (
    has(schema, 'pdfaSchema', 'schema namespaceURI prefix') &&
    items(schema, 'pdfaSchema:property').every((item) =>
      has(item, 'pdfaProperty', 'name valueType category description'),
    ) &&
    items(schema, 'pdfaSchema:valueType').every(
      (type) =>
        has(type, 'pdfaType', 'type namespaceURI prefix description') &&
        items(type, 'pdfaType:field').every((field) => has(field, 'pdfaField', 'name valueType description')),
    )
  );
}

/** Foreign texts are described and kept; only a structure that nobody described must go. */
function mayStay(packet: XmpPacket, property: XmpNode): boolean {
  const shape = PREDEFINED.get(`${property.prefix}:${property.name}`);
  if (shape) return hasShape(property, shape);
  // The claim describes its own mark.
  if (isNamed(property, 'pdfuaid:part') || isDeclaredXmpProperty(packet, property)) return true;
  const isOwnTrapped = isNamed(property, 'pdf:Trapped');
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

/** Without the claim, and not yet written. `keepsAttachments` is false when an invoice's data left the file. */
export function archivePacket(doc: PDFDocument, keepsAttachments: boolean): XmpPacket {
  const packet = readXmpPacket(doc);
  packet.schemas = packet.schemas.filter(isCompleteSchema);
  packet.properties = packet.properties.filter(
    (property) => (keepsAttachments || !INVOICE_NAMESPACES.test(property.namespace)) && mayStay(packet, property),
  );

  const now = new Date();
  doc.setModificationDate(now);
  const stored = (key: string) => decodePdfText(entryAt(infoDictionary(doc), key));
  // XML can't hold control characters, which some programs leave at the end of a title.
  const text = (key: string) => stored(key).replace(/[^\t\n\x20-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu, '');
  if (text('Title') !== stored('Title')) doc.setTitle(text('Title'));
  for (const [key, name, list] of INFO_TEXTS) {
    // One that agrees stays, with its translations and further authors.
    if (text(key) && text(key) !== xmpPropertyText(packet, name)) setXmpProperty(packet, name, text(key), list);
  }
  const created = parsePdfDate(text('CreationDate'));
  if (created) setXmpProperty(packet, 'xmp:CreateDate', xmpDate(created));
  setXmpProperty(packet, 'xmp:ModifyDate', xmpDate(now));
  setXmpProperty(packet, 'xmp:MetadataDate', xmpDate(now));
  setXmpProperty(packet, 'dc:format', 'application/pdf');
  return packet;
}
