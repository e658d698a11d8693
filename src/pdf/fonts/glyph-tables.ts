/** Glyph names of the two encodings that simple fonts use by default, and the characters that glyph names stand for. */

import { PDFDict, PDFName } from '@cantoo/pdf-lib';
import { FURTHER_CODE_POINTS } from './further-glyphs.ts';

const ASCII_GLYPHS =
  'space exclam quotedbl numbersign dollar percent ampersand quotesingle parenleft parenright asterisk plus comma ' +
  'hyphen period slash zero one two three four five six seven eight nine colon semicolon less equal greater question ' +
  'at A B C D E F G H I J K L M N O P Q R S T U V W X Y Z bracketleft backslash bracketright asciicircum underscore ' +
  'grave a b c d e f g h i j k l m n o p q r s t u v w x y z braceleft bar braceright asciitilde';

/** WinAnsi's own part; a dot stands for a code without a character. */
const WINDOWS_GLYPHS =
  'Euro . quotesinglbase florin quotedblbase ellipsis dagger daggerdbl circumflex perthousand Scaron guilsinglleft OE ' +
  '. Zcaron . . quoteleft quoteright quotedblleft quotedblright bullet endash emdash tilde trademark scaron ' +
  'guilsinglright oe . zcaron Ydieresis';
const WINDOWS_CHARACTERS = '€.‚ƒ„…†‡ˆ‰Š‹Œ.Ž..‘’“”•–—˜™š›œ.žŸ';

const LATIN1_GLYPHS =
  'space exclamdown cent sterling currency yen brokenbar section dieresis copyright ordfeminine guillemotleft ' +
  'logicalnot hyphen registered macron degree plusminus twosuperior threesuperior acute mu paragraph periodcentered ' +
  'cedilla onesuperior ordmasculine guillemotright onequarter onehalf threequarters questiondown Agrave Aacute ' +
  'Acircumflex Atilde Adieresis Aring AE Ccedilla Egrave Eacute Ecircumflex Edieresis Igrave Iacute Icircumflex ' +
  'Idieresis Eth Ntilde Ograve Oacute Ocircumflex Otilde Odieresis multiply Oslash Ugrave Uacute Ucircumflex ' +
  'Udieresis Yacute Thorn germandbls agrave aacute acircumflex atilde adieresis aring ae ccedilla egrave eacute ' +
  'ecircumflex edieresis igrave iacute icircumflex idieresis eth ntilde ograve oacute ocircumflex otilde odieresis ' +
  'divide oslash ugrave uacute ucircumflex udieresis yacute thorn ydieresis';

/** The upper half of StandardEncoding from code 161 on; a dot stands for a code without a glyph. */
const STANDARD_UPPER_GLYPHS =
  'exclamdown cent sterling fraction yen florin section currency quotesingle quotedblleft guillemotleft guilsinglleft ' +
  'guilsinglright fi fl . endash dagger daggerdbl periodcentered . paragraph bullet quotesinglbase quotedblbase ' +
  'quotedblright guillemotright ellipsis perthousand . questiondown . grave acute circumflex tilde macron breve ' +
  'dotaccent dieresis . ring cedilla . hungarumlaut ogonek caron emdash . . . . . . . . . . . . . . . . AE . ' +
  'ordfeminine . . . . Lslash Oslash OE ordmasculine . . . . . ae . . . dotlessi . . lslash oslash oe germandbls';

const OTHER_GLYPHS: Record<string, number> = {
  fraction: 0x2044,
  fi: 0xfb01,
  fl: 0xfb02,
  dotaccent: 0x02d9,
  ring: 0x02da,
  hungarumlaut: 0x02dd,
  ogonek: 0x02db,
  caron: 0x02c7,
  breve: 0x02d8,
  Lslash: 0x0141,
  lslash: 0x0142,
  dotlessi: 0x0131,
  Idot: 0x0130,
  minus: 0x2212,
  nbspace: 0x00a0,
  sfthyphen: 0x00ad,
};

/** First and last number of a run of Cyrillic "afii" names, and the code point of the first. */
const CYRILLIC_GLYPHS = [
  [10017, 10022, 0x0410],
  [10023, 10023, 0x0401],
  [10024, 10049, 0x0416],
  [10050, 10050, 0x0490],
  [10051, 10061, 0x0402],
  [10062, 10062, 0x040e],
  [10065, 10070, 0x0430],
  [10071, 10071, 0x0451],
  [10072, 10097, 0x0436],
  [10098, 10098, 0x0491],
  [10099, 10109, 0x0452],
  [10110, 10110, 0x045e],
  [10145, 10145, 0x040f],
  [10193, 10193, 0x045f],
];

