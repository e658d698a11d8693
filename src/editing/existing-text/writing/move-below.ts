/** Takes what stands below a paragraph further down, with the links, fields and comments there. */

import { rectOf } from '../../../annotations/appearances/annotation-entries.ts';
import { shiftAnnotation } from '../../../annotations/builders/change-annotation.ts';
import type { ContentOp } from '../../../pdf/content/content-ops.ts';
import { formatPdfNumber } from '../../../pdf/content/content-write.ts';
import { operandNumber } from '../../../pdf/content/operands.ts';
import { type ContentEdit, spliceContent, writePageContent } from '../../../pdf/content/page-content.ts';
import type { Shape } from '../../../pdf/content/page-scene.ts';
import {
  cmOperator,
  invertMatrix,
  type Matrix,
  type Point,
  transformPoint,
  translationMatrix,
} from '../../../pdf/geometry/matrix.ts';
import { cornersOf } from '../../../pdf/geometry/rect.ts';
import { dictsAt, hasName } from '../../../pdf/objects/dict-entries.ts';
import { placeOwnTexts } from '../../own-text/own-text.ts';
import type { OldParagraph } from '../reading/old-paragraph.ts';
import { findBelow, type MovablePiece, type TextPiece } from '../reading/text-below.ts';
import { boxInFrame, type TextPage } from '../reading/text-page.ts';
import { exact } from './show-operators.ts';

/** The same way in another space. */
function stepIn([a, b, c, d]: Matrix, step: Point): Point {
  // The translation part is set to zero because a step is a difference, not a place. Under a
  // matrix that doubles sizes, a page step of [0, -10] becomes [0, -5]. The matrix has to be
  // invertible.
  return transformPoint(invertMatrix([a, b, c, d, 0, 0]), step);
}

/** How many of its numbers are points. */
const POINTS_OF: Record<string, number> = { m: 1, l: 1, c: 3, v: 2, y: 2, re: 1 };

/**
 * Takes a step already in the path's own space. Coordinates alternate x and y, so the index modulo
 * 2 picks the part of the step, and numbers past the points, the width and height of `re`, stay:
 * with [0, -12], `10 20 30 5 re` becomes `10 8 30 5 re`. Operators without points, such as `h`,
 * give no edit.
 */
function movedPath({ operator, operands, start, end }: ContentOp, step: Point): ContentEdit[] {
  const points = POINTS_OF[operator];
  if (!points) return [];
  const numbers = operands.map((operand, index) => operandNumber(operand) + (index < 2 * points ? step[index % 2] : 0));
  return [{ start, end, text: [...numbers.map(formatPdfNumber), operator].join(' ') }];
}

/** Moves the ends of a path that lie further down, in the text's frame, than `from`. Round corners go along whole. */
function stretch(
  page: TextPage,
  { first, last, ctm, points, isCurved }: Shape,
  from: number,
  step: Point,
): ContentEdit[] {
  const { ops, toFrame } = page;
  const inPath = stepIn(ctm, step);
  const { y1, y2 } = boxInFrame(page, points);
  // With a curve, the middle of the shape's box divides the points instead of `from`, so that a
  // corner's end and control points fall on the same side and its roundness survives.
  const limit = isCurved ? (y1 + y2) / 2 : from;
  // The height is compared in the text's frame, but the step is added in the path's space, where
  // the operands are written.
  const moved = ([x, y]: Point): Point =>
    transformPoint(toFrame, transformPoint(ctm, [x, y]))[1] < limit ? [x + inPath[0], y + inPath[1]] : [x, y];
  return ops.slice(first, last + 1).flatMap(({ operator, operands, start, end }) => {
    if (!POINTS_OF[operator]) return [];
    const numbers = operands.map(operandNumber);
    // A rectangle is stretched by moving two opposite corners and taking its size from them anew.
    // With all spaces alike, `from` 120 and a step of -30, `0 100 50 40 re` becomes `0 70 50 70
    // re`: the corner at 100 moves, the one at 140 stays.
    if (operator === 're') {
      const [x, y, width, height] = numbers;
      const [[x1, y1], [x2, y2]] = [moved([x, y]), moved([x + width, y + height])];
      return { start, end, text: [...[x1, y1, x2 - x1, y2 - y1].map(formatPdfNumber), operator].join(' ') };
    }
    const points = numbers.flatMap((x, index) => (index % 2 ? [] : moved([x, numbers[index + 1]])));
    return { start, end, text: [...points.map(formatPdfNumber), operator].join(' ') };
  });
}

