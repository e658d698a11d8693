/**
 * Lines of print on a scanned page that no recognised text covers, whoever recognised it. A search can't find what they
 * say.
 */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import type { Rect } from '../pdf/geometry/rect.ts';
import { READABLE_SLANT, straighten } from '../pdf/raster/straighten.ts';
import { type PageTextItem, readTextContent } from '../pdf/text/page-text-items.ts';
import { invertDarkAreas } from './picture/dark-areas.ts';
import { findLetters } from './picture/pale-ink.ts';
import { toReadableGray } from './picture/picture-file.ts';
import { drawSheet } from './picture/sheet-picture.ts';
import { unreadPrint } from './words/unread-print.ts';
import type { PixelBox } from './words/words.ts';

/** Enough to tell letters from specks. */
const DOTS_PER_INCH = 200;
const MOST_PIXELS = 8_000_000;
/** Of the text's size: what letters take below and above their baseline. */
const [BELOW, ABOVE] = [0.25, 0.9];

export async function findUnreadLines(
  proxy: PDFDocumentProxy,
  pageNumber: number,
  signal?: AbortSignal,
): Promise<Rect[]> {
  const page = await proxy.getPage(pageNumber);
  const options = { dotsPerInch: DOTS_PER_INCH, maxPixels: MOST_PIXELS, signal };
  const { pixels, viewport, enlarged } = await drawSheet(page, options);
  const straight = straighten(pixels, READABLE_SLANT);
  const boxOf = ({ transform, width }: PageTextItem): PixelBox => {
    const [a, b, c, d, x, y] = transform;
    const length = Math.hypot(a, b) || 1;
    const corners = [0, width].flatMap((along) =>
      [-BELOW, ABOVE].map((up) => {
        const place = [x + (along * a) / length + up * c, y + (along * b) / length + up * d] as const;
        return straight.toStraight(...(viewport.convertToViewportPoint(...place) as [number, number]));
      }),
    );
    const [across, down] = [corners.map((corner) => corner[0]), corners.map((corner) => corner[1])];
    return { x0: Math.min(...across), x1: Math.max(...across), y0: Math.min(...down), y1: Math.max(...down) };
  };
  const { items } = await readTextContent(page);
  const { letters } = findLetters(invertDarkAreas(toReadableGray(straight.pixels)), viewport.scale / enlarged);
  const boxes = items.filter(({ str }) => str.trim()).map(boxOf);
  return unreadPrint(letters, boxes).map(({ x0, y0, x1, y1 }): Rect => {
    const corners = [straight.toSlanted(x0, y0), straight.toSlanted(x1, y1)].map(
      (corner) => viewport.convertToPdfPoint(...corner) as [number, number],
    );
    const [[ax, ay], [bx, by]] = corners;
    return [Math.min(ax, bx), Math.min(ay, by), Math.max(ax, bx), Math.max(ay, by)];
  });
}
