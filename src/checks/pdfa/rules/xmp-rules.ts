/** What PDF/A asks of the properties in an XMP packet: they are known or described, and have their form. */

import { type XmpPacket, xmpField, xmpFields, xmpItems, xmpProperties } from '../../../pdf/metadata/xmp-packet.ts';
import { isNamed, type XmpName, type XmpNode } from '../../../pdf/metadata/xmp-tree.ts';
import { isLaterStructure, predefinedType, typesByName, XMP_STRUCTURES, type XmpType } from './xmp-schemas.ts';

/** The day alone, or with the time; each part may be left out from the end on, and have any number of digits. */
const XMP_DATE = /^$|^-?\d+(-\d+(-\d+(T\d+(:\d+(:\d+(\.\d+)?)?)?(Z|[+-]\d+(:\d+)?)?)?)?)?$/;

/** The values that have a form of their own. Readers take any text for a fraction. */
const VALUES: Record<string, RegExp> = {
  Date: XMP_DATE,
  Boolean: /^(True|False)$/,
  Integer: /^[+-]?\d+$/,
  Real: /^[+-]?(\d+\.?\d*|\.\d+)$/,
  MediaType: /^[-\w+.]+\/[-\w+.]+$/,
  Coordinate: /^\d{1,3},\d{1,2}(,\d{1,2}|\.\d+)[NSEW]$/,
  CoordinateInSeconds: /^\d\d,\d\d,\d\d[NSEW]$/,
};

/** An address may stand beside the name of a property instead of in it. */
const addressOf = (node: XmpNode) => node.attributes.find((attribute) => isNamed(attribute, 'rdf:resource'))?.text;

export const isSimple = (node: XmpNode) =>
  node.children.length === 0 &&
  node.attributes.every((attribute) => isNamed(attribute, 'xml:lang') || isNamed(attribute, 'rdf:resource'));

/** Perhaps without any field. */
const isStructure = (node: XmpNode) =>
  !isSimple(node) && !node.children.some((child) => /^(Alt|Bag|Seq)$/.test(child.name) && child.prefix === 'rdf');

/** The type of each field, by its namespace and name. */
type FieldTypes = ReadonlyMap<string, XmpType>;

/** Types that a packet describes itself, by their lower-case name. */
type OwnTypes = ReadonlyMap<string, FieldTypes>;

const STRUCTURE_FIELDS: ReadonlyMap<XmpType, FieldTypes> = new Map(
  Object.entries(XMP_STRUCTURES).map(([type, { namespace, fields }]) => [
    type,
    new Map(Array.from(typesByName(fields), ([name, fieldType]) => [namespace + name, fieldType])),
  ]),
);

const listOf = (property: XmpNode, list: string) =>
  property.children.length === 1 && isNamed(property.children[0], `rdf:${list}` as XmpName);

/** A value may have further notes about itself, and then stands beside them. */
function statedValue(node: XmpNode): XmpNode {
  const [only] = node.children;
  const beside = only && isNamed(only, 'rdf:Description') ? only.children : node.children;
  return [...node.attributes, ...beside].find((child) => isNamed(child, 'rdf:value')) ?? node;
}

function hasType(noted: XmpNode, type: XmpType, own: OwnTypes = new Map()): boolean {
  const property = statedValue(noted);
  const [list, ...kinds] = type.split(' ');
  if (kinds.length > 0)
    return listOf(property, list) && xmpItems(property).every((item) => hasType(item, kinds.join(' '), own));
  if (type === 'LangAlt') {
    const items = xmpItems(property);
    // One that names its language is enough.
    const isTranslated =
      items.length === 0 || items.some((item) => item.attributes.some((one) => isNamed(one, 'xml:lang')));
    return listOf(property, 'Alt') && items.map(statedValue).every(isSimple) && isTranslated;
  }
  if (type === 'Anything') return true;
  const fields = own.get(type.toLowerCase()) ?? STRUCTURE_FIELDS.get(type);
  if (!fields) return isSimple(property) && (VALUES[type]?.test(addressOf(property) ?? property.text) ?? true);
  return (
    isStructure(property) &&
    xmpFields(property).every((field) => {
      const fieldType = fields.get(field.namespace + field.name);
      return fieldType !== undefined && hasType(field, fieldType, own);
    })
  );
}

