/** Drawn bullets as text, so that they move with the items of their list. Icons stay in the picture of the page. */

import type { Box } from '../../../pdf/geometry/rect.ts';
import { findDrawnBullets } from '../../../pdf/text/drawn-bullets.ts';
import type { Raster } from '../ink-sample.ts';
import type { SampledItem } from '../inked-items.ts';
import { itemSize } from '../seen-page.ts';

/** In pixels. */
interface PixelBox {
  left: number;
  top: number;
  right: number;
  bottom: number;
  /** Of the shape, which begins and ends inside of pixels. */
  area: number;
}

/** Differences are those of red, green and blue together. */
const BLANK = 72;
const SAME_COLOR = 120;

/** Which sign a shape is by how much of its box is inked: a disc, a square or a ring, in the colour of its text. */
function signOf(
  { left, top, right, bottom, area }: PixelBox,
  { data, width }: Raster,
  { ground, color }: { ground: Uint8ClampedArray; color: readonly number[] },
): string | undefined {
  const distance = (x: number, y: number, from: ArrayLike<number>) => {
    const at = 4 * (Math.round(y) * width + Math.round(x));
    return [0, 1, 2].reduce((sum, part) => sum + Math.abs(data[at + part] - from[part]), 0);
  };
  const isInked = (x: number, y: number) => distance(x, y, ground) > BLANK;
  let [sum, strongest, nearest] = [0, BLANK, Number.POSITIVE_INFINITY];
  for (let y = top; y < bottom; y++) {
    for (let x = left; x < right; x++) {
      const ink = distance(x, y, ground);
      sum += ink;
      strongest = Math.max(strongest, ink);
      if (ink > BLANK) nearest = Math.min(nearest, distance(x, y, color));
    }
  }
  const share = sum / strongest / area;
  const [x, y] = [(left + right - 1) / 2, (top + bottom - 1) / 2];
  const hasEdges = isInked(left + 1, y) && isInked(right - 2, y) && isInked(x, top + 1) && isInked(x, bottom - 2);
  if (!hasEdges || nearest > SAME_COLOR) return undefined;
  if (!isInked(x, y)) return share < 0.7 ? '◦' : undefined;
  return share > 0.9 ? '▪' : share > 0.65 ? '•' : undefined;
}

/** In text sizes. */
const SIGN_WIDTH = 0.35;
/** Larger shapes are boxes to tick, whose look says whether they are. */
const LARGEST_SIGN = 0.5;

/** Takes the bullets out of `bare`, the page without its text, and puts them before their texts. */
export function takeBullets(
  items: readonly SampledItem[],
  shapes: readonly Box[],
  { bare, height, pixelsPerPoint }: { bare: Raster; height: number; pixelsPerPoint: number },
): SampledItem[] {
  const bullets = findDrawnBullets(items, shapes);
  return items.flatMap((item) => {
    const shape = bullets.get(item);
    if (!shape || shape.y2 - shape.y1 > LARGEST_SIGN * itemSize(item)) return item;
    const box = {
      left: Math.floor(shape.x1 * pixelsPerPoint),
      right: Math.ceil(shape.x2 * pixelsPerPoint),
      top: Math.floor((height - shape.y2) * pixelsPerPoint),
      bottom: Math.ceil((height - shape.y1) * pixelsPerPoint),
      area: (shape.x2 - shape.x1) * (shape.y2 - shape.y1) * pixelsPerPoint ** 2,
    };
    if (box.left < 3 || box.top < 1 || box.right >= bare.width - 1 || box.bottom >= bare.height - 1) return item;
    const beside = 4 * (Math.round((box.top + box.bottom) / 2) * bare.width + box.left - 3);
    const ground = bare.data.slice(beside, beside + 4);
    const str = item.ink.color && signOf(box, bare, { ground, color: item.ink.color });
    if (!str) return item;
    for (let y = box.top - 1; y <= box.bottom; y++) {
      for (let x = box.left - 1; x <= box.right; x++) bare.data.set(ground, 4 * (y * bare.width + x));
    }
    const width = SIGN_WIDTH * itemSize(item);
    const transform = item.transform.with(4, (shape.x1 + shape.x2 - width) / 2);
    return [{ ...item, str, transform, width, letterStops: undefined }, item];
  });
}
