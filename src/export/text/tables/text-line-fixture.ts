import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';

export type LineText = [text: string, left: number];

/** A line of a page, with letters of one width, half as wide as high. */
export const lineOf = (y: number, ...texts: LineText[]): PageTextItem[] =>
  texts.map(([str, x]) => ({
    str,
    transform: [10, 0, 0, 10, x, y],
    width: str.length * 5,
    height: 10,
    fontName: 'f',
    letterStops: Array.from({ length: str.length + 1 }, (_, index) => index / str.length),
  }));
