/**
 * The box of a word leaves room for every letter of its font. Of large words that room lies over the lines above and
 * below, which are to stay readable: there a mark reaches only as far as the word's own letters can.
 */

import type { Quad } from '../../pdf/geometry/quad.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { letterStops } from '../../pdf/text/text-item-quad.ts';

/** All from the baseline, as shares of the text size. */
const BOX = { top: 0.92, bottom: -0.24 };
const TOP_WITHOUT_ACCENTS = 0.8;
const BOTTOM_WITHOUT_TAILS = -0.04;

const DOTS = /(?<=\p{Ll})\u0308/gu;
const ACCENTS = /\p{M}/u;
/** Some letters have a tail only in italics. */
const WITHOUT_TAILS = /^[A-IK-PR-Za-eh-ik-or-xz0-9\s.\p{M}-]*$/u;

/** A text item as seen from the start of a mark's baseline. `from` is along that line, `up` above it. */
interface Line {
  from: number;
  up: number;
  size: number;
  item: PageTextItem;
}

const isOwn = ({ up, size }: Line, own: number) => Math.abs(up) < 0.2 * own && size > 0.6 * own;

function textBetween({ item, from }: Line, length: number): string {
  if (item.dir === 'rtl') return item.str;
  const stops = letterStops(item);
  const middle = (index: number) => from + (item.width * (stops[index] + stops[index + 1])) / 2;
  return item.str
    .split('')
    .filter((_, index) => middle(index) > 0 && middle(index) < length)
    .join('');
}

function sparing(quad: Quad, items: readonly PageTextItem[]): Quad {
  const [aboveX, aboveY, aboveEndX, aboveEndY, x, y, endX, endY] = quad;
  const [length, height] = [Math.hypot(endX - x, endY - y), Math.hypot(aboveX - x, aboveY - y)];
  if (!length || !height) return quad;
  const own = height / (BOX.top - BOX.bottom);
  const [ux, uy] = [(endX - x) / length, (endY - y) / length];
  const [nx, ny] = [(aboveX - x) / height, (aboveY - y) / height];
  const lines = items.flatMap((item): Line[] => {
    const [a, b, c, d, itemX, itemY] = item.transform;
    if (!item.str.trim() || a * ux + b * uy < 0.99 * Math.hypot(a, b)) return [];
    const from = (itemX - x) * ux + (itemY - y) * uy;
    const up = (itemX - x) * nx + (itemY - y) * ny + BOX.bottom * own;
    return from < length && from + item.width > 0 ? [{ from, up, size: Math.hypot(c, d), item }] : [];
  });
  // The box around letters that climb is higher than they are.
  if (lines.some(({ item, up }) => item.letterRises && Math.abs(up) < own)) return quad;
  const text = lines
    .filter((line) => isOwn(line, own))
    .map((line) => textBetween(line, length))
    .join('')
    .normalize('NFD')
    .replace(DOTS, '');
  if (!text) return quad;
  const others = lines.filter((line) => !isOwn(line, own));
  const lowerEdges = others.filter(({ up }) => up > own / 2).map(({ up, size }) => up + BOX.bottom * size);
  const upperEdges = others.filter(({ up }) => up < 0).map(({ up, size }) => up + TOP_WITHOUT_ACCENTS * size);
  const highest = ACCENTS.test(text) ? BOX.top : TOP_WITHOUT_ACCENTS;
  const lowest = WITHOUT_TAILS.test(text) ? BOTTOM_WITHOUT_TAILS : BOX.bottom;
  const top = Math.max(highest * own, Math.min(BOX.top * own, ...lowerEdges)) - BOX.top * own;
  const bottom = Math.min(lowest * own, Math.max(BOX.bottom * own, ...upperEdges)) - BOX.bottom * own;
  return [
    ...[aboveX + top * nx, aboveY + top * ny, aboveEndX + top * nx, aboveEndY + top * ny],
    ...[x + bottom * nx, y + bottom * ny, endX + bottom * nx, endY + bottom * ny],
  ] as Quad;
}

/** `items` are those of the page. Recognition only guesses where the letters of a scan are, so its marks stay whole. */
export function sparingNeighbours(quads: readonly Quad[], items: readonly PageTextItem[]): Quad[] {
  return items.some(({ wordReach }) => wordReach) ? [...quads] : quads.map((quad) => sparing(quad, items));
}
