/** The fonts that a document draws with but doesn't carry, wherever they are used: PDF/A and PDF/X want them all. */

import { PDFDict, type PDFDocument } from '@cantoo/pdf-lib';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { signFontOf } from '../../pdf/fonts/standard-metrics.ts';
import { substituteFontFor } from '../../pdf/fonts/substitute-files.ts';
import { type FontSubstitution, SIMPLE_FONT_TYPES } from '../../pdf/fonts/substitute-fonts.ts';
import { dictAt, dictOf, dictsAt, entryAt } from '../../pdf/objects/dict-entries.ts';
import { pageResources } from '../../pdf/resources/stream-content.ts';
import { describeFont, type FontUsage } from '../font-usage.ts';

/** The resources of the annotation's normal appearance, in all its states. */
function appearanceResources(annot: PDFDict): (PDFDict | undefined)[] {
  const appearances = dictAt(annot, 'AP');
  const normal = entryAt(appearances, 'N');
  const forms = normal instanceof PDFDict ? dictsAt(appearances, 'N') : [dictOf(normal)];
  return forms.map((form) => dictAt(form, 'Resources'));
}

function missingIn(doc: PDFDocument, resources: (PDFDict | undefined)[]): FontUsage[] {
  const fonts = new Set<PDFDict>();
  // A set visits what is added while it is walked, and each entry once.
  const open = new Set(resources);
  for (const next of open) {
    const own = dictsAt(next, 'Font');
    for (const font of own) fonts.add(font);
    const masks = dictsAt(next, 'ExtGState').map((state) => dictAt(dictAt(state, 'SMask'), 'G'));
    for (const inner of [...own, ...dictsAt(next, 'XObject'), ...dictsAt(next, 'Pattern'), ...masks]) {
      open.add(dictAt(inner, 'Resources'));
    }
  }
  return Array.from(fonts, (font) => describeFont(doc, font)).filter(({ embedded }) => !embedded);
}

/** Of the pages, and of those annotations that count. */
export function missingFonts(doc: PDFDocument, counts: (annot: PDFDict) => boolean = () => true): FontUsage[] {
  const resources = doc
    .getPages()
    .flatMap((page) => [pageResources(page), ...pageAnnots(page).filter(counts).flatMap(appearanceResources)]);
  return missingIn(doc, resources);
}

export function missingAppearanceFonts(doc: PDFDocument, annot: PDFDict): FontUsage[] {
  return missingIn(doc, appearanceResources(annot));
}

export function isReplaceableFont({ type, name }: FontUsage): boolean {
  return SIMPLE_FONT_TYPES.includes(type) && !!(substituteFontFor(name) ?? signFontOf(name));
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
