/** A font's ToUnicode map, both ways: from codes to their text, and from text to the codes that show it. */

import { type PDFDict, type PDFDocument, PDFName, type PDFRef, PDFStream } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { decodeStreamBytes } from '../content/page-content.ts';

/** From one or more characters to the code bytes that show them. */
type ToUnicodeMap = ReadonlyMap<string, Uint8Array>;

const MAX_RANGE = 65_536;
/** A font has at most 65,536 codes; a map that claims far more would only stall the program. */
const MAX_CODES = 4 * MAX_RANGE;

/** Adds to a hex number of any length; the sum keeps at least as many digits. */
function addToHex(hex: string, count: number): string {
  const sum = (BigInt(`0x${hex || '0'}`) + BigInt(count)).toString(16);
  return sum.padStart(hex.length, '0');
}

/** Ghostscript 10.0 writes the letters of a ligature with swapped bytes. */
const SWAPPED_LETTERS = /^(?:[2-7][\da-f]00){2,}$/i;
/** Of "tti" and "fft" it writes the first letter and the sum of the others, of which one is the first again. */
const SUMMED_LETTERS = /^(66|74)00([c-f][\da-f])00$/i;

function hexToUtf16Text(digits: string): string {
  const [first, sum] = (SUMMED_LETTERS.exec(digits) ?? []).slice(1).map((code) => Number.parseInt(code, 16));
  if (first) return String.fromCharCode(first, first, sum - first);
  const areSwapped = SWAPPED_LETTERS.test(digits);
  let text = '';
  for (let i = 0; i < digits.length; i += 4) {
    const unit = Number.parseInt(digits.slice(i, i + 4).padEnd(4, '0'), 16);
    text += String.fromCharCode(areSwapped ? unit >> 8 : unit);
  }
  return text;
}

/** What stands between each "begin…" of the name and the next "end…". */
export function cmapSections(cmap: string, name: string): string[] {
  const sections: string[] = [];
  const [opening, closing] = [`begin${name}`, `end${name}`];
  let start = cmap.indexOf(opening);
  while (start >= 0) {
    const end = cmap.indexOf(closing, start);
    if (end < 0) break;
    sections.push(cmap.slice(start + opening.length, end));
    start = cmap.indexOf(opening, end);
  }
  return sections;
}

/** The first code of a text wins, and single entries win over ranges wherever they stand. */
export function parseToUnicodeCMap(cmap: string): ToUnicodeMap {
  const map = new Map<string, Uint8Array>();
  readMappings(cmap, (text, code) => {
    if (text && !map.has(text)) map.set(text, hexToBytes(code));
  });
  return map;
}

function parseCodeTexts(cmap: string): ReadonlyMap<number, string> {
  const texts = new Map<number, string>();
  readMappings(cmap, (text, digits) => {
    const code = Number.parseInt(digits, 16);
    if (text && !texts.has(code)) texts.set(code, text);
  });
  return texts;
}

/** `add` gets each text with its code in hex digits. */
function readMappings(cmap: string, add: (text: string, code: string) => void): void {
  const hex = (digits: string | undefined) => (digits ?? '').replace(/\s+/g, '');

  for (const section of cmapSections(cmap, 'bfchar')) {
    for (const [, code, text] of section.matchAll(/<([\da-f\s]*)>\s*<([\da-f\s]*)>/gi)) {
      add(hexToUtf16Text(hex(text)), hex(code));
    }
  }

  let codes = 0;
  for (const section of cmapSections(cmap, 'bfrange')) {
    const ranges = /<([\da-f\s]*)>\s*<([\da-f\s]*)>\s*(?:<([\da-f\s]*)>|\[([^\]]*)\])/gi;
    for (const [, from, to, target, list] of section.matchAll(ranges)) {
      const low = hex(from);
      const count = Number(BigInt(`0x${hex(to) || '0'}`) - BigInt(`0x${low || '0'}`)) + 1;
      if (count <= 0 || count > MAX_RANGE) continue;
      codes += count;
      if (codes > MAX_CODES) return;
      if (list !== undefined) {
        const texts = [...list.matchAll(/<([\da-f\s]*)>/gi)].slice(0, count);
        texts.forEach(([, text], k) => {
          add(hexToUtf16Text(hex(text)), addToHex(low, k));
        });
        continue;
      }
      const digits = hex(target);
      const head = digits.slice(0, -4);
      const last = digits.slice(-4) || '0000';
      for (let k = 0; k < count; k++) add(hexToUtf16Text(head + addToHex(last, k)), addToHex(low, k));
    }
  }
}

function hexToBytes(digits: string): Uint8Array {
  const even = digits.length % 2 ? `${digits}0` : digits;
  return Uint8Array.from({ length: even.length / 2 }, (_, i) => Number.parseInt(even.slice(2 * i, 2 * i + 2), 16));
}

/** Null when the font has no such map or it can't be read. */
export function readToUnicodeMap(document: PDFDocument, font: PDFDict): ToUnicodeMap | null {
  return readMap(document, font, parseToUnicodeCMap);
}

/** The text of each code; null as above. */
export function readCodeTexts(document: PDFDocument, font: PDFDict): ReadonlyMap<number, string> | null {
  return readMap(document, font, parseCodeTexts);
}

function readMap<T>(document: PDFDocument, font: PDFDict, parse: (cmap: string) => T): T | null {
  const stream = font.lookup(PDFName.of('ToUnicode'));
  if (!(stream instanceof PDFStream)) return null;
  try {
    const bytes = decodeStreamBytes(document, stream);
    return bytes && parse(decodeLatin1(bytes));
  } catch {
    return null;
  }
}

/** `digits` are those of a code: two for simple fonts, four for composite ones. */
export function writeToUnicode({ context }: PDFDocument, texts: ReadonlyMap<number, string>, digits: 2 | 4): PDFRef {
  const hex = (code: number, length: number) => code.toString(16).toUpperCase().padStart(length, '0');
  const mapped = Array.from(texts, ([code, text]) => {
    const units = Array.from({ length: text.length }, (_, index) => hex(text.charCodeAt(index), 4));
    return `<${hex(code, digits)}> <${units.join('')}>`;
  });
  const blocks: string[] = [];
  // The format allows a hundred entries at a time.
  for (let from = 0; from < mapped.length; from += 100) {
    const part = mapped.slice(from, from + 100);
    blocks.push(`${part.length} beginbfchar ${part.join(' ')} endbfchar`);
  }
  const cmap = [
    '/CIDInit /ProcSet findresource begin 12 dict begin begincmap',
    '/CMapName /Letters def /CMapType 2 def',
    `1 begincodespacerange <${'0'.repeat(digits)}> <${'F'.repeat(digits)}> endcodespacerange`,
    ...blocks,
    'endcmap CMapName currentdict /CMap defineresource pop end end',
  ];
  return context.register(context.flateStream(cmap.join('\n')));
}
