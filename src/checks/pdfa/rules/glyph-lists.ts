/** Descriptors may list the letters that a shortened font holds. PDF/A and PDF/UA want such a list to be right. */

import { type PDFDict, type PDFDocument, PDFStream } from '@cantoo/pdf-lib';
import { hasSubsetTag } from '../../../pdf/fonts/subset-tag.ts';
import { entryAt, hasName, nameAt } from '../../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../../pdf/pdf-strings.ts';
import { tryDecodeStream } from '../../../pdf/resources/stream-content.ts';
import { compositeGlyph, type OpenFont } from '../open-font.ts';

/** The numbers that the font gives its glyphs; one that its list leads to the sign of missing letters counts too. */
function charactersOf(doc: PDFDocument, inner: PDFDict, glyphs: number): number[] {
  const stored = entryAt(inner, 'CIDToGIDMap');
  const map = stored instanceof PDFStream ? tryDecodeStream(doc, stored) : undefined;
  if (!map) return hasName(inner, 'CIDToGIDMap', 'Identity') ? Array.from({ length: glyphs }, (_, glyph) => glyph) : [];
  const listed = Array.from({ length: map.length >> 1 }, (_, cid) => cid);
  return listed.filter((cid) => map[2 * cid] * 256 + map[2 * cid + 1] < glyphs);
}

/**
 * The first part is content with the letters that are shown, the next two want exactly those that the file holds, and
 * the fourth has no use for such lists.
 */
export function hasRightGlyphList(doc: PDFDocument, open: OpenFont, part: number): boolean {
  const { font, inner, descriptor, file, held, drawn, info } = open;
  if (part > 3 || !hasSubsetTag(nameAt(inner, 'BaseFont') ?? '')) return true;
  const names = entryAt(descriptor, 'CharSet');
  if (inner === font) {
    if (!names || file) return true;
    const listed = new Set(
      decodePdfText(names)
        .split(/[/\s]+/)
        .filter(Boolean),
    );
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
  const own = new Set((file ? charactersOf(doc, inner, file.glyphs.count) : (held.glyphs ?? [])).map(Number));
  const isSurplus = (_: unknown, cid: number) => cid > 0 && isListed(cid) && !own.has(cid);
  return (
    [...own].every((cid) => cid === 0 || isListed(cid)) &&
    !(own.size > 0 && Array.from({ length: 8 * bits.length }).some(isSurplus))
  );
}
