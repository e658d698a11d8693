/** The smallest TrueType file: two glyphs without an outline, each as wide as the font is large. */

const zeros = (count: number) => new Array<number>(count).fill(0);

/** In words of 16 bits, each table a whole number of pairs, sorted by name as the format asks. */
const TABLES = Object.entries({
  glyf: zeros(2),
  // Version, revision, checksum, magic number, flags, units, two dates, box, style, least size, direction, formats.
  head: [1, 0, 1, 0, 0, 0, 0x5f0f, 0x3cf5, 3, 1000, ...zeros(8), 0, -200, 1000, 1000, 0, 8, 2, 0, 0, 0],
  // Version, ascent, descent, gap, widest glyph, extents, caret, reserved, number of widths.
  hhea: [1, 0, 1000, -200, 0, 1000, 0, 0, 0, 1, ...zeros(7), 2],
  hmtx: [1000, 0, 1000, 0],
  loca: zeros(4),
  // Version, number of glyphs, and limits of which only the zones may not be none.
  maxp: [1, 0, 2, 0, 0, 0, 0, 1, ...zeros(8)],
});

export function emptyFontFile(): Uint8Array {
  const directoryEnd = 12 + 16 * TABLES.length;
  const file = new Uint8Array(TABLES.reduce((size, [, words]) => size + 2 * words.length, directoryEnd));
  const view = new DataView(file.buffer);
  const write = (at: number, words: number[]) => {
    for (const [index, word] of words.entries()) view.setUint16(at + 2 * index, word);
  };
  // Version, number of tables, and three aids for a binary search among six.
  write(0, [1, 0, TABLES.length, 64, 2, 32]);
  let offset = directoryEnd;
  for (const [index, [name, words]] of TABLES.entries()) {
    const entry = 12 + 16 * index;
    const checksum = words.reduce((sum, word, at) => sum + (word & 0xffff) * (at % 2 ? 1 : 0x10000), 0);
    file.set(new TextEncoder().encode(name), entry);
    view.setUint32(entry + 4, checksum);
    view.setUint32(entry + 8, offset);
    view.setUint32(entry + 12, 2 * words.length);
    write(offset, words);
    offset += 2 * words.length;
  }
  return file;
}