/** As descriptions write types: "closed Choice of Integer", "seq ProperName", "Lang Alt". Undefined for an unknown one. */
function readType(text: string, own: ReadonlySet<string>, part: number): XmpType | undefined {
  const words = text
    .toLowerCase()
    .replace(/\b(open |closed )?choice( of)?( |$)/g, '')
    .trim()
    .split(' ');
  if (words.join(' ') === 'lang alt') return 'LangAlt';
  const list = { bag: 'Bag', seq: 'Seq', alt: 'Alt' }[words[0]];
  const name = words.slice(list ? 1 : 0).join(' ') || 'text';
  const standard = part === 1 && name === 'gpscoordinate' ? 'CoordinateInSeconds' : DESCRIBED_TYPES.get(name);
  const isLater = part === 1 && standard !== undefined && isLaterStructure(standard);
  const known = [...own].find((type) => type.toLowerCase() === name) ?? (isLater ? undefined : standard);
  return known && (list ? `${list} ${known}` : known);
}

const TEXTS = 'text agentname locale propername rational renditionclass uri url xpath';
const DESCRIBED_TYPES = new Map([
  ...TEXTS.split(' ').map((name): [string, string] => [name, 'Text']),
  ...['Date', 'Boolean', 'Integer', 'Real', ...Object.keys(XMP_STRUCTURES)].map((name): [string, string] => [
    name.toLowerCase(),
    name,
  ]),
  ['gpscoordinate', 'Coordinate'],
  ['mimetype', 'MediaType'],
  ['oecf/sfr', 'Response'],
  ['cfapattern', 'FilterPattern'],
  ['lang alt', 'LangAlt'],
]);

const textOf = (node: XmpNode, name: XmpName) => xmpField(node, name)?.text ?? '';
const itemsIn = (node: XmpNode, name: XmpName) => xmpItems(xmpField(node, name));

/** A description that lacks what the standard asks of it would itself break the file. */
export function isCompleteSchema(schema: XmpNode, part = 2): boolean {
  const own = ownTypeNames([schema]);
  // Anything else in a description means nothing to those who read it.
  const has = (node: XmpNode, prefix: string, names: string, optional = '') =>
    xmpFields(node).every(({ name }) => `${names} ${optional}`.split(' ').includes(name)) &&
    new Set(xmpFields(node).map(({ name }) => name)).size === xmpFields(node).length &&
    names.split(' ').every((name) => {
      const field = xmpField(node, `${prefix}:${name}` as XmpName);
      return field && isSimple(field) && (field.written ?? prefix) === prefix;
    });
  const isList = (node: XmpNode, name: XmpName) => {
    const field = xmpField(node, name);
    // A list of choices has an order too.
    const isOrdered = (list: XmpNode) => listOf(list, 'Seq') || listOf(list, 'Alt');
    return !field || (isOrdered(field) && name.startsWith(`${field.written ?? field.prefix}:`));
  };
  const isTyped = (node: XmpNode, name: XmpName) => readType(textOf(node, name), own, part) !== undefined;
  return (
    has(schema, 'pdfaSchema', 'schema namespaceURI prefix', 'property valueType') &&
    isList(schema, 'pdfaSchema:property') &&
    isList(schema, 'pdfaSchema:valueType') &&
    itemsIn(schema, 'pdfaSchema:property').every(
      (item) =>
        has(item, 'pdfaProperty', 'name valueType category description') &&
        /^(in|ex)ternal$/.test(textOf(item, 'pdfaProperty:category')) &&
        isTyped(item, 'pdfaProperty:valueType'),
    ) &&
    itemsIn(schema, 'pdfaSchema:valueType').every(
      (type) =>
        has(type, 'pdfaType', 'type namespaceURI prefix description', 'field') &&
        isList(type, 'pdfaType:field') &&
        itemsIn(type, 'pdfaType:field').every(
          (field) => has(field, 'pdfaField', 'name valueType description') && isTyped(field, 'pdfaField:valueType'),
        ),
    )
  );
}

