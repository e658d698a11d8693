/**
 * Places on pages that are shown turned. Drawing happens in the page's own space, people pick places as they see
 * them: these functions translate. They also draw beneath what a page already shows.
 */

import { degrees, PDFArray, type PDFImage, PDFName, type PDFPage } from '@cantoo/pdf-lib';
import { cropRect } from '../geometry/crop-rect.ts';
import { normalizeRect, type Rect } from '../geometry/rect.ts';

/** 0, 90, 180 or 270 degrees. Readers show a page upright that names any other turn. */
export function pageRotation(page: PDFPage): number {
  const { angle } = page.getRotation();
  return angle % 90 === 0 ? ((angle % 360) + 360) % 360 : 0;
}

const isSideways = (page: PDFPage) => pageRotation(page) % 180 === 90;

export interface PageFrame {
  /** The size as seen. */
  w: number;
  h: number;
  rotation: number;
  /** A point as seen, from the lower left corner of the visible page, in the page's own space. */
  toUser(x: number, y: number): [x: number, y: number];
}

/** The page as seen: its visible part, turned. */
export function pageFrame(page: PDFPage): PageFrame {
  const [x0, y0, right, top] = cropRect(page);
  const [width, height] = [right - x0, top - y0];
  const rotation = pageRotation(page);
  if (rotation === 90) return { w: height, h: width, rotation, toUser: (x, y) => [right - y, y0 + x] };
  if (rotation === 180) return { w: width, h: height, rotation, toUser: (x, y) => [right - x, top - y] };
  if (rotation === 270) return { w: height, h: width, rotation, toUser: (x, y) => [x0 + y, top - x] };
  return { w: width, h: height, rotation, toUser: (x, y) => [x0 + x, y0 + y] };
}

export interface Placement {
  x: number;
  y: number;
  width: number;
  height: number;
  rotate: 0 | 90 | 180 | 270;
}

/** Where and how to draw so that the content stands upright in the rectangle as seen. */
export function rotatedPlacement([x1, y1, x2, y2]: readonly number[], rotation: number): Placement {
  const width = x2 - x1;
  const height = y2 - y1;
  if (rotation === 90) return { x: x2, y: y1, width: height, height: width, rotate: 90 };
  if (rotation === 180) return { x: x2, y: y2, width, height, rotate: 180 };
  if (rotation === 270) return { x: x1, y: y2, width: height, height: width, rotate: 270 };
  return { x: x1, y: y1, width, height, rotate: 0 };
}

export function visibleBoxSize(page: PDFPage, rect: readonly number[]): [width: number, height: number] {
  const [x1, y1, x2, y2] = normalizeRect(rect);
  return isSideways(page) ? [y2 - y1, x2 - x1] : [x2 - x1, y2 - y1];
}

/** The rectangle in the page's space that is seen with this size around the point. */
export function centeredRect(page: PDFPage, [cx, cy]: readonly number[], seenWidth: number, seenHeight: number): Rect {
  const [width, height] = isSideways(page) ? [seenHeight, seenWidth] : [seenWidth, seenHeight];
  return [cx - width / 2, cy - height / 2, cx + width / 2, cy + height / 2];
}

/** As large as fits into the rectangle, centred, upright as seen. */
export function fittedPlacement(
  page: PDFPage,
  image: { width: number; height: number },
  rect: readonly number[],
): Placement {
  const [boxWidth, boxHeight] = visibleBoxSize(page, rect);
  const scale = Math.min(boxWidth / image.width, boxHeight / image.height);
  const center = [(rect[0] + rect[2]) / 2, (rect[1] + rect[3]) / 2];
  const target = centeredRect(page, center, image.width * scale, image.height * scale);
  return rotatedPlacement(target, pageRotation(page));
}

export function drawImageFitted(page: PDFPage, image: PDFImage, rect: readonly number[], opacity = 1): void {
  const { rotate, ...place } = fittedPlacement(page, image, rect);
  page.drawImage(image, { ...place, rotate: degrees(rotate), opacity });
}

/** Puts what was drawn last beneath everything else. */
function moveLastContentFirst(page: PDFPage): void {
  const contents = page.node.lookup(PDFName.of('Contents'));
  if (!(contents instanceof PDFArray) || contents.size() < 2) return;
  const last = contents.get(contents.size() - 1);
  contents.remove(contents.size() - 1);
  contents.insert(0, last);
}

export async function drawUnderContent(page: PDFPage, draw: () => unknown): Promise<void> {
  page.resetPosition();
  await draw();
  moveLastContentFirst(page);
  // Whatever is drawn next belongs on top again: the page must not go on writing into the stream that lies beneath.
  Object.assign(page, { contentStream: undefined, contentStreamRef: undefined });
}
