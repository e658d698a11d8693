/** What the levels above "B" ask for: letters with a meaning for "U" and "A", and tags for "A". */

import { type PDFDict, type PDFDocument, PDFName, PDFStream } from '@cantoo/pdf-lib';
import { readSimpleFont } from '../../../pdf/fonts/font-info.ts';
import { glyphCodePoint } from '../../../pdf/fonts/glyph-tables.ts';
import type { ShownFont } from '../../../pdf/fonts/shown-fonts.ts';
import { readCodeTexts } from '../../../pdf/fonts/to-unicode.ts';
import { dictAt, entryAt, flagAt, nameAt, numberAt } from '../../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../../pdf/pdf-strings.ts';
import { walkStructTree } from '../../accessibility/struct-tree.ts';
import { describeFont } from '../../font-usage.ts';
import { STANDARD_STRUCTURE_TYPES } from '../../structure-tables.ts';
import type { PdfaClaim, Report } from './further-rules.ts';
import { showsUnexplained } from './own-letters.ts';

const SYMBOLIC = 4;
/** These mark the order of bytes and stand for no letter. */
const OWN_LETTERS = /[\ue000-\uf8ff]/;
const MEANS_NOTHING = /^$|[\0\ufeff\ufffe]/;

/** The text of a code where the font brings no list of texts. */
function textByName(doc: PDFDocument, font: PDFDict, part: number): (code: number) => string | undefined {
  const encoding = entryAt(font, 'Encoding');
  const type = nameAt(font, 'Subtype');
  if (type === 'Type0') {
    // The maps for East Asian letters lead back to texts.
    const isKnown = encoding instanceof PDFName && !encoding.decodeText().startsWith('Identity');
    return () => (isKnown ? '?' : undefined);
  }
  const isSymbolic = ((numberAt(dictAt(font, 'FontDescriptor'), 'Flags') ?? 0) & SYMBOLIC) !== 0;
  if (type === 'TrueType' && isSymbolic && !encoding) return () => undefined;
  if (type === 'Type3' && part === 1 && !(encoding instanceof PDFName)) return () => undefined;
  const { glyphName } = readSimpleFont(doc, font);
  return (code) => {
    const codePoint = glyphCodePoint(glyphName?.(code) ?? '');
    return codePoint === undefined ? undefined : String.fromCodePoint(codePoint);
  };
}

export function judgeLetters(
  doc: PDFDocument,
  fonts: readonly ShownFont[],
  { part, conformance }: PdfaClaim,
  report: Report,
): void {
  const ownLetters = new Map<PDFDict, Set<number>>();
  for (const { font, drawn, hidden } of fonts) {
    const listed = entryAt(font, 'ToUnicode');
    // A name stands for a map that every reader knows.
    if (listed instanceof PDFName) continue;
    const texts = listed instanceof PDFStream ? readCodeTexts(doc, font) : null;
    const named = textByName(doc, font, part);
    const isUnknown = (code: number) => {
      const text = texts?.get(code);
      // The fourth part asks for no list of texts, but for a sound one.
      if (text === undefined) return part < 4 && named(code) === undefined;
      return part > 1 && MEANS_NOTHING.test(text);
    };
    const codes = [...drawn, ...hidden];
    if (codes.some(isUnknown)) report('letters', describeFont(doc, font).name);
    const own = codes.filter((code) => OWN_LETTERS.test(texts?.get(code) ?? ''));
    if (own.length > 0) ownLetters.set(font, new Set(own));
  }
  // What a program's own letters mean must then stand beside them.
  if ([2, 3].includes(part) && conformance === 'A' && ownLetters.size > 0 && showsUnexplained(doc, ownLetters))
    report('letters', 'eigene Zeichen ohne Ersatztext');
}

/** Of the edition that each part goes by: the newer one allows digits. */
const LANGUAGES = [/^([a-z]{1,8}(-[a-z]{1,8})*)?$/i, /^([a-z]{1,8}(-[a-z\d]{1,8})*)?$/i];

export function judgeLanguage(language: string, part: number, report: Report): void {
  if (!LANGUAGES[part === 1 ? 0 : 1].test(language)) report('tags', `Sprache „${language}“`);
}

/** The fourth part wants a text that replaces another to consist of letters that everybody knows. */
export function judgeReplacement(text: string, report: Report): void {
  if (OWN_LETTERS.test(text)) report('letters', 'Ersatztext aus eigenen Zeichen');
}

const LATER_TYPES = new Set('THead TBody TFoot Annot Ruby RB RT RP Warichu WT WP'.split(' '));

export function judgeTags(doc: PDFDocument, part: number, report: Report): void {
  const { catalog } = doc;
  if (!flagAt(dictAt(catalog, 'MarkInfo'), 'Marked')) report('tags', 'nicht als getaggt gekennzeichnet');
  const { root, elems, unknownTypes, untypedMarks } = walkStructTree(doc);
  if (!root) report('tags', 'keine Tags');
  for (const type of unknownTypes) report('tags', `unbekannter Tag ${type}`);
  if (untypedMarks.length > 0) report('tags', 'Verweis ohne Art');
  const roles = dictAt(root, 'RoleMap');
  // One standard tag may stand for another, but not for a name that the document made up.
  const isRenamed = (raw: string) =>
    STANDARD_STRUCTURE_TYPES.has(raw) && !STANDARD_STRUCTURE_TYPES.has(nameAt(roles, raw) ?? raw);
  if (part > 1)
    for (const raw of new Set(elems.map((node) => node.raw)))
      if (isRenamed(raw)) report('tags', `Standard-Tag ${raw} in anderer Bedeutung`);
  judgeLanguage(decodePdfText(entryAt(catalog, 'Lang')), part, report);
  for (const { dict, type } of elems) {
    judgeLanguage(decodePdfText(entryAt(dict, 'Lang')), part, report);
    if (part === 1 && LATER_TYPES.has(type)) report('tags', `unbekannter Tag ${type}`);
  }
}
