/** The colour of the paper behind a text, read from the drawn page, so that an editor can cover the old text with it. */

import type { PageView } from '../viewer/registry.ts';

const PAPER = '#ffffff';

/** How many points of the page are looked at. */
const SAMPLES = 3000;

/** The box is in pixels of the page element. Letters cover less of it than the paper does. */
export function paperColorAt(
  { div }: Pick<PageView, 'div'>,
  box: { left: number; top: number; width: number; height: number },
): string {
  const canvas = div.querySelector('canvas');
  if (!canvas?.clientWidth) return PAPER;
  const ratio = canvas.width / canvas.clientWidth;
  const left = Math.max(0, Math.floor(box.left * ratio));
  const top = Math.max(0, Math.floor(box.top * ratio));
  const width = Math.min(canvas.width - left, Math.ceil(box.width * ratio));
  const height = Math.min(canvas.height - top, Math.ceil(box.height * ratio));
  if (width <= 0 || height <= 0) return PAPER;
  const pixels = canvas.getContext('2d')?.getImageData(left, top, width, height).data;
  if (!pixels) return PAPER;
  const step = Math.max(1, Math.floor(pixels.length / 4 / SAMPLES));
  const counts = new Map<number, number>();
  for (let at = 0; at < pixels.length; at += 4 * step) {
    const color = (pixels[at] << 16) | (pixels[at + 1] << 8) | pixels[at + 2];
    counts.set(color, (counts.get(color) ?? 0) + 1);
  }
  const [[color] = [0xffffff]] = [...counts].sort(([, a], [, b]) => b - a);
  return `#${color.toString(16).padStart(6, '0')}`;
}
