/**
 * How the same text lies on two pages. Whoever puts a page on other paper, or counts from another corner, moves all of it, and
 * comments on the old page have to go along.
 */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { scaleAnnotation } from '../../../pages/format/scale-annotation.ts';
import type { Point } from '../../../pdf/geometry/matrix.ts';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { shiftAnnotation } from '../../builders/change-annotation.ts';

export interface PageShift {
  scale: number;
  /** Added after scaling, in points. */
  by: Point;
}

/** Where the pieces of text start that stand on the page only once. */
export function textStarts(items: readonly PageTextItem[]): ReadonlyMap<string, Point> {
  const starts = new Map<string, Point>();
  const several = new Set<string>();
  for (const { str, transform } of items) {
    const text = str.trim();
    if (starts.has(text)) several.add(text);
    starts.set(text, [transform[4], transform[5]]);
  }
  return new Map([...starts].filter(([text]) => text && !several.has(text)));
}

const average = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;

/** In points, across all pieces: fewer can't tell a larger page from a moved one. */
const LEAST_SPREAD = 30;
/** In points: as far as a place may be off. */
const EXACT = 1;

/** Undefined where the text didn't move as one. */
export function findShift(from: ReadonlyMap<string, Point>, to: ReadonlyMap<string, Point>): PageShift | undefined {
  const pairs = [...from].flatMap(([text, start]) => {
    const end = to.get(text);
    return end ? [[start, end] as const] : [];
  });
  if (pairs.length < 2) return undefined;
  const [fromX, fromY, toX, toY] = [
    average(pairs.map(([[x]]) => x)),
    average(pairs.map(([[, y]]) => y)),
    average(pairs.map(([, [x]]) => x)),
    average(pairs.map(([, [, y]]) => y)),
  ];
  let [spread, stretched] = [0, 0];
  for (const [[x, y], [u, v]] of pairs) {
    spread += (x - fromX) ** 2 + (y - fromY) ** 2;
    stretched += (x - fromX) * (u - toX) + (y - fromY) * (v - toY);
  }
  if (spread < LEAST_SPREAD ** 2) return undefined;
  const scale = stretched / spread;
  const by: Point = [toX - scale * fromX, toY - scale * fromY];
  const isExact = pairs.every(([[x, y], [u, v]]) => Math.hypot(x * scale + by[0] - u, y * scale + by[1] - v) < EXACT);
  return isExact && scale > 0 ? { scale, by } : undefined;
}

/** Programs round differently. */
export const isMoved = ({ scale, by }: PageShift) => Math.abs(scale - 1) > 0.002 || Math.hypot(...by) > EXACT;

export function shiftRect(rect: readonly number[], { scale, by }: PageShift): number[] {
  return rect.map((value, index) => value * scale + by[index % 2]);
}

/** Where a shifted rectangle was before. */
export function unshiftRect(rect: readonly number[], { scale, by }: PageShift): number[] {
  return rect.map((value, index) => (value - by[index % 2]) / scale);
}

export function takeAlong(doc: PDFDocument, annot: PDFDict, { scale, by }: PageShift): void {
  scaleAnnotation(doc, annot, { perUnit: scale, perPoint: scale });
  shiftAnnotation(annot, ...by);
}
