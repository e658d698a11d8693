/**
 * Lines of print on a scanned page that no recognised text covers, whoever recognised it, the stamps, which also hide
 * what they cover, and codes. A search can't find what they say.
 */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import type { Rect } from '../pdf/geometry/rect.ts';
import { READABLE_SLANT, straighten } from '../pdf/raster/straighten.ts';
import { type PageTextItem, readTextContent } from '../pdf/text/page-text-items.ts';
import { findCodes } from './picture/code-areas.ts';
import { colouredInk } from './picture/coloured-ink.ts';
import { invertDarkAreas } from './picture/dark-areas.ts';
import { findLetters } from './picture/pale-ink.ts';
import { toReadableGray } from './picture/picture-file.ts';
import { drawSheet } from './picture/sheet-picture.ts';
import { slantedPrint } from './words/slanted-print.ts';
import { unreadPrint } from './words/unread-print.ts';
import type { PixelBox } from './words/words.ts';

/** Enough to tell letters from specks. */
const DOTS_PER_INCH = 200;
const MOST_PIXELS = 8_000_000;
/** Of the text's size: what letters take below and above their baseline. */
const [BELOW, ABOVE] = [0.25, 0.9];

/** For the most part. */
function isWithin(box: PixelBox, other: PixelBox): boolean {
  const across = Math.min(box.x1, other.x1) - Math.max(box.x0, other.x0);
  const down = Math.min(box.y1, other.y1) - Math.max(box.y0, other.y0);
  return across > 0 && down > 0 && across * down > ((box.x1 - box.x0) * (box.y1 - box.y0)) / 2;
}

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
  const scale = viewport.scale / enlarged;
  const gray = toReadableGray(straight.pixels);
  const { letters } = findLetters(invertDarkAreas(gray), scale);
  const boxes = items.filter(({ str }) => str.trim()).map(boxOf);
  // Where a stamp crosses the text, only its colour tells them apart.
  const coloured = colouredInk(straight.pixels);
  const stamps = [letters, coloured ? findLetters(coloured, scale).letters : []].flatMap(slantedPrint);
  const unread = [...stamps, ...findCodes(gray, scale), ...unreadPrint(letters, boxes)];
  const isFirst = (box: PixelBox, index: number) => !unread.slice(0, index).some((other) => isWithin(box, other));
  return unread.filter(isFirst).map(({ x0, y0, x1, y1 }): Rect => {
    const corners = [straight.toSlanted(x0, y0), straight.toSlanted(x1, y1)].map(
      (corner) => viewport.convertToPdfPoint(...corner) as [number, number],
    );
    const [[ax, ay], [bx, by]] = corners;
    return [Math.min(ax, bx), Math.min(ay, by), Math.max(ax, bx), Math.max(ay, by)];
  });
}
