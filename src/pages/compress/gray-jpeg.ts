/**
 * A gray JPEG from the brightness of a coloured one, without computing the picture anew. Browsers write coloured ones
 * only, in which the empty channels of a gray scan take room.
 */

import { concatBytes } from '../../formats/bytes.ts';

/** Of a channel in the picture that is read. */
interface Channel {
  id: number;
  /** Blocks across and down in each unit that the channels share. */
  across: number;
  down: number;
  /**
   * The number of its table in `Picture.quantisation`, not the table itself.
   */
  quantisation: number;
  dc: Uint16Array;
  ac: Uint16Array;
}

const [START, END, FRAME, HUFFMAN, QUANTISATION, RESTARTS, SCAN] = [0xd8, 0xd9, 0xc0, 0xc4, 0xdb, 0xdd, 0xda];
const BLOCK = 8;
const LONGEST_CODE = 16;

/** By the next 16 bits: the length of the code that they begin with, and its symbol. */
function decodingTable(counts: Uint8Array, symbols: Uint8Array): Uint16Array {
  // Codes are handed out in rising order, so each one owns a run of neighbouring entries: one of 2
  // bits fills 2 ** 14 of the 65536. An entry holds the length in its upper byte and the symbol in
  // its lower one. Entries that no code claims stay 0 and read as symbol 0 with no bits consumed.
  const table = new Uint16Array(2 ** LONGEST_CODE);
  let at = 0;
  let next = 0;
  for (let length = 1; length <= LONGEST_CODE; length++) {
    const span = 2 ** (LONGEST_CODE - length);
    for (let index = 0; index < counts[length - 1]; index++) {
      table.fill((length << 8) | symbols[next++], at, at + span);
      at += span;
    }
  }
  return table;
}

/**
 * `bits` holds the latest 24 bits and `count` says how many of them are still unread. Bytes are
 * fetched only while fewer than 16 are there, so at most 15 + 8 = 23 are waiting and none is
 * pushed out.
 */
class BitReader {
  private readonly data: Uint8Array;
  private at: number;
  private bits = 0;
  private count = 0;

  constructor(data: Uint8Array, at: number) {
    this.data = data;
    this.at = at;
  }

  /** At most 16 bits, which stay. */
  private peek(length: number): number {
    while (this.count < length) {
      const byte = this.data[this.at] ?? 0;
      // A byte of ones is followed by a zero, so that it is no marker. Behind the last one come zeros.
      const isMarker = byte === 0xff && this.data[this.at + 1] !== 0;
      if (!isMarker) this.at += byte === 0xff ? 2 : 1;
      this.bits = ((this.bits << 8) | (isMarker ? 0 : byte)) & 0xffffff;
      this.count += 8;
    }
    return (this.bits >> (this.count - length)) & (2 ** length - 1);
  }

  read(length: number): number {
    const value = length > 0 ? this.peek(length) : 0;
    this.count -= length;
    return value;
  }

  symbol(table: Uint16Array): number {
    const entry = table[this.peek(LONGEST_CODE)];
    // `peek` looked at 16 bits, but only those of the code are used up; the others belong to what
    // follows.
    this.count -= entry >> 8;
    return entry & 0xff;
  }
}

class BitWriter {
  private data = new Uint8Array(2 ** 16);
  private length = 0;
  private bits = 0;
  private count = 0;

  /**
   * `value` must fit in `length` bits, since it is merged by OR. At most 7 bits are left over from
   * one call to the next, so 16 more stay well within 32-bit arithmetic.
   */
  write(value: number, length: number): void {
    this.bits = (this.bits << length) | value;
    this.count += length;
    while (this.count >= 8) {
      this.count -= 8;
      this.byte((this.bits >> this.count) & 0xff);
    }
    this.bits &= 2 ** this.count - 1;
  }

  private byte(value: number): void {
    // Room for two, because a byte of ones brings a zero along.
    if (this.length + 2 > this.data.length) {
      const longer = new Uint8Array(2 * this.data.length);
      longer.set(this.data);
      this.data = longer;
    }
    this.data[this.length++] = value;
    if (value === 0xff) this.data[this.length++] = 0;
  }

