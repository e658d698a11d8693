/** The colour of the paper behind a text, read from the drawn page, so that an editor can cover the old text with it. */

import type { PageView } from '../../viewer/registry.ts';

const PAPER = '#ffffff';

/** The part of the page is looked at through a picture of this size. */
const SAMPLE_WIDTH = 80;
const SAMPLE_HEIGHT = 40;

let sample: CanvasRenderingContext2D | null = null;

/** The box is in pixels of the page element. Letters cover less of it than the paper does. */
export function paperColorAt(
  { div }: Pick<PageView, 'div'>,
  { left, top, width, height }: { left: number; top: number; width: number; height: number },
): string {
  const canvas = div.querySelector('canvas');
  if (!canvas?.clientWidth || width <= 0 || height <= 0) return PAPER;
  sample ??= Object.assign(document.createElement('canvas'), {
    width: SAMPLE_WIDTH,
    height: SAMPLE_HEIGHT,
  }).getContext('2d', { willReadFrequently: true });
  if (!sample) return PAPER;
  const ratio = canvas.width / canvas.clientWidth;
  const source = [left, top, width, height].map((length) => length * ratio) as [number, number, number, number];
  sample.imageSmoothingEnabled = false;
  sample.fillStyle = PAPER;
  sample.fillRect(0, 0, SAMPLE_WIDTH, SAMPLE_HEIGHT);
  sample.drawImage(canvas, ...source, 0, 0, SAMPLE_WIDTH, SAMPLE_HEIGHT);
  const pixels = sample.getImageData(0, 0, SAMPLE_WIDTH, SAMPLE_HEIGHT).data;
  const counts = new Map<number, number>();
  for (let at = 0; at < pixels.length; at += 4) {
    const color = (pixels[at] << 16) | (pixels[at + 1] << 8) | pixels[at + 2];
    counts.set(color, (counts.get(color) ?? 0) + 1);
  }
  const [[color]] = [...counts].sort(([, a], [, b]) => b - a);
  return `#${color.toString(16).padStart(6, '0')}`;
}
