/** Whether a packet is sound XML and RDF. The program reads broken ones all the same; archives don't take them. */

import { xmpProperties } from '../../../pdf/metadata/xmp-packet.ts';

const NAME = '[\\p{L}_][\\p{L}\\p{N}_.-]*(?::[\\p{L}_][\\p{L}\\p{N}_.-]*)?';
/** XML knows no others, though web pages do. */
const ENTITY = '&(?:amp|lt|gt|quot|apos|#\\d+|#x[\\da-fA-F]+);';
const TEXT = `(?:[^<&]|${ENTITY})+`;
const VALUES = `"(?:[^"<&]|${ENTITY})*"|'(?:[^'<&]|${ENTITY})*'`;
const ATTRIBUTES = `(?:\\s+${NAME}\\s*=\\s*(?:${VALUES}))*`;
const PIECE = new RegExp(`<!--[^]*?-->|<\\?[^]*?\\?>|<(/?)(${NAME})(${ATTRIBUTES})\\s*(/?)>|${TEXT}`, 'uy');

/** Readers take one of two values, and strict ones neither. */
function statesTwice(text: string): boolean {
  const names = xmpProperties(text).map(({ namespace, name }) => namespace + name);
  return new Set(names).size < names.length;
}

/** Every element is closed, every prefix is explained, and every property stands there once. */
export function isSoundPacket(text: string): boolean {
  const trimmed = text.replace(/^\ufeff/, '').replace(/[\s\0]+$/, '');
  const open: { name: string; hasChildren: boolean; hasText: boolean; isStructure: boolean; fields: Set<string> }[] =
    [];
  const prefixes = new Set([
    'xml',
    'xmlns',
    '',
    ...Array.from(trimmed.matchAll(/xmlns:([^\s=]+)/g), ([, name]) => name),
  ]);
  const prefixOf = (name: string) => name.slice(0, Math.max(0, name.indexOf(':')));
  PIECE.lastIndex = 0;
  for (let at = 0; at < trimmed.length; at = PIECE.lastIndex) {
    const piece = PIECE.exec(trimmed);
    if (!piece) return false;
    const [, closes, name, attributes, isEmpty] = piece;
    const parent = open.at(-1);
    // RDF knows texts and elements, but not both in one place.
    const isText = /^[^<]*[^\s<]/.test(piece[0]);
    if (isText && !parent) return false;
    if (parent && (name ? !closes : isText)) parent[name ? 'hasChildren' : 'hasText'] = true;
    if (parent?.hasChildren && parent.hasText) return false;
    if (!name) continue;
    if (closes && attributes) return false;
    const used = [name, ...Array.from(attributes.matchAll(/\s([^\s=]+)\s*=/g), ([, attribute]) => attribute)];
    if (!used.every((one) => prefixes.has(prefixOf(one)))) return false;
    const isStructure = /\srdf:parseType\s*=\s*["']Resource/.test(attributes);
    // A list is a value by itself, and no part of a structure.
    if (!closes && /^rdf:(Alt|Bag|Seq)$/.test(name) && (isStructure || parent?.isStructure)) return false;
    if (closes && open.pop()?.name !== name) return false;
    // Readers take one of two fields by the same name, and strict ones neither.
    if (!closes && (parent?.isStructure || parent?.name === 'rdf:Description')) {
      if (parent.fields.has(name)) return false;
      parent.fields.add(name);
    }
    if (!closes && !isEmpty) open.push({ name, hasChildren: false, hasText: false, isStructure, fields: new Set() });
  }
  return open.length === 0 && !statesTwice(text);
}