  finish(): Uint8Array {
    // Fills the last byte with ones: after 3 bits, 5 more with the value 31. No code consists of
    // ones alone, so the filling can't pass for a symbol.
    if (this.count > 0) this.write(2 ** (8 - this.count) - 1, 8 - this.count);
    return this.data.subarray(0, this.length);
  }
}

interface CodeTable {
  counts: number[];
  symbols: number[];
}

/** The shortest codes for symbols that occur this often, none longer than 16 bits and none of ones alone. */
function shortestCodes(frequencies: Uint32Array): CodeTable {
  const used = [...frequencies.keys()].filter((symbol) => frequencies[symbol] > 0);
  // The reserved symbol takes the code of ones; it is the rarest, so it ends up among the longest.
  let trees = [...used, -1].map((symbol) => ({ weight: symbol < 0 ? 0 : frequencies[symbol], leaves: [symbol] }));
  const lengths = new Map<number, number>(trees.map(({ leaves }) => [leaves[0], 0]));
  // Joins the two rarest trees until one is left; each time, all leaves below move one bit deeper.
  // Frequencies 5, 2 and 1 get the lengths 1, 2 and 3, and the reserved symbol 3 as well.
  while (trees.length > 1) {
    trees.sort((a, b) => a.weight - b.weight);
    const [one, other, ...rest] = trees;
    const leaves = [...one.leaves, ...other.leaves];
    for (const leaf of leaves) lengths.set(leaf, lengths.get(leaf)! + 1);
    trees = [...rest, { weight: one.weight + other.weight, leaves }];
  }
  const counts: number[] = Array(64).fill(0);
  for (const length of lengths.values()) counts[length]++;
  // Two codes that are too long make room for each other beside a shorter one.
  for (let length = counts.length - 1; length > LONGEST_CODE; length--) {
    // The deepest codes come in pairs. One of a pair takes over their common beginning, a bit
    // shorter; the other shares the place of a shorter code, which becomes two codes one bit
    // longer. Two of 17 bits and one of 15 turn into three of 16, so the number of codes and the
    // space they fill stay the same.
    while (counts[length] > 0) {
      let shorter = length - 2;
      while (counts[shorter] === 0) shorter--;
      counts[length] -= 2;
      counts[length - 1]++;
      counts[shorter + 1] += 2;
      counts[shorter]--;
    }
  }
  let longest = LONGEST_CODE;
  while (counts[longest] === 0) longest--;
  // Gives up the last of the longest codes, which is the one made of ones. From here on the
  // reserved symbol is gone from the counts; `symbols` never had it.
  counts[longest]--;
  // `lengths` may be outdated by the shortening above, but only the order matters: `codesOf` deals
  // out the lengths in `counts` along this list, frequent symbols first.
  return {
    counts: counts.slice(1, LONGEST_CODE + 1),
    symbols: used.sort((a, b) => lengths.get(a)! - lengths.get(b)! || a - b),
  };
}

/**
 * Counts up within a length and appends a zero bit on the way to the next. One code each of 1, 2
 * and 3 bits gives 0, 10 and 110, with 111 left free. Both arrays are indexed by symbol.
 */
function codesOf({ counts, symbols }: CodeTable): { code: Uint16Array; length: Uint8Array } {
  const [code, length] = [new Uint16Array(256), new Uint8Array(256)];
  let [value, next] = [0, 0];
  for (const [index, count] of counts.entries()) {
    for (let one = 0; one < count; one++, value++) {
      code[symbols[next]] = value;
      length[symbols[next++]] = index + 1;
    }
    value <<= 1;
  }
  return { code, length };
}

/**
 * The length in a segment includes its own two bytes but not the marker: 65 bytes of content are
 * written as 67.
 */
const segment = (marker: number, content: Iterable<number>) => {
  const bytes = [...content];
  return [0xff, marker, (bytes.length + 2) >> 8, (bytes.length + 2) & 0xff, ...bytes];
};

interface Picture {
  width: number;
  height: number;
  channels: Channel[];
  quantisation: Map<number, Uint8Array>;
  /** Where the blocks begin. */
  start: number;
}

