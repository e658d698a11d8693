/** The fonts that new letters can be written in, best first: the text's own, its sisters on the page, the program's. */

import type { PDFDocument, PDFFont } from '@cantoo/pdf-lib';
import { typefaceName } from '../../../pdf/fonts/font-style.ts';
import { canEncode, embedMatchingFont, type FontStyle } from '../../../pdf/fonts/standard-fonts.ts';
import { fontKey } from '../../rich-text/draw-rich-text.ts';
import type { Alphabet } from '../reading/page-alphabets.ts';
import type { PlacedGlyph, TextPage } from '../reading/text-page.ts';

/** One character in one font. */
export interface Sign {
  /** The font's resource name. */
  font: string;
  code: number;
  twoByte: boolean;
  /** In thousandths of the size. */
  width: number;
  /** Shares of its width and height that a glyph of a foreign font takes, so that it goes with the letters around it. */
  fit?: readonly [across: number, up: number];
}

export type Face = (character: string) => Sign | undefined;

export function signOfGlyph({ run, code }: Pick<PlacedGlyph, 'run' | 'code'>): Sign {
  return { font: run.font, code, twoByte: run.info?.twoByte ?? false, width: run.info?.width(code) ?? 0 };
}

const codeOf = (bytes: Uint8Array) => bytes.reduce((code, byte) => code * 256 + byte, 0);

function faceOfAlphabet({ run, letters, isGarbled }: Alphabet): Face {
  return (character) => {
    const bytes = isGarbled || !run.info?.measurable ? null : run.info.encode(character);
    const code = letters.get(character)?.code ?? (bytes ? codeOf(bytes) : undefined);
    return code === undefined ? undefined : signOfGlyph({ run, code });
  };
}

/** `wanted` is set where the style is to differ from the model's. */
export function pageFaces({ alphabets }: TextPage, { run }: PlacedGlyph, wanted: FontStyle | undefined): Face[] {
  const own = alphabets.get(run.font)!;
  const style = wanted ?? own.style;
  const typeface = typefaceName(run.info?.baseFont ?? '');
  const sisters = [...alphabets.values()].filter(
    (other) =>
      other !== own &&
      typeface !== '' &&
      !other.run.info?.drawnByFile &&
      typefaceName(other.run.info?.baseFont ?? '') === typeface &&
      JSON.stringify(other.style) === JSON.stringify(style),
  );
  return (wanted ? sisters : [own, ...sisters]).map(faceOfAlphabet);
}

/** The height of small letters in the fonts that the program brings, in thousandths of the size. */
const X_HEIGHTS = { sans: 523, serif: 450, mono: 426 };
const PLAUSIBLE_X_HEIGHT = [350, 620];
const FLAT_LETTERS = Array.from('xzvwunr');

const within = (value: number, lowest: number, highest: number) => Math.min(highest, Math.max(lowest, value));
/** Smaller differences are those between any two typefaces. */
const rounded = (factor: number) => (Math.abs(factor - 1) < 0.03 ? 1 : factor);

/** How much narrower and lower the page's font is than the program's, going by letters that the page shows. */
function fitOf({ run: { info }, letters, isGarbled }: Alphabet, { family }: FontStyle, font: PDFFont): Sign['fit'] {
  const shown = [...letters].filter(([text]) => /^[a-z]$/.test(text));
  if (!info || info.drawnByFile || isGarbled || shown.length < 4) return undefined;
  const sum = (widths: number[]) => widths.reduce((total, width) => total + width, 0);
  const own = sum(shown.map(([, { code }]) => info.width(code)));
  const across = own / sum(shown.map(([text]) => font.widthOfTextAtSize(text, 1000)));
  const flat = FLAT_LETTERS.map((letter) => letters.get(letter)).find(Boolean);
  const height = (flat && info.top?.(flat.code)) ?? info.xHeight ?? 0;
  const [lowest, highest] = PLAUSIBLE_X_HEIGHT;
  const up = height > lowest && height < highest ? height / X_HEIGHTS[family] : 1;
  return [rounded(within(across, 0.55, 1.3)), rounded(within(up, 0.88, 1.12))];
}

/** The program's font of that style, made to go with the glyph `beside`; `undefined` when none has all of the text. */
export async function programFace(
  document: PDFDocument,
  { page, alphabets }: TextPage,
  style: FontStyle,
  text: string,
  beside?: PlacedGlyph,
): Promise<Face | undefined> {
  const font: PDFFont = await embedMatchingFont(document, style, text);
  if (!canEncode(font, text)) return undefined;
  const alphabet = beside && alphabets.get(beside.run.font);
  const fit = alphabet && fitOf(alphabet, style, font);
  return (character) => {
    const bytes = font.encodeText(character).asBytes();
    const width = font.widthOfTextAtSize(character, 1000);
    return { font: fontKey(page, font).decodeText(), code: codeOf(bytes), twoByte: bytes.length > 1, width, fit };
  };
}
