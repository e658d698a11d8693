/** Whether a packet is sound XML and RDF. The program reads broken ones all the same; archives don't take them. */

const NAME = '[\\p{L}_][\\p{L}\\p{N}_.-]*(?::[\\p{L}_][\\p{L}\\p{N}_.-]*)?';
const TEXT = '(?:[^<&]|&(?:\\w+|#\\d+|#x[\\da-fA-F]+);)+';
const VALUES = `"(?:[^"<&]|&[#\\w]+;)*"|'(?:[^'<&]|&[#\\w]+;)*'`;
const ATTRIBUTES = `(?:\\s+${NAME}\\s*=\\s*(?:${VALUES}))*`;
const PIECE = new RegExp(`<!--[^]*?-->|<\\?[^]*?\\?>|<(/?)(${NAME})(${ATTRIBUTES})\\s*(/?)>|${TEXT}`, 'uy');

/** Every element is closed, and every prefix is explained. */
export function isSoundPacket(text: string): boolean {
  const trimmed = text.replace(/^\ufeff/, '').replace(/[\s\0]+$/, '');
  const open: { name: string; hasChildren: boolean; hasText: boolean; isStructure: boolean }[] = [];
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
    if (parent && (name ? !closes : /^[^<]*\S/.test(piece[0]))) parent[name ? 'hasChildren' : 'hasText'] = true;
    if (parent?.hasChildren && parent.hasText) return false;
    if (!name) continue;
    if (closes && attributes) return false;
    const used = [name, ...Array.from(attributes.matchAll(/\s([^\s=]+)\s*=/g), ([, attribute]) => attribute)];
    if (!used.every((one) => prefixes.has(prefixOf(one)))) return false;
    const isStructure = /\srdf:parseType\s*=\s*["']Resource/.test(attributes);
    // A list is a value by itself, and no part of a structure.
    if (!closes && /^rdf:(Alt|Bag|Seq)$/.test(name) && (isStructure || parent?.isStructure)) return false;
    if (closes && open.pop()?.name !== name) return false;
    if (!closes && !isEmpty) open.push({ name, hasChildren: false, hasText: false, isStructure });
  }
  return open.length === 0;
}
