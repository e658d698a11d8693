/** Where elements stand as people see the page: from the upper left corner of its visible part, however it is turned. */

import type { OwnText } from '../../editing/own-text/own-text.ts';
import { DEFAULT_LEADING } from '../../editing/rich-text/rich-runs.ts';
import { type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, type Rect } from '../../pdf/geometry/rect.ts';
import { oppositeTurn, type PageTurn, turnPoint } from '../../pdf/text/page-turn.ts';
import { turnedAt } from '../appearances/drawing.ts';

export interface Sheet {
  /** The visible part of the page. */
  crop: Rect;
  turn: PageTurn;
}

/** In points. */
export interface SeenBox {
  left: number;
  top: number;
  width: number;
  height: number;
}

const turnRect = (rect: Rect, turn: PageTurn) => boundingRect(cornersOf(rect).map((point) => turnPoint(point, turn)));

export function seenBox({ crop, turn }: Sheet, rect: Rect): SeenBox {
  const [left, , , top] = turnRect(crop, turn);
  const [x1, y1, x2, y2] = turnRect(rect, turn);
  return { left: x1 - left, top: top - y2, width: x2 - x1, height: y2 - y1 };
}

/** The rectangle that is seen like this one but for `change`. */
export function changedRect(sheet: Sheet, rect: Rect, change: Partial<SeenBox>): Rect {
  const { left, top, width, height } = { ...seenBox(sheet, rect), ...change };
  const [pageLeft, , , pageTop] = turnRect(sheet.crop, sheet.turn);
  const [x, y] = [pageLeft + left, pageTop - top];
  return turnRect([x, y - height, x + width, y], oppositeTurn(sheet.turn));
}

export const pointRect = ({ x, y }: { x: number; y: number }): Rect => [x, y, x, y];

/** A point of an own text, given along and above its first baseline. */
export function pointOfText({ x, y, angle }: OwnText, point: Point): Point {
  return transformPoint(turnedAt([x, y], angle), point);
}

/** Along its lines; a guess where none is set. */
export function ownTextWidth({ text, style, layout }: OwnText): number {
  return layout.width ?? Math.max(...text.split('\n').map(({ length }) => length)) * style.size * 0.55;
}

/** A guess from the number of its letters. */
export function measureOwnTextBox(own: OwnText): Rect {
  const { text, layout } = own;
  const { size } = own.style;
  const wrapped = layout.width ? Math.ceil((text.length * size * 0.5) / layout.width) : 0;
  const below = size * (layout.leading ?? DEFAULT_LEADING) * (Math.max(text.split('\n').length, wrapped) - 1);
  const corners = cornersOf([0, -below - 0.25 * size, ownTextWidth(own), 0.8 * size]);
  return boundingRect(corners.map((corner) => pointOfText(own, corner)));
}
