/** The fonts that a document draws with but doesn't carry, wherever they are used: PDF/A and PDF/X want them all. */

import { PDFDict, type PDFDocument } from '@cantoo/pdf-lib';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { fontsShownBy } from '../../pdf/fonts/shown-fonts.ts';
import { signFontOf } from '../../pdf/fonts/standard-metrics.ts';
import { substituteFontFor } from '../../pdf/fonts/substitute-files.ts';
import { type FontSubstitution, SIMPLE_FONT_TYPES } from '../../pdf/fonts/substitute-fonts.ts';
import { dictAt, dictOf, dictsAt, entryAt, itemsOf, pdfName } from '../../pdf/objects/dict-entries.ts';
import { pageResources } from '../../pdf/resources/stream-content.ts';
import { describeFont, type FontUsage } from '../font-usage.ts';

/** The annotation's normal appearance, in all its states. */
function appearancesOf(annot: PDFDict): (PDFDict | undefined)[] {
  const appearances = dictAt(annot, 'AP');
  const normal = entryAt(appearances, 'N');
  return normal instanceof PDFDict ? dictsAt(appearances, 'N') : [dictOf(normal)];
}

const appearanceResources = (annot: PDFDict) => appearancesOf(annot).map((form) => dictAt(form, 'Resources'));

function missingIn(doc: PDFDocument, resources: (PDFDict | undefined)[]): { font: PDFDict; usage: FontUsage }[] {
  const fonts = new Set<PDFDict>();
  // A set visits what is added while it is walked, and each entry once.
  const open = new Set(resources);
  for (const next of open) {
    const states = dictsAt(next, 'ExtGState');
    // A graphics state may choose a font that no list names.
    const chosen = states.flatMap((state) => dictOf(itemsOf(entryAt(state, 'Font'))[0]) ?? []);
    const own = [...dictsAt(next, 'Font'), ...chosen];
    for (const font of own) fonts.add(font);
    const masks = states.map((state) => dictAt(dictAt(state, 'SMask'), 'G'));
    for (const inner of [...own, ...dictsAt(next, 'XObject'), ...dictsAt(next, 'Pattern'), ...masks]) {
      open.add(dictAt(inner, 'Resources'));
    }
  }
  return Array.from(fonts, (font) => ({ font, usage: describeFont(doc, font) })).filter(({ usage }) => !usage.embedded);
}

/** Of the pages, and of those annotations that count. */
function findMissing(doc: PDFDocument, counts: (annot: PDFDict) => boolean) {
  const resources = doc
    .getPages()
    .flatMap((page) => [pageResources(page), ...pageAnnots(page).filter(counts).flatMap(appearanceResources)]);
  return missingIn(doc, resources);
}

/**
 * Only those that a text is written in: some programs list Helvetica on every page and never use it. Invisible text counts
 * only where asked.
 */
export function missingFonts(doc: PDFDocument, isInvisibleIncluded: boolean): FontUsage[] {
  const missing = findMissing(doc, () => true);
  if (missing.length === 0) return [];
  const shown = fontsShownBy(doc, () => true).filter(({ drawn }) => isInvisibleIncluded || drawn.size > 0);
  const used = new Set(shown.map(({ font }) => font));
  return missing.flatMap(({ font, usage }) => (used.has(font) ? usage : []));
}

export const missingFontDicts = (doc: PDFDocument): ReadonlySet<PDFDict> =>
  new Set(findMissing(doc, () => true).map(({ font }) => font));

export function missingAppearanceFonts(doc: PDFDocument, annot: PDFDict): FontUsage[] {
  return missingIn(doc, appearanceResources(annot)).map(({ usage }) => usage);
}

function isReplaceableFont({ type, name }: FontUsage): boolean {
  return SIMPLE_FONT_TYPES.includes(type) && !!(substituteFontFor(name) ?? signFontOf(name));
}

/**
 * Those that nothing can stand in for, where a text is written in them. Annotations that don't count are drawn anew:
 * word processors list the fonts of their fields on the pages, too. Invisible text, such as the recognised text over a
 * scan, counts only where asked.
 */
export function irreplaceableFonts(
  doc: PDFDocument,
  counts: (annot: PDFDict) => boolean,
  isInvisibleIncluded: boolean,
): FontUsage[] {
  const missing = findMissing(doc, counts).filter(({ usage }) => !isReplaceableFont(usage));
  if (missing.length === 0) return [];
  const annots = doc.getPages().flatMap(pageAnnots);
  const others = new Set(annots.filter((annot) => !counts(annot)).flatMap(appearancesOf));
  const texts = fontsShownBy(doc, (drawing) => !others.has(drawing));
  const shown = new Set(texts.filter(({ drawn }) => isInvisibleIncluded || drawn.size > 0).map(({ font }) => font));
  return missing.flatMap(({ font, usage }) => (shown.has(font) ? [usage] : []));
}

/** Takes missing fonts that no text is written in from the pages' lists. Fields may share a list, and keep theirs. */
export function dropIdleFonts(doc: PDFDocument): void {
  const missing = findMissing(doc, () => false);
  if (missing.length === 0) return;
  const shown = new Set(fontsShownBy(doc, () => true).map(({ font }) => font));
  const idle = new Set(missing.flatMap(({ font }) => (shown.has(font) ? [] : [font])));
  for (const resources of new Set(doc.getPages().map(pageResources))) {
    const fonts = dictAt(resources, 'Font');
    const kept = fonts?.clone();
    for (const [name] of fonts?.entries() ?? []) if (idle.has(fonts!.lookup(name) as PDFDict)) kept!.delete(name);
    if (kept && kept.keys().length < fonts!.keys().length) resources!.set(pdfName('Font'), kept);
  }
}

/** Sorted, each name once. */
export function fontNames(fonts: readonly FontUsage[]): string {
  return [...new Set(fonts.map(({ name }) => name))].sort((a, b) => a.localeCompare(b, 'de')).join(', ');
}

export function substitutionNote(substitutions: readonly FontSubstitution[]): string | undefined {
  if (substitutions.length === 0) return undefined;
  const family = (name: string) => name.split('-')[0].replace(/([a-z])([A-Z])/g, '$1 $2');
  const pairs = substitutions.map(({ from, to }) => `${from} → ${family(to)}`);
  return `Fehlende Schriften eingebettet, mit gleichen Laufweiten: ${pairs.join(', ')}.`;
}
