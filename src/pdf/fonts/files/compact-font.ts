/** Finds out which glyphs a file in the compact font format (CFF) holds. */

import { decodeLatin1 } from '../../../formats/bytes.ts';
import { STANDARD_GLYPHS } from '../glyph-tables.ts';
import { compactGlyphWidth, type ProgramSurroundings } from './glyph-programs.ts';
import type { HeldGlyphs } from './held-glyphs.ts';
import { compactOutline, scaledOutline } from './program-outlines.ts';

/** The format's own names: those of StandardEncoding, the rest of the Latin letters, then small capitals and the like. */
const STANDARD_NAMES = [
  '.notdef',
  ...[...STANDARD_GLYPHS].sort(([a], [b]) => a - b).map(([, name]) => name),
  ...(
    'onesuperior logicalnot mu trademark Eth onehalf plusminus Thorn onequarter divide brokenbar degree thorn ' +
    'threequarters twosuperior registered minus eth multiply threesuperior copyright Aacute Acircumflex Adieresis ' +
    'Agrave Aring Atilde Ccedilla Eacute Ecircumflex Edieresis Egrave Iacute Icircumflex Idieresis Igrave Ntilde ' +
    'Oacute Ocircumflex Odieresis Ograve Otilde Scaron Uacute Ucircumflex Udieresis Ugrave Yacute Ydieresis Zcaron ' +
    'aacute acircumflex adieresis agrave aring atilde ccedilla eacute ecircumflex edieresis egrave iacute ' +
    'icircumflex idieresis igrave ntilde oacute ocircumflex odieresis ograve otilde scaron uacute ucircumflex ' +
    'udieresis ugrave yacute ydieresis zcaron ' +
    'exclamsmall Hungarumlautsmall dollaroldstyle dollarsuperior ampersandsmall Acutesmall parenleftsuperior ' +
    'parenrightsuperior twodotenleader onedotenleader zerooldstyle oneoldstyle twooldstyle threeoldstyle ' +
    'fouroldstyle fiveoldstyle sixoldstyle sevenoldstyle eightoldstyle nineoldstyle commasuperior ' +
    'threequartersemdash periodsuperior questionsmall asuperior bsuperior centsuperior dsuperior esuperior ' +
    'isuperior lsuperior msuperior nsuperior osuperior rsuperior ssuperior tsuperior ff ffi ffl ' +
    'parenleftinferior parenrightinferior Circumflexsmall hyphensuperior Gravesmall Asmall Bsmall Csmall ' +
    'Dsmall Esmall Fsmall Gsmall Hsmall Ismall Jsmall Ksmall Lsmall Msmall Nsmall Osmall Psmall Qsmall Rsmall ' +
    'Ssmall Tsmall Usmall Vsmall Wsmall Xsmall Ysmall Zsmall colonmonetary onefitted rupiah Tildesmall ' +
    'exclamdownsmall centoldstyle Lslashsmall Scaronsmall Zcaronsmall Dieresissmall Brevesmall Caronsmall ' +
    'Dotaccentsmall Macronsmall figuredash hypheninferior Ogoneksmall Ringsmall Cedillasmall ' +
    'questiondownsmall oneeighth threeeighths fiveeighths seveneighths onethird twothirds zerosuperior ' +
    'foursuperior fivesuperior sixsuperior sevensuperior eightsuperior ninesuperior zeroinferior oneinferior ' +
    'twoinferior threeinferior fourinferior fiveinferior sixinferior seveninferior eightinferior nineinferior ' +
    'centinferior dollarinferior periodinferior commainferior Agravesmall Aacutesmall Acircumflexsmall ' +
    'Atildesmall Adieresissmall Aringsmall AEsmall Ccedillasmall Egravesmall Eacutesmall Ecircumflexsmall ' +
    'Edieresissmall Igravesmall Iacutesmall Icircumflexsmall Idieresissmall Ethsmall Ntildesmall Ogravesmall ' +
    'Oacutesmall Ocircumflexsmall Otildesmall Odieresissmall OEsmall Oslashsmall Ugravesmall Uacutesmall ' +
    'Ucircumflexsmall Udieresissmall Yacutesmall Thornsmall Ydieresissmall'
  ).split(' '),
];
/**
 * Smaller numbers mean names that the format defines; 391 is string 0 of the file.
 */
