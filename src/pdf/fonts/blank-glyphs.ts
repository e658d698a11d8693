/** Takes shapes out of a TrueType font file, in place: every other glyph stays as and where it is. */

const COMPOSITE = { words: 1, more: 0x20, scale: 8, scales: 0x40, matrix: 0x80 };

interface Table {
  /** Where the directory holds its checksum. */
  sumAt: number;
  start: number;
  length: number;
}

function readTables(view: DataView): Map<string, Table> {
  const tables = new Map<string, Table>();
  for (let index = 0; index < view.getUint16(4); index++) {
    const at = 12 + 16 * index;
    const name = String.fromCharCode(...[0, 1, 2, 3].map((byte) => view.getUint8(at + byte)));
    tables.set(name, { sumAt: at + 4, start: view.getUint32(at + 8), length: view.getUint32(at + 12) });
  }
  return tables;
}

/** An accented letter may be drawn from others. */
function partsOf(view: DataView, start: number, end: number): number[] {
  if (end - start < 10 || view.getInt16(start) >= 0) return [];
  const parts: number[] = [];
  let at = start + 10;
  let flags = COMPOSITE.more;
  while (flags & COMPOSITE.more) {
    flags = view.getUint16(at);
    parts.push(view.getUint16(at + 2));
    at += flags & COMPOSITE.words ? 8 : 6;
    at += flags & COMPOSITE.scale ? 2 : flags & COMPOSITE.scales ? 4 : flags & COMPOSITE.matrix ? 8 : 0;
  }
  return parts;
}

/** Undefined for a file of another kind. The first glyph always stays. */
export function keepGlyphs(file: Uint8Array, used: Iterable<number>): Uint8Array | undefined {
  const bytes = file.slice();
  const view = new DataView(bytes.buffer);
  const tables = readTables(view);
  const [head, loca, glyf, hhea, hmtx] = ['head', 'loca', 'glyf', 'hhea', 'hmtx'].map((name) => tables.get(name));
  if (!head || !loca || !glyf || !hhea || !hmtx) return undefined;
  const isLong = view.getInt16(head.start + 50) === 1;
  const count = loca.length / (isLong ? 4 : 2) - 1;
  const offset = (glyph: number) =>
    glyf.start + (isLong ? view.getUint32(loca.start + 4 * glyph) : 2 * view.getUint16(loca.start + 2 * glyph));
  const kept = new Set([0, ...used]);
  for (const glyph of kept) {
    if (glyph < count) for (const part of partsOf(view, offset(glyph), offset(glyph + 1))) kept.add(part);
  }
  const widths = view.getUint16(hhea.start + 34);
  for (let glyph = 0; glyph < count; glyph++) {
    if (kept.has(glyph)) continue;
    bytes.fill(0, offset(glyph), offset(glyph + 1));
    // Letters can be told by their widths.
    if (glyph < widths) view.setUint32(hmtx.start + 4 * glyph, 0);
  }
  for (const { sumAt, start, length } of [glyf, hmtx]) {
    let sum = 0;
    for (let at = start; at + 4 <= Math.min(bytes.length, start + length + 3); at += 4) sum += view.getUint32(at);
    view.setUint32(sumAt, sum % 2 ** 32);
  }
  return bytes;
}
