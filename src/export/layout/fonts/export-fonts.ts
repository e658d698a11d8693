/** From the names of a PDF's fonts to families that an Office program can be expected to have. */

import { withoutSubsetTag } from '../../../pdf/fonts/subset-tag.ts';

export interface ExportFont {
  /** The family. */
  font: string;
  bold: boolean;
  italic: boolean;
}

/** As far as its name and flags tell. */
export interface NamedFont extends ExportFont {
  /** Its name can be trusted about its weight. */
  regular?: boolean;
  /** The family is a guess at a similar one. */
  standsIn?: boolean;
}

/** What is used of the engine's font object. */
export interface EngineFont {
  name?: string;
  bold?: boolean;
  black?: boolean;
  italic?: boolean;
  /** "monospace", "serif" or "sans-serif". */
  fallbackName?: string;
}

const FONT_NAME_MAP: [cleanedName: RegExp, family: string][] = [
  [/^((Helvetica|Arial)(MT)?|LiberationSans)$/i, 'Arial'],
  [/^(Helvetica|Arial)Narrow$/i, 'Arial Narrow'],
  [/^(Times(NewRoman)?(PS)?(MT)?|TimesRoman|LiberationSerif)$/i, 'Times New Roman'],
  [/^(Courier(New)?(PS)?(MT)?|LiberationMono)$/i, 'Courier New'],
  [/^(Symbol(MT)?|(Zapf)?Dingbats)$/i, 'Segoe UI Symbol'],
];

const MAKER_SUFFIX = /(PSMT|PS|MT)$/;
const WEIGHT_WORD = /(extra|ultra|semi|demi)?(light|thin|medium|semibold|bold|black|heavy|book|regular|roman|normal)$/i;
const ENGINE_FONT_ID = /^g_d\d+_f\d+$/;

/** TeX's own fonts have their style in a few letters, as in CMBX12 and SFTI1200. */
const TEX_FONT = /^(?:CM|SF|EC)[A-Z]{1,5}\d+$/;
const TEX_BOLD = /^(?:CM|SF|EC)(?:SS)?(?:B|SX)/;
const TEX_SANS = /^(?:CM|SF|EC)S[SXIO]/;
const TEX_MONOSPACED = /^(?:CM|SF|EC)(?:TT|ITT|SLTT|ST|TC|TL)/;
const TEX_ITALIC = /(?:TI|SL|SSI|ITT|MI)\d+$/;

const mappedFamily = (name: string) => FONT_NAME_MAP.find(([pattern]) => pattern.test(name))?.[1];

export function parseFontName(pdfFontName: string): { family: string; bold: boolean; italic: boolean } {
  const name = withoutSubsetTag(pdfFontName);
  const isTex = TEX_FONT.test(name);
  const italic = /italic|oblique|-it$|-\w*ital/i.test(name) || (isTex && TEX_ITALIC.test(name));
  const bold = /bold|black|heavy|demi(?!-?light)|-medi(ital)?$/i.test(name) || (isTex && TEX_BOLD.test(name));
  const cleaned = name
    .split(/[,-]/)[0]
    .replace(MAKER_SUFFIX, '')
    .replace(MAKER_SUFFIX, '')
    .replace(/(Italic|Oblique|It)$/, '');
  const weightless = cleaned.replace(WEIGHT_WORD, '').replace(WEIGHT_WORD, '');
  const spaced = weightless
    .replace(/(?<=[a-z])(?=[A-Z])|(?<=[A-Z])(?=[A-Z][a-z])/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();
  const mapped = mappedFamily(cleaned.replaceAll(' ', '')) ?? mappedFamily(weightless);
  return { family: mapped ?? (spaced || 'Arial'), bold, italic };
}

/** The kind of a family as Word's font table names it; "modern" has letters of one width. */
export function fontFamilyClass(family: string): 'modern' | 'roman' | 'swiss' {
  if (/sans/i.test(family)) return 'swiss';
  if (/courier|mono|consol|menlo/i.test(family)) return 'modern';
  return /times|georgia|garamond|cambria|book|serif|minion|palatino|roman|\brom\b/i.test(family) ? 'roman' : 'swiss';
}

function texFamily(name: string): string | undefined {
  if (!TEX_FONT.test(name)) return undefined;
  if (TEX_MONOSPACED.test(name)) return 'Courier New';
  return TEX_SANS.test(name) ? 'Arial' : 'Times New Roman';
}

/** As in "LMSans10" and "Noto Serif". */
const TELLS_KIND = /sans|serif|roman|mono(?!type)/i;
const TELLS_ONE_WIDTH = /mono(?!type)/i;

/** Many embedded fonts don't say what kind they are, or say it wrongly; their name often does. */
function fallbackFamily(family: string, flags: EngineFont | undefined): string {
  const kind = fontFamilyClass(family);
  if (TELLS_ONE_WIDTH.test(family)) return 'Courier New';
  if (TELLS_KIND.test(family)) return kind === 'roman' ? 'Times New Roman' : 'Arial';
  if (flags?.fallbackName === 'monospace' || kind === 'modern') return 'Courier New';
  return flags?.fallbackName === 'serif' || kind === 'roman' ? 'Times New Roman' : 'Arial';
}

/** The lines have to break as they did, so only a family that can be measured here. */
export function layoutFontOf(object: EngineFont | undefined, isAvailable: (family: string) => boolean): NamedFont {
  const { family, bold, italic } = parseFontName(object?.name ?? '');
  const tex = texFamily(withoutSubsetTag(object?.name ?? ''));
  const isUsable = object?.name && !ENGINE_FONT_ID.test(family) && isAvailable(family);
  return {
    font: isUsable ? family : (tex ?? fallbackFamily(family, object)),
    bold: Boolean(bold || object?.bold || object?.black),
    italic: Boolean(italic || object?.italic),
    standsIn: !isUsable && !tex && !TELLS_KIND.test(family),
    regular: Boolean(isUsable || tex) || /-(regu(lar)?|light)(ital(ic)?)?(-|$)/i.test(object?.name ?? ''),
  };
}

/** The tick of a sign font is reported as the "4" that it is typed with, and the star of a TeX font as "F". */
export function isTypedSign(text: string, object: EngineFont | undefined): boolean {
  return /dingbats|wingdings|webdings|marvosym|msam\d/i.test(object?.name ?? '') && /[!-\xff]/.test(text);
}
