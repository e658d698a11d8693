/** The fonts a document uses and whether they lie in the file. */

import { PDFArray, type PDFDict, type PDFDocument, PDFName, type PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { hasSubsetTag, withoutSubsetTag } from '../pdf/fonts/subset-tag.ts';
import { resolveDict, resolveObject, resolveText } from '../pdf/object-readers.ts';
import { dictAt, entryAt, nameAt, numberAt } from '../pdf/objects/dict-entries.ts';

export interface FontUsage {
  /** Without the tag that marks a subset. */
  name: string;
  /** The PDF's own word, such as "TrueType"; may be empty. */
  type: string;
  embedded: boolean;
  subset: boolean;
  /** Counted from 1. */
  pages: number[];
}

const FONT_FILES = ['FontFile', 'FontFile2', 'FontFile3'];

const entryOf = (doc: PDFDocument, dict: PDFDict | undefined, key: string) =>
  resolveDict(doc, dict?.get(PDFName.of(key)));

/** Composite fonts keep their descriptor in the one font below them. */
function descriptorOf(doc: PDFDocument, font: PDFDict): PDFDict | undefined {
  const descendants = resolveObject(doc, font.get(PDFName.of('DescendantFonts')));
  const inner = descendants instanceof PDFArray ? resolveDict(doc, descendants.asArray()[0]) : undefined;
  return entryOf(doc, inner ?? font, 'FontDescriptor');
}

export function describeFont(doc: PDFDocument, font: PDFDict): FontUsage {
  const baseName = resolveText(doc, font.get(PDFName.of('BaseFont'))) ?? '';
  const type = resolveText(doc, font.get(PDFName.of('Subtype'))) ?? '';
  const drawn = type === 'Type3';
  const descriptor = descriptorOf(doc, font);
  return {
    name: withoutSubsetTag(baseName) || (drawn ? 'Type-3-Schrift' : 'Unbenannt'),
    type,
    embedded: drawn || FONT_FILES.some((key) => descriptor?.has(PDFName.of(key))),
    subset: hasSubsetTag(baseName),
    pages: [],
  };
}

/** The fonts of all pages and of the forms drawn on them, in the order found. */
function usedFonts(doc: PDFDocument) {
  const fonts = new Map<PDFObject | string, { font: PDFDict; usage: FontUsage }>();
  const visited = new Set<PDFObject>();

  const visit = (resources: PDFDict | undefined, page: number) => {
    for (const [, value] of entryOf(doc, resources, 'Font')?.entries() ?? []) {
      const font = resolveDict(doc, value);
      if (!font) continue;
      const key = value instanceof PDFRef ? value : `${page}:${resolveText(doc, font.get(PDFName.of('BaseFont')))}`;
      const found = fonts.get(key) ?? { font, usage: describeFont(doc, font) };
      fonts.set(key, found);
      if (found.usage.pages.at(-1) !== page) found.usage.pages.push(page);
    }
    const objects = entryOf(doc, resources, 'XObject');
    // Often all pages share one list.
    if (!objects || visited.has(objects)) return;
    visited.add(objects);
    for (const value of objects.values()) {
      if (!(value instanceof PDFRef) || visited.has(value)) continue;
      visited.add(value);
      const form = resolveDict(doc, value);
      if (form?.get(PDFName.of('Subtype')) === PDFName.of('Form')) visit(entryOf(doc, form, 'Resources'), page);
    }
  };
  for (const [index, { node }] of doc.getPages().entries()) visit(resolveDict(doc, node.Resources()), index + 1);
  return [...fonts.values()];
}

/** Sorted by name. */
export function listFonts(doc: PDFDocument): FontUsage[] {
  return usedFonts(doc)
    .map(({ usage }) => usage)
    .sort((a, b) => a.name.localeCompare(b.name, 'de'));
}

const SYMBOLIC = 4;

function needsUnicodeMap(font: PDFDict, type: string): boolean {
  if (type === 'Type0') return nameAt(font, 'Encoding')?.startsWith('Identity') ?? true;
  if (type !== 'TrueType') return type === 'Type3';
  return !entryAt(font, 'Encoding') && ((numberAt(dictAt(font, 'FontDescriptor'), 'Flags') ?? 0) & SYMBOLIC) !== 0;
}

/** The names of the fonts whose character codes nobody can turn into text, without those that `isKnown` lets pass. */
export function fontsWithoutUnicode(doc: PDFDocument, isKnown: (font: PDFDict) => boolean = () => false): string[] {
  const names = usedFonts(doc)
    .filter(({ font, usage }) => !entryAt(font, 'ToUnicode') && needsUnicodeMap(font, usage.type) && !isKnown(font))
    .map(({ font, usage }) => (entryAt(font, 'BaseFont') ? usage.name : usage.type));
  return [...new Set(names)];
}
