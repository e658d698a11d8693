/**
 * Patches of the engine's worker for fonts of signs, which would otherwise read as the letters in whose places they stand
 * ("4" for a ticked box), or as codes that mean nothing in any other font.
 */

import { readFileSync } from 'node:fs';
import { find, pattern } from './engine-patterns.mjs';

export const SIGN_NAMES = JSON.parse(
  readFileSync(new URL('../src/pdf/fonts/sign-names.json', import.meta.url), 'utf8'),
);

/** An embedded font tells its signs by their names, wherever the PDF itself doesn't say what a code stands for. */
export function withSignNames(worker) {
  const [last, names] = find(worker, pattern('ID.summationdisplay=8721;'));
  const [start, font, encoding] = find(
    worker,
    pattern('if(ID.hasIncludedToUnicodeMap)return;if(ID===ID.defaultEncoding)return;'),
  );
  const [each, code] = find(
    worker,
    pattern('for(const ID in ID){if(ID.hasEncoding&&(ID.baseEncodingName||ID.differences.has(+ID)))continue;'),
  );
  const [set, unicode, texts] = find(
    worker,
    pattern('-1!==ID&&ID.set(+ID,String.fromCharCode(ID))}ID.toUnicode.amend(ID)'),
  );
  const isStated = `${font}.hasIncludedToUnicodeMap && (${font}.composite || ${font}.toUnicode.has(+${code}))`;
  // A sign that Unicode lacks gets a code of its own, as the icons of websites have.
  const isUnknown = `${unicode} === -1 && /\\b(wasy|marvosym|stmary|msam|msbm|lasy)/i.test(${font}.name)`;
  return worker
    .replace(
      last,
      () => `${last}for (const [name, sign] of Object.entries(${JSON.stringify(SIGN_NAMES)})) {
      ${names}[name] = sign.charCodeAt(0);
    }`,
    )
    .replace(start, () => `if (${encoding} === ${font}.defaultEncoding) return;`)
    .replace(each, () => `${each} if (${isStated}) continue;`)
    .replace(set, () => `if (${isUnknown}) ${texts}.set(+${code}, String.fromCharCode(0xe000 + +${code}));${set}`);
}

/**
 * Office programs write the signs of the Symbol font as its codes from U+F020 on. Where OpenSymbol stands in for it, and
 * for other fonts with the same codes, only the widths tell whose sign is meant.
 */
export function withSymbolCodes(worker) {
  // Of the signs that OpenSymbol shows in place of the Symbol font, from code 33 on.
  const widths = [
    295, 714, 555, 656, 832, 777, 438, 389, 389, 507, 583, 250, 332, 250, 277, 500, 500, 500, 500, 500, 500, 500, 500,
    500, 500, 277, 277, 583, 794, 583, 443, 794, 767, 675, 722, 611, 632, 763, 625, 741, 333, 552, 760, 699, 903, 732,
    722, 785, 741, 556, 591, 610, 689, 438, 768, 645, 794, 640, 281, 862, 281, 698, 500, 500, 630, 548, 548, 494, 433,
    520, 564, 603, 329, 603, 548, 548, 576, 520, 548, 548, 520, 548, 603, 438, 576, 712, 686, 493, 686, 494, 381, 396,
    381, 794, 411, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 764,
    620, 332, 794, 166, 751, 500, 775, 575, 693, 625, 1015, 811, 407, 811, 401, 259, 794, 467, 794, 794, 712, 532, 0,
    794, 794, 794, 794, 1000, 361, 794, 800, 822, 685, 794, 834, 794, 794, 794, 794, 794, 794, 794, 794, 794, 794, 712,
    712, 768, 819, 790, 790, 1000, 880, 532, 577, 648, 332, 332, 927, 809, 602, 797, 602, 494, 332, 735, 735, 1000, 695,
    339, 339, 339, 281, 281, 281, 494, 494, 494, 494, 0, 334, 577, 577, 577, 577, 339, 339, 339, 281, 281, 281, 494,
    494, 494,
  ];
  const [read, , code, , , text] = find(
    worker,
    pattern(
      'let ID=this.toUnicode.get(ID)||ID;"number"==typeof ID&&(ID=String.fromCharCode(ID));let ID=this.toFontChar',
    ),
  );
  const [, width] = find(worker, pattern('"number"!=typeof ID&&(ID=this.defaultWidth);let'));
  const [, encoding] = find(worker, pattern('case"SymbolSetEncoding":return ID'));
  const [, , , names] = find(worker, pattern('=new ID,ID=ID();for(const ID in ID){if(ID.hasEncoding&&'));
  const decode = read.slice(0, read.lastIndexOf('let '));
  const [building, font] = find(worker, pattern('async buildToUnicode(ID){'));
  const [, map] = find(worker, pattern('return new ID(this._simpleFontToUnicode(ID))'));
  const isUnmapped = `${font}.type === 'TrueType' && ${font}.file && !${font}.toUnicode?.size`;
  // An embedded TrueType font without a map would be read as if it held the letters of a Macintosh.
  const readEmbedded = `if (${isUnmapped} && /^([A-Z]{6}\\+)?symbol/i.test(${font}.name)) {
      const { defaultEncoding } = ${font};
      ${font}.defaultEncoding = ${encoding};
      const texts = this._simpleFontToUnicode(${font});
      ${font}.defaultEncoding = defaultEncoding;
      ${font}.hasIncludedToUnicodeMap = true;
      return new ${map}(texts);
    }`;
  return worker
    .replace(building, () => building + readEmbedded)
    .replace(
      read,
      () => `${decode}
    // TeX says that its raised digits are plain ones, which makes 102 of 10².
    const raised = /^(one|two|three)\\.superior$/.exec(this.differences?.get?.(${code}));
    if (raised) ${text} = { one: '¹', two: '²', three: '³' }[raised[1]];
    if (/^[\\uf021-\\uf0fe]$/.test(${text}) && /^([A-Z]{6}\\+)?(open)?symbol/i.test(this.name)) {
      const code = ${text}.charCodeAt(0) - 0xf000;
      const isOther = /opensymbol/i.test(this.name) && Math.abs(${JSON.stringify(widths)}[code - 33] - ${width}) > 2;
      const sign = ${names}()[${encoding}[code]];
      if (sign && !isOther) ${text} = String.fromCharCode(sign);
    }
    ${read.slice(decode.length)}`,
    );
}

/** The ticks and bullets of Zapf Dingbats have names that say nothing in other fonts, such as "a20". */
export function withDingbats(worker) {
  const [, signs] = find(worker, pattern('ID=getLookupTableFactory(function(ID){ID.space=32;ID.a1=9985'));
  const namesFor = (font, names) => `/dingbats|D050000L/i.test(${font}.name)?{...${names}(),...${signs}()}:${names}()`;
  const places = [
    '_simpleFontToUnicode(ID,ID=!1){assert(!ID.composite,"Must be a simple font.");const ID=new ID,ID=ID.defaultEncoding.slice(),ID=ID.baseEncodingName;for(const[ID,ID]of ID.differences)".notdef"!==ID&&(ID[ID]=ID);const ID=ID();',
    'ID.toUnicode instanceof ID)return;const ID=new ID,ID=ID();',
  ];
  return places.reduce((code, place) => {
    const [text, ...ids] = find(code, pattern(place));
    const names = ids.at(-1);
    return code.replace(text, () => text.replace(`=${names}();`, () => `=${namesFor(ids[0], names)};`));
  }, worker);
}
