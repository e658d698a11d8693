/** The characters of glyph names from the fonts of signs and of typeset formulas. */

import { StandardFontEmbedder } from '@cantoo/pdf-lib';
import SIGN_NAMES from './sign-names.json' with { type: 'json' };

type FontName = Parameters<typeof StandardFontEmbedder.for>[0];

let signs: ReadonlyMap<string, number> | undefined;

function readSigns(): ReadonlyMap<string, number> {
  const names = new Map([['circlecopyrt', 0x25ef]]);
  for (const font of ['ZapfDingbats', 'Symbol'] as FontName[]) {
    const { encoding } = StandardFontEmbedder.for(font);
    for (const codePoint of encoding.supportedCodePoints)
      names.set(encoding.encodeUnicodeCodePoint(codePoint).name, codePoint);
  }
  for (const [name, sign] of Object.entries(SIGN_NAMES)) names.set(name, sign.charCodeAt(0));
  return names;
}

/** Formulas have the same sign in several sizes, and in pieces that are put together. */
const SIZES = /(big|bigg|Big|Bigg|display|text|wide|wider|widest|vertex|left|right|tp|bt|mid|ex)$/;

export function signCodePoint(name: string): number | undefined {
  signs ??= readSigns();
  return signs.get(name) ?? signs.get(name.replace(SIZES, ''));
}
