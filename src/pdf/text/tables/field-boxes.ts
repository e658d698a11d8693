/** Boxes around single fields of a form. They stand in rows with their labels and are no lines of a table. */

import type { Box, Rect } from '../../geometry/rect.ts';

interface Drawn {
  boxes: readonly Box[];
  /** In whichever direction they were drawn. */
  segments: readonly Box[];
}

/** In points, from a field to the box that some programs draw around it in the page itself. */
const FIELD_MARGIN = 3;
/** In points. */
const TOUCH = 1;

/** Of fields beside each other, each in a box of its own: such rows are a table to fill in. */
const FEWEST_COLUMNS = 3;

/** Boxes to tick are square. */
const isForText = ([x1, y1, x2, y2]: Rect) => x2 - x1 > 1.5 * (y2 - y1);

const isNear = (one: number, other: number) => Math.abs(one - other) < TOUCH;
const overlap = (from: number, to: number, otherFrom: number, otherTo: number) =>
  Math.min(to, otherTo) - Math.max(from, otherFrom) > TOUCH;

/** Whether a cell beside the box, or a line along one of its sides, makes it part of a table. */
function touches(box: Box, other: Box): boolean {
  const isBeside = isNear(box.x1, other.x2) || isNear(box.x2, other.x1);
  const isAboveOrBelow = isNear(box.y1, other.y2) || isNear(box.y2, other.y1);
  return (
    (isBeside && overlap(box.y1, box.y2, other.y1, other.y2)) ||
    (isAboveOrBelow && overlap(box.x1, box.x2, other.x1, other.x2))
  );
}

export function withoutFieldBoxes<Part extends Drawn>(
  shapes: readonly Part[],
  fields: readonly Rect[],
): readonly Part[] {
  if (fields.length === 0) return shapes;
  const isAround = (field: Rect, { x1, y1, x2, y2 }: Box) =>
    [x1, y1, x2, y2].every((edge, index) => Math.abs(edge - field[index]) < FIELD_MARGIN);
  const boxes = shapes.flatMap((part) => part.boxes);
  const lines = shapes.flatMap(({ segments }) =>
    segments.map(({ x1, y1, x2, y2 }) => ({
      ...{ x1: Math.min(x1, x2), x2: Math.max(x1, x2) },
      ...{ y1: Math.min(y1, y2), y2: Math.max(y1, y2) },
    })),
  );
  const found = fields.filter(isForText).flatMap((field) => {
    const own = boxes.filter((box) => isAround(field, box));
    const others = [...boxes.filter((box) => !own.includes(box)), ...lines];
    return own.some((box) => others.some((other) => touches(box, other))) ? [] : { field, own };
  });
  const isInTable = ([, y1, , y2]: Rect) =>
    found.filter(({ field }) => overlap(y1, y2, field[1], field[3])).length >= FEWEST_COLUMNS;
  const alone = new Set(found.flatMap(({ field, own }) => (isInTable(field) ? [] : own)));
  return shapes.map((part) => ({ ...part, boxes: part.boxes.filter((box) => !alone.has(box)) }));
}
