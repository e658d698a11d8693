/**
 * A font of the program holds the letters of all fields that were drawn with it. Once one of them is emptied, the raw
 * file would still say which rare letters stood there.
 */

import { PDFArray, PDFDict, type PDFDocument, type PDFObject, PDFRef, PDFStream } from '@cantoo/pdf-lib';
import type { ContentOperand } from '../../content/content-lexer.ts';
import { parseContentOps } from '../../content/content-ops.ts';
import { indirectObjects } from '../../library/private-members.ts';
import { dictAt, dictsAt, entryAt, hasName, nameAt, pdfName } from '../../objects/dict-entries.ts';
import { tryDecodeStream } from '../../resources/stream-content.ts';
import { appFontWeight } from '../app-font.ts';
import { forgetTrueTypeGlyphs } from '../files/forget-glyphs.ts';
import { subsetTrueType } from '../files/subset-true-type.ts';
import { readCodeTexts } from '../to-unicode.ts';
import { dropLetters } from './drop-letters.ts';

/** Every mention inside an object, without following others. */
function* refsIn(object: PDFObject | undefined): Generator<PDFRef> {
  // References are handed out and not looked up, so objects that refer to each other in a circle
  // can't trap this.
  if (object instanceof PDFRef) yield object;
  else if (object instanceof PDFStream) yield* refsIn(object.dict);
  else if (object instanceof PDFArray) for (const item of object.asArray()) yield* refsIn(item);
  else if (object instanceof PDFDict) for (const value of object.values()) yield* refsIn(value);
}

/**
 * Takes two bytes to a code: 0, 65, 1, 2 gives 65 and 258. A single byte at the end is left out.
 */
function* codesIn(operand: ContentOperand | undefined): Generator<number> {
  if (operand?.type === 'array') for (const item of operand.items) yield* codesIn(item);
  if (operand?.type !== 'string') return;
  for (let at = 0; at + 1 < operand.bytes.length; at += 2) yield operand.bytes[at] * 256 + operand.bytes[at + 1];
}

/**
 * By font, the codes found so far. A font that is taken out of this map keeps all its letters.
 */
type Used = Map<PDFRef, Set<number>>;

/** False when the fonts may be used for more than what the stream itself writes. */
function addCodes(doc: PDFDocument, object: PDFObject, mentioned: readonly PDFRef[], used: Used): boolean {
  if (!(object instanceof PDFStream) || !hasName(object.dict, 'Subtype', 'Form')) return false;
  const fonts = dictAt(dictAt(object.dict, 'Resources'), 'Font');
  const names = new Map(fonts?.entries().map(([name, font]) => [name.decodeText(), font]));
  const content = tryDecodeStream(doc, object);
  // Each font mentioned has to be among the form's own font resources. A mention elsewhere in its
  // dictionary, or content that can't be decoded, leaves open what the font is used for.
  if (!content || mentioned.some((ref) => ![...names.values()].includes(ref))) return false;
  let codes: Set<number> | undefined;
  for (const { operator, operands } of parseContentOps(content)) {
    const [first] = operands;
    // For a font that isn't tracked this gives `undefined`, and the codes that follow are passed
    // over.
    if (operator === 'Tf' && first?.type === 'name') codes = used.get(names.get(first.value) as PDFRef);
    else for (const code of codesIn(operands.at(-1))) codes?.add(code);
  }
  return true;
}

/** Undefined for a damaged file. */
function withoutOtherGlyphs(file: Uint8Array, kept: ReadonlySet<number>): Uint8Array | undefined {
  // The kept codes serve as glyph numbers here, which holds only because `keepLetters` insists on
  // an identity map from one to the other.
  try {
    return forgetTrueTypeGlyphs(subsetTrueType(file, kept, true), kept);
  } catch {
    return undefined;
  }
}

function keepLetters(doc: PDFDocument, font: PDFDict, codes: ReadonlySet<number>): void {
  const texts = readCodeTexts(doc, font);
  const [letters] = dictsAt(font, 'DescendantFonts');
  const descriptor = dictAt(letters, 'FontDescriptor');
  const ref = descriptor?.get(pdfName('FontFile2'));
  const file = entryAt(descriptor, 'FontFile2');
  if (!texts || !(ref instanceof PDFRef) || !(file instanceof PDFStream)) return;
  // Nothing is to be done when each code that the font has a text for is still in use.
  if ([...texts.keys()].every((code) => codes.has(code)) || !hasName(letters, 'CIDToGIDMap', 'Identity')) return;
  const bytes = tryDecodeStream(doc, file);
  const kept = bytes && withoutOtherGlyphs(bytes, codes);
  // When the glyphs can't be cut, the dictionary stays whole as well, so that both go on telling
  // of the same letters.
  if (!kept) return;
  // The new file takes the number of the old one, so the descriptor needs no change. `Length1` is
  // the length before compression.
  doc.context.assign(ref, doc.context.flateStream(kept, { Length1: kept.length }));
  dropLetters(doc, font, codes);
}

/** For a document as it was read from its file, without objects that nothing refers to. */
export function forgetAppFontLetters(doc: PDFDocument): void {
  // First finds the program's own fonts, then goes through all objects that mention them, and cuts
  // the fonts down only at the end, when each use is known. A font that is mentioned but never
  // written with ends with an empty set and loses all its letters.
  const used: Used = new Map();
  for (const [ref, object] of indirectObjects(doc)) {
    const isOwn = object instanceof PDFDict && hasName(object, 'Subtype', 'Type0') && nameAt(object, 'BaseFont');
    if (isOwn && appFontWeight(isOwn)) used.set(ref, new Set());
  }
  if (used.size === 0) return;
  for (const object of indirectObjects(doc).values()) {
    const mentioned = [...refsIn(object)].filter((ref) => used.has(ref));
    // One unclear object rules out all fonts that it mentions, even if earlier forms have already
    // added codes to them.
    if (mentioned.length > 0 && !addCodes(doc, object, mentioned, used)) for (const ref of mentioned) used.delete(ref);
  }
  for (const [ref, codes] of used) keepLetters(doc, doc.context.lookup(ref, PDFDict), codes);
}
