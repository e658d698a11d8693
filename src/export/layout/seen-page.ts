/** A page as the person sees it: turned and cropped, with the origin at its lower left corner and y upwards. */

import type { PageViewport, PDFPageProxy } from 'pdfjs-dist';
import { type Matrix, multiplyMatrix, type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
import { type Box, boundingBox } from '../../pdf/geometry/rect.ts';
import { entryLines, withLevelEntries } from '../../pdf/text/entry-labels.ts';
import { fillGaps } from '../../pdf/text/filled-gaps.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { type Barriers, rulingsOf } from '../../pdf/text/tables/rulings.ts';
import { letterStops } from '../../pdf/text/text-item-quad.ts';
import { withTypedTicks } from '../../pdf/text/tick-signs.ts';
import { withFontSigns } from '../font-signs.ts';
import { isReadable, partUnknownLetters, plainLetters } from '../plain-letters.ts';
import { readWholeWords } from '../whole-words.ts';
import type { EngineFont } from './fonts/export-fonts.ts';

export interface SeenItem extends PageTextItem {
  /** Made bold by an outline. */
  heavy?: boolean;
  /** A line runs through it. */
  struck?: boolean;
}

export interface SeenPage {
  width: number;
  height: number;
  /** From the page's own coordinates. */
  matrix: Matrix;
  /** Only those with something to read. */
  items: SeenItem[];
  /** Those that no other font can show. */
  icons: PageTextItem[];
}

/** Some programs make text bold or give it a shadow by drawing it again a hair to the side. */
function withoutOverprints(items: readonly SeenItem[]): SeenItem[] {
  const latest = new Map<string, number[]>();
  return items.filter(({ str, transform }) => {
    const [, , c, d, x, y] = transform;
    const before = latest.get(str);
    latest.set(str, transform);
    return !before || Math.hypot(x - before[4], y - before[5]) > 0.1 * Math.hypot(c, d);
  });
}

function withPlainLetters(item: PageTextItem): PageTextItem {
  const str = plainLetters(item.str);
  return { ...item, str, letterStops: str === item.str ? item.letterStops : undefined };
}

/** Letters that no other font can show become items of their own, and so do those between them. */
function partItem(item: PageTextItem): PageTextItem[] {
  const parts = partUnknownLetters(item.str);
  if (parts.length < 2) return [item];
  const [a, b, c, d, x, y] = item.transform;
  const stops = letterStops(item);
  const scale = Math.hypot(a, b) || 1;
  return parts.map(([start, end]) => {
    const [from, to] = [stops[start] * item.width, stops[end] * item.width];
    const transform = [a, b, c, d, x + (a / scale) * from, y + (b / scale) * from];
    return { ...item, str: item.str.slice(start, end), transform, width: to - from, letterStops: undefined };
  });
}

/** Where one text holds several gaps, an entry beside it would come behind the last of them. */
function withEntries(written: readonly PageTextItem[], writtenCount: number): PageTextItem[] {
  const { items, ownCount } = withTypedTicks(written, writtenCount);
  const lines = entryLines(items.slice(ownCount));
  const { own, rest } = fillGaps(items.slice(0, ownCount), lines);
  return rest.length === lines.length
    ? withLevelEntries(items, ownCount)
    : withLevelEntries([...own, ...rest.flat()], own.length);
}

/** From the page's own coordinates. */
export const seenMatrix = ({ transform, height }: PageViewport) =>
  multiplyMatrix(transform as unknown as Matrix, [1, 0, 0, -1, 0, height]);

const NO_FONTS: ReadonlyMap<string, EngineFont> = new Map();

/**
 * `zoom` scales the page with everything on it; `exactly` gives the items the places of their letters; `isHeavy` tells
 * the texts that an outline makes bold; the signs of known `fonts` become text; what follows the page's own items, of which
 * there are `ownCount`, was entered into a form.
 */
export async function readSeenPage(
  page: PDFPageProxy,
  {
    zoom = 1,
    exactly = false,
    isHeavy = (_: string): boolean => false,
    fonts = NO_FONTS,
    ownCount = Number.POSITIVE_INFINITY,
  } = {},
): Promise<SeenPage> {
  const viewport = page.getViewport({ scale: zoom });
  const { width, height } = viewport;
  const matrix = seenMatrix(viewport);
  const scale = Math.hypot(matrix[0], matrix[1]);
  const written = (await readWholeWords(page, exactly))
    .map((item) => withFontSigns(item, fonts.get(item.fontName)))
    .map((item) => ({
      ...item,
      transform: [...multiplyMatrix(item.transform as unknown as Matrix, matrix)],
      width: item.width * scale,
      height: item.height * scale,
    }));
  const items = (ownCount < written.length ? withEntries(written, ownCount) : written)
    .flatMap(partItem)
    .filter(({ str, transform }) => str.trim() && transform.every(Number.isFinite));
  const texts = items
    .filter(({ str }) => isReadable(str))
    .map((item): SeenItem => ({ ...withPlainLetters(item), heavy: isHeavy(item.str) }));
  return { width, height, matrix, items: withoutOverprints(texts), icons: items.filter(({ str }) => !isReadable(str)) };
}

export function seenRulings({ horizontal, vertical, charts = [] }: Barriers, { matrix }: SeenPage): Barriers {
  const segment = (from: Point, to: Point) => {
    const [[x1, y1], [x2, y2]] = [transformPoint(matrix, from), transformPoint(matrix, to)];
    return { x1, y1, x2, y2 };
  };
  const segments = [
    ...horizontal.map(({ at, from, to }) => segment([from, at], [to, at])),
    ...vertical.map(({ at, from, to }) => segment([at, from], [at, to])),
  ];
  const seenBox = ({ x1, y1, x2, y2 }: Box) =>
    boundingBox([transformPoint(matrix, [x1, y1]), transformPoint(matrix, [x2, y2])]);
  return { ...rulingsOf({ boxes: [], segments }), charts: charts.map((shapes) => shapes.map(seenBox)) };
}

export function itemSize({ transform, height }: PageTextItem): number {
  return Math.hypot(transform[2], transform[3]) || height || 10;
}
