/**
 * Text in scripts that the program's own type doesn't have, and signs such as emoji: drawn by the platform with the fonts
 * of the device and placed as a picture, with the letters themselves invisibly on top, so that it can be found and copied.
 */

import {
  beginText,
  concatTransformationMatrix,
  drawObject,
  endText,
  type PDFDocument,
  PDFHexString,
  PDFOperator,
  PDFOperatorNames,
  type PDFPage,
  type PDFRef,
  popGraphicsState,
  pushGraphicsState,
  setFontAndSize,
  setTextMatrix,
  showText,
} from '@cantoo/pdf-lib';
import type { Rgb } from '../geometry/colors.ts';
import { InvisibleLetters } from './invisible-letters.ts';
import { resourceName, rounded } from './page-ink.ts';

/** Pixels per em: about 330 dpi at the size of running text. */
const RESOLUTION = 48;
/** Room above and below the baseline, in em. */
const ASCENT = 1.1;
const DESCENT = 0.4;
const LARGEST_SIDE = 16_000;

type Context = OffscreenCanvasRenderingContext2D;

let measuring: Context | null | undefined;

/** Null where nothing can be drawn. */
function drawingContext(width: number, height: number): Context | null {
  return typeof OffscreenCanvas === 'undefined' ? null : new OffscreenCanvas(width, height).getContext('2d');
}

const fontOf = (bold: boolean) => `${bold ? 600 : 400} ${RESOLUTION}px Manrope, sans-serif`;

/** At size 1; undefined where the platform has no fonts. */
export function foreignWidth(text: string, bold: boolean): number | undefined {
  if (measuring === undefined) measuring = drawingContext(1, 1);
  if (!measuring) return undefined;
  measuring.font = fontOf(bold);
  return measuring.measureText(text).width / RESOLUTION;
}

interface DrawnText {
  image: PDFRef;
  /** In em. */
  width: number;
}

export class ForeignText {
  private readonly doc: PDFDocument;
  private readonly drawn = new Map<string, DrawnText | null>();
  private readonly letters: InvisibleLetters;

  constructor(doc: PDFDocument) {
    this.doc = doc;
    this.letters = new InvisibleLetters(doc.context);
  }

  private paint(text: string, bold: boolean, color: Rgb): DrawnText | null {
    const width = foreignWidth(text, bold);
    if (!width) return null;
    const pixels = [Math.min(LARGEST_SIDE, Math.ceil(width * RESOLUTION)), Math.ceil((ASCENT + DESCENT) * RESOLUTION)];
    const context = drawingContext(pixels[0], pixels[1]);
    if (!context) return null;
    context.font = fontOf(bold);
    context.fillStyle = `rgb(${color.map((part) => Math.round(part * 255)).join(' ')})`;
    context.fillText(text, 0, ASCENT * RESOLUTION);
    const { data } = context.getImageData(0, 0, pixels[0], pixels[1]);
    const count = pixels[0] * pixels[1];
    const colors = new Uint8Array(count * 3);
    const opacity = new Uint8Array(count);
    for (let at = 0; at < count; at++) {
      opacity[at] = data[at * 4 + 3];
      if (opacity[at]) colors.set(data.subarray(at * 4, at * 4 + 3), at * 3);
    }
    const { context: objects } = this.doc;
    const look = { Type: 'XObject', Subtype: 'Image', Width: pixels[0], Height: pixels[1], BitsPerComponent: 8 };
    const mask = objects.register(objects.flateStream(opacity, { ...look, ColorSpace: 'DeviceGray' }));
    const image = objects.flateStream(colors, { ...look, ColorSpace: 'DeviceRGB', SMask: mask });
    return { image: objects.register(image), width: pixels[0] / RESOLUTION };
  }

  /** False where nothing can be drawn. `width` is what the layout set aside, in points. */
  draw(
    page: PDFPage,
    text: string,
    at: { x: number; y: number; width: number; size: number; bold: boolean; color: Rgb },
  ) {
    const key = `${at.bold} ${at.color} ${text}`;
    if (!this.drawn.has(key)) this.drawn.set(key, this.paint(text, at.bold, at.color));
    const drawn = this.drawn.get(key);
    if (!drawn) return false;
    page.pushOperators(
      pushGraphicsState(),
      concatTransformationMatrix(
        rounded(at.width),
        0,
        0,
        rounded((ASCENT + DESCENT) * at.size),
        rounded(at.x),
        rounded(at.y - DESCENT * at.size),
      ),
      drawObject(resourceName(page, 'XObject', drawn.image)),
      popGraphicsState(),
      pushGraphicsState(),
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