const ownTypeNames = (schemas: readonly XmpNode[]) =>
  new Set(
    schemas.flatMap((schema) =>
      itemsIn(schema, 'pdfaSchema:valueType').map((type) => textOf(type, 'pdfaType:type').trim()),
    ),
  );

function readOwnTypes({ schemas }: XmpPacket, part: number): OwnTypes {
  const names = ownTypeNames(schemas);
  return new Map(
    schemas
      .flatMap((schema) => itemsIn(schema, 'pdfaSchema:valueType'))
      // Without fields it is another name for a text.
      .filter((type) => itemsIn(type, 'pdfaType:field').length > 0)
      .map((type) => [
        textOf(type, 'pdfaType:type').trim().toLowerCase(),
        new Map(
          itemsIn(type, 'pdfaType:field').map((field) => [
            textOf(type, 'pdfaType:namespaceURI') + textOf(field, 'pdfaField:name'),
            readType(textOf(field, 'pdfaField:valueType'), names, part) ?? 'Text',
          ]),
        ),
      ]),
  );
}

/** The type that the packet's own description gives the property. */
function describedType({ schemas }: XmpPacket, { namespace, name }: XmpNode, part: number): XmpType | undefined {
  const names = ownTypeNames(schemas);
  const item = schemas
    .filter((schema) => textOf(schema, 'pdfaSchema:namespaceURI') === namespace)
    .flatMap((schema) => itemsIn(schema, 'pdfaSchema:property'))
    .find((property) => textOf(property, 'pdfaProperty:name') === name);
  return item && readType(textOf(item, 'pdfaProperty:valueType'), names, part);
}

/** Known to the standard or described in the packet, and of the type that follows. */
export function isAllowedProperty(packet: XmpPacket, property: XmpNode, part = 2): boolean {
  if (property.prefix === 'pdfaid' && (property.written ?? 'pdfaid') !== 'pdfaid') return false;
  // The fourth part leaves everything else to those who write it.
  if (part > 3) return true;
  const type = describedType(packet, property, part) ?? predefinedType(property, part);
  return type !== undefined && hasType(property, type, readOwnTypes(packet, part));
}

/** Attributes in the packet's first line that say how it is stored. */
export const hasOldPacketHead = (text: string) => /<\?xpacket\s[^?>]*\b(bytes|encoding)\s*=/.test(text);

/** Descriptions stand in a list of their own kind, under the name that the standard gives it. */
export function hasLooseSchemas(text: string): boolean {
  return xmpProperties(text).some(
    (property) =>
      isNamed(property, 'pdfaExtension:schemas') &&
      !(listOf(property, 'Bag') && (property.written ?? 'pdfaExtension') === 'pdfaExtension'),
  );
}

/** "A", "B" or from the second part on "U", and never missing; the fourth names its year instead. */
function hasKnownLevel({ properties }: XmpPacket, part: number): boolean {
  const textAt = (name: XmpName) => properties.find((property) => isNamed(property, name))?.text;
  if (textAt('pdfaid:part') === undefined) return true;
  if (part > 3 && textAt('pdfaid:part') !== `${part}`) return false;
  if (part > 3) return /^\d{4}$/.test(textAt('pdfaid:rev') ?? '') && /^[EF]?$/.test(textAt('pdfaid:conformance') ?? '');
  return (part === 1 ? /^[AB]$/ : /^[ABU]$/).test(textAt('pdfaid:conformance') ?? '');
}

/** The properties that break the rules, and the descriptions that lack something. */
export function xmpFaults(packet: XmpPacket, part = 2): string[] {
  const schemas = part > 3 ? [] : packet.schemas.filter((schema) => !isCompleteSchema(schema, part));
  return [
    ...(hasKnownLevel(packet, part) ? [] : ['pdfaid:conformance']),
    ...packet.properties
      .filter((property) => !isAllowedProperty(packet, property, part))
      .map(({ prefix, name }) => `${prefix}:${name}`),
    ...schemas.map((schema) => textOf(schema, 'pdfaSchema:prefix') || 'pdfaExtension:schemas'),
  ];
}
