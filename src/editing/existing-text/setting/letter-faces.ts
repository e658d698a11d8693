/** The fonts that new letters can be written in, best first: the text's own, its sisters on the page, the program's. */

import { PDFDict, type PDFDocument, type PDFFont, PDFName, type PDFPage } from '@cantoo/pdf-lib';
import { embedAccentedLetters, splitAccented } from '../../../pdf/fonts/accented-letters.ts';
import { appFontWeight } from '../../../pdf/fonts/app-font.ts';
import { designSize, typefaceName } from '../../../pdf/fonts/font-style.ts';
import { letterPaths } from '../../../pdf/fonts/letter-paths.ts';
import { canEncode, embedMatchingFont, type FontStyle } from '../../../pdf/fonts/standard-fonts.ts';
import { teachLetter } from '../../../pdf/fonts/taught-letters.ts';
import { embedTickSigns, TICK_SIGN_WIDTH, tickSignCode } from '../../../pdf/fonts/tick-signs.ts';
import { multiplyMatrix } from '../../../pdf/geometry/matrix.ts';
import { fontKey } from '../../rich-text/draw-rich-text.ts';
import type { Alphabet, PageAlphabets } from '../reading/page-alphabets.ts';
import type { PlacedGlyph, TextPage } from '../reading/text-page.ts';
import {
  type Fit,
  type FitOfCharacter,
  fitOf,
  heightOfCapital,
  heightsOf,
  isScaledByFile,
  scaledFitOf,
  smallHeight,
} from './letter-fit.ts';

/** One character in one font. */
export interface Sign {
  /** The font's resource name. */
  font: string;
  code: number;
  twoByte: boolean;
  /** In thousandths of the size. */
  width: number;
  /** For a glyph of a foreign font, so that it goes with the letters around it. */
  fit?: Fit;
}

export type Face = (character: string) => Sign | undefined;

export function signOfGlyph({ run, code }: Pick<PlacedGlyph, 'run' | 'code'>): Sign {
  return { font: run.font, code, twoByte: run.info?.twoByte ?? false, width: run.info?.width(code) ?? 0 };
}

const codeOf = (bytes: Uint8Array) => bytes.reduce((code, byte) => code * 256 + byte, 0);

export function faceOfAlphabet({ run, letters, isGarbled, parted }: Alphabet): Face {
  return (character) => {
    if (parted.has(character)) return undefined;
    const shown = letters.get(character);
    if (shown) return signOfGlyph({ run, code: shown.code });
    const bytes = isGarbled || !run.info?.measurable ? null : run.info.encode(character);
    const sign = bytes ? signOfGlyph({ run, code: codeOf(bytes) }) : undefined;
    // An encoding may name letters that the font was saved without; those have no width.
    return sign?.width ? sign : undefined;
  };
}

/** How far apart two fonts are in the size that they were drawn for: small ones have wider letters and thicker lines. */
const sizeDistance = (font: string, other: string) =>
  Math.abs(Math.log((designSize(font) || 1) / (designSize(other) || 1)));

/** The same typeface in the same style, or in the wanted one; first those that go best with the text. */
export function sistersAmong(alphabets: PageAlphabets, own: Alphabet, wanted: FontStyle | undefined): Alphabet[] {
  const { info } = own.run;
  const typeface = typefaceName(info?.baseFont ?? '');
  const style = JSON.stringify(wanted ?? own.style);
  // Letters that an earlier edit put together name the font that they were made from.
  const isSource = (other: Alphabet) => info?.drawnByFile && other.run.info?.baseFont === info.baseFont;
  const distance = (other: Alphabet) => sizeDistance(other.run.info?.baseFont ?? '', info?.baseFont ?? '');
  const sisters = [...alphabets.values()].filter(
    (other) =>
      other !== own &&
      typeface !== '' &&
      !other.run.info?.drawnByFile &&
      typefaceName(other.run.info?.baseFont ?? '') === typeface &&
      (isSource(other) || JSON.stringify(other.style) === style),
  );
  return sisters.sort((one, other) => distance(one) - distance(other));
}

/** `wanted` is set where the style is to differ from the model's. */
export function pageFaces({ alphabets }: TextPage, { run }: PlacedGlyph, wanted: FontStyle | undefined): Face[] {
  const own = alphabets.get(run.font)!;
  const sisters = sistersAmong(alphabets, own, wanted);
  return (wanted ? sisters : [own, ...sisters]).map(faceOfAlphabet);
}

const fontsOf = ({ node }: PDFPage) => node.Resources()?.lookupMaybe(PDFName.of('Font'), PDFDict);

