/** Pictures embedded as the camera meant them: photos of phones often lie on their side and only say how to turn them. */

import type { PDFDocument, PDFPage, PDFRef } from '@cantoo/pdf-lib';
import { isolateAndAppend, readPageContent, writePageContent } from '../../pdf/content/page-content.ts';
import { imageType, jpegOrientation, TURNS } from '../../pdf/drawing/images-to-pdf.ts';
import { centeredRect, pageRotation, rotatedPlacement, visibleBoxSize } from '../../pdf/drawing/page-placement.ts';
import { cmOperator, type Matrix, multiplyMatrix } from '../../pdf/geometry/matrix.ts';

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
  const image = type === 'png' ? await doc.embedPng(bytes) : await doc.embedJpg(bytes);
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
  const [boxWidth, boxHeight] = visibleBoxSize(page, rect);
  const scale = Math.min(boxWidth / image.width, boxHeight / image.height);
  const center = [(rect[0] + rect[2]) / 2, (rect[1] + rect[3]) / 2];
  const target = centeredRect(page, center, image.width * scale, image.height * scale);
  const { x, y, width, height, rotate } = rotatedPlacement(target, pageRotation(page));
  const [cos, sin] = [
    [1, 0],
    [0, 1],
    [-1, 0],
    [0, -1],
  ][rotate / 90];
  drawThrough(page, image, [width * cos, width * sin, -height * sin, height * cos, x, y]);
}
