/** The lines that comments draw through text. A reader strikes out what is to go. */

import type { PDFPageProxy } from 'pdfjs-dist';
import { type Matrix, transformPoint } from '../../pdf/geometry/matrix.ts';
import { type Box, boundingBox } from '../../pdf/geometry/rect.ts';
import { isSeen } from '../../pdf/text/typed-text.ts';

interface Comment {
  subtype?: string;
  annotationFlags?: number;
  /** Eight numbers for each line of text. */
  quadPoints?: ArrayLike<number> | null;
}

/** Through the middle of the text that they mark. */
export async function strikeOutComments(page: PDFPageProxy, matrix: Matrix): Promise<Box[]> {
  const comments = (await page.getAnnotations()) as Comment[];
  return comments.flatMap((comment) => {
    if (comment.subtype !== 'StrikeOut' || !isSeen(comment)) return [];
    const numbers = Array.from(comment.quadPoints ?? []);
    return Array.from({ length: Math.floor(numbers.length / 8) }, (_, quad): Box => {
      const corner = (at: number) => transformPoint(matrix, [numbers[8 * quad + at], numbers[8 * quad + at + 1]]);
      const { x1, y1, x2, y2 } = boundingBox([corner(0), corner(2), corner(4), corner(6)]);
      return { x1, y1: (y1 + y2) / 2, x2, y2: (y1 + y2) / 2 };
    });
  });
}
