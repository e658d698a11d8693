/** The ticks, boxes and arrows of sign fonts as signs that every font can show. */

import { symbolSign, withSymbolSigns } from '../convert/package/symbol-fonts.ts';
import { withoutSubsetTag } from '../pdf/fonts/subset-tag.ts';
import type { PageTextItem } from '../pdf/text/page-text-items.ts';
import { type EngineFont, isTypedSign } from './layout/export-fonts.ts';

/** As Office files write it: "Wingdings 2" for "ABCDEF+Wingdings2-Regular". OpenSymbol stands in for Wingdings. */
function signFontName({ name = '' }: EngineFont): string {
  const family = withoutSubsetTag(name).replace(/-?regular$/i, '');
  return family.replace(/^opensymbol/i, 'Wingdings').replace(/[- ]?(\d)$/, ' $1');
}

export function withFontSigns<Item extends Pick<PageTextItem, 'str'>>(item: Item, font: EngineFont = {}): Item {
  const name = signFontName(font);
  const typed = isTypedSign(item.str, font)
    ? item.str.replace(/[!-\xff]/g, (letter) => symbolSign(letter.charCodeAt(0), name) ?? letter)
    : item.str;
  const str = withSymbolSigns(typed, name);
  return str === item.str ? item : { ...item, str };
}