const FIRST_OWN_NAME = 391;

/** Keys of the top dictionary. */
export const CHARSET = 15;
export const ENCODING = 16;
export const CHAR_STRINGS = 17;
/**
 * Has two operands: the size of the private dictionary, then its place in the file.
 */
export const PRIVATE = 18;
/**
 * Keys of two bytes, 12 and then n, are filed as 1200 + n, which keeps them apart from the
 * one-byte keys up to 21.
 */
const CID_SYSTEM = 1230;
const FONT_MATRIX = 1207;
export const PARTS = 1236;
export const PART_OF_GLYPH = 1237;
/** Keys of a private dictionary. */
const [SUBROUTINES, DEFAULT_WIDTH, NOMINAL_WIDTH] = [19, 20, 21];

/**
 * `end` is the first byte after the range.
 */
interface ByteRange {
  start: number;
  end: number;
}

interface ByteList extends ByteRange {
  count: number;
  /**
   * A view into the file, not a copy: writing to it changes the file.
   */
  item(index: number): Uint8Array;
}

/** The parts of a compact file, for readers of its glyphs and for what writes other ones. */
export interface CompactFont {
  /** The dictionary of the whole font. */
  top: ByteList;
  /**
   * Subroutines that the glyph programs of every part can call.
   */
  globals: ByteList;
  programs: ByteList;
  /** The dictionaries of the parts of a font for several scripts; each names the place of its own settings. */
  parts: ByteList | undefined;
  /** -1 for a glyph that isn't there; by name, or by CID where `isByCid`. */
  glyphOf(name: string | number): number;
  /**
   * If so, `names` is empty and `ids` holds CIDs.
   */
  isByCid: boolean;
  names: readonly string[];
  /**
   * An index into `surroundings` and `scales`; 0 for a font without a list of parts.
   */
  partOf(glyph: number): number;
  /** By part. */
  surroundings: readonly ProgramSurroundings[];
  /** By part: the units of the font times this are thousandths of the size. */
  scales: readonly number[];
  /**
   * 0 and 1 stand for encodings that the format defines; a larger number is a place in the file.
   */
  encodingAt: number;
  /** 2 or less for one that every reader knows. */
  charsetAt: number;
  /** The name's number, or the CID, of each glyph. */
  ids: readonly number[];
  /** The bytes of a name that the format doesn't have itself. */
  ownName(id: number): Uint8Array | undefined;
}

/**
 * The first lists follow one another without a table of contents, so each is found by the end of
 * the one before. The rest is reached through places named in the top dictionary. Reading a count
 * beyond the end of the file throws.
 */
