/** A TrueType file by its numbers: how wide each glyph is, which codes reach it, and the same file with both changed. */

import { concatBytes } from '../../../formats/bytes.ts';
import { glyphInMap, readTables } from './true-type-font.ts';
import { writeTables } from './write-true-type.ts';

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.length);

export interface TrueTypeGlyphs {
  count: number;
  /** The character maps, by platform and encoding: "3,1" for Unicode, "3,0" for signs, "1,0" for the Mac. */
  maps: ReadonlyMap<string, number>;
  /** 0 for what the map doesn't have. */
  find(map: string, code: number): number;
  /** In thousandths of the size. */
  width(glyph: number): number;
  /** Readers find glyphs also by the names that the file may give them. */
  hasNames: boolean;
}

const NO_NAMES = 0x30000;

/** Throws for a file without the tables that every reader needs. */
export function readTrueTypeGlyphs(bytes: Uint8Array): TrueTypeGlyphs {
  const view = viewOf(bytes);
  const tables = readTables(bytes);
  const at = (tag: string) => {
    const table = tables.get(tag);
    if (!table) throw new Error(`no ${tag}`);
    return table.at;
  };
  const [head, maxp, hhea, hmtx] = ['head', 'maxp', 'hhea', 'hmtx'].map(at);
  const cmap = tables.get('cmap')?.at;
  const post = tables.get('post')?.at;
  const maps = new Map<string, number>();
  for (let index = 0; cmap && index < view.getUint16(cmap + 2); index++) {
    const entry = cmap + 4 + 8 * index;
    maps.set(`${view.getUint16(entry)},${view.getUint16(entry + 2)}`, cmap + view.getUint32(entry + 4));
  }
  const measured = view.getUint16(hhea + 34);
  return {
    count: view.getUint16(maxp + 4),
    maps,
    find(map, code) {
      const start = maps.get(map);
      return start === undefined || code < 0 ? 0 : glyphInMap(view, start, code);
    },
    hasNames: post !== undefined && view.getUint32(post) !== NO_NAMES,
    width: (glyph) => (1000 * view.getUint16(hmtx + 4 * Math.min(glyph, measured - 1))) / view.getUint16(head + 18),
  };
}

export interface TrueTypeChange {
  /** By glyph, in thousandths of the size. */
  widths: ReadonlyMap<number, number>;
  /**
   * The glyph of each code, in place of the file's own character maps. One past the last glyph is a new, empty one; those
   * behind it look like the sign for missing letters.
   */
  codes?: ReadonlyMap<number, number>;
  /** How many glyphs the file shall have at least. */
  least?: number;
}

/** All glyphs with a width of their own, and room for new ones at the end. */
function metricsWith(bytes: Uint8Array, widths: ReadonlyMap<number, number>, count: number): Uint8Array {
  const view = viewOf(bytes);
  const tables = readTables(bytes);
  const [head, hhea, hmtx] = ['head', 'hhea', 'hmtx'].map((tag) => tables.get(tag)!);
  const measured = view.getUint16(hhea.at + 34);
  const metrics = new Uint8Array(4 * count);
  const oldCount = view.getUint16(tables.get('maxp')!.at + 4);
  for (let index = 0; index < count; index++) {
    // The new ones are placed like the sign for missing letters.
    const glyph = index < oldCount ? index : 0;
    const width = widths.get(index);
    const own = view.getUint16(hmtx.at + 4 * Math.min(glyph, measured - 1));
    const bearing = glyph < measured ? 4 * glyph + 2 : 4 * measured + 2 * (glyph - measured);
    viewOf(metrics).setUint16(
      4 * index,
      width === undefined ? own : Math.round((width * view.getUint16(head.at + 18)) / 1000),
    );
    if (bearing + 2 <= hmtx.length) viewOf(metrics).setInt16(4 * index + 2, view.getInt16(hmtx.at + bearing));
  }
  return metrics;
}

/** The same list once for the Mac and once for fonts of signs, since readers differ in which they ask. */
function characterMaps(codes: ReadonlyMap<number, number>): Uint8Array {
  const glyphs = Array.from({ length: 256 }, (_, code) => codes.get(code) ?? 0);
  const [forMac, forSigns] = [new Uint8Array(10 + 512), new Uint8Array(32 + 512)];
  const write = (table: Uint8Array, words: readonly number[]) => {
    for (const [index, word] of words.entries()) viewOf(table).setUint16(2 * index, word);
  };
  write(forMac, [6, forMac.length, 0, 0, 256, ...glyphs]);
  // One run of codes from 0xf000 on, and the closing one.
  write(forSigns, [4, forSigns.length, 0, 4, 4, 1, 0, 0xf0ff, 0xffff, 0, 0xf000, 0xffff, 0, 1, 4, 0, ...glyphs]);
  const table = new Uint8Array(20 + forMac.length + forSigns.length);
  write(table, [0, 2, 1, 0, 0, 20, 3, 0, 0, 20 + forMac.length]);
  table.set(forMac, 20);
  table.set(forSigns, 20 + forMac.length);
  return table;
}

export function changeTrueType(bytes: Uint8Array, { widths, codes, least = 0 }: TrueTypeChange): Uint8Array {
  const view = viewOf(bytes);
  const tables = readTables(bytes);
  const copy = (tag: string) => {
    const { at, length } = tables.get(tag)!;
    return bytes.slice(at, at + length);
  };
  const oldCount = view.getUint16(tables.get('maxp')!.at + 4);
  const count = Math.max(oldCount, least, ...Array.from(codes?.values() ?? [], (glyph) => glyph + 1));
  const changed = new Map([
    ['hhea', copy('hhea')],
    ['hmtx', metricsWith(bytes, widths, count)],
  ]);
  viewOf(changed.get('hhea')!).setUint16(34, count);
  if (codes) changed.set('cmap', characterMaps(codes));
  if (count > oldCount) {
    const isLong = view.getInt16(tables.get('head')!.at + 50) !== 0;
    const offsets = viewOf(copy('loca'));
    const offsetOf = (glyph: number) => (isLong ? offsets.getUint32(4 * glyph) : 2 * offsets.getUint16(2 * glyph));
    const end = offsetOf(oldCount);
    const sign = copy('glyf').subarray(offsetOf(0), offsetOf(1));
    const signs = Math.max(0, count - oldCount - 1);
    const longer = viewOf(new Uint8Array((isLong ? 4 : 2) * (count + 1)));
    for (let glyph = 0; glyph <= count; glyph++) {
      const start = glyph <= oldCount ? offsetOf(glyph) : end + sign.length * (glyph - oldCount - 1);
      if (isLong) longer.setUint32(4 * glyph, start);
      else longer.setUint16(2 * glyph, start / 2);
    }
    changed.set('loca', new Uint8Array(longer.buffer)).set('maxp', copy('maxp'));
    if (signs > 0)
      changed.set('glyf', concatBytes(copy('glyf').subarray(0, end), ...Array.from({ length: signs }, () => sign)));
    viewOf(changed.get('maxp')!).setUint16(4, count);
  }
  const tags = [...new Set([...tables.keys(), ...changed.keys()])].sort();
  return writeTables(
    view.getUint32(0),
    tags.map((tag) => [tag, changed.get(tag) ?? copy(tag)]),
  );
}
