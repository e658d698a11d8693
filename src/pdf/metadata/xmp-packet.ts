/** A document's XMP packet as a list of properties: read it, change some, write it. What is foreign stays in it. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { readXmpText, replaceXmp } from '../catalog-metadata.ts';
import {
  isNamed,
  parseXmpTree,
  writeXmpTree,
  XMP_NAMESPACES,
  type XmpName,
  type XmpNode,
  xmpNode,
} from './xmp-tree.ts';

export interface XmpPacket {
  /** Each once, as elements, also those that were written as attributes. */
  properties: XmpNode[];
  /** The items of `pdfaExtension:schemas`, which tell readers of PDF/A about properties they don't know. */
  schemas: XmpNode[];
}

export type XmpList = 'Alt' | 'Seq' | 'Bag';

/** The fields of a structure, in whichever of its three forms it is written. */
export function xmpFields(node: XmpNode): XmpNode[] {
  return [...node.attributes, ...node.children].flatMap((field) => {
    if (isNamed(field, 'rdf:Description')) return xmpFields(field);
    return field.prefix === 'rdf' || field.prefix === 'xml' ? [] : [field];
  });
}

/** The items of a list; none for anything else. */
export function xmpItems(node: XmpNode | undefined): XmpNode[] {
  return node?.children[0]?.children.filter((item) => isNamed(item, 'rdf:li')) ?? [];
}

export function xmpField(node: XmpNode, name: XmpName): XmpNode | undefined {
  return xmpFields(node).find((field) => isNamed(field, name));
}

function findRdf(nodes: XmpNode[]): XmpNode[] {
  return nodes.flatMap((node) => (isNamed(node, 'rdf:RDF') ? [node] : findRdf(node.children)));
}

/** All in their order, also those that are written twice. */
export const xmpProperties = (text: string): XmpNode[] => findRdf(parseXmpTree(text)).flatMap(xmpFields);

/** Empty for a document without one. */
export const readXmpPacket = (doc: PDFDocument): XmpPacket => parseXmpPacket(readXmpText(doc));

export function parseXmpPacket(text: string): XmpPacket {
  const properties = new Map<string, XmpNode>();
  const schemas = new Map<string, XmpNode>();
  for (const property of xmpProperties(text)) {
    if (!isNamed(property, 'pdfaExtension:schemas')) properties.set(property.namespace + property.name, property);
    else for (const schema of xmpItems(property)) schemas.set(schemaNamespace(schema), schema);
  }
  return { properties: [...properties.values()], schemas: [...schemas.values()] };
}

/** Uncompressed, as PDF/A wants it, and with one description for each namespace. */
export function writeXmpPacket(doc: PDFDocument, { properties, schemas }: XmpPacket): void {
  const all = [...properties];
  if (schemas.length > 0) all.push(xmpNode('pdfaExtension:schemas', [xmpNode('rdf:Bag', schemas)]));
  const descriptions = [...new Set(all.map(({ namespace }) => namespace))].map((namespace) => {
    const own = all.filter((property) => property.namespace === namespace);
    return writeXmpTree(xmpNode('rdf:Description', own, [xmpNode('rdf:about', '')]));
  });
  const lines = [
    '<?xpacket begin="\ufeff" id="W5M0MpCehiHzreSzNTczkc9d"?>',
    `<x:xmpmeta xmlns:x="${XMP_NAMESPACES.x}"><rdf:RDF xmlns:rdf="${XMP_NAMESPACES.rdf}">`,
    ...descriptions,
    '</rdf:RDF></x:xmpmeta>',
    '<?xpacket end="w"?>',
  ];
  replaceXmp(doc, lines.join('\n'));
}

/** A simple value, or the first item of a list. */
export function xmpPropertyText({ properties }: XmpPacket, name: XmpName): string | undefined {
  const property = properties.find((candidate) => isNamed(candidate, name));
  if (!property?.children.length) return property?.text;
  const items = xmpItems(property);
  const isDefault = (item: XmpNode) =>
    item.attributes.some((attribute) => isNamed(attribute, 'xml:lang') && attribute.text === 'x-default');
  return (items.find(isDefault) ?? items[0])?.text;
}

/** With `list` the text is the one item of such a list. No text removes the property. */
export function setXmpProperty(packet: XmpPacket, name: XmpName, text: string | undefined, list?: XmpList): void {
  packet.properties = packet.properties.filter((property) => !isNamed(property, name));
  if (!text) return;
  const item = xmpNode('rdf:li', text, list === 'Alt' ? [xmpNode('xml:lang', 'x-default')] : []);
  packet.properties.push(xmpNode(name, list ? [xmpNode(`rdf:${list}`, [item])] : text));
}

/** To the second, in UTC. */
export function xmpDate(time: Date): string {
  return time.toISOString().replace(/\.\d+Z$/, 'Z');
}

const schemaNamespace = (schema: XmpNode) => xmpField(schema, 'pdfaSchema:namespaceURI')?.text.trim() ?? '';

const structure = (fields: XmpNode[]) => xmpNode('rdf:li', fields, [xmpNode('rdf:parseType', 'Resource')]);

type PropertyName = Pick<XmpNode, 'namespace' | 'prefix' | 'name'>;

function declarationsOf(packet: XmpPacket, namespace: string) {
  const schema = packet.schemas.find((candidate) => schemaNamespace(candidate) === namespace);
  return { schema, declared: xmpItems(schema && xmpField(schema, 'pdfaSchema:property')) };
}

export function isDeclaredXmpProperty(packet: XmpPacket, { namespace, name }: PropertyName): boolean {
  const { declared } = declarationsOf(packet, namespace);
  return declared.some((item) => xmpField(item, 'pdfaProperty:name')?.text.trim() === name);
}

interface Declaration {
  /** The schema's name; used when the namespace is new to the packet. */
  schema: string;
  valueType: string;
  category?: 'internal' | 'external';
  description: string;
}

/** Describes a property for readers of PDF/A, unless the packet does already. */
export function declareXmpProperty(packet: XmpPacket, property: PropertyName, declaration: Declaration): void {
  if (isDeclaredXmpProperty(packet, property)) return;
  const { schema, declared } = declarationsOf(packet, property.namespace);
  const item = structure([
    xmpNode('pdfaProperty:name', property.name),
    xmpNode('pdfaProperty:valueType', declaration.valueType),
    xmpNode('pdfaProperty:category', declaration.category ?? 'internal'),
    xmpNode('pdfaProperty:description', declaration.description),
  ]);
  const head = schema
    ? xmpFields(schema).filter((field) => !isNamed(field, 'pdfaSchema:property'))
    : [
        xmpNode('pdfaSchema:schema', declaration.schema),
        xmpNode('pdfaSchema:namespaceURI', property.namespace),
        xmpNode('pdfaSchema:prefix', property.prefix),
      ];
  const list = xmpNode('pdfaSchema:property', [xmpNode('rdf:Seq', [...declared, item])]);
  packet.schemas = [...packet.schemas.filter((other) => other !== schema), structure([...head, list])];
}