export function openCompactFont(bytes: Uint8Array): CompactFont {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  const readIndex = (at: number): ByteList => {
    const count = view.getUint16(at);
    const size = view.getUint8(at + 2);
    // The highest byte comes first: an offset of the two bytes 1 and 4 is 260.
    const offset = (index: number) =>
      bytes.subarray(at + 3 + index * size, at + 3 + (index + 1) * size).reduce((sum, byte) => sum * 256 + byte, 0);
    // Offsets count from 1, so this is the byte before the data. Three items with one-byte offsets
    // in a list at 100 give 100 + 2 + 4 = 106, and the data begin at 107.
    const base = at + 2 + (count + 1) * size;
    const item = (index: number) => bytes.subarray(base + offset(index), base + offset(index + 1));
    // An empty list consists of its count alone, so the next one begins two bytes on.
    return { count, item, start: at, end: count ? base + offset(count) : at + 2 };
  };
  const tops = readIndex(readIndex(bytes[2]).end);
  const strings = readIndex(tops.end);
  const globals = readIndex(strings.end);
  // The full lists are kept because the private dictionary's key and the matrix have several
  // operands; `top` has only the last of each.
  const topLists = readDictionary(tops.item(0));
  const top = lastOperands(topLists);
  // A missing place becomes the end of the file, where reading the count throws: a font without
  // glyph programs can't be opened.
  const programs = readIndex(top.get(CHAR_STRINGS) ?? bytes.length);
  const ids = readCharset(view, top.get(CHARSET) ?? 0, programs.count);

  const subroutinesOf = ({ count, item }: ByteList) => {
    // Programs call subroutines by their number less a bias that depends on the length of the
    // list. Among 300 subroutines, -107 is the first and 192 the last; numbers outside give
    // undefined.
    const bias = count < 1240 ? 107 : count < 33_900 ? 1131 : 32_768;
    return (number: number) => (number + bias >= 0 && number + bias < count ? item(number + bias) : undefined);
  };
  const surroundingsOf = (lists: ReadonlyMap<number, number[]>): ProgramSurroundings => {
    // Without a private dictionary both are 0, which reads as an empty one and leaves the default
    // values.
    const [size = 0, at = 0] = lists.get(PRIVATE) ?? [];
    const own = lastOperands(readDictionary(bytes.subarray(at, at + size)));
    // This place is counted from the start of the private dictionary, not of the file.
    const subroutines = own.get(SUBROUTINES);
    return {
      defaultWidth: own.get(DEFAULT_WIDTH) ?? 0,
      nominalWidth: own.get(NOMINAL_WIDTH) ?? 0,
      subroutine: subroutines ? subroutinesOf(readIndex(at + subroutines)) : () => undefined,
      globalSubroutine: subroutinesOf(globals),
    };
  };
  const listed = top.has(PARTS) ? readIndex(top.get(PARTS)!) : undefined;
  // A font without a list is treated as a single part whose settings stand in the top dictionary.
  // That fits the 0 which `partOf` gives for it.
  const parts = listed
    ? Array.from({ length: listed.count }, (_, index) => readDictionary(listed.item(index)))
    : [topLists];
  const [outerScale] = topLists.get(FONT_MATRIX) ?? [];
  const isByCid = top.has(CID_SYSTEM);
  const names = isByCid
    ? []
    : ids.map((id) => (id < FIRST_OWN_NAME ? STANDARD_NAMES[id] : decodeLatin1(strings.item(id - FIRST_OWN_NAME))));
  return {
    top: tops,
    globals,
    programs,
    parts: listed,
    isByCid,
    names,
    // A number is sought among `ids`: in a font with names it is the number of a name, not of a
    // glyph.
    glyphOf: (name) => (typeof name === 'number' ? ids.indexOf(name) : names.indexOf(name)),
    partOf: (glyph) => (listed ? partOfGlyph(view, top.get(PART_OF_GLYPH) ?? 0, glyph) : 0),
    surroundings: parts.map(surroundingsOf),
    scales: parts.map((lists) => {
      // A single part is the top dictionary itself, whose matrix is already in `outerScale` and
      // must not count twice.
      const [own] = (lists !== topLists && lists.get(FONT_MATRIX)) || [];
      // The scales of part and font multiply, and 0.001 steps in only when both are missing. With
      // neither the result is 1; a part's 0.0005 without an outer matrix gives 1000 × 0.0005 × 1 =
      // 0.5.
      return 1000 * (own ?? 1) * (outerScale ?? (own === undefined ? 0.001 : 1));
    }),
    encodingAt: top.get(ENCODING) ?? 0,
    charsetAt: top.get(CHARSET) ?? 0,
    ids,
    ownName: (id) =>
      id >= FIRST_OWN_NAME && id - FIRST_OWN_NAME < strings.count ? strings.item(id - FIRST_OWN_NAME) : undefined,
  };
}

/**
 * Glyphs are asked for by CID or by name and glyph number, depending on the font. Widths and
 * outlines are multiplied by the part's scale, so both come out in thousandths of the size.
 */
