/** Where a picture of a page is dark: nowhere, or inside which box. */

import type { Rect } from '../../pdf/geometry/rect.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';

/** A gray value below it is dark. */
const DARK_PIXEL_LEVEL = 200;
/** A smaller share of dark pixels is dust. */
const DUST = 0.002;
/** How far the dark edge of a scan may reach in, as a share of the side. */
const EDGE_BAND = 0.12;

/** In pixels from the top left; right and bottom are exclusive. */
function darkShare({ data, width }: GrayImage, left: number, top: number, right: number, bottom: number): number {
  let dark = 0;
  for (let y = top; y < bottom; y++) {
    for (let x = left; x < right; x++) if (data[y * width + x] < DARK_PIXEL_LEVEL) dark++;
  }
  return dark / Math.max(1, (right - left) * (bottom - top));
}

/** Sure without a closer look. The edges don't count, as a scanner may show dark bands there. */
export function isWritten(image: GrayImage): boolean {
  const [bandX, bandY] = [image.width, image.height].map((side) => Math.ceil(EDGE_BAND * side));
  return darkShare(image, bandX, bandY, image.width - bandX, image.height - bandY) >= DUST;
}

/** Nothing at all is drawn on it, or something that nobody can tell from its background. */
export function isPlainImage({ data }: GrayImage): boolean {
  return data.every((value) => Math.abs(value - data[0]) <= 4);
}

/** What is left of the picture, in pixels, when the dark bands go that a scanner shows beside the sheet. */
export function withoutScannerEdges(image: GrayImage): Rect {
  const { width, height } = image;
  let [left, top, right, bottom] = [0, 0, width, height];

  const [bandX, bandY] = [Math.ceil(EDGE_BAND * width), Math.ceil(EDGE_BAND * height)];
  const isEdgeRow = (y: number) => darkShare(image, 0, y, width, y + 1) > 0.5;
  const isEdgeColumn = (x: number) => darkShare(image, x, 0, x + 1, height) > 0.5;
  while (top < bandY && isEdgeRow(top)) top++;
  while (bottom > height - bandY && isEdgeRow(bottom - 1)) bottom--;
  while (left < bandX && isEdgeColumn(left)) left++;
  while (right > width - bandX && isEdgeColumn(right - 1)) right--;
  return [left, top, right, bottom];
}

/** Left, top, right and bottom in pixels, without scanner edges and blank borders; null for an empty page. */
export function findContentBox(image: GrayImage): Rect | null {
  let [left, top, right, bottom] = withoutScannerEdges(image);
  const isBlankRow = (y: number) => darkShare(image, left, y, right, y + 1) < DUST;
  const isBlankColumn = (x: number) => darkShare(image, x, top, x + 1, bottom) < DUST;
  while (top < bottom && isBlankRow(top)) top++;
  while (bottom > top && isBlankRow(bottom - 1)) bottom--;
  while (left < right && isBlankColumn(left)) left++;
  while (right > left && isBlankColumn(right - 1)) right--;

  return right - left < 2 || bottom - top < 2 ? null : [left, top, right, bottom];
}