/** Those of the text's letters that the page's font lacks but can be put together from it and an accent. */
export async function accentedFace(
  document: PDFDocument,
  { page, alphabets }: TextPage,
  { run }: PlacedGlyph,
  text: string,
): Promise<Face | undefined> {
  const alphabet = alphabets.get(run.font)!;
  const own = faceOfAlphabet(alphabet);
  const missing = [...new Set(text)].flatMap((character) => {
    const parts = own(character) ? undefined : splitAccented(character);
    const letter = parts && own(parts[0]);
    return letter ? [{ character, letter, accent: parts[1] }] : [];
  });
  const source = fontsOf(page)?.get(PDFName.of(run.font));
  if (missing.length === 0 || !source || !run.info || run.info.drawnByFile) return undefined;
  // The program has these letters as they were drawn.
  if (appFontWeight(run.info.baseFont)) return undefined;

  const { style } = alphabet;
  const font = await embedMatchingFont(
    document,
    style,
    missing.map(({ accent }) => accent).join(''),
    run.info.baseFont,
  );
  const fitFor = fitOf(alphabet, style, font);
  const hex = (code: number, twoByte: boolean) => code.toString(16).padStart(twoByte ? 4 : 2, '0');
  const { small } = heightsOf(font, style);
  const letters = missing.map(({ character, letter, accent }) => {
    const isCapital = character !== character.toLowerCase();
    const [across, up] = fitFor('x');
    const height = isCapital ? heightOfCapital(run.info!, letter.code) : (smallHeight(alphabet) ?? small);
    return {
      character,
      letter: { font: source, code: hex(letter.code, letter.twoByte), width: letter.width },
      accent: {
        font: font.ref,
        code: font.encodeText(accent).asString(),
        width: font.widthOfTextAtSize(accent, 1000),
      },
      fit: [across, up] as const,
      rise: height - up * small,
    };
  });
  const accented = embedAccentedLetters(document, run.info, letters);
  const key = page.node.newFontDictionary('Accented', accented.font).decodeText();
  const widths = new Map(missing.map(({ character, letter }) => [character, letter.width]));
  return (character) => {
    const code = accented.codes.get(character);
    return code === undefined ? undefined : { font: key, code, twoByte: false, width: widths.get(character)! };
  };
}

/** The program's letters as new ones of a font that draws its own, so that all programs read words of both as one. */
async function taughtFace(
  document: PDFDocument,
  { page, toFrame }: Pick<TextPage, 'page' | 'toFrame'>,
  { run, matrix }: PlacedGlyph,
  font: PDFFont,
  text: string,
  size: number,
  fitFor: FitOfCharacter | undefined,
): Promise<Face | undefined> {
  const [a, , , d] = multiplyMatrix(matrix, toFrame);
  const isUsual = run.info?.drawnByFile && a > 0 && d !== 0 && size > 0;
  const source = isUsual ? fontsOf(page)?.lookupMaybe(PDFName.of(run.font), PDFDict) : undefined;
  const paths = source && (await letterPaths(font.name, text).catch(() => undefined));
  if (!paths) return undefined;
  return (character) => {
    const path = paths.get(character);
    if (!path) return undefined;
    const [across, up, room] = fitFor?.(character) ?? [1, 1];
    const [wide, high] = [size / a, size / d];
    const taken = font.widthOfTextAtSize(character, 1000) * across * wide;
    const width = room === undefined ? taken : room * wide;
    const letter = { character, path, scale: [across * wide, up * high] as const, width, taken };
    const code = teachLetter(document, source, letter);
    return code === undefined ? undefined : { font: run.font, code, twoByte: false, width, fit: [1, 1] };
  };
}

/**
 * The program's font of that style, made to go with the glyph `beside`, which is seen in `size`; `undefined` when none
 * has all of the text.
 */
export async function programFace(
  document: PDFDocument,
  { page, alphabets, toFrame }: TextPage,
  style: FontStyle,
  text: string,
  beside?: PlacedGlyph,
  size = 0,
): Promise<Face | undefined> {
  const alphabet = beside && alphabets.get(beside.run.font);
  const name = beside?.run.info?.baseFont || 'unnamed';
  const typeface = !beside ? '' : style.family === 'mono' && alphabet?.isLikeCourier(style.bold) ? 'Courier' : name;
  const font: PDFFont = await embedMatchingFont(document, style, text, typeface);
  if (!canEncode(font, text)) return undefined;
  // Bold letters go with others as well as the same font's regular ones do.
  const isOwnStyle = !alphabet || JSON.stringify(alphabet.style) === JSON.stringify(style);
  const alike = isOwnStyle ? font : await embedMatchingFont(document, alphabet.style, '', typeface);
  const isScaled = alphabet && isScaledByFile(alphabet);
  const usual = alphabet && !appFontWeight(typeface) ? fitOf(alphabet, alphabet.style, alike) : undefined;
  const fitFor = isScaled && beside ? scaledFitOf(alphabet, beside, alphabet.style, size, alike) : usual;
  const taught =
    alphabet && isOwnStyle
      ? await taughtFace(document, { page, toFrame }, beside, font, text, size, fitFor)
      : undefined;
  return (character) => {
    const own = taught?.(character);
    if (own) return own;
    const bytes = font.encodeText(character).asBytes();
    const width = font.widthOfTextAtSize(character, 1000);
    return {
      font: fontKey(page, font).decodeText(),
      code: codeOf(bytes),
      twoByte: bytes.length > 1,
      width,
      fit: fitFor?.(character),
    };
  };
}

/** Boxes and ticks. */
export const tickFace =
  (document: PDFDocument, { page }: TextPage): Face =>
  (character) => {
    const code = tickSignCode(character);
    if (code === undefined) return undefined;
    const signs = embedTickSigns(document);
    const fonts = page.node.Resources()?.lookupMaybe(PDFName.of('Font'), PDFDict);
    const known = fonts?.entries().find(([, font]) => font === signs)?.[0];
    const font = (known ?? page.node.newFontDictionary('Ticks', signs)).decodeText();
    return { font, code, twoByte: false, width: TICK_SIGN_WIDTH };
  };