/** Nothing for kinds that browsers don't write: several scans, more than eight bits, restarts. */
function readHeader(jpeg: Uint8Array): Picture | undefined {
  const tables = new Map<number, Uint16Array>();
  const quantisation = new Map<number, Uint8Array>();
  let frame: { width: number; height: number; channels: Omit<Channel, 'dc' | 'ac'>[] } | undefined;
  for (let at = 2; at + 4 <= jpeg.length && jpeg[at] === 0xff; ) {
    const marker = jpeg[at + 1];
    const end = at + 2 + (jpeg[at + 2] << 8) + jpeg[at + 3];
    const content = jpeg.subarray(at + 4, end);
    // Of the markers from 0xc1 to 0xcf, only the Huffman tables pass. Restarts would reset the
    // running values that `readBrightness` carries through the whole scan.
    if (marker === RESTARTS || (marker > FRAME && marker < 0xd0 && marker !== HUFFMAN)) return undefined;
    if (marker === QUANTISATION) {
      for (let from = 0; from < content.length; from += 65) {
        // The upper half of this byte is set when values take two bytes each; the steps of 65 hold
        // only for one byte each.
        if (content[from] > 15) return undefined;
        quantisation.set(content[from], content.subarray(from + 1, from + 65));
      }
    } else if (marker === HUFFMAN) {
      for (let from = 0; from < content.length; ) {
        const counts = content.subarray(from + 1, from + 17);
        const total = counts.reduce((sum, count) => sum + count, 0);
        // The key keeps the class of the table in its upper half, so tables for first values lie
        // from 0 and those for the rest from 16, as the scan looks them up.
        tables.set(content[from], decodingTable(counts, content.subarray(from + 17, from + 17 + total)));
        from += 17 + total;
      }
    } else if (marker === FRAME) {
      const channels = Array.from({ length: content[5] }, (_, index) => {
        const [id, sampling, table] = content.subarray(6 + 3 * index);
        return { id, across: sampling >> 4, down: sampling & 15, quantisation: table };
      });
      frame = { width: (content[3] << 8) + content[4], height: (content[1] << 8) + content[2], channels };
    } else if (marker === SCAN) {
      if (!frame || content[0] !== frame.channels.length) return undefined;
      const channels = frame.channels.map((channel, index) => {
        const chosen = content[2 + 2 * index];
        return { ...channel, dc: tables.get(chosen >> 4)!, ac: tables.get(16 + (chosen & 15))! };
      });
      return { ...frame, channels, quantisation, start: end };
    }
    at = end;
  }
  return undefined;
}

/** A number of `length` bits as the format writes it: small ones are negative. */
const extend = (bits: number, length: number) =>
  length > 0 && bits < 2 ** (length - 1) ? bits - 2 ** length + 1 : bits;

/** The brightness of each block, in rows: its first value, and the rest as symbols with their bits. */
function readBrightness(jpeg: Uint8Array, { width, height, channels, start }: Picture) {
  const [{ across, down }] = channels;
  // Units are whole even at the edge. A picture 100 wide with 2 by 2 brightness blocks has 7 units
  // across, so 14 blocks per row, although 13 would cover it.
  const [units, rows] = [Math.ceil(width / (BLOCK * across)), Math.ceil(height / (BLOCK * down))];
  const perRow = units * across;
  const first = new Int32Array(perRow * rows * down);
  const rest: Uint32Array[] = Array(first.length);
  const reader = new BitReader(jpeg, start);
  const found = new Uint32Array(BLOCK * BLOCK);
  const before = channels.map(() => 0);
  // Colour blocks are decoded as well, since only reading them tells where the next brightness
  // block begins. The result lies in `found`, which the next call overwrites.
  const readBlock = (channel: number) => {
    const { dc, ac } = channels[channel];
    const size = reader.symbol(dc);
    before[channel] += extend(reader.read(size), size);
    let count = 0;
    for (let index = 1; index < BLOCK * BLOCK; index++) {
      const symbol = reader.symbol(ac);
      found[count++] = (symbol << 16) | reader.read(symbol & 15);
      // The end mark is stored before leaving, so that the writer repeats it. A block filled up to
      // its last value has none.
      if (symbol === 0) break;
      // The upper half counts the zeros skipped before this value. For 0xf0 that is 15, and the
      // loop adds the sixteenth.
      index += symbol >> 4;
    }
    return count;
  };
  for (let unit = 0; unit < units * rows; unit++) {
    for (const [channel, { across: x, down: y }] of channels.entries()) {
      for (let block = 0; block < x * y; block++) {
        const count = readBlock(channel);
        if (channel > 0) continue;
        // Units hold their blocks together, whereas the gray picture needs plain rows. With 7
        // units of 2 by 2 blocks, block 3 of unit 8 lands in row 3, column 3, at place 3 * 14 + 3
        // = 45.
        const row = Math.floor(unit / units) * y + Math.floor(block / x);
        const place = row * perRow + (unit % units) * x + (block % x);
        first[place] = before[0];
        rest[place] = found.slice(0, count);
      }
    }
  }
  return { first, rest, perRow };
}