export function readCompactFont(bytes: Uint8Array): HeldGlyphs {
  const font = openCompactFont(bytes);
  const { programs, glyphOf, names, encodingAt } = font;
  // Glyph 0 stands in for missing signs and doesn't count as drawn; nor does the -1 of a failed
  // search.
  const draws = (glyph: number) => glyph > 0 && glyph < programs.count && !isEmptyProgram(programs.item(glyph));
  const widthOf = (glyph: number) => {
    if (glyph < 0 || glyph >= programs.count) return undefined;
    const part = font.partOf(glyph);
    const width = compactGlyphWidth(programs.item(glyph), font.surroundings[part]);
    // NaN means that the glyph is there but its program yielded no width; undefined means that
    // there is no such glyph.
    return (width ?? Number.NaN) * font.scales[part];
  };
  const outlineOf = (glyph: number) => {
    if (!draws(glyph)) return undefined;
    const part = font.partOf(glyph);
    return scaledOutline(compactOutline(programs.item(glyph), font.surroundings[part]), font.scales[part]);
  };
  // The largest fraction among the parts' nominal widths: 0 for whole numbers, 0.25 for 520.25.
  const widthDoubt = Math.max(...font.surroundings.map(({ nominalWidth }) => nominalWidth - Math.trunc(nominalWidth)));
  if (font.isByCid) {
    return {
      widthDoubt,
      glyphs: font.ids,
      // There are neither names nor an encoding here to look a code up by.
      drawsCode: () => false,
      // CIDs and glyph numbers can differ: where `ids` is 0, 5, 9, the CID 9 is glyph 2.
      drawsGlyph: (cid) => draws(glyphOf(cid)),
      widthOfGlyph: (cid) => widthOf(glyphOf(cid)),
      outlineOfGlyph: (cid) => outlineOf(glyphOf(cid)),
    };
  }
  return {
    widthDoubt,
    glyphs: names,
    encoding: encodingAt > 1 ? readEncoding(bytes, encodingAt, names) : undefined,
    // A space draws nothing, so it counts as held when the font lists it.
    drawsCode: (_, name) => (name === 'space' ? names.includes(name) : draws(glyphOf(name ?? ''))),
    drawsGlyph: draws,
    widthOfName: (name) => widthOf(glyphOf(name)),
    widthOfGlyph: widthOf,
    outlineOfCode: (_, name) => outlineOf(names.indexOf(name ?? '')),
    outlineOfGlyph: outlineOf,
  };
}

/** Some programs put recognised text over a scan in a font that has nothing to show. */
export function isWithoutLetters(bytes: Uint8Array): boolean {
  const { programs } = openCompactFont(bytes);
  // The only glyph is number 0, the one for missing signs, and even that draws nothing.
  return programs.count === 1 && isEmptyProgram(programs.item(0));
}

/**
 * Both run a subroutine, whose drawing can't be seen in the program's own bytes.
 */
const isCall = (byte: number) => byte === 10 || byte === 29;

/** A width at most, then the end. */
function isEmptyProgram(program: Uint8Array): boolean {
  // 14 ends a program. The bytes 139 14 are empty, but 32 10 14 calls a subroutine and may draw. A
  // width that contains the byte 10 or 29 is taken for a call too, so in doubt a glyph counts as
  // drawn.
  return program.length === 0 || (program.length <= 4 && program.at(-1) === 14 && !program.some(isCall));
}

/**
 * For keys with one operand; a key written without any gets 0.
 */
const lastOperands = (lists: ReadonlyMap<number, number[]>) =>
  new Map(Array.from(lists, ([key, operands]) => [key, operands.at(-1) ?? 0]));

/**
 * Indexed by half a byte. 13 adds nothing, and 15 is absent because it ends the number.
 */
const REAL_DIGITS = ['0', '1', '2', '3', '4', '5', '6', '7', '8', '9', '.', 'E', 'E-', '', '-'];

