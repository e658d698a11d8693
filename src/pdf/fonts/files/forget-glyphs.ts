/**
 * Takes the traces of unused glyphs out of a font file. Subsets number their glyphs as the text first needed them, so
 * these spell words that are gone: by their outlines, by their widths, and by the codes that reach them.
 */

import { glyphCodePoint } from '../glyph-tables.ts';
import { type CompactFont, openCompactFont } from './compact-font.ts';
import { glyphInMap, readTables } from './true-type-font.ts';
import { writeTables } from './write-true-type.ts';

const MAC = 1;
/** The program of a compact glyph that draws nothing. */
const END = 14;
/** Stands for each letter of a name that is gone. */
const FILLER = 0x78;

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.length);

function tableOf(words: readonly number[]): Uint8Array {
  const table = new Uint8Array(2 * words.length);
  for (const [index, word] of words.entries()) viewOf(table).setUint16(2 * index, word);
  return table;
}

/** One run for each code. */
function mapByRuns(codes: readonly [number, number][]): Uint8Array {
  const runs = [...codes, [0xffff, 0]];
  const power = Math.floor(Math.log2(runs.length));
  const search = [2 << power, power, 2 * runs.length - (2 << power)];
  const firsts = runs.map(([code]) => code);
  const shifts = runs.map(([code, glyph]) => (glyph - code) & 0xffff);
  const offsets = runs.map(() => 0);
  const words = [2 * runs.length, ...search, ...firsts, 0, ...firsts, ...shifts, ...offsets];
  return tableOf([4, 6 + 2 * words.length, 0, ...words]);
}

function mapFromFirst(codes: readonly [number, number][]): Uint8Array {
  const glyphs = new Map(codes);
  const first = codes[0]?.[0] ?? 0;
  const listed = Array.from({ length: (codes.at(-1)?.[0] ?? -1) - first + 1 }, (_, at) => glyphs.get(first + at) ?? 0);
  return tableOf([6, 10 + 2 * listed.length, 0, first, listed.length, ...listed]);
}

/** The file's own character maps with nothing but the codes of the glyphs in `kept`. */
function characterMaps(bytes: Uint8Array, at: number, kept: ReadonlySet<number>): Uint8Array {
  const view = viewOf(bytes);
  const maps = Array.from({ length: view.getUint16(at + 2) }, (_, index) => {
    const entry = at + 4 + 8 * index;
    const [platform, encoding] = [view.getUint16(entry), view.getUint16(entry + 2)];
    const codes: [number, number][] = [];
    for (let code = 0; code < (platform === MAC ? 0x100 : 0xffff); code++) {
      const glyph = glyphInMap(view, at + view.getUint32(entry + 4), code);
      if (glyph > 0 && kept.has(glyph)) codes.push([code, glyph]);
    }
    return { platform, encoding, table: (platform === MAC ? mapFromFirst : mapByRuns)(codes) };
  });
  const start = 4 + 8 * maps.length;
  const written = new Uint8Array(maps.reduce((size, { table }) => size + table.length, start));
  viewOf(written).setUint16(2, maps.length);
  let to = start;
  for (const [index, { platform, encoding, table }] of maps.entries()) {
    viewOf(written).setUint16(4 + 8 * index, platform);
    viewOf(written).setUint16(6 + 8 * index, encoding);
    viewOf(written).setUint32(8 + 8 * index, to);
    written.set(table, to);
    to += table.length;
  }
  return written;
}

/** For a file that `subsetTrueType` has rid of the outlines. Those it kept as parts of others keep their widths. */
export function forgetTrueTypeGlyphs(bytes: Uint8Array, kept: ReadonlySet<number>): Uint8Array {
  const view = viewOf(bytes);
  const tables = readTables(bytes);
  const [hhea, hmtx, loca] = ['hhea', 'hmtx', 'loca'].map((tag) => tables.get(tag)!);
  const measured = view.getUint16(hhea.at + 34);
  const metrics = bytes.slice(hmtx.at, hmtx.at + hmtx.length);
  for (let glyph = 1; glyph < loca.length / 4 - 1; glyph++) {
    const isDrawn = view.getUint32(loca.at + 4 * glyph) < view.getUint32(loca.at + 4 * glyph + 4);
    if (isDrawn || kept.has(glyph)) continue;
    // The last width is that of all glyphs behind it.
    if (glyph < measured - 1) metrics.fill(0, 4 * glyph, 4 * glyph + 4);
    else if (glyph >= measured) metrics.fill(0, 2 * (measured + glyph), 2 * (measured + glyph) + 2);
  }
  return writeTables(
    view.getUint32(0),
    Array.from(tables, ([tag, { at, length }]) => {
      if (tag === 'hmtx') return [tag, metrics];
      return [tag, tag === 'cmap' ? characterMaps(bytes, at, kept) : bytes.subarray(at, at + length)];
    }),
  );
}

