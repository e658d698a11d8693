/** Cuts a TrueType file down to some of its glyphs. They keep their numbers, so everything that names them stays right. */

import { readTables } from './true-type-font.ts';
import { paddedLength, writeTables } from './write-true-type.ts';

/** Everything a reader needs to draw; typesetting, small bitmaps and the maker's seal are for those who write. */
const KEPT_TABLES = new Set('cvt fpgm glyf head hhea hmtx loca maxp prep'.split(' '));
/** Only text that names glyphs by another code than their number needs these. */
const TABLES_FOR_CODES = new Set(['OS/2', 'cmap', 'post']);
/** The part of the table `post` that lists no names. */
const POST_HEADER = 32;

const [MORE_PARTS, WORDS, SCALE, SCALES, MATRIX] = [0x20, 1, 8, 0x40, 0x80];

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.length);

/** The glyphs that an outline is put together from. */
function partsOf(outline: Uint8Array): number[] {
  const view = viewOf(outline);
  const parts: number[] = [];
  if (outline.length < 10 || view.getInt16(0) >= 0) return parts;
  for (let at = 10, flags = MORE_PARTS; flags & MORE_PARTS; ) {
    flags = view.getUint16(at);
    parts.push(view.getUint16(at + 2));
    at += 4 + (flags & WORDS ? 4 : 2) + (flags & SCALE ? 2 : flags & SCALES ? 4 : flags & MATRIX ? 8 : 0);
  }
  return parts;
}

/** `byNumber`: no text reaches the glyphs through the file's own character maps. Throws when the file is damaged. */
export function subsetTrueType(bytes: Uint8Array, glyphs: ReadonlySet<number>, byNumber: boolean): Uint8Array {
  const view = viewOf(bytes);
  const tables = readTables(bytes);
  const [head, maxp, loca, glyf] = ['head', 'maxp', 'loca', 'glyf'].map((tag) => {
    const table = tables.get(tag);
    if (!table) throw new Error(`no ${tag}`);
    return table;
  });
  const isLong = view.getInt16(head.at + 50) !== 0;
  // Some files hold more glyphs than they say, and readers find them.
  const count = Math.max(view.getUint16(maxp.at + 4), Math.floor(loca.length / (isLong ? 4 : 2)) - 1);
  const offsetOf = (id: number) => (isLong ? view.getUint32(loca.at + 4 * id) : 2 * view.getUint16(loca.at + 2 * id));
  const outlineOf = (id: number) => {
    const [start, end] = [offsetOf(id), offsetOf(id + 1)];
    // Some programs write them in another order; readers then find out by themselves where one ends.
    if (end < start) throw new Error('outlines out of order');
    return bytes.subarray(glyf.at + start, glyf.at + end);
  };

  const kept = new Set([0, ...glyphs]);
  for (const id of kept) if (id < count) for (const part of partsOf(outlineOf(id))) kept.add(part);
  const outlines = new Uint8Array(glyf.length + 4 * kept.size);
  const offsets = new Uint8Array((count + 1) * 4);
  let end = 0;
  for (let id = 0; id < count; id++) {
    if (kept.has(id)) {
      const outline = outlineOf(id);
      outlines.set(outline, end);
      end += paddedLength(outline.length);
    }
    viewOf(offsets).setUint32(4 * (id + 1), end);
  }
  const newHead = bytes.slice(head.at, head.at + head.length);
  viewOf(newHead).setInt16(50, 1);
  const changed: Record<string, Uint8Array> = { head: newHead, loca: offsets, glyf: outlines.subarray(0, end) };
  const post = tables.get('post');
  if (post) {
    changed.post = bytes.slice(post.at, post.at + POST_HEADER);
    viewOf(changed.post).setUint32(0, 0x30000);
  }
  const written = [...tables].flatMap(([tag, { at, length }]): [string, Uint8Array][] =>
    KEPT_TABLES.has(tag.trim()) || (!byNumber && TABLES_FOR_CODES.has(tag))
      ? [[tag, changed[tag] ?? bytes.subarray(at, at + length)]]
      : [],
  );
  return writeTables(view.getUint32(0), written);
}
