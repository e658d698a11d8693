/**
 * Text in scripts that the program's own type doesn't have, and signs such as emoji: drawn by the platform with the fonts
 * of the device and placed as a picture, with the letters themselves invisibly on top, so that it can be found and copied.
 */

import {
  beginText,
  concatTransformationMatrix,
  drawObject,
  endText,
  type PDFContext,
  type PDFDocument,
  PDFHexString,
  PDFOperator,
  PDFOperatorNames,
  type PDFRef,
  type PDFStream,
  popGraphicsState,
  pushGraphicsState,
  setFillingRgbColor,
  setFontAndSize,
  setTextMatrix,
  showText,
} from '@cantoo/pdf-lib';
import { zlibSync } from 'fflate';
import { type Rgb, rgbToHex } from '../geometry/colors.ts';
import { InvisibleLetters } from './invisible-letters.ts';
import { type DrawingArea, resourceName, rounded } from './page-ink.ts';

/** Pixels per em: about 500 dpi at the size of running text, which pictures of one bit need. */
const RESOLUTION = 72;
/** The most room above and below the baseline, in em. */
const ASCENT = 1.1;
const DESCENT = 0.4;
const LARGEST_SIDE = 16_000;

type Context = OffscreenCanvasRenderingContext2D;

let shared: Context | null | undefined;

/** One canvas for all words, read back without a way through the graphics card. Null where nothing can be drawn. */
function drawingContext(): Context | null {
  shared ??=
    typeof OffscreenCanvas === 'undefined'
      ? null
      : new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });
  return shared;
}

const fontOf = (bold: boolean) => `${bold ? 600 : 400} ${RESOLUTION}px Manrope, sans-serif`;

function chooseFont(context: Context, bold: boolean): void {
  if (context.font.startsWith('600') !== bold || !context.font.includes('Manrope')) context.font = fontOf(bold);
}

/** At size 1; undefined where the platform has no fonts. */
export function foreignWidth(text: string, bold: boolean): number | undefined {
  const context = drawingContext();
  if (!context) return undefined;
  chooseFont(context, bold);
  return context.measureText(text).width / RESOLUTION;
}

/** Words and ideographs come again and again, so each is drawn once and placed often. */
const PIECES =
  /\s+|[\p{Script=Han}\p{Script=Hangul}\p{Script=Hiragana}\p{Script=Katakana}]\p{M}*|[^\s\p{Script=Han}\p{Script=Hangul}\p{Script=Hiragana}\p{Script=Katakana}]+/gu;
const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;
const COLORED = /\p{Extended_Pictographic}|\p{Regional_Indicator}/u;

/** From left to right as they stand on the page. */
function piecesOf(text: string): string[] {
  const pieces: string[] = text.match(PIECES) ?? [];
  const isTurned = (piece: string) => RIGHT_TO_LEFT.test(piece);
  const [first, last] = [pieces.findIndex(isTurned), pieces.findLastIndex(isTurned)];
  return first < 0 ? pieces : pieces.toSpliced(first, last - first + 1, ...pieces.slice(first, last + 1).reverse());
}

/** Thousands of small pictures: packers usually set up far more memory for each than it holds. */
function packed(objects: PDFContext, bytes: Uint8Array, look: Parameters<PDFContext['stream']>[1]): PDFStream {
  return objects.stream(zlibSync(bytes), { ...look, Filter: 'FlateDecode' });
}

/** One bit per pixel; the page's fill colour shows through it. */
function stencilOf(objects: PDFContext, { data, width, height }: ImageData): PDFStream {
  const rowSize = Math.ceil(width / 8);
  const bits = new Uint8Array(rowSize * height);
  for (let y = 0, at = 3; y < height; y++) {
    for (let x = 0; x < width; x++, at += 4) if (data[at] >= 128) bits[y * rowSize + (x >> 3)] |= 0x80 >> (x & 7);
  }
  const look = { Type: 'XObject', Subtype: 'Image', Width: width, Height: height, ImageMask: true, Decode: [1, 0] };
  return packed(objects, bits, look);
}

function colorPictureOf(objects: PDFContext, { data, width, height }: ImageData): PDFStream {
  const colors = data.filter((_, at) => at % 4 < 3);
  const opacity = data.filter((_, at) => at % 4 === 3);
  const look = { Type: 'XObject', Subtype: 'Image', Width: width, Height: height, BitsPerComponent: 8 };
  const mask = objects.register(packed(objects, new Uint8Array(opacity), { ...look, ColorSpace: 'DeviceGray' }));
  return packed(objects, new Uint8Array(colors), { ...look, ColorSpace: 'DeviceRGB', SMask: mask });
}

