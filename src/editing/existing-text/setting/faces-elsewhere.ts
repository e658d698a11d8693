/**
 * Letters that only other pages have: a file put together from several has a subset of the same typeface for each, and
 * many a page shows nothing in bold.
 */

import { PDFDict, PDFName, type PDFObject, type PDFPage } from '@cantoo/pdf-lib';
import { pageGlyphs } from '../../../pdf/content/page-glyphs.ts';
import { readPageRuns } from '../../../pdf/content/page-runs.ts';
import { isMadeUpName, typefaceName } from '../../../pdf/fonts/font-style.ts';
import type { FontStyle } from '../../../pdf/fonts/standard-fonts.ts';
import { dictOf, nameAt } from '../../../pdf/objects/dict-entries.ts';
import { type PageAlphabets, readAlphabets } from '../reading/page-alphabets.ts';
import type { PlacedGlyph, TextPage } from '../reading/text-page.ts';
import { type Face, faceOfAlphabet, sistersAmong } from './letter-faces.ts';

/** Reading a page takes a moment, and typing must not. */
const MOST_PAGES = 4;

const fontsOf = (page: PDFPage) => page.node.Resources()?.lookupMaybe(PDFName.of('Font'), PDFDict);

const alphabetsOfPages = new WeakMap<PDFPage, PageAlphabets>();

function alphabetsOf(page: PDFPage): PageAlphabets {
  const known = alphabetsOfPages.get(page) ?? readAlphabets(pageGlyphs(readPageRuns(page.doc, page)));
  alphabetsOfPages.set(page, known);
  return known;
}

/** The page's name for a font, which may be new to it. */
function nameOnPage(page: PDFPage, font: PDFObject, name: string): string {
  const entries = fontsOf(page)?.entries() ?? [];
  const known = entries.find(([, other]) => other === font);
  if (known) return known[0].decodeText();
  const taken = new Set(entries.map(([key]) => key.decodeText()));
  let free = name;
  for (let count = 2; taken.has(free); count++) free = `${name}_${count}`;
  page.node.setFontDictionary(PDFName.of(free), font as Parameters<typeof page.node.setFontDictionary>[1]);
  return free;
}

/** `missing` is what the page's own fonts lack; `wanted` is set where the style is to differ from the model's. */
export function facesElsewhere(
  { page, alphabets }: TextPage,
  { run }: PlacedGlyph,
  wanted: FontStyle | undefined,
  missing: readonly string[],
): Face[] {
  const own = alphabets.get(run.font)!;
  const baseFont = run.info?.baseFont ?? '';
  // Each file has its own "F1".
  const typeface = isMadeUpName(baseFont) ? '' : typefaceName(baseFont);
  const seen = new Set(fontsOf(page)?.values());
  const isNew = (font: PDFObject) =>
    !seen.has(font) && typefaceName(nameAt(dictOf(page.doc.context.lookup(font)), 'BaseFont') ?? '') === typeface;
  const found: { face: Face; from: PDFPage }[] = [];
  let left = MOST_PAGES;
  for (const from of typeface && !own.isGarbled ? page.doc.getPages() : []) {
    const fonts = fontsOf(from)?.values().filter(isNew) ?? [];
    if (fonts.length === 0) continue;
    for (const font of fonts) seen.add(font);
    for (const sister of sistersAmong(alphabetsOf(from), own, wanted))
      found.push({ face: faceOfAlphabet(sister), from });
    if (--left === 0 || missing.every((character) => found.some(({ face }) => face(character)))) break;
  }
  return found.map(({ face, from }) => (character) => {
    const sign = face(character);
    const font = sign && fontsOf(from)?.get(PDFName.of(sign.font));
    return font && { ...sign, font: nameOnPage(page, font, sign.font) };
  });
}
