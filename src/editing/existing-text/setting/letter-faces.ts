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

/** The program's font of that style; `undefined` when none has all of the text. */
export async function programFace(
  document: PDFDocument,
  { page }: TextPage,
  style: FontStyle,
  text: string,
): Promise<Face | undefined> {
  const font: PDFFont = await embedMatchingFont(document, style, text);
  if (!canEncode(font, text)) return undefined;
  return (character) => {
    const bytes = font.encodeText(character).asBytes();
    const width = font.widthOfTextAtSize(character, 1000);
    return { font: fontKey(page, font).decodeText(), code: codeOf(bytes), twoByte: bytes.length > 1, width };
  };
}
