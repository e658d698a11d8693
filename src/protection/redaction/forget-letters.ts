/**
 * A font that other pages go on using holds the letters of the whole document, in the order in which they were needed.
 * Those that only removed text had would spell it ("Krumbiegl"), so they leave the font with all that tells of them.
 */

import { type PDFDocument, type PDFObject, PDFStream } from '@cantoo/pdf-lib';
import { groupBy } from '../../formats/group-by.ts';
import { forgetCompactGlyphs, forgetTrueTypeGlyphs, neededFor } from '../../pdf/fonts/files/forget-glyphs.ts';
import { readTables } from '../../pdf/fonts/files/true-type-font.ts';
import { dropType1Glyphs } from '../../pdf/fonts/files/type1-widths.ts';
import { readSimpleFont } from '../../pdf/fonts/font-info.ts';
import { hasSubsetTag } from '../../pdf/fonts/subset-tag.ts';
import { dropLetters } from '../../pdf/fonts/subsets/drop-letters.ts';
import { findShownCodes, type ShownCodes } from '../../pdf/fonts/subsets/shown-codes.ts';
import { cutFont, descriptorOf, type FontUse, findFontUses, usesByFile } from '../../pdf/fonts/subsets/subset-fonts.ts';
import { readCodeTexts } from '../../pdf/fonts/to-unicode.ts';
import { resolveDict } from '../../pdf/object-readers.ts';
import { entryAt, hasName, nameAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import type { PageStep } from '../../pdf/pause.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';

const IDENTITY = /^Identity-[HV]$/;

const isComposite = ({ font, inner }: FontUse) => font !== inner;

/** Some programs don't mark a font of which the file holds only some letters. The map of a whole one is longer. */
const FEW_LETTERS = 128;

const isSubset = (doc: PDFDocument, { font }: FontUse) =>
  hasName(font, 'Subtype', 'Type3') ||
  hasSubsetTag(nameAt(font, 'BaseFont') ?? '') ||
  (readCodeTexts(doc, font)?.size ?? FEW_LETTERS) < FEW_LETTERS;

function shownBy(use: FontUse, codesOf: ShownCodes): Set<number> {
  const codes = [...use.names].flatMap(codesOf);
  return new Set(codes.flatMap(({ single, double }) => [...(isComposite(use) ? double : single)]));
}

/** The glyphs that the font shows, as their file calls them. Undefined where only the file itself knows. */
function glyphNames(doc: PDFDocument, use: FontUse, shown: ReadonlySet<number>): (string | number)[] | undefined {
  if (isComposite(use)) return [...shown];
  const { glyphName } = readSimpleFont(doc, use.font);
  const names = [...shown].map((code) => glyphName?.(code));
  return names.includes(undefined) ? undefined : names.filter((name) => name !== undefined);
}

/**
 * What readers need of a font file, and the name of its kind. Around compact outlines, an OpenType file has maps and
 * measures that nobody reads in a document, but that tell the letters as well.
 */
function neededPart(doc: PDFDocument, file: PDFStream, uses: readonly FontUse[]) {
  const bytes = tryDecodeStream(doc, file);
  if (!bytes || !hasName(file.dict, 'Subtype', 'OpenType')) return { bytes, Subtype: entryAt(file.dict, 'Subtype') };
  const { at, length } = readTables(bytes).get('CFF ') ?? { at: 0, length: 0 };
  const [kind, Subtype] = isComposite(uses[0]) ? ['CIDFontType0', 'CIDFontType0C'] : ['Type1', 'Type1C'];
  const isPlain = length > 0 && uses.every(({ inner }) => hasName(inner, 'Subtype', kind));
  return { bytes: isPlain ? bytes.slice(at, at + length) : undefined, Subtype: pdfName(Subtype) };
}

/** `key` is the one under which the descriptors hold the file. */
function forgetInFile(doc: PDFDocument, key: string, file: PDFStream, uses: readonly FontUse[], codesOf: ShownCodes) {
  const { bytes, Subtype } = neededPart(doc, file, uses);
  const shown = uses.map((use) => glyphNames(doc, use, shownBy(use, codesOf)));
  if (!bytes || shown.includes(undefined)) return;
  const kept = new Set(shown.flatMap((names) => names ?? []));
  const changed =
    key === 'FontFile'
      ? withoutType1Glyphs(bytes, kept)
      : { bytes: forgetCompactGlyphs(bytes, kept), entries: { Subtype } };
  if (!changed) return;
  const ref = doc.context.register(doc.context.flateStream(changed.bytes, changed.entries));
  for (const use of uses) descriptorOf(use)?.set(pdfName(key), ref);
}

function withoutType1Glyphs(file: Uint8Array, kept: ReadonlySet<string | number>) {
  const changed = dropType1Glyphs(file, neededFor(Array.from(kept, String)));
  if (!changed) return undefined;
  const [Length1, Length2, Length3] = changed.lengths;
  return { bytes: changed.bytes, entries: { Length1, Length2, Length3 } };
}

/** `former` holds what the changed pages listed among their resources; without it all fonts count. */
export async function forgetLetters(
  doc: PDFDocument,
  former?: ReadonlySet<PDFObject>,
  onPage?: PageStep,
): Promise<void> {
  // Whole fonts tell nothing, and what forms are filled in with has to keep its letters.
  const tellsLetters = (use: FontUse) =>
    !use.isTypedIn && isSubset(doc, use) && (!isComposite(use) || IDENTITY.test(nameAt(use.font, 'Encoding') ?? ''));
  const formerFonts = former && new Set(Array.from(former, (value) => resolveDict(doc, value)));
  const uses = findFontUses(doc);
  const told = uses.filter((use) => (!formerFonts || formerFonts.has(use.font)) && tellsLetters(use));
  if (told.length === 0) return;
  const codesOf = await findShownCodes(doc, onPage).catch(() => undefined);
  if (!codesOf) return;
  const isTold = (sharing: readonly FontUse[]) =>
    sharing.some((use) => told.includes(use)) && sharing.every(tellsLetters);
  for (const [ref, sharing] of usesByFile(uses)) {
    const file = isTold(sharing) ? tryDecodeStream(doc, doc.context.lookup(ref)) : undefined;
    const cut = file && cutFont(doc, file, sharing, codesOf);
    if (!cut) continue;
    const bytes = forgetTrueTypeGlyphs(cut.bytes, cut.glyphs);
    doc.context.assign(ref, doc.context.flateStream(bytes, { Length1: bytes.length }));
  }
  for (const key of ['FontFile', 'FontFile3']) {
    for (const [file, sharing] of groupBy(uses, (use) => entryAt(descriptorOf(use), key)))
      if (file instanceof PDFStream && isTold(sharing)) forgetInFile(doc, key, file, sharing, codesOf);
  }
  // Several composite fonts may have their widths in one place.
  const sharing = groupBy(uses, ({ inner }) => inner);
  for (const { font, inner } of told)
    dropLetters(doc, font, new Set(sharing.get(inner)!.flatMap((use) => [...shownBy(use, codesOf)])));
}
