/** Moves the rows below a text down, to make room for its new lines. */

import { numbersOf, setEntries } from '../../../annotations/appearances/annotation-entries.ts';
import type { ContentOp } from '../../../pdf/content/content-ops.ts';
import { formatPdfNumber } from '../../../pdf/content/content-write.ts';
import { operandNumber } from '../../../pdf/content/operands.ts';
import type { ContentEdit } from '../../../pdf/content/page-content.ts';
import type { Shape } from '../../../pdf/content/page-scene.ts';
import { invertMatrix, type Point } from '../../../pdf/geometry/matrix.ts';
import type { RowsBelow } from '../reading/rows-below.ts';
import type { TextPage } from '../reading/text-page.ts';

/** On the page. */
export function stepOfRows({ toPage: [, , c, d] }: TextPage, { by }: RowsBelow): Point {
  // This is [0, -by] through the linear part of `toPage`, where a and b drop out. With c = 0 and d
  // = 1, a `by` of 14 gives [0, -14]; with c = 1 and d = 0 it gives [-14, 0].
  return [-by * c, -by * d];
}

/** Changes the marks and links at once, and gives the edits that move what is drawn. */
export function moveDrawings(page: TextPage, rows: RowsBelow): ContentEdit[] {
  const step = stepOfRows(page, rows);
  const moved = (numbers: readonly number[]) => numbers.map((value, index) => value + step[index % 2]);
  for (const annotation of rows.annotations) {
    const QuadPoints = numbersOf(annotation, 'QuadPoints');
    const Rect = moved(numbersOf(annotation, 'Rect'));
    // `QuadPoints` is written only where there were some, so an annotation described by its `Rect`
    // alone stays that way.
    setEntries(annotation, QuadPoints.length > 0 ? { Rect, QuadPoints: moved(QuadPoints) } : { Rect });
  }
  return rows.shapes.map((shape) => moveShape(page.ops, shape, step));
}

/**
 * Replaces the whole path, first to last operation, by one edit, so operators without operands are
 * written out again too. The page step goes through the inverse of `ctm` without its translation,
 * as it is a difference.
 */
function moveShape(ops: readonly ContentOp[], { first, last, ctm }: Shape, [x, y]: Point): ContentEdit {
  const [a, b, c, d] = invertMatrix(ctm);
  const step = [a * x + c * y, b * x + d * y];
  const path = ops.slice(first, last + 1).flatMap(({ operator, operands }) => [
    ...operands.map((operand, index) => {
      // The third and fourth operands of `re` are width and height: with [0, -14], `10 50 80 1 re`
      // becomes `10 36 80 1 re`.
      const isLength = operator === 're' && index > 1;
      return formatPdfNumber(operandNumber(operand) + (isLength ? 0 : step[index % 2]));
    }),
    operator,
  ]);
  return { start: ops[first].start, end: ops[last].end, text: path.join(' ') };
}
