/**
 * The XML of an XMP packet as plain records. Not the window's parser, which workers lack and which refuses a whole
 * packet for one stray ampersand: what an invoice says about itself would be lost with it.
 */

import { escapeXml } from '../../formats/xml.ts';

/** Standards prescribe these prefixes, so they are written whatever the packet used before. */
export const XMP_NAMESPACES = {
  x: 'adobe:ns:meta/',
  xml: 'http://www.w3.org/XML/1998/namespace',
  rdf: 'http://www.w3.org/1999/02/22-rdf-syntax-ns#',
  dc: 'http://purl.org/dc/elements/1.1/',
  xmp: 'http://ns.adobe.com/xap/1.0/',
  xmpMM: 'http://ns.adobe.com/xap/1.0/mm/',
  xmpRights: 'http://ns.adobe.com/xap/1.0/rights/',
  pdf: 'http://ns.adobe.com/pdf/1.3/',
  pdfaid: 'http://www.aiim.org/pdfa/ns/id/',
  pdfuaid: 'http://www.aiim.org/pdfua/ns/id/',
  pdfxid: 'http://www.npes.org/pdfx/ns/id/',
  pdfaExtension: 'http://www.aiim.org/pdfa/ns/extension/',
  pdfaSchema: 'http://www.aiim.org/pdfa/ns/schema#',
  pdfaProperty: 'http://www.aiim.org/pdfa/ns/property#',
  pdfaType: 'http://www.aiim.org/pdfa/ns/type#',
  pdfaField: 'http://www.aiim.org/pdfa/ns/field#',
};

/** Such as "dc:title". */
export type XmpName = `${keyof typeof XMP_NAMESPACES}:${string}`;

/** An element, or an attribute with its value as text. */
export interface XmpNode {
  namespace: string;
  /** The standard's own where there is one. */
  prefix: string;
  /** The prefix that the packet used; absent for what was made here. */
  written?: string;
  name: string;
  attributes: XmpNode[];
  children: XmpNode[];
  /** Counts only without children. */
  text: string;
}

type Scope = ReadonlyMap<string, string>;

const STANDARD_SCOPE: Scope = new Map(Object.entries(XMP_NAMESPACES));
const STANDARD_PREFIXES = new Map([...STANDARD_SCOPE].map(([prefix, namespace]) => [namespace, prefix]));

function namedNode(qualified: string, scope: Scope, text = ''): XmpNode {
  const colon = qualified.indexOf(':');
  const written = qualified.slice(0, Math.max(colon, 0));
  const namespace = scope.get(written) ?? '';
  const prefix = STANDARD_PREFIXES.get(namespace) ?? written;
  return { namespace, prefix, written, name: qualified.slice(colon + 1), attributes: [], children: [], text };
}

export function xmpNode(name: XmpName, content: string | XmpNode[], attributes: XmpNode[] = []): XmpNode {
  const node = { ...namedNode(name, STANDARD_SCOPE), attributes };
  return typeof content === 'string' ? { ...node, text: content } : { ...node, children: content };
}

export function isNamed(node: XmpNode, name: XmpName): boolean {
  return `${STANDARD_PREFIXES.get(node.namespace)}:${node.name}` === name;
}

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

export function decodeXmlEntities(text: string): string {
  return text.replace(/&(?:(amp|lt|gt|quot|apos)|#(\d{1,7}|x[\da-fA-F]{1,6}));/g, (whole, name, digits) => {
    if (name) return ENTITIES[name];
    const codePoint = Number(digits.replace('x', '0x'));
    return codePoint <= 0x10ffff ? String.fromCodePoint(codePoint) : whole;
  });
}

const NAME = '[\\p{L}_][\\p{L}\\p{N}_.-]*(?::[\\p{L}_][\\p{L}\\p{N}_.-]*)?';
const VALUE = `"[^"<]*"|'[^'<]*'`;
const ATTRIBUTE = new RegExp(`(${NAME})\\s*=\\s*(${VALUE})`, 'gu');
const TOKEN = new RegExp(
  `<!--[^]*?(?:-->|$)|<!\\[CDATA\\[([^]*?)(?:\\]\\]>|$)|<[?!][^>]*>?|<(/?)(${NAME})((?:\\s+${NAME}\\s*=\\s*(?:${VALUE}))*)\\s*(/?)>|(<?[^<]+)`,
  'gu',
);

/** Deeper elements are read as if they stood on this level, so that nothing that walks the tree overflows. */
const MAX_DEPTH = 60;

/** Never fails. Elements and attributes without a namespace mean nothing in XMP and are left out. */
export function parseXmpTree(text: string): XmpNode[] {
  const root = { node: namedNode('', STANDARD_SCOPE), tag: '', scope: STANDARD_SCOPE };
  const open = [root];
  for (const [, data, closing, tag, attributes, empty, plain] of text.matchAll(TOKEN)) {
    const parent = open[open.length - 1];
    if (!tag) parent.node.text += data ?? decodeXmlEntities(plain ?? '');
    else if (closing) {
      const index = open.findLastIndex((entry) => entry.tag === tag);
      if (index > 0) open.length = index;
    } else {
      const pairs = Array.from(attributes.matchAll(ATTRIBUTE), ([, key, value]) => ({
        key,
        value: decodeXmlEntities(value.slice(1, -1)),
      }));
      const declared = pairs.filter(({ key }) => /^xmlns(:|$)/.test(key));
      const added = declared.map(({ key, value }): [string, string] => [key.slice(6), value]);
      const scope = added.length > 0 ? new Map([...parent.scope, ...added]) : parent.scope;
      const node = namedNode(tag, scope);
      node.attributes = pairs
        .filter(({ key }) => key.includes(':'))
        .map(({ key, value }) => namedNode(key, scope, value))
        .filter(({ namespace }) => namespace);
      if (node.namespace) parent.node.children.push(node);
      if (!empty && open.length < MAX_DEPTH) open.push({ node, tag, scope });
    }
  }
  return root.node.children;
}

/** The element with the declarations of all namespaces in it, apart from those of the packet's frame. */
export function writeXmpTree(root: XmpNode): string {
  const prefixes = new Map<string, string>();
  const qualified = ({ namespace, prefix, name }: XmpNode) => {
    if (!prefixes.has(namespace)) {
      const isTaken = STANDARD_SCOPE.has(prefix) || [...prefixes.values()].includes(prefix);
      prefixes.set(namespace, STANDARD_PREFIXES.get(namespace) ?? (prefix && !isTaken ? prefix : `ns${prefixes.size}`));
    }
    return `${prefixes.get(namespace)}:${name}`;
  };
  const write = (node: XmpNode): string => {
    const tag = qualified(node);
    const attributes = new Map(node.attributes.map((attribute) => [qualified(attribute), attribute.text]));
    const content = node.children.length > 0 ? node.children.map(write).join('') : escapeXml(node.text);
    for (const [namespace, prefix] of node === root ? prefixes : []) {
      if (prefix !== 'rdf' && prefix !== 'xml') attributes.set(`xmlns:${prefix}`, namespace);
    }
    const written = Array.from(attributes, ([key, value]) => ` ${key}="${escapeXml(value)}"`).join('');
    return `<${tag}${written}>${content}</${tag}>`;
  };
  return write(root);
}
