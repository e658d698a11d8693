/** Texts that the program stamps onto pages: their placeholders, their font and their place on the page as seen. */

import {
  concatTransformationMatrix,
  degrees,
  type PDFDocument,
  type PDFFont,
  type PDFPage,
  popGraphicsState,
  pushGraphicsState,
  rgb,
  setGraphicsState,
} from '@cantoo/pdf-lib';
import { pageFrame } from '../../pdf/drawing/page-placement.ts';
import type { Rgb } from '../../pdf/geometry/colors.ts';
import { currentFont } from '../../pdf/library/private-members.ts';
import { type MixedText, typeFor } from '../../pdf/typesetting/mixed-text.ts';
import { assertDrawable } from '../rich-text/drawable-text.ts';

/** In one pass: a file name that itself holds a placeholder stays as it is. */
function fill(text: string, values: Readonly<Record<string, string>>): string {
  const byName = new Map(Object.entries(values));
  return text.replace(/\{([^{}]+)\}/g, (placeholder, name: string) => byName.get(name.toLowerCase()) ?? placeholder);
}

export function fillStampPlaceholders(
  text: string,
  pageNumber: number,
  pageCount: number,
  date: string,
  fileName = '',
): string {
  return fill(text, { seite: String(pageNumber), seiten: String(pageCount), datum: date, datei: fileName });
}

export function fillWatermarkPlaceholders(text: string, recipient: string, date: string): string {
  return fill(text, { empfänger: recipient, empfaenger: recipient, datum: date });
}

const mixedTexts = new WeakMap<PDFFont, MixedText>();

/** A font that has all of the text, for drawing it with `drawPageText`. */
export function stampFontFor(doc: PDFDocument, font: PDFFont, text: string): PDFFont {
  const type = typeFor(doc, font, text);
  if (!type) assertDrawable(font, text);
  if (type?.mixed) mixedTexts.set(type.font, type.mixed);
  return type?.font ?? font;
}

/** Draws at a point of the page as seen, from its lower left corner, upright for the reader. The font has to have all of the text. */
export function drawPageText(
  page: PDFPage,
  text: string,
  x: number,
  y: number,
  font: PDFFont,
  size: number,
  color: Readonly<Rgb>,
  opacity = 1,
  angle = 0,
): void {
  const frame = pageFrame(page);
  const [userX, userY] = frame.toUser(x, y);
  const turn = frame.rotation + angle;
  const mixed = mixedTexts.get(font);
  if (mixed) {
    const [cos, sin] = [Math.cos((turn * Math.PI) / 180), Math.sin((turn * Math.PI) / 180)];
    page.pushOperators(pushGraphicsState(), concatTransformationMatrix(cos, sin, -sin, cos, userX, userY));
    if (opacity < 1) {
      const faded = page.doc.context.obj({ Type: 'ExtGState', ca: opacity });
      page.pushOperators(setGraphicsState(page.node.newExtGState('GS', faded)));
    }
    mixed.drawOn(page, [{ encoded: font.encodeText(text), x: 0, y: 0 }], size, [...color]);
    page.pushOperators(popGraphicsState());
    return;
  }
  // Naming the font with each text would add it to the page's resources each time.
  if (currentFont(page) !== font) page.setFont(font);
  page.drawText(text, { x: userX, y: userY, size, color: rgb(...color), opacity, rotate: degrees(turn) });
}

export function alignedX(slot: string, textWidth: number, pageWidth: number, margin: number): number {
  if (slot === 'left') return margin;
  return slot === 'right' ? pageWidth - margin - textWidth : (pageWidth - textWidth) / 2;
}
