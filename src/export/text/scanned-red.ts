/** Recognised text has no colour of its own: a number is as red as the print that it lies over. */

import type { PDFPageProxy } from 'pdfjs-dist';
import { withPageCanvas } from '../../pdf/raster/page-canvas.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { letterStops } from '../../pdf/text/text-item-quad.ts';
import { itemSize } from '../layout/seen-page.ts';
import { isRedPrint, middleOf } from './red-ink.ts';
import { NUMBER, pointAlong, type Stretch } from './red-numbers.ts';

/** Pixels from line to line: enough to tell the colour of thin strokes. */
const LINE = 20;
const MOST_PIXELS = 8_000_000;
/** Of the text's size: what digits take below and above their baseline, with lines that were recognised a little off. */
const [BELOW, ABOVE] = [0.1, 0.8];

/** Where hidden numbers lie over red print. The items must be measured; `climb` is what straightens their rows afterwards. */
export async function redPrint(
  page: PDFPageProxy,
  items: readonly PageTextItem[],
  climb: number,
): Promise<readonly Stretch[]> {
  const numbers = items.flatMap((item) => {
    if (!item.wordReach) return [];
    const stops = letterStops(item);
    return Array.from(item.str.matchAll(NUMBER), ({ 0: number, index }) => ({
      item,
      from: pointAlong(item, stops[index]),
      to: pointAlong(item, stops[index + number.length]),
      rise: item.letterRises?.[index] ?? 0,
      size: itemSize(item),
    }));
  });
  if (numbers.length === 0) return [];
  const scale = LINE / middleOf(numbers.map(({ size }) => size));
  const options = { scale, maxPixels: MOST_PIXELS, annotations: false, withoutText: true };
  return withPageCanvas(page, options, ({ canvas, context, viewport }) => {
    const picture = context.getImageData(0, 0, canvas.width, canvas.height);
    const red = numbers.filter(({ item, from, to, rise, size }) => {
      const [a, b] = item.transform;
      const [right, up] = [a, b].map((part) => part / (Math.hypot(a, b) || 1));
      const corners = [from, to].flatMap(([x, y]) =>
        [rise - BELOW * size, rise + ABOVE * size].map((high) => [x - high * up, y + high * right]),
      );
      const across = corners.map(([x]) => x * viewport.scale);
      const down = corners.map(([, y]) => viewport.height - y * viewport.scale);
      return isRedPrint(picture, [Math.min(...across), Math.min(...down), Math.max(...across), Math.max(...down)]);
    });
    return red.map(({ item, from, to }): Stretch => {
      const lower = climb * item.transform[4];
      return [
        [from[0], from[1] - lower],
        [to[0], to[1] - lower],
      ];
    });
  });
}
