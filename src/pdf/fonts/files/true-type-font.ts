/** Finds out which glyphs of a TrueType or OpenType file have an outline. Subsets lack tables that font libraries need. */

import { decodeLatin1 } from '../../../formats/bytes.ts';
import { glyphCodePoint } from '../glyph-tables.ts';
import { readCompactFont } from './compact-font.ts';
import type { HeldGlyphs } from './held-glyphs.ts';
import { trueTypeOutline } from './true-type-outline.ts';

/** Letters and signs that look alike and share a name. */
const TWINS: ReadonlyMap<number, number> = new Map([
  [0x394, 0x2206],
  [0x3a9, 0x2126],
  [0xb5, 0x3bc],
]);

/** An outline's header alone takes this many bytes. */
const EMPTY_GLYPH = 12;

/** Where each table of the file begins, and its bytes. */
export function readTables(bytes: Uint8Array): Map<string, { at: number; length: number }> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  const tables = new Map<string, { at: number; length: number }>();
  for (let index = 0; index < view.getUint16(4); index++) {
    const at = 12 + 16 * index;
    const tag = decodeLatin1(bytes.subarray(at, at + 4));
    tables.set(tag, { at: view.getUint32(at + 8), length: view.getUint32(at + 12) });
  }
  return tables;
}

export function readTrueTypeFont(bytes: Uint8Array): HeldGlyphs {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  const tables = readTables(bytes);
  const compact = tables.get('CFF ')?.at;
  if (compact) return readCompactFont(bytes.subarray(compact));

  const [head, maxp, loca, cmap, glyf] = ['head', 'maxp', 'loca', 'cmap', 'glyf'].map((tag) => tables.get(tag)?.at);
  if (!head || !maxp || !loca) throw new Error('no outlines');
  const offsetOf = (id: number) =>
    view.getInt16(head + 50) ? view.getUint32(loca + 4 * id) : 2 * view.getUint16(loca + 2 * id);
  const drawsGlyph = (id: number) =>
    id > 0 && id < view.getUint16(maxp + 4) && offsetOf(id + 1) - offsetOf(id) > EMPTY_GLYPH;

  const outlineOfGlyph = (id: number) =>
    glyf && drawsGlyph(id) ? trueTypeOutline(view, glyf + offsetOf(id), 1000 / view.getUint16(head + 18)) : undefined;

  const maps = new Map<string, number>();
  for (let index = 0; cmap && index < view.getUint16(cmap + 2); index++) {
    const at = cmap + 4 + 8 * index;
    const platform = view.getUint16(at);
    maps.set(platform === 0 ? '3,1' : `${platform},${view.getUint16(at + 2)}`, cmap + view.getUint32(at + 4));
  }
  const find = (map: string, code: number | undefined) => {
    const at = maps.get(map);
    return at === undefined || code === undefined || code < 0 ? 0 : glyphInMap(view, at, code);
  };
  const glyphOf = (code: number, name: string | undefined) => {
    const codePoint = name ? glyphCodePoint(name) : undefined;
    if (codePoint && maps.has('3,1')) return find('3,1', codePoint) || find('3,1', TWINS.get(codePoint));
    if (maps.has('3,0')) return find('3,0', 0xf000 + code) || find('3,0', code);
    return codePoint ? find('1,0', macRomanCode(codePoint)) : find('1,0', code) || find('3,1', code);
  };
  const style = view.getUint16(head + 44);
  return {
    glyphOfCode: glyphOf,
    style: { bold: (style & 1) !== 0, italic: (style & 2) !== 0 },
    drawsGlyph,
    outlineOfGlyph,
    outlineOfCode: (code, name) => outlineOfGlyph(glyphOf(code, name)),
    drawsCode: (code, name) => (name === 'space' ? glyphOf(code, name) > 0 : drawsGlyph(glyphOf(code, name))),
  };
}

/** Every glyph that one of the file's character maps gives for one of the codes. */
export function glyphsOfCodes(bytes: Uint8Array, codes: readonly number[]): number[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  const cmap = readTables(bytes).get('cmap')?.at;
  const maps = cmap ? Array.from({ length: view.getUint16(cmap + 2) }, (_, index) => cmap + 4 + 8 * index) : [];
  return maps
    .flatMap((at) => codes.map((code) => glyphInMap(view, cmap! + view.getUint32(at + 4), code)))
    .filter((glyph) => glyph > 0);
}

/** Where the maps of symbol fonts may list a code. */
export const symbolCodes = (code: number) => [code, 0xf000 + code, 0xf100 + code, 0xf200 + code];

/** What a character is called in a map by code point, and in an old one by the codes of the Mac. */
export const codesOfCharacter = (codePoint: number) => [codePoint, macRomanCode(codePoint)].filter((code) => code >= 0);

const macRoman = new TextDecoder('macintosh').decode(Uint8Array.from({ length: 256 }, (_, code) => code));

export const macRomanCodePoint = (code: number) => macRoman.charCodeAt(code);

export const macRomanCode = (codePoint: number) => macRoman.indexOf(String.fromCodePoint(codePoint));

/** 0 for a code that the character map at this offset doesn't have. */
export function glyphInMap(view: DataView, at: number, code: number): number {
  const word = (offset: number) => view.getUint16(at + offset);
  const format = word(0);
  if (format === 0) return code < 256 ? view.getUint8(at + 6 + code) : 0;
  if (format === 6) return code >= word(6) && code < word(6) + word(8) ? word(10 + 2 * (code - word(6))) : 0;
  if (format !== 4) return 0;
  const size = word(6);
  for (let segment = 0; segment < size; segment += 2) {
    if (word(14 + segment) < code) continue;
    const [first, delta, range] = [1, 2, 3].map((list) => word(16 + list * size + segment));
    if (code < first) return 0;
    const id = range ? word(16 + 3 * size + segment + range + 2 * (code - first)) : code;
    return range && !id ? 0 : (id + delta) & 0xffff;
  }
  return 0;
}
