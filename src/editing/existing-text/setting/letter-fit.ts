/** How letters of the program's fonts are made as wide and as high as those of the page's font that they stand among. */

import type { PDFFont } from '@cantoo/pdf-lib';
import { topOf } from '../../../pdf/fonts/drawn-glyphs.ts';
import type { FontInfo } from '../../../pdf/fonts/font-info.ts';
import { type LetterHeights, lookalikeHeights } from '../../../pdf/fonts/lookalikes.ts';
import { canEncode, type FontStyle } from '../../../pdf/fonts/standard-fonts.ts';
import type { Alphabet } from '../reading/page-alphabets.ts';
import type { PlacedGlyph } from '../reading/text-page.ts';

/**
 * Shares of its width and height that a glyph of a foreign font takes. It stands in the middle of `room`, in thousandths
 * of the size, where that is given.
 */
export type Fit = readonly [across: number, up: number, room?: number];
/** Typefaces differ in how high their small letters are against the capitals, and how wide their figures. */
export type FitOfCharacter = (character: string) => Fit;

/** Of the standard fonts. */
const HEIGHTS: Record<FontStyle['family'], LetterHeights> = {
  sans: { small: 523, capital: 718 },
  serif: { small: 450, capital: 662 },
  mono: { small: 426, capital: 562 },
};
export const heightsOf = (font: PDFFont, { family }: FontStyle) => lookalikeHeights(font.name) ?? HEIGHTS[family];
const FLAT_LETTERS = Array.from('xzvwunr');
const FLAT_CAPITALS = Array.from('HEITLZDBPRKNMFAVWXY');

const within = (value: number, lowest: number, highest: number) => Math.min(highest, Math.max(lowest, value));
/** Smaller differences are those between any two typefaces. */
const rounded = (factor: number) => (Math.abs(factor - 1) < 0.03 ? 1 : factor);
/** Some programs write any number where they don't know the height. */
const plausible = (height: number | undefined, lowest: number, highest: number) =>
  height && height > lowest && height < highest ? height : undefined;

const topOfCode = (info: FontInfo | null, code: number) => {
  const outline = info?.outline?.(code);
  return outline && topOf(outline);
};

const heightOfFirst = ({ run: { info }, letters }: Alphabet, choices: readonly string[]) => {
  const flat = choices.map((letter) => letters.get(letter)).find(Boolean);
  return flat && topOfCode(info, flat.code);
};

export const smallHeight = (alphabet: Alphabet): number | undefined =>
  plausible(heightOfFirst(alphabet, FLAT_LETTERS), 350, 620) ?? plausible(alphabet.run.info?.xHeight, 350, 620);

const capitalHeight = (alphabet: Alphabet): number | undefined =>
  plausible(heightOfFirst(alphabet, FLAT_CAPITALS), 550, 850) ?? plausible(alphabet.run.info?.capHeight, 550, 850);

/** Of a capital that is to get an accent. */
export const heightOfCapital = (info: FontInfo, code: number) =>
  plausible(topOfCode(info, code) ?? info.capHeight, 550, 850) ?? 700;

/** A font with drawn glyphs may draw them far larger or smaller than its size says. */
export const isScaledByFile = (alphabet: Alphabet) =>
  alphabet.run.info?.drawnByFile === true && smallHeight(alphabet) === undefined;

/** The share of their room that figures fill at least. */
const LEAST_OF_ROOM = 0.94;

const UNFITTED: FitOfCharacter = () => [1, 1];

const sum = (widths: readonly number[]) => widths.reduce((total, width) => total + width, 0);

/** How much narrower and lower the page's font is than the program's, going by letters that the page shows. */
export function fitOf(alphabet: Alphabet, style: FontStyle, font: PDFFont): FitOfCharacter {
  const { info } = alphabet.run;
  const widthShare = (kind: RegExp, fewest: number) => {
    const shown = [...alphabet.letters].filter(([text]) => kind.test(text));
    if (!info || shown.length < fewest) return undefined;
    return (
      sum(shown.map(([, { code }]) => info.width(code))) /
      sum(shown.map(([text]) => font.widthOfTextAtSize(text, 1000)))
    );
  };
  const across = widthShare(/^[a-z]$/i, 4);
  if (!across || isScaledByFile(alphabet) || alphabet.isGarbled) return UNFITTED;
  const { small, capital } = heightsOf(font, style);
  const up = rounded(within((smallHeight(alphabet) ?? small) / small, 0.88, 1.12));
  const high = rounded(within((capitalHeight(alphabet) ?? up * capital) / capital, 0.88, 1.12));
  const width = rounded(within(across, 0.55, 1.3));
  const figure = fitOfFigures(alphabet, font, high) ?? [width, high];
  return (character) => {
    if (/\d/.test(character)) return figure;
    return [width, /\p{Ll}/u.test(character) ? up : high];
  };
}

/** Figures of one width keep a column of amounts straight; not all fonts of the program have them. */
function fitOfFigures({ run: { info }, letters }: Alphabet, font: PDFFont, up: number): Fit | undefined {
  const [room, ...others] = Array.from('0123456789').flatMap((figure) => {
    const shown = letters.get(figure);
    return shown && info ? [info.width(shown.code)] : [];
  });
  if (!room || others.some((width) => Math.abs(width - room) > 2)) return undefined;
  const widest = room / (font.widthOfTextAtSize('0123456789', 1000) / 10);
  return [within(up, LEAST_OF_ROOM * widest, widest), up, room];
}

/**
 * The same for a font that the file draws at a scale of its own: only the letters on the page tell how large the
 * program's have to be. `size` is what they would be set in.
 */
export function scaledFitOf(
  alphabet: Alphabet,
  { run }: PlacedGlyph,
  style: FontStyle,
  size: number,
  font: PDFFont,
): FitOfCharacter {
  const shown = [...alphabet.letters].filter(([text]) => /^[a-z]$/i.test(text) && canEncode(font, text));
  if (shown.length < 4 || !size) return UNFITTED;
  const userSize = run.userSize || size;
  const own = sum(shown.map(([, glyph]) => (glyph.width / (glyph.run.userSize || size)) * userSize));
  const across = within(own / sum(shown.map(([text]) => font.widthOfTextAtSize(text, size))), 0.4, 2.5);
  const up = ((heightOfFirst(alphabet, FLAT_LETTERS) ?? 0) * userSize) / (heightsOf(font, style).small * size);
  const fit: Fit = [rounded(across), rounded(up > 0.7 * across && up < 1.4 * across ? up : across)];
  return () => fit;
}
