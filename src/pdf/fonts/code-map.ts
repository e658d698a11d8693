/** How the bytes shown in a composite font are cut into codes, and which glyph widths these codes have. */

import { type PDFDocument, PDFName, type PDFObject, PDFStream } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { decodeStreamBytes } from '../content/page-content.ts';
import { numberAt } from '../objects/dict-entries.ts';
import { cmapSections } from './to-unicode.ts';

interface CodeMap {
  twoByte: boolean;
  /** The number under which the font lists a code's width. */
  glyph(code: number): number;
  /** Whether the file alone says where the glyphs stand: not for East Asian character maps and for vertical text. */
  known: boolean;
}

const identity = (code: number) => code;
const UNKNOWN: CodeMap = { twoByte: true, glyph: identity, known: false };

export function readCodeMap(document: PDFDocument, encoding: PDFObject | undefined): CodeMap {
  if (!encoding || encoding instanceof PDFName) {
    const known = !encoding || encoding === PDFName.of('Identity-H');
    return { twoByte: true, glyph: identity, known };
  }
  // Where the map's dictionary and its text disagree about the direction, so do the readers.
  if (encoding instanceof PDFStream && numberAt(encoding.dict, 'WMode') === 1) return UNKNOWN;
  try {
    const bytes = decodeStreamBytes(document, encoding);
    return bytes ? parseCodeMap(decodeLatin1(bytes)) : UNKNOWN;
  } catch {
    return UNKNOWN;
  }
}

function parseCodeMap(cmap: string): CodeMap {
  const sizes = cmapSections(cmap, 'codespacerange').flatMap((section) =>
    [...section.matchAll(/<([\da-f]+)>\s*<[\da-f]+>/gi)].map(([, low]) => low.length / 2),
  );
  const [size] = sizes;
  const sameSize = (size === 1 || size === 2) && sizes.every((other) => other === size);
  if (!sameSize || /\/WMode\s+1\b|\busecmap\b/.test(cmap)) return UNKNOWN;

  const single = new Map<number, number>();
  // Some programs write single codes as if this were a map to characters.
  for (const section of [...cmapSections(cmap, 'cidchar'), ...cmapSections(cmap, 'bfchar')]) {
    for (const [, code, glyph, hexGlyph] of section.matchAll(/<([\da-f]+)>\s*(?:(\d+)|<([\da-f]+)>)/gi)) {
      single.set(Number.parseInt(code, 16), hexGlyph ? Number.parseInt(hexGlyph, 16) : Number(glyph));
    }
  }
  const ranges = cmapSections(cmap, 'cidrange').flatMap((section) =>
    [...section.matchAll(/<([\da-f]+)>\s*<([\da-f]+)>\s*(\d+)/gi)].map(([, low, high, glyph]) => ({
      low: Number.parseInt(low, 16),
      high: Number.parseInt(high, 16),
      glyph: Number(glyph),
    })),
  );
  const find = (code: number) => {
    const range = ranges.find(({ low, high }) => code >= low && code <= high);
    const glyph = single.get(code) ?? (range ? range.glyph + code - range.low : 0);
    single.set(code, glyph);
    return glyph;
  };
  return { twoByte: size === 2, glyph: find, known: true };
}
