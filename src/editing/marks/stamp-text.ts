/** Texts that the program stamps onto pages: their placeholders, their font and their place on the page as seen. */

import { degrees, type PDFDocument, type PDFFont, type PDFPage, rgb } from '@cantoo/pdf-lib';
import { pageFrame } from '../../pdf/drawing/page-placement.ts';
import { embedAppFont } from '../../pdf/fonts/app-font.ts';
import type { Rgb } from '../../pdf/geometry/colors.ts';
import { currentFont } from '../../pdf/library/private-members.ts';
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

export function stampFont(doc: PDFDocument): Promise<PDFFont> {
  return embedAppFont(doc);
}

/** Draws at a point of the page as seen, from its lower left corner, upright for the reader. */
export function drawPageText(
  page: PDFPage,
  text: string,
  x: number,
  y: number,
  font: PDFFont,
  size: number,
  [red, green, blue]: Readonly<Rgb>,
  opacity = 1,
  angle = 0,
): void {
  assertDrawable(font, text);
  const frame = pageFrame(page);
  const [userX, userY] = frame.toUser(x, y);
  // Naming the font with each text would add it to the page's resources each time.
  if (currentFont(page) !== font) page.setFont(font);
  const rotate = degrees(frame.rotation + angle);
  page.drawText(text, { x: userX, y: userY, size, color: rgb(red, green, blue), opacity, rotate });
}

export function alignedX(slot: string, textWidth: number, pageWidth: number, margin: number): number {
  if (slot === 'left') return margin;
  return slot === 'right' ? pageWidth - margin - textWidth : (pageWidth - textWidth) / 2;
}
