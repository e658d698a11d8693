/**
 * Frames of placed images: turned, aligned, and boxed on the screen. Directions mean the page as it is seen; `turn` is
 * how many degrees it is turned with the clock.
 */

import {
  IDENTITY_MATRIX,
  type Matrix,
  multiplyMatrix,
  type Point,
  transformPoint,
  translateMatrix,
} from '../../pdf/geometry/matrix.ts';
import { boundingRect, type Rect } from '../../pdf/geometry/rect.ts';
import { mmToPoints } from '../../pdf/geometry/units.ts';

export type ImageAlignment = 'left' | 'center' | 'right' | 'top' | 'middle' | 'bottom';

/** In the order of the menu. */
export const IMAGE_ALIGNMENTS: readonly { value: ImageAlignment; label: string }[] = [
  { value: 'left', label: 'Links' },
  { value: 'center', label: 'Horizontal zentriert' },
  { value: 'right', label: 'Rechts' },
  { value: 'top', label: 'Oben' },
  { value: 'middle', label: 'Vertikal zentriert' },
  { value: 'bottom', label: 'Unten' },
];

const UNIT_CORNERS: readonly Point[] = [
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 1],
];

export function frameCenter(frame: Matrix): [x: number, y: number] {
  const [x, y] = transformPoint(frame, [0.5, 0.5]);
  return [x, y];
}

export function frameCorners(frame: Matrix): Point[] {
  return UNIT_CORNERS.map((corner) => transformPoint(frame, corner));
}

/** Pixels. */
export interface ScreenBox {
  left: number;
  top: number;
  width: number;
  height: number;
}

interface ToScreen {
  convertToViewportPoint(x: number, y: number): number[];
}

/** The box around the frame inside the page's element. */
export function frameViewportBox(frame: Matrix, viewport: ToScreen): ScreenBox {
  const corners = frameCorners(frame).map(([x, y]) => viewport.convertToViewportPoint(x, y) as [number, number]);
  const [left, top, right, bottom] = boundingRect(corners);
  return { left, top, width: right - left, height: bottom - top };
}

/** Pixels around a box for its outline. */
const OUTLINE = 4;

/**
 * What of a box lies on its page, as a CSS clip. The background of a printed web page reaches far beyond, and its box
 * would take the presses meant for the pictures of the next page.
 */
export function clipToPage(box: ScreenBox, page: { width: number; height: number }): string {
  const beyond = [-box.top, box.left + box.width - page.width, box.top + box.height - page.height, -box.left];
  return `inset(${beyond.map((side) => `${side > 0 ? side : -OUTLINE}px`).join(' ')})`;
}

const ALMOST_NONE = 1e-6;

/** Upright, upside down, mirrored or turned by a quarter. */
export function isAxisAligned([a, b, c, d]: Matrix): boolean {
  const isNone = (value: number) => Math.abs(value) < ALMOST_NONE;
  return (isNone(b) && isNone(c)) || (isNone(a) && isNone(d));
}

/** Exact for quarter turns, so that turned images stay axis-aligned. */
export function turnMatrix(degrees: number): Matrix {
  const quarter = ((degrees % 360) + 360) % 360;
  const exact: Record<number, Matrix> = {
    0: IDENTITY_MATRIX,
    90: [0, 1, -1, 0, 0, 0],
    180: [-1, 0, 0, -1, 0, 0],
    270: [0, -1, 1, 0, 0, 0],
  };
  const [cos, sin] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)];
  return exact[quarter] ?? [cos, sin, -sin, cos, 0, 0];
}

/** Around its middle, against the clock. */
export function rotateFrame(frame: Matrix, degrees: number): Matrix {
  const [x, y] = frameCenter(frame);
  return translateMatrix(multiplyMatrix(translateMatrix(frame, -x, -y), turnMatrix(degrees)), x, y);
}

/** A way as seen (right and up) in the page's own space. */
export function seenOffset([right, up]: Point, turn: number): Point {
  return transformPoint(turnMatrix(turn), [right, up]);
}

/** The page's own space turned back to how it is seen; lengths stay points. */
const asSeen = (turn: number) => turnMatrix(-turn);

/** 20 mm. */
const PAGE_MARGIN = mmToPoints(20);

interface TextPiece {
  str: string;
  transform?: readonly number[];
  width: number;
}

/** What images are aligned to, as seen: the area of the page's upright text, else the page without its margins. */
export function alignmentBox(texts: readonly TextPiece[], view: readonly number[], turn: number): Rect {
  const seen = asSeen(turn);
  const boxes = texts.flatMap(({ str, transform, width }): Point[] => {
    if (!str.trim() || !transform) return [];
    const [, b, , d, x, y] = multiplyMatrix(transform as unknown as Matrix, seen);
    if (Math.abs(b) >= 0.001) return [];
    return [
      [x, y - 0.25 * Math.abs(d)],
      [x + width, y + 0.8 * Math.abs(d)],
    ];
  });
  if (boxes.length > 0) return boundingRect(boxes);
  const [x1, y1, x2, y2] = boundingRect([
    transformPoint(seen, [view[0], view[1]]),
    transformPoint(seen, [view[2], view[3]]),
  ]);
  return [x1 + PAGE_MARGIN, y1 + PAGE_MARGIN, x2 - PAGE_MARGIN, y2 - PAGE_MARGIN];
}

/** Moves along one axis only. `box` is as seen. */
export function alignFrame(frame: Matrix, [x1, y1, x2, y2]: readonly number[], how: ImageAlignment, turn = 0): Matrix {
  const [left, bottom, right, top] = boundingRect(frameCorners(multiplyMatrix(frame, asSeen(turn))));
  const ways: Record<ImageAlignment, Point> = {
    left: [x1 - left, 0],
    right: [x2 - right, 0],
    center: [(x1 + x2 - left - right) / 2, 0],
    bottom: [0, y1 - bottom],
    top: [0, y2 - top],
    middle: [0, (y1 + y2 - bottom - top) / 2],
  };
  const [dx, dy] = seenOffset(ways[how], turn);
  return translateMatrix(frame, dx, dy);
}