function namesFrom(first: number, names: string): [code: number, name: string][] {
  return names
    .split(' ')
    .map((name, index): [number, string] => [first + index, name])
    .filter(([, name]) => name !== '.');
}

const ascii = namesFrom(32, ASCII_GLYPHS);
const windows = namesFrom(128, WINDOWS_GLYPHS);
const latin1 = namesFrom(160, LATIN1_GLYPHS);

/** Codes without a character of their own have no entry. */
export const WIN_ANSI_GLYPHS: ReadonlyMap<number, string> = new Map([...ascii, ...windows, ...latin1]);

/** The codes that WinAnsi leaves open show a bullet, and some programs write theirs so. */
export const WIN_ANSI_SHOWN: ReadonlyMap<number, string> = new Map([
  ...WIN_ANSI_GLYPHS,
  ...[127, 129, 141, 143, 144, 157].map((code): [number, string] => [code, 'bullet']),
]);

export const STANDARD_GLYPHS: ReadonlyMap<number, string> = new Map([
  ...ascii,
  [39, 'quoteright'],
  [96, 'quoteleft'],
  ...namesFrom(161, STANDARD_UPPER_GLYPHS),
]);

const GREEK_GLYPHS =
  'Alpha Beta Gamma Delta Epsilon Zeta Eta Theta Iota Kappa Lambda Mu Nu Xi Omicron Pi Rho . Sigma Tau Upsilon Phi Chi ' +
  'Psi Omega Iotadieresis Upsilondieresis alphatonos epsilontonos etatonos iotatonos upsilondieresistonos alpha beta ' +
  'gamma delta epsilon zeta eta theta iota kappa lambda . nu xi omicron pi rho sigma1 sigma tau upsilon phi chi psi omega';

const ACCENTS = new Map(
  Object.entries({
    acute: '\u0301',
    breve: '\u0306',
    caron: '\u030c',
    cedilla: '\u0327',
    commaaccent: '\u0327',
    dotaccent: '\u0307',
    hungarumlaut: '\u030b',
    macron: '\u0304',
    ogonek: '\u0328',
    ring: '\u030a',
  }),
);

/** "ccaron" is a "c" with a caron. */
function accentedLetter(name: string): number | undefined {
  const accent = ACCENTS.get(name.slice(1));
  const letter = accent && /^[a-z]/i.test(name) ? (name[0] + accent).normalize('NFC') : '';
  return letter.length === 1 ? letter.charCodeAt(0) : undefined;
}

// Later pairs win, so what must keep its code point (space, hyphen) comes after the names that share it.
export const GLYPH_CODE_POINTS: ReadonlyMap<string, number> = new Map([
  ...namesFrom(0x391, GREEK_GLYPHS).map(([code, name]): [string, number] => [name, code]),
  ...latin1.map(([code, name]): [string, number] => [name, code]),
  ...ascii.map(([code, name]): [string, number] => [name, code]),
  ...windows.map(([code, name]): [string, number] => [name, WINDOWS_CHARACTERS.charCodeAt(code - 128)]),
  ...Object.entries(OTHER_GLYPHS),
  ...CYRILLIC_GLYPHS.flatMap(([first, last, codePoint]) =>
    Array.from({ length: last - first + 1 }, (_, i): [string, number] => [`afii${first + i}`, codePoint + i]),
  ),
]);

/** The part of a parsed font file that its glyph names are read from. */
interface GlyphNames {
  characterSet: readonly number[];
  glyphForCodePoint(codePoint: number): { name: string | null } | null;
}

const ownNames = new WeakMap<GlyphNames, Map<string, number>>();

/** The character of a glyph name; names the tables don't know are looked up in the font itself. */
export function glyphCodePoint(name: string, font?: GlyphNames): number | undefined {
  const known = GLYPH_CODE_POINTS.get(name) ?? accentedLetter(name) ?? FURTHER_CODE_POINTS.get(name);
  if (known !== undefined) return known;
  const digits = /^(?:uni([0-9A-F]{4})|u([0-9A-F]{4,6}))$/.exec(name);
  if (digits) return Number.parseInt(digits[1] ?? digits[2], 16);
  if (!font) return undefined;
  let names = ownNames.get(font);
  if (!names) {
    names = new Map();
    for (const codePoint of font.characterSet) {
      const own = font.glyphForCodePoint(codePoint)?.name;
      if (own && !names.has(own)) names.set(own, codePoint);
    }
    ownNames.set(font, names);
  }
  return names.get(name);
}

export function hasFontFile(font: PDFDict): boolean {
  const descriptor = font.lookup(PDFName.of('FontDescriptor'));
  return (
    descriptor instanceof PDFDict &&
    ['FontFile', 'FontFile2', 'FontFile3'].some((key) => descriptor.lookup(PDFName.of(key)) !== undefined)
  );
}
