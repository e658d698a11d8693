/** The ticks, boxes and arrows of sign fonts as signs that every font can show. */

import { symbolSign, withSymbolSigns } from '../convert/package/symbol-fonts.ts';
import { withoutSubsetTag } from '../pdf/fonts/subset-tag.ts';
import type { PageTextItem } from '../pdf/text/page-text-items.ts';
import { type EngineFont, isTypedSign } from './layout/fonts/export-fonts.ts';

type SignItem = Pick<PageTextItem, 'str' | 'transform'>;

/** As Office files write it: "Wingdings 2" for "ABCDEF+Wingdings2-Regular". OpenSymbol stands in for Wingdings. */
function signFontName({ name = '' }: EngineFont): string {
  const family = withoutSubsetTag(name).replace(/-?regular$/i, '');
  return family.replace(/^opensymbol/i, 'Wingdings').replace(/[- ]?(\d)$/, ' $1');
}

/** LibreOffice's bullet for lists that name none, in OpenSymbol. In Wingdings, a ten stands in its place. */
const PLAIN_BULLET = '\uf095';

/** TeX hangs the large signs of formulas below their baseline, which would put them into the line above. */
const HANGING = /\b(?:CMEX|LMMathExtension)\d|\b(?:CMSY|LMMathSymbols)\d\S* √$/;
/** In text sizes. */
const DEPTH = 0.75;

function onBaseline<Item extends SignItem>(item: Item, { name }: EngineFont): Item {
  if (!HANGING.test(`${name} ${item.str}`)) return item;
  const [a, b, c, d, x, y] = item.transform;
  // A sign that asks for something behind it ends no line.
  return { ...item, transform: [a, b, c, d, x - DEPTH * c, y - DEPTH * d], hasEOL: false };
}

/** Formulas have no sign for degrees and raise a small ring. */
const RAISED_RING = /\b(?:CMSY|LMMathSymbols)\d\S* ◦$/;
/** In points; between two functions the ring is as large as other signs. */
const LARGEST_RAISED = 8.2;

export function withFontSigns<Item extends SignItem>(shown: Item, font: EngineFont = {}): Item {
  const item = onBaseline(shown, font);
  const isRaised = Math.hypot(item.transform[2], item.transform[3]) < LARGEST_RAISED;
  if (isRaised && RAISED_RING.test(`${font.name} ${item.str}`)) return { ...item, str: '°' };
  if (item.str.trim() === PLAIN_BULLET && /opensymbol/i.test(font.name ?? '')) return { ...item, str: '•' };
  const name = signFontName(font);
  const typed = isTypedSign(item.str, font)
    ? item.str.replace(/[!-\xff]/g, (letter) => symbolSign(letter.charCodeAt(0), name) ?? letter)
    : item.str;
  const str = withSymbolSigns(typed, name);
  return str === item.str ? item : { ...item, str };
}