/** Accented letters may be put together from these and the plain letter. */
const ACCENTS =
  /^(?:acute|breve|caron|cedilla|circumflex|dieresis|dotaccent|dotless[ij]|grave|hungarumlaut|macron|ogonek|ring|tilde)$/;

function characterOf(name: string | undefined): string {
  const codePoint = name ? glyphCodePoint(name) : undefined;
  return codePoint ? String.fromCodePoint(codePoint) : '';
}

/** Whether one of the glyphs in `kept` is the one of that name, or may be put together from it. */
export function neededFor(kept: Iterable<string | undefined>): (name: string) => boolean {
  const names = new Set(kept);
  const letters = Array.from(names, characterOf).filter(Boolean);
  const plain = new Set(letters.map((letter) => letter.normalize('NFD').charAt(0)));
  return (name) => names.has(name) || ACCENTS.test(name) || plain.has(characterOf(name));
}

/**
 * The numbers that a list gives to glyphs, and where each stands: one by one, or in runs that begin with it. Only runs of
 * one glyph can lose theirs; longer ones follow the alphabet and not the text.
 */
function* singleEntries(
  view: DataView,
  { at, format, size, end }: { at: number; format: number; size: number; end: number },
): Generator<[glyph: number, at: number]> {
  const lengthBytes = format === 0 ? 0 : format;
  for (let glyph = 1, place = at; glyph < end; place += size + lengthBytes) {
    const more = lengthBytes === 0 ? 0 : lengthBytes === 1 ? view.getUint8(place + size) : view.getUint16(place + size);
    if (more === 0) yield [glyph, place];
    glyph += more + 1;
  }
}

/** The glyphs' names or CIDs, and the codes that the file itself gives them. */
function forgetCompactNames(bytes: Uint8Array, font: CompactFont, isKept: (glyph: number) => boolean): void {
  const { charsetAt, encodingAt, ids, isByCid, ownName, programs } = font;
  const view = viewOf(bytes);
  if (charsetAt > 2) {
    const list = { at: charsetAt + 1, format: view.getUint8(charsetAt), size: 2, end: programs.count };
    for (const [glyph, at] of singleEntries(view, list)) if (!isKept(glyph)) view.setUint16(at, 0);
    const keptIds = new Set(ids.filter((_, glyph) => isKept(glyph)));
    if (!isByCid) for (const id of ids) if (!keptIds.has(id)) ownName(id)?.fill(FILLER);
  }
  if (isByCid || encodingAt <= 1) return;
  const format = view.getUint8(encodingAt) & 0x7f;
  const count = view.getUint8(encodingAt + 1);
  const list = { at: encodingAt + 2, format, size: 1, end: format === 0 ? count + 1 : programs.count };
  const entries = [...singleEntries(view, list)].filter(([, at]) => at < encodingAt + 2 + count * (1 + format));
  const taken = new Set(entries.flatMap(([glyph, at]) => (isKept(glyph) ? view.getUint8(at) : [])));
  const free = Array.from({ length: 256 }, (_, code) => code).find((code) => !taken.has(code)) ?? 0;
  for (const [glyph, at] of entries) if (!isKept(glyph)) view.setUint8(at, free);
}

/**
 * `kept` holds the names of the glyphs, or their CIDs. The others become blanks of the same length, without what they were
 * called.
 */
export function forgetCompactGlyphs(bytes: Uint8Array, kept: ReadonlySet<string | number>): Uint8Array {
  const changed = bytes.slice();
  const font = openCompactFont(changed);
  const { programs, glyphOf, isByCid, names } = font;
  const glyphs = new Set([
    0,
    ...Array.from(kept, (name) => (isByCid || typeof name === 'string' ? glyphOf(name) : name)),
  ]);
  const isNeeded = neededFor(Array.from(glyphs, (glyph) => names[glyph]));
  const isKept = (glyph: number) => glyphs.has(glyph) || (glyph < names.length && isNeeded(names[glyph]));
  for (let glyph = 0; glyph < programs.count; glyph++) if (!isKept(glyph)) programs.item(glyph).fill(END);
  forgetCompactNames(changed, font, isKept);
  return changed;
}
