/** Finds what is struck out on a page. Its words stay the same, and yet they no longer count. */

import type { PDFPageProxy } from 'pdfjs-dist';
import { readPaintedBoxes } from '../../export/layout/painted-boxes.ts';
import { seenMatrix } from '../../export/layout/seen-page.ts';
import { type StruckWord, struckLines } from '../../export/text/struck-words.ts';
import { type Matrix, multiplyMatrix, transformPoint } from '../../pdf/geometry/matrix.ts';
import { type Box, boundingBox } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { isSeen } from '../../pdf/text/typed-text.ts';

interface Comment {
  subtype?: string;
  annotationFlags?: number;
  /** Eight numbers for each line of text. */
  quadPoints?: ArrayLike<number> | null;
}

/** Through the middle of the text that they mark. */
async function strikeOutComments(page: PDFPageProxy, matrix: Matrix): Promise<Box[]> {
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

interface Piece {
  text: string;
  isStruck: boolean;
}

/** The item's text, apart where lines run through words of it. */
function partItem({ str }: PageTextItem, struck: readonly StruckWord[]): Piece[] {
  const pieces: Piece[] = [];
  let end = 0;
  for (const word of struck.toSorted((a, b) => a.start - b.start)) {
    // Two lines may run through the same word.
    if (word.start < end) continue;
    pieces.push({ text: str.slice(end, word.start), isStruck: false });
    pieces.push({ text: str.slice(word.start, word.end), isStruck: true });
    end = word.end;
  }
  return [...pieces, { text: str.slice(end), isStruck: false }].filter(({ text }) => text.trim());
}

/** Tells the pieces of any of the items. */
export async function findStruckText(
  page: PDFPageProxy,
  items: readonly PageTextItem[],
): Promise<(item: PageTextItem) => Piece[]> {
  if (items.length === 0) return (item) => partItem(item, []);
  const matrix = seenMatrix(page.getViewport({ scale: 1 }));
  const { strokes } = await readPaintedBoxes(page, matrix);
  const placed = items.map((item) => ({
    ...item,
    transform: [...multiplyMatrix(item.transform as unknown as Matrix, matrix)],
  }));
  const words = struckLines(placed, [...strokes, ...(await strikeOutComments(page, matrix))]).flat();
  const struck = new Map<PageTextItem, StruckWord[]>();
  for (const word of words) {
    const item = items[placed.indexOf(word.item)];
    struck.set(item, [...(struck.get(item) ?? []), word]);
  }
  return (item) => partItem(item, struck.get(item) ?? []);
}
