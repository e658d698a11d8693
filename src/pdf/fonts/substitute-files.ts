/** Free fonts with the widths of Helvetica, Times and Courier: which stands in for which, and their files. */

import { readAsset } from '../../formats/read-asset.ts';
import { withoutSubsetTag } from './subset-tag.ts';

export interface SubstituteFont {
  family: 'Sans' | 'Serif' | 'Mono';
  bold: boolean;
  italic: boolean;
  /** Relative to the fonts folder. */
  file: string;
}

const FAMILIES = [
  ['Sans', /^(helv|arial|arimo|liberationsans)/],
  ['Serif', /^(times|tinos|liberationserif)/],
  ['Mono', /^(courier|cousine|liberationmono)/],
] as const;

const FONT_URLS = import.meta.glob<string>('./**/*.ttf', {
  base: '../../../data/fonts',
  query: '?url',
  import: 'default',
});

export function substituteFontFor(baseFont: string): SubstituteFont | undefined {
  const name = withoutSubsetTag(baseFont).replace(/\s/g, '').toLowerCase();
  const family = FAMILIES.find(([, pattern]) => pattern.test(name))?.[0];
  // The substitute is a fifth wider than a narrow cut: lines would run into each other.
  if (!family || /narrow|cond/.test(name)) return undefined;
  const bold = /bold|black|heavy|demi/.test(name);
  const italic = /italic|oblique/.test(name);
  const style = `${bold ? 'Bold' : ''}${italic ? 'Italic' : ''}` || 'Regular';
  return { family, bold, italic, file: `liberation/Liberation${family}-${style}.ttf` };
}

export async function loadFontFile(file: string): Promise<Uint8Array<ArrayBuffer>> {
  return readAsset(await FONT_URLS[`./${file}`](), 'Die Ersatzschrift');
}
