/** Pictures embedded as the camera meant them: photos of phones often lie on their side and only say how to turn them. */

import type { PDFDocument, PDFPage, PDFRef } from '@cantoo/pdf-lib';
import { isolateAndAppend, readPageContent, writePageContent } from '../../pdf/content/page-content.ts';
import { embedPhoto, jpegOrientation } from '../../pdf/drawing/embed-photo.ts';
import { embedPng } from '../../pdf/drawing/embed-png.ts';
import { imageType, TURNS } from '../../pdf/drawing/images-to-pdf.ts';
import { fittedPlacement } from '../../pdf/drawing/page-placement.ts';
import { cmOperator, type Matrix, multiplyMatrix } from '../../pdf/geometry/matrix.ts';
import { turnMatrix } from './image-geometry.ts';

export interface UprightImage {
  ref: PDFRef;
  /** Pixels, upright. */
  width: number;
  height: number;
  /** Turns the stored picture upright inside the unit square. */
  turn: Matrix;
}

/** A PNG or JPEG, whatever its name says. */
export async function embedUprightImage(doc: PDFDocument, bytes: Uint8Array): Promise<UprightImage> {
  const type = imageType(bytes);
  if (!type) throw new Error('Das Bild ist weder PNG noch JPEG.');
  const image = type === 'png' ? await embedPng(doc, bytes) : await embedPhoto(doc, bytes);
  const orientation = type === 'jpg' ? jpegOrientation(bytes) : 1;
  const [width, height] = orientation > 4 ? [image.height, image.width] : [image.width, image.height];
  return { ref: image.ref, width, height, turn: TURNS[orientation] };
}

/** Draws through a matrix on top of the page. */
function drawThrough(page: PDFPage, { ref, turn }: UprightImage, matrix: Matrix): void {
  const name = page.node.newXObject('Image', ref).toString();
  const drawing = `q ${cmOperator(multiplyMatrix(turn, matrix))} ${name} Do Q`;
  writePageContent(page.doc, page, isolateAndAppend(readPageContent(page.doc, page), drawing));
}

/** As large as fits into the rectangle of the page's own space, centred, upright as seen. */
export function drawUprightImage(page: PDFPage, image: UprightImage, rect: readonly number[]): void {
  const { x, y, width, height, rotate } = fittedPlacement(page, image, rect);
  const [cos, sin] = turnMatrix(rotate);
  drawThrough(page, image, [width * cos, width * sin, -height * sin, height * cos, x, y]);
}
