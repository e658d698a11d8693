/**
 * The box of a word leaves room for the letters of a usual font. Of large words that room lies over the lines above and
 * below, which are to stay readable: there a mark reaches only as far as the word's own letters can. Letters of other
 * fonts reach out of the box, and the mark goes with them.
 */

import type { Point } from '../../pdf/geometry/matrix.ts';
import type { Quad } from '../../pdf/geometry/quad.ts';
import { boundingRect } from '../../pdf/geometry/rect.ts';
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

/** The positions of the item's characters that the mark lies on. */
function lettersBetween({ item, from }: Line, length: number): number[] {
  const positions = item.str.split('').map((_, index) => index);
  if (item.dir === 'rtl') return positions;
  const stops = letterStops(item);
  const middle = (index: number) => from + (item.width * (stops[index] + stops[index + 1])) / 2;
  return positions.filter((index) => middle(index) > 0 && middle(index) < length);
}

function fitting(quad: Quad, items: readonly PageTextItem[]): Quad {
  const [aboveX, aboveY, , , x, y, endX, endY] = quad;
  const [length, height] = [Math.hypot(endX - x, endY - y), Math.hypot(aboveX - x, aboveY - y)];
  if (!length || !height) return quad;
  const own = height / (BOX.top - BOX.bottom);
  const [ux, uy] = [(endX - x) / length, (endY - y) / length];
  const [nx, ny] = [(aboveX - x) / height, (aboveY - y) / height];
  /** Along the mark's lower edge, and above it. */
  const seenFromMark = ([px, py]: Point): Point => [(px - x) * ux + (py - y) * uy, (px - x) * nx + (py - y) * ny];
  const lines = items.flatMap((item): Line[] => {
    const [a, b, c, d, itemX, itemY] = item.transform;
    if (!item.str.trim() || a * ux + b * uy < 0.99 * Math.hypot(a, b)) return [];
    const [from, above] = seenFromMark([itemX, itemY]);
    const up = above + BOX.bottom * own;
    return from < length && from + item.width > 0 ? [{ from, up, size: Math.hypot(c, d), item }] : [];
  });
  // The box around letters that climb is higher than they are.
  if (lines.some(({ item, up }) => item.letterRises && Math.abs(up) < own)) return quad;
  const letters = lines
    .filter((line) => isOwn(line, own))
    .flatMap((line) => lettersBetween(line, length).map((index) => ({ item: line.item, index })));
  const text = letters
    .map(({ item, index }) => item.str[index])
    .join('')
    .normalize('NFD')
    .replace(DOTS, '');
  if (!text) return quad;
  const others = lines.filter((line) => !isOwn(line, own));
  const lowerEdges = others.filter(({ up }) => up > own / 2).map(({ up, size }) => up + BOX.bottom * size);
  const upperEdges = others.filter(({ up }) => up < 0).map(({ up, size }) => up + TOP_WITHOUT_ACCENTS * size);
  const highest = ACCENTS.test(text) ? BOX.top : TOP_WITHOUT_ACCENTS;
  const lowest = WITHOUT_TAILS.test(text) ? BOTTOM_WITHOUT_TAILS : BOX.bottom;
  const top = Math.max(highest * own, Math.min(BOX.top * own, ...lowerEdges));
  const bottom = Math.min(lowest * own, Math.max(BOX.bottom * own, ...upperEdges));
  const ink = letters.flatMap(({ item, index }) => item.letterInk?.[index] ?? []).map(seenFromMark);
  const [left, low, right, high] = boundingRect([
    [0, bottom - BOX.bottom * own],
    [length, top - BOX.bottom * own],
    ...ink,
  ]);
  const corner = (along: number, up: number) => [x + along * ux + up * nx, y + along * uy + up * ny];
  return [corner(left, high), corner(right, high), corner(left, low), corner(right, low)].flat() as Quad;
}

/** `items` are those of the page. Recognition only guesses where the letters of a scan are, so its marks stay whole. */
export function fittingLetters(quads: readonly Quad[], items: readonly PageTextItem[]): Quad[] {
  return items.some(({ wordReach }) => wordReach) ? [...quads] : quads.map((quad) => fitting(quad, items));
}
