/** Where the letters of a field stand, and how large they are where the field leaves that open. */

import {
  layoutCombedText,
  layoutSinglelineText,
  type PDFFont,
  TextAlignment,
  type TextPosition,
} from '@cantoo/pdf-lib';
import { letterMeasure } from '../../pdf/fonts/letter-widths.ts';
import { wrapText } from '../../pdf/text/wrap-text.ts';

export interface TextPlace {
  font: PDFFont;
  bounds: { x: number; y: number; width: number; height: number };
  alignment: TextAlignment;
  /** 0 lets the text fill its place. */
  fontSize: number;
}

export interface TextLayout {
  lines: TextPosition[];
  fontSize: number;
  /** The text reaches beyond its place even in the smallest type. */
  isCut?: boolean;
}

/** Of the type size. The library goes by the typeface's own measure, which is half as much again. */
const LINE_HEIGHT = 1.2;
const SMALLEST_SIZE = 4;
/** Text too long for the size that its field asks for shrinks down to this, which can still be read. */
const SMALLEST_READABLE = 5;
/** Text of several lines and lists don't grow beyond this when their size is automatic. */
export const LARGEST_AUTOMATIC_SIZE = 12;

/** As large as the height and the widths allow: each text has the given width to itself. */
function fittingSize({ font, bounds }: TextPlace, texts: readonly string[], width: number): number {
  const widest = Math.max(...texts.map((text) => font.widthOfTextAtSize(text, 1)));
  return Math.max(SMALLEST_SIZE, Math.min(bounds.height / LINE_HEIGHT, widest > 0 ? width / widest : Number.MAX_VALUE));
}

export function layOutLine(text: string, place: TextPlace): TextLayout {
  const { font, bounds } = place;
  const width = font.widthOfTextAtSize(text.replace(/\s/g, ' '), 1);
  const fontSize = place.fontSize
    ? Math.min(place.fontSize, Math.max(SMALLEST_READABLE, bounds.width / width))
    : fittingSize(place, [text.replace(/\s/g, ' ')], bounds.width);
  const isCut = width * fontSize > bounds.width + 0.5;
  return { lines: [layoutSinglelineText(text, { ...place, fontSize }).line], fontSize, isCut };
}

export function layOutParagraph(text: string, place: TextPlace): TextLayout {
  const { font, alignment, bounds } = place;
  const measure = letterMeasure(font);
  const plain = text.replace(/[\f\u2028\u2029]/g, '\n').replace(/[\b\v]/g, '');
  const wrap = (size: number) => wrapText(plain, measure, bounds.width / size);
  const smallest = place.fontSize ? SMALLEST_READABLE : SMALLEST_SIZE;
  let fontSize = place.fontSize || LARGEST_AUTOMATIC_SIZE;
  let lines = wrap(fontSize);
  const isTooTall = () => lines.length * LINE_HEIGHT * fontSize > bounds.height + (place.fontSize ? 0.2 * fontSize : 0);
  while (fontSize > smallest && isTooTall()) {
    fontSize = Math.max(smallest, fontSize - 0.5);
    lines = wrap(fontSize);
  }
  const before = { [TextAlignment.Left]: 0, [TextAlignment.Center]: 0.5, [TextAlignment.Right]: 1 }[alignment];
  const top = bounds.y + bounds.height - fontSize;
  const positions = lines.map((line, index): TextPosition => {
    const width = measure(line) * fontSize;
    const x = bounds.x + before * (bounds.width - width);
    const y = top - index * LINE_HEIGHT * fontSize;
    return { text: line, encoded: font.encodeText(line), width, height: fontSize, x, y };
  });
  return { lines: positions, fontSize, isCut: isTooTall() };
}

/** One letter in each of a row of equal parts. */
export function layOutLetters(text: string, cellCount: number, place: TextPlace): TextLayout {
  const free = cellCount - text.length;
  const before = { [TextAlignment.Left]: 0, [TextAlignment.Center]: Math.floor(free / 2), [TextAlignment.Right]: free };
  const fontSize = place.fontSize || fittingSize(place, [...text], (0.75 * place.bounds.width) / cellCount);
  const { cells } = layoutCombedText(' '.repeat(before[place.alignment]) + text, { ...place, fontSize, cellCount });
  return { lines: cells, fontSize };
}