/**
 * Shifts text by a `Td` before a piece's first run and takes it back behind its last. `Td` is
 * relative, so a piece whose `before` also moves inherits the shift and must not get it twice. If
 * B hangs on A and both move by -12, A gets the opening `0 -12 Td` and B, if something follows it,
 * the closing `0 12 Td`.
 */
function moveTexts({ ops }: TextPage, pieces: readonly TextPiece[], step: Point): ContentEdit[] {
  const moved = new Set(pieces);
  const takenAlong = new Set(pieces.flatMap(({ before }) => before ?? []));
  return pieces.flatMap(({ runs, before, isFollowed }, index) => {
    const [x, y] = stepIn(runs[0].matrix, step);
    const [start, end] = [ops[runs[0].index].start, ops[runs[runs.length - 1].index].end];
    const isAlong = before && moved.has(before);
    // The shift is undone only where text follows that isn't itself a moved piece hanging on this
    // one.
    const isLast = isFollowed && !takenAlong.has(pieces[index]);
    return [
      ...(isAlong ? [] : [{ start, end: start, text: `${exact(x)} ${exact(y)} Td ` }]),
      ...(isLast ? [{ start: end, end, text: ` ${exact(-x)} ${exact(-y)} Td` }] : []),
    ];
  });
}

/**
 * A shape gets new coordinates in its path. A picture has none of its own, so a `cm` goes before
 * it and the opposite one behind it, which leaves later content where it was.
 */
function moveDrawing({ ops }: TextPage, piece: Exclude<MovablePiece, TextPiece>, step: Point): ContentEdit[] {
  if ('shape' in piece) {
    const { first, last, ctm } = piece.shape;
    const inPath = stepIn(ctm, step);
    return ops.slice(first, last + 1).flatMap((op) => movedPath(op, inPath));
  }
  const { start, end } = ops[piece.picture];
  const [x, y] = stepIn(piece.ctm, step);
  return [
    { start, end: start, text: `${cmOperator(translationMatrix(x, y))} ` },
    { start: end, end, text: ` ${cmOperator(translationMatrix(-x, -y))}` },
  ];
}

/** False, and nothing changed, where it can't go so far. The paragraph has to be read anew afterwards. */
export function moveBelow(paragraph: OldParagraph, distance: number): boolean {
  const below = findBelow(paragraph, distance);
  if (!below) return false;
  const { page } = paragraph;
  const [a, b, c, d] = page.toPage;
  // Down is negative y in the text's frame; only the linear part of `toPage` turns that into a
  // step on the page.
  const step = transformPoint([a, b, c, d, 0, 0], [0, -distance]);
  // The middle of the box decides, so something that straddles an edge moves whole or not at all.
  const moves = (points: readonly Point[]) => {
    const { x1, x2, y1, y2 } = boxInFrame(page, points);
    const [x, y] = [(x1 + x2) / 2, (y1 + y2) / 2];
    return y < below.from && y > below.to && x > below.column.x1 && x < below.column.x2;
  };
  // Texts go to `moveTexts` together, since it has to know which pieces hang on one another;
  // drawings are independent.
  const texts = below.pieces.filter((piece) => 'runs' in piece);
  const drawings = below.pieces.flatMap((piece) => ('runs' in piece ? [] : moveDrawing(page, piece, step)));
  const stretched = below.stretched.flatMap((shape) => stretch(page, shape, below.from, step));
  // The edits all hold offsets into the same old content, so they have to be spliced in one go.
  const content = spliceContent(page.content, [...moveTexts(page, texts, step), ...drawings, ...stretched]);
  const placeOf = ([x, y]: Point): Point => (moves([[x, y]]) ? [x + step[0], y + step[1]] : [x, y]);
  writePageContent(page.page.doc, page.page, placeOwnTexts(content, placeOf));
  for (const annotation of dictsAt(page.page.node, 'Annots'))
    if (!hasName(annotation, 'Subtype', 'Popup') && moves(cornersOf(rectOf(annotation)))) {
      shiftAnnotation(annotation, ...step);
    }
  return true;
}
