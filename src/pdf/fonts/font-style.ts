/** What a font looks like, guessed from its name and descriptor, for choosing another one that goes with it. */

import { type PDFDict, PDFName, PDFNumber } from '@cantoo/pdf-lib';
import { withoutSubsetTag } from './subset-tag.ts';

export interface FontStyleGuess {
  serif: boolean;
  monospace: boolean;
  bold: boolean;
  italic: boolean;
}

const FIXED_PITCH = 1;
const SERIF = 2;
const ITALIC = 64;
const FORCE_BOLD = 1 << 18;
const BOLD_WEIGHT = 600;

const SERIF_NAMES = new RegExp(
  'times|serif(?!-?sans)|georgia|garamond|cambria|palatino|minion|book ?antiqua|nimbusrom|lmroman|schoolbook|' +
    'centuryschl|^century$|bookman|baskerville|caslon|charter|libertin|utopia|palladio|constantia|mincho|simsun|stix|' +
    'termes|pagella|tinos|caladea|merriweather|sabon|bodoni|didot|janson|bembo|crimson|charis|gentium',
);

const SANS_NAMES = /arial|helvet|calibri|verdana|tahoma|segoe|roboto(?!mono)|opensans|myriad|frutiger|univers/;

/** TeX's fonts say everything in a few letters between family and size: CMBX10, SFTI1095, CMSSBX10. */
const TEX_NAME =
  /^(?:cm|sf|ec)(r|rm|b|bx|bxti|bxsl|bi|bl|ti|sl|mi|mib|csc|cc|ss|ssbx|ssdc|ssi|sx|si|so|tt|itt|sltt)\d+$/;

function texStyle(name: string): FontStyleGuess | undefined {
  const shape = TEX_NAME.exec(name)?.[1];
  if (!shape) return undefined;
  const monospace = shape.includes('tt');
  return {
    serif: !monospace && !/^s[sxio]/.test(shape),
    monospace,
    bold: /b|sx|so|dc/.test(shape),
    italic: /i|sl|bl|so/.test(shape),
  };
}

/** Printer drivers make names up, like TTE1A07870t00 or CIDFont+F1, and know as little of the rest. */
export const isMadeUpName = (baseFont: string) =>
  /^(?:tt[\da-f]+[a-z]?[ot]\d\d|mstt31\w+|advt?\d\w*|(?:cidfont\+)?f\d+|\d+)$/i.test(withoutSubsetTag(baseFont));
/** Thousandths of the size. Beyond the second no typeface has such stems. */
const BOLD_STEMS = [120, 250];

export function guessFontStyle(baseFont: string, descriptor?: PDFDict): FontStyleGuess {
  const number = (key: string) => {
    const value = descriptor?.lookup(PDFName.of(key));
    return value instanceof PDFNumber ? value.asNumber() : 0;
  };
  const flags = number('Flags');
  const hasBoldStems = number('StemV') >= BOLD_STEMS[0] && number('StemV') <= BOLD_STEMS[1];
  // A font that is said to stand upright does, whatever its flags say.
  const isUpright = descriptor?.lookup(PDFName.of('ItalicAngle')) instanceof PDFNumber && !number('ItalicAngle');
  const name = withoutSubsetTag(baseFont).toLowerCase();
  return (
    texStyle(name) ?? {
      serif: Boolean(flags & SERIF) || (SERIF_NAMES.test(name) && !name.includes('sans')),
      // Some programs set the flag on every font.
      monospace:
        /courier|mono(?!type)|consol|nimbusmon|menlo|cousine/.test(name) ||
        (Boolean(flags & FIXED_PITCH) && !SERIF_NAMES.test(name) && !SANS_NAMES.test(name)),
      bold:
        // The flag says how small text is drawn; where the font tells its weight, that counts.
        (number('FontWeight') ? number('FontWeight') >= BOLD_WEIGHT : Boolean(flags & FORCE_BOLD)) ||
        (isMadeUpName(name) && hasBoldStems) ||
        /bold|black|heavy|demi|-medi(?!um)|-(?:bd|blk)|negreta|negrita|grassetto|^linlibertinetb/.test(name),
      italic:
        (Boolean(flags & ITALIC) && !isUpright) ||
        Math.abs(number('ItalicAngle')) >= 7 ||
        /ital(?:ic|$)|obli|kursiv|cursiva|corsivo|-(?:bd|bold|semibold|light)?it$/.test(name),
    }
  );
}

/** The size that a typeface of TeX was drawn for ends its name: LMRoman10-Regular, CMR17, SFRM1095. */
const DESIGN_SIZE = /^((?:cm|sf|ec)[a-z]+|lm(?:roman|sans|mono)[a-z]*?)(\d+)(?=-|$)/i;

/** In points; 0 for typefaces that are the same in all sizes. */
export function designSize(baseFont: string): number {
  const size = Number(DESIGN_SIZE.exec(withoutSubsetTag(baseFont))?.[2] ?? 0);
  return size < 100 ? size : size / 100;
}

/** The same for all styles, subsets and design sizes of a typeface: "ABCDEF+Arial-BoldMT" and "ArialMT", CMBX12 and CMR10. */
export function typefaceName(baseFont: string): string {
  const name = withoutSubsetTag(baseFont).replaceAll(' ', '');
  const shape = TEX_NAME.exec(name.toLowerCase())?.[1];
  // The small letters of small capitals would stand among others as capitals.
  if (shape) return `${name.slice(0, 2)}${/^c(?:sc|c)$/.test(shape) ? shape : ''}`;
  return name
    .replace(DESIGN_SIZE, '$1')
    .replace(/[-,].*$/, '')
    .replace(/(PS)?(MT)?(Bold)?(Italic)?$/, '');
}
