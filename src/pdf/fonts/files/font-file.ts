/**
 * Which glyphs an embedded font file really holds. Encodings, widths and character maps often describe the whole font
 * while the file holds only a few letters, and the others come out as empty boxes.
 */

import { type PDFDict, type PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../../formats/bytes.ts';
import { decodeStreamBytes } from '../../content/page-content.ts';
import { readCompactFont } from './compact-font.ts';
import { type1GlyphWidth } from './glyph-programs.ts';
import type { HeldGlyphs } from './held-glyphs.ts';
import { scaledOutline, type1Outline } from './program-outlines.ts';
import { readTrueTypeFont } from './true-type-font.ts';
import { GLYPH_KEY, type1Cipher, WHOLE_KEY } from './type1-cipher.ts';
import { type1Parts } from './type1-parts.ts';

const UNREADABLE: HeldGlyphs = { drawsCode: () => false, drawsGlyph: () => false };

/** `undefined` for a font that isn't embedded. A file that can't be read vouches for nothing. */
export function readFontFile(document: PDFDocument, descriptor: PDFDict | undefined): HeldGlyphs | undefined {
  const stream = ['FontFile', 'FontFile2', 'FontFile3'].map((key) => descriptor?.lookup(PDFName.of(key))).find(Boolean);
  if (!stream) return undefined;
  try {
    const bytes = decodeStreamBytes(document, stream);
    return bytes ? guarded(parseFontFile(bytes)) : UNREADABLE;
  } catch {
    return UNREADABLE;
  }
}

/** By the first bytes, because files are often stored under the wrong key. */
function parseFontFile(bytes: Uint8Array): HeldGlyphs {
  if (bytes[0] === 0x25 || bytes[0] === 0x80) return readType1Font(bytes);
  return bytes[0] === 1 && bytes[1] === 0 ? readCompactFont(bytes) : readTrueTypeFont(bytes);
}

/** Tables are read when asked, and may point beyond the file. */
function guarded(file: HeldGlyphs): HeldGlyphs {
  const ask = <T>(question: () => T, otherwise: T): T => {
    try {
      return question();
    } catch {
      return otherwise;
    }
  };
  return {
    encoding: file.encoding,
    glyphs: file.glyphs,
    style: file.style,
    widthDoubt: file.widthDoubt,
    drawsCode: (code, name) => ask(() => file.drawsCode(code, name), false),
    drawsGlyph: (id) => ask(() => file.drawsGlyph(id), false),
    outlineOfCode: (code, name) => ask(() => file.outlineOfCode?.(code, name), undefined),
    outlineOfGlyph: (id) => ask(() => file.outlineOfGlyph?.(id), undefined),
    glyphOfCode: (code, name) => ask(() => file.glyphOfCode?.(code, name) ?? 0, 0),
    widthOfName: (name) => ask(() => file.widthOfName?.(name), undefined),
    widthOfGlyph: (id) => ask(() => file.widthOfGlyph?.(id), undefined),
  };
}

/** The shortest program that draws anything: four random bytes, width, a move, two lines, the end. */
const SHORTEST_TYPE1_GLYPH = 12;

function readType1Font(bytes: Uint8Array): HeldGlyphs {
  const parts = type1Parts(bytes);
  if (!parts) return UNREADABLE;
  const text = decodeLatin1(parts.opening);
  const plain = type1Cipher(parts.secret, WHOLE_KEY, 'decrypt');
  const listed = decodeLatin1(plain);
  const glyphs = [...listed.matchAll(/\/([\w.]+) +(\d+) +(?:RD|-\|) /g)];
  const lengths = new Map(glyphs.map(([, name, length]) => [name, Number(length)]));
  const random = Number(/\/lenIV\s+(\d+)/.exec(listed)?.[1] ?? 4);
  const scale = 1000 * (Number(/\/FontMatrix\s*\[\s*([\d.eE-]+)/.exec(text)?.[1]) || 0.001);
  const programBehind = ({ 0: head, 2: length, index }: RegExpExecArray) => {
    const at = index + head.length;
    return type1Cipher(plain.subarray(at, at + Number(length)), GLYPH_KEY, 'decrypt').subarray(random);
  };
  const programOf = (wanted: string | undefined) => {
    const glyph = glyphs.find(([, name]) => name === wanted);
    return glyph && programBehind(glyph);
  };
  const widthOfName = (wanted: string) => {
    const program = programOf(wanted);
    return program && (type1GlyphWidth(program) ?? Number.NaN) * scale;
  };
  const subroutine = (number: number) => {
    const found = new RegExp(`dup +(${number}) +(\\d+) +(?:RD|-\\|) `).exec(listed);
    return found ? programBehind(found) : undefined;
  };
  const outlineOfCode = (_: number, name: string | undefined) => {
    const program = programOf(name);
    return program && scaledOutline(type1Outline(program, { subroutine }), scale);
  };
  const codes = [...text.matchAll(/dup\s+(\d+)\s*\/([\w.]+)\s+put/g)];
  return {
    encoding: codes.length > 0 ? new Map(codes.map(([, code, name]) => [Number(code), name])) : undefined,
    glyphs: [...lengths.keys()],
    drawsCode: (_, name) => (lengths.get(name ?? '') ?? 0) >= (name === 'space' ? 1 : SHORTEST_TYPE1_GLYPH),
    drawsGlyph: () => false,
    outlineOfCode,
    widthOfName,
  };
}
