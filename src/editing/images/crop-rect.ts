/** From the area drawn on the screen to the part of the image it shows. */

import { invertMatrix, type Matrix, type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
import type { CropRect } from './image-edits.ts';
import type { ScreenBox } from './image-geometry.ts';

interface ToPdf {
  convertToPdfPoint(x: number, y: number): number[];
}

/** `area` lies inside `whole`, the box of the uncropped image in its page's element. */
export function cropFromScreen(area: ScreenBox, whole: ScreenBox, matrix: Matrix, viewport: ToPdf): CropRect {
  const toImage = invertMatrix(matrix);
  const corner = (x: number, y: number): Point =>
    transformPoint(toImage, viewport.convertToPdfPoint(whole.left + x, whole.top + y) as [number, number]);
  const [ax, ay] = corner(area.left, area.top);
  const [bx, by] = corner(area.left + area.width, area.top + area.height);
  return [Math.min(ax, bx), Math.min(ay, by), Math.abs(bx - ax), Math.abs(by - ay)];
}