/**
 * Goes over the blocks twice in the same order: first to count symbols for the new codes, then to
 * write with them. The values themselves stay as stored, so nothing is lost again. Undefined when
 * the header isn't of the expected kind or the brightness table is absent.
 */
export function grayJpeg(jpeg: Uint8Array): Uint8Array<ArrayBuffer> | undefined {
  const picture = readHeader(jpeg);
  const quantisation = picture?.quantisation.get(picture.channels[0].quantisation);
  if (!picture || !quantisation) return undefined;
  const { width, height } = picture;
  const { first, rest, perRow } = readBrightness(jpeg, picture);
  // Counted in blocks of the picture itself. Those that only filled up a unit are left out, while
  // `perRow` still gives the distance between rows.
  const [columns, rows] = [Math.ceil(width / BLOCK), Math.ceil(height / BLOCK)];
  const walk = (onFirst: (size: number, bits: number) => void, onRest: (symbol: number, bits: number) => void) => {
    let before = 0;
    for (let row = 0; row < rows; row++) {
      for (let place = row * perRow; place < row * perRow + columns; place++) {
        // The format stores differences to the block before. The blocks now follow each other in
        // another order, so the differences are formed anew from the full values.
        const step = first[place] - before;
        before = first[place];
        // The bits that the amount needs; 0 for no change. A step of -5 needs 3 and is written as
        // -5 + 8 - 1 = 2, which `extend` turns back into -5.
        const size = 32 - Math.clz32(Math.abs(step));
        onFirst(size, step < 0 ? step + 2 ** size - 1 : step);
        for (const entry of rest[place]) onRest(entry >> 16, entry & 0xffff);
      }
    }
  };
  const [firsts, symbols] = [new Uint32Array(256), new Uint32Array(256)];
  walk(
    (size) => firsts[size]++,
    (symbol) => symbols[symbol]++,
  );
  const [dc, ac] = [firsts, symbols].map(shortestCodes);
  const [dcCodes, acCodes] = [dc, ac].map(codesOf);
  const writer = new BitWriter();
  walk(
    (size, bits) => {
      writer.write(dcCodes.code[size], dcCodes.length[size]);
      writer.write(bits, size);
    },
    (symbol, bits) => {
      writer.write(acCodes.code[symbol], acCodes.length[symbol]);
      writer.write(bits, symbol & 15);
    },
  );
  // Describes a single channel with one block per unit (0x11), whatever the source had, because
  // the blocks are written row by row. Its quantisation table gets the number 0, and the Huffman
  // tables 0 and 16, to match what the frame and the scan refer to.
  const header = [
    ...[0xff, START],
    ...segment(QUANTISATION, [0, ...quantisation]),
    ...segment(FRAME, [8, height >> 8, height & 0xff, width >> 8, width & 0xff, 1, 1, 0x11, 0]),
    ...segment(HUFFMAN, [0, ...dc.counts, ...dc.symbols, 16, ...ac.counts, ...ac.symbols]),
    ...segment(SCAN, [1, 1, 0, 0, 63, 0]),
  ];
  return concatBytes(Uint8Array.from(header), writer.finish(), Uint8Array.of(0xff, END));
}