/**
 * Operands stand before their key: the bytes 28 1 244 20 read as 500, filed as [500] under key 20.
 */
function readDictionary(data: Uint8Array): Map<number, number[]> {
  const entries = new Map<number, number[]>();
  let operands: number[] = [];
  for (let at = 0; at < data.length; ) {
    const byte = data[at++];
    if (byte <= 21) {
      entries.set(byte === 12 ? 1200 + data[at++] : byte, operands);
      // A new array, because the map now holds the old one.
      operands = [];
    } else if (byte === 28) operands.push(((data[at++] << 24) >> 16) | data[at++]);
    else if (byte === 29) operands.push([0, 1, 2, 3].reduce((sum) => (sum << 8) | data[at++], 0));
    else if (byte === 30) {
      let digits = '';
      // After the 30, the hex bytes e1 a5 ff read as -1.5. The step still runs after the closing
      // byte, so `at` ends behind the number.
      for (let isOpen = true; isOpen && at < data.length; at++) {
        for (const digit of [data[at] >> 4, data[at] & 15]) {
          // Once closed it stays closed, so the second half of the last byte adds no digit.
          isOpen &&= digit !== 15;
          if (isOpen) digits += REAL_DIGITS[digit];
        }
      }
      operands.push(Number(digits) || 0);
    } else if (byte <= 246) operands.push(byte - 139);
    else operands.push(byte <= 250 ? (byte - 247) * 256 + data[at++] + 108 : -(byte - 251) * 256 - data[at++] - 108);
  }
  return entries;
}

/** A font for several scripts has parts with widths of their own. */
function partOfGlyph(view: DataView, start: number, glyph: number): number {
  // This format has one byte for each glyph; the other has ranges.
  if (view.getUint8(start) === 0) return view.getUint8(start + 1 + glyph);
  let part = 0;
  // Ranges take three bytes, the first glyph and the part, in rising order. The last one that
  // begins at or before the glyph wins: with ranges from 0 and from 40, glyph 39 belongs to the
  // first and glyph 40 to the second.
  for (let index = 0; index < view.getUint16(start + 1) && view.getUint16(start + 3 + 3 * index) <= glyph; index++)
    part = view.getUint8(start + 5 + 3 * index);
  return part;
}

/** The name's number, or the CID, of each glyph. */
function readCharset(view: DataView, start: number, count: number): number[] {
  // These numbers aren't places in the file; the glyph's number serves as its id.
  if (start <= 2) return Array.from({ length: count }, (_, glyph) => glyph);
  const format = view.getUint8(start);
  // The table leaves out glyph 0, so its id is put in beforehand to keep index and glyph number
  // equal.
  const ids = [0];
  // An entry takes 2, 3 or 4 bytes in formats 0, 1 and 2. In format 2 the bytes 1 144 0 3 give the
  // ids 400 to 403.
  for (let at = start + 1; ids.length < count; at += 2 + format) {
    const more = format === 0 ? 0 : format === 1 ? view.getUint8(at + 2) : view.getUint16(at + 2);
    for (let step = 0; step <= more; step++) ids.push(view.getUint16(at) + step);
  }
  return ids;
}

function readEncoding(bytes: Uint8Array, start: number, names: readonly string[]): Map<number, string> {
  // The top bit announces extra codes after the table, which aren't read; left in, it would hide
  // the format.
  const hasRanges = (bytes[start] & 0x7f) === 1;
  const encoding = new Map<number, string>();
  let glyph = 1;
  for (let index = 0; index < bytes[start + 1]; index++) {
    const at = start + 2 + index * (hasRanges ? 2 : 1);
    // Codes go to the glyphs in order, from glyph 1 on: a first range of 65 and 2 gives the codes
    // 65, 66 and 67 to glyphs 1, 2 and 3.
    for (let step = 0; step <= (hasRanges ? bytes[at + 1] : 0); step++) encoding.set(bytes[at] + step, names[glyph++]);
  }
  return encoding;
}
