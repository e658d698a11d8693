/** What is drawn in a table's row that gets taller: borders and grounds grow with it, pictures and marks stay as they are. */

import type { Shape } from '../../../pdf/content/page-scene.ts';
import type { Box } from '../../../pdf/geometry/rect.ts';
import { isPlain } from './surroundings.ts';

interface Drawn extends Box {
  kind: 'text' | 'shape' | 'clip' | 'picture' | 'form';
  drawn: { shape: Shape } | object;
}

interface Row {
  edited: Box;
  /** The other texts of the row. */
  others: readonly Box[];
  size: number;
}

/** Points: how exactly the borders and grounds of a row end on one height, and how wide a border is. */
const SAME_EDGE = 1.3;
const THIN = 2.5;
/** In text sizes: a side is taller than a box to tick. */
const LEAST_SIDE = 1.1;

const holds = (box: Box, text: Box) => {
  const [x, y] = [(text.x1 + text.x2) / 2, (text.y1 + text.y2) / 2];
  return box.x1 < x && box.x2 > x && box.y1 < y && box.y2 > y;
};
const shapeOf = ({ drawn }: Drawn) => ('shape' in drawn ? drawn.shape : undefined);
const isSame = (a: number, b: number) => Math.abs(a - b) < SAME_EDGE;
const isWithin = (inner: Box, outer: Box) =>
  inner.x1 > outer.x1 - SAME_EDGE && inner.x2 < outer.x2 + SAME_EDGE && inner.y2 > outer.y1 - SAME_EDGE;

/**
 * `passing` begins in the row or above it and reaches below its text, `below` lies there as a whole. `undefined` where
 * something can neither grow nor stay.
 */
export function splitRow<T extends Drawn>(
  passing: readonly T[],
  below: readonly T[],
  { edited, others, size }: Row,
): { growing: Shape[]; staying: Set<T> } | undefined {
  const contents = below.filter(({ kind }) => kind !== 'shape' && kind !== 'clip');
  const isSide = (box: Box) => box.x2 - box.x1 < THIN && box.y2 - box.y1 > LEAST_SIDE * size;
  const isGround = (box: Box) =>
    holds(box, edited) ||
    others.filter((text) => holds(box, text)).length > 1 ||
    contents.some((content) => holds(box, content));
  /** The ground of one column goes on in the next row. */
  const grounds = [...passing, ...below].filter(({ kind, y1, y2 }) => kind === 'shape' && y2 - y1 > size);
  const goesOn = (box: Box) =>
    grounds.some((next) => isSame(next.x1, box.x1) && isSame(next.x2, box.x2) && isSame(next.y2, box.y1));

  const plain = passing.filter((piece) => {
    const shape = shapeOf(piece);
    return shape && isPlain(shape);
  });
  const certain = plain.filter((piece) => isSide(piece) || isGround(piece) || goesOn(piece));
  const growing = new Set(plain.filter(({ y1 }) => certain.some((piece) => isSame(piece.y1, y1))));
  const standing = passing.filter((piece) => !growing.has(piece) && piece.kind !== 'clip');
  // What cuts a picture stays with it, and what cuts a cell would cut its further lines.
  for (const clip of plain.filter(({ kind }) => kind === 'clip'))
    if (!standing.some((piece) => holds(clip, piece))) growing.add(clip);
  const staying = new Set(passing.filter((piece) => !growing.has(piece)));
  // The lowest parts of a picture may lie below the text.
  for (const piece of below)
    if (piece.kind !== 'text' && standing.some((other) => isWithin(piece, other))) staying.add(piece);

  const next = Math.max(...below.filter((piece) => !staying.has(piece) && piece.kind !== 'clip').map(({ y2 }) => y2));
  if (standing.some(({ kind, y1 }) => kind === 'text' || y1 < next - SAME_EDGE)) return undefined;
  return { growing: [...growing].flatMap((piece) => shapeOf(piece) ?? []), staying };
}
