/** Finds what is struck out on a page. Its words stay the same, and yet they no longer count. */

import type { PDFPageProxy } from 'pdfjs-dist';
import { seenMatrix } from '../../export/layout/seen-page.ts';
import { strikeOutComments } from '../../export/text/strike-out-comments.ts';
import { type StruckWord, struckLines } from '../../export/text/struck-words.ts';
import { readPaintedBoxes } from '../../pdf/content/painted-boxes.ts';
import { type Matrix, multiplyMatrix } from '../../pdf/geometry/matrix.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';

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