interface DrawnPiece {
  /** Absent for blanks. */
  image?: PDFRef;
  /** In em, like the room above and below the baseline. */
  width: number;
  top: number;
  bottom: number;
}

export class ForeignText {
  private readonly doc: PDFDocument;
  private readonly drawn = new Map<string, DrawnPiece>();
  private readonly letters: InvisibleLetters;

  constructor(doc: PDFDocument) {
    this.doc = doc;
    this.letters = new InvisibleLetters(doc.context);
  }

  private paint(context: Context, text: string, bold: boolean, color: Rgb): DrawnPiece {
    const width = foreignWidth(text, bold) ?? 0;
    if (!width || !text.trim()) return { width, top: 0, bottom: 0 };
    const { actualBoundingBoxAscent, actualBoundingBoxDescent } = context.measureText(text);
    // Only where there is ink: every pixel is read back and packed.
    const [above, below] = [
      [actualBoundingBoxAscent, ASCENT],
      [actualBoundingBoxDescent, DESCENT],
    ].map(([ink, most]) => Math.min(Math.ceil(most * RESOLUTION), Math.ceil(Math.max(0, ink)) + 2));
    const pixels = [Math.min(LARGEST_SIDE, Math.ceil(width * RESOLUTION)), above + below];
    if (context.canvas.width < pixels[0]) {
      Object.assign(context.canvas, { width: pixels[0], height: Math.ceil((ASCENT + DESCENT) * RESOLUTION) + 1 });
    }
    chooseFont(context, bold);
    context.clearRect(0, 0, pixels[0], pixels[1]);
    context.fillStyle = rgbToHex(color);
    // Else a comma or a bracket at a word's end stands on its wrong side.
    Object.assign(context, { direction: RIGHT_TO_LEFT.test(text) ? 'rtl' : 'ltr', textAlign: 'left' });
    context.fillText(text, 0, above);
    const picture = context.getImageData(0, 0, pixels[0], pixels[1]);
    const stream = (COLORED.test(text) ? colorPictureOf : stencilOf)(this.doc.context, picture);
    return { image: this.doc.context.register(stream), width, top: above / RESOLUTION, bottom: below / RESOLUTION };
  }

  private piece(context: Context, text: string, bold: boolean, color: Rgb): DrawnPiece {
    const key = `${bold} ${COLORED.test(text) && color} ${text}`;
    if (!this.drawn.has(key)) this.drawn.set(key, this.paint(context, text, bold, color));
    return this.drawn.get(key)!;
  }

  /** False where nothing can be drawn. `width` is what the layout set aside, in points. */
  draw(
    page: DrawingArea,
    text: string,
    at: { x: number; y: number; width: number; size: number; bold: boolean; color: Rgb },
  ) {
    const context = drawingContext();
    const pieces = context ? piecesOf(text).map((piece) => this.piece(context, piece, at.bold, at.color)) : [];
    if (!pieces.some(({ image }) => image)) return false;
    const pointsPerEm = at.width / pieces.reduce((sum, { width }) => sum + width, 0);
    page.pushOperators(pushGraphicsState(), setFillingRgbColor(...at.color));
    let left = at.x;
    for (const { image, width, top, bottom } of pieces) {
      if (image) {
        page.pushOperators(
          pushGraphicsState(),
          concatTransformationMatrix(
            rounded(width * pointsPerEm),
            0,
            0,
            rounded((top + bottom) * at.size),
            rounded(left),
            rounded(at.y - bottom * at.size),
          ),
          drawObject(resourceName(page, 'XObject', image)),
          popGraphicsState(),
        );
      }
      left += width * pointsPerEm;
    }
    page.pushOperators(
      beginText(),
      PDFOperator.of(PDFOperatorNames.SetTextRenderingMode, ['3']),
      PDFOperator.of(PDFOperatorNames.SetTextHorizontalScaling, [
        String(rounded((100 * at.width) / (Array.from(text).length * at.size))),
      ]),
      setFontAndSize(resourceName(page, 'Font', this.letters.font()), rounded(at.size)),
      setTextMatrix(1, 0, 0, 1, rounded(at.x), rounded(at.y)),
      showText(PDFHexString.of(this.letters.encode(text))),
      endText(),
      popGraphicsState(),
    );
    return true;
  }
}
