/** Descriptors may list the letters that a shortened font holds. PDF/A and PDF/UA want such a list to be right. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { PDFStream } from '@cantoo/pdf-lib';
import { hasSubsetTag } from '../../../pdf/fonts/subset-tag.ts';
import { entryAt, hasName, nameAt } from '../../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../../pdf/pdf-strings.ts';
import { tryDecodeStream } from '../../../pdf/resources/stream-content.ts';
import { compositeGlyph, type OpenFont } from '../open-font.ts';

/** The first part is content with the letters that are shown, the others want exactly those that the file holds. */
export function hasRightGlyphList(doc: PDFDocument, open: OpenFont, part: number): boolean {
  const { font, inner, descriptor, file, held, drawn, info } = open;
  if (!hasSubsetTag(nameAt(inner, 'BaseFont') ?? '')) return true;
  const names = entryAt(descriptor, 'CharSet');
  if (inner === font) {
    if (!names || file) return true;
    const listed = new Set(decodePdfText(names).split('/').filter(Boolean));
    const own = new Set(held.glyphs?.map(String));
    const wanted = part === 1 ? Array.from(drawn, (code) => info.glyphName?.(code)) : [...own];
    const isSurplus = (name: string) => part > 1 && own.size > 0 && name !== '.notdef' && !own.has(name);
    return wanted.every((name) => !name || name === '.notdef' || listed.has(name)) && ![...listed].some(isSurplus);
  }
  const set = entryAt(descriptor, 'CIDSet');
  const bits = set instanceof PDFStream ? tryDecodeStream(doc, set) : undefined;
  if (!bits) return true;
  const isListed = (cid: number) => ((bits[cid >> 3] ?? 0) & (0x80 >> (cid & 7))) !== 0;
  if (part === 1) return [...drawn].map(compositeGlyph(doc, open)).every(isListed);
  const isPlain = hasName(inner, 'CIDToGIDMap', 'Identity');
  const all = file ? Array.from({ length: isPlain ? file.glyphs.count : 0 }, (_, glyph) => glyph) : (held.glyphs ?? []);
  const own = new Set(all.map(Number));
  const isSurplus = (_: unknown, cid: number) => cid > 0 && isListed(cid) && !own.has(cid);
  return (
    [...own].every((cid) => cid === 0 || isListed(cid)) &&
    !(own.size > 0 && Array.from({ length: 8 * bits.length }).some(isSurplus))
  );
}
