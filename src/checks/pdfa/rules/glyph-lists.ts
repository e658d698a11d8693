/** Descriptors may list the letters that a shortened font holds. PDF/A wants such a list to be whole. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { PDFStream } from '@cantoo/pdf-lib';
import { hasSubsetTag } from '../../../pdf/fonts/subset-tag.ts';
import { entryAt, hasName, nameAt } from '../../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../../pdf/pdf-strings.ts';
import { tryDecodeStream } from '../../../pdf/resources/stream-content.ts';
import { compositeGlyph, type OpenFont } from '../open-font.ts';

/** The first part is content with the letters that are shown, the others want all that the file holds. */
export function hasWholeGlyphList(doc: PDFDocument, open: OpenFont, part: number): boolean {
  const { font, inner, descriptor, file, held, drawn, info } = open;
  if (!hasSubsetTag(nameAt(inner, 'BaseFont') ?? '')) return true;
  const names = entryAt(descriptor, 'CharSet');
  if (inner === font) {
    if (!names || file) return true;
    const listed = new Set(decodePdfText(names).split('/').filter(Boolean));
    const wanted = part === 1 ? Array.from(drawn, (code) => info.glyphName?.(code)) : (held.glyphs ?? []);
    return wanted.every((name) => !name || name === '.notdef' || listed.has(`${name}`));
  }
  const set = entryAt(descriptor, 'CIDSet');
  const bits = set instanceof PDFStream ? tryDecodeStream(doc, set) : undefined;
  if (!bits) return true;
  const isListed = (cid: number) => ((bits[cid >> 3] ?? 0) & (0x80 >> (cid & 7))) !== 0;
  if (part === 1) return [...drawn].map(compositeGlyph(doc, open)).every(isListed);
  const isPlain = hasName(inner, 'CIDToGIDMap', 'Identity');
  const all = file ? Array.from({ length: isPlain ? file.glyphs.count : 0 }, (_, glyph) => glyph) : (held.glyphs ?? []);
  return all.every((cid) => cid === 0 || isListed(Number(cid)));
}
