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

interface SignGlyph {
  name: string;
  /** In thousandths of the size. */
  width: number;
}

function signGlyphs(name: string): Map<number, SignGlyph> | undefined {
  const codes = SYMBOL_CODES[name]?.flatMap(([first, last]) =>
    Array.from({ length: last - first + 1 }, (_, index) => first + index),
  );
  const { CharMetrics } = metricsOf(name);
  return (
    codes && new Map(codes.map((code, index) => [code, { name: CharMetrics[index].N, width: CharMetrics[index].WX }]))
  );
}

export interface SignFont {
  name: 'Symbol' | 'ZapfDingbats';
  /** By the codes of the font itself. */
  glyphs: ReadonlyMap<number, SignGlyph>;
}

/** The standard fonts that hold signs in place of letters; nothing for other fonts. */
export function signFontOf(baseFont: string): SignFont | undefined {
  const name = standardFontName(baseFont);
  return name === 'Symbol' || name === 'ZapfDingbats' ? { name, glyphs: signGlyphs(name)! } : undefined;
}

/** Widths by code in thousandths, for a standard font under the glyph names of its encoding; nothing for other fonts. */
export function standardFontWidths(
  baseFont: string,
  encoding: ReadonlyMap<number, string>,
): ((code: number) => number) | undefined {
  const name = standardFontName(baseFont);
  if (!name) return undefined;
  if (name.startsWith('Courier')) return () => 600;
  const signs = signGlyphs(name);
  if (signs) return (code) => signs.get(code)?.width ?? 0;
  const metrics = metricsOf(name);
  return (code) => metrics.getWidthOfGlyph(encoding.get(code) ?? '') || 0;
}
