/** Glyph widths of the 14 standard fonts. Files may leave them out, so whoever measures text has to know them. */

import { StandardFontEmbedder } from '@cantoo/pdf-lib';
import { withoutSubsetTag } from './subset-tag.ts';

type StandardFontName = Parameters<typeof StandardFontEmbedder.for>[0];

/** The names that files use for the standard fonts, without blanks, commas and hyphens. */
const STANDARD_NAME =
  /^(helvetica|arial|times|courier|symbol|zapfdingbats)(?:new)?(?:roman)?(?:ps)?(?:mt)?(bold)?(italic|oblique)?(?:mt)?$/;

const STYLED_NAMES: Record<string, [regular: string, bold: string, italic: string, boldItalic: string]> = {
  helvetica: ['Helvetica', 'Helvetica-Bold', 'Helvetica-Oblique', 'Helvetica-BoldOblique'],
  times: ['Times-Roman', 'Times-Bold', 'Times-Italic', 'Times-BoldItalic'],
  courier: ['Courier', 'Courier-Bold', 'Courier-Oblique', 'Courier-BoldOblique'],
};

/** "Arial,Bold", "TimesNewRomanPS-BoldItalicMT" and the like; nothing for any other font. */
function standardFontName(baseFont: string): string | undefined {
  const name = withoutSubsetTag(baseFont)
    .replace(/[\s,-]/g, '')
    .toLowerCase();
  const match = STANDARD_NAME.exec(name);
  if (!match) return undefined;
  const [, family, bold, italic] = match;
  if (family === 'symbol') return 'Symbol';
  if (family === 'zapfdingbats') return 'ZapfDingbats';
  return STYLED_NAMES[family === 'arial' ? 'helvetica' : family][(bold ? 1 : 0) + (italic ? 2 : 0)];
}

function metricsOf(name: string) {
  return StandardFontEmbedder.for(name as StandardFontName).font;
}

/** The codes of the two symbol fonts: their metrics list the glyphs in the order of the built-in codes. */
const SYMBOL_CODES: Record<string, [first: number, last: number][]> = {
  Symbol: [
    [32, 126],
    [160, 239],
    [241, 254],
  ],
  ZapfDingbats: [
    [32, 126],
    [128, 141],
    [161, 239],
    [241, 254],
  ],
};

/** Widths by code in thousandths, for a standard font under the glyph names of its encoding; nothing for other fonts. */
export function standardFontWidths(
  baseFont: string,
  encoding: ReadonlyMap<number, string>,
): ((code: number) => number) | undefined {
  const name = standardFontName(baseFont);
  if (!name) return undefined;
  if (name.startsWith('Courier')) return () => 600;
  const metrics = metricsOf(name);
  const codes = SYMBOL_CODES[name]?.flatMap(([first, last]) =>
    Array.from({ length: last - first + 1 }, (_, index) => first + index),
  );
  if (codes) {
    const widths = new Map(codes.map((code, index) => [code, metrics.CharMetrics[index].WX]));
    return (code) => widths.get(code) ?? 0;
  }
  return (code) => metrics.getWidthOfGlyph(encoding.get(code) ?? '') || 0;
}
