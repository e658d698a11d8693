/** The ink of one word, for a closer look at what the engine made of it. */

import type { Ink } from '../../forms/detection/scans/scan-ink.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { PixelBox } from '../words/words.ts';

/** Of the grays around a word: most is paper, and a little is ink. */
const [PAPER_RANK, INK_RANK] = [0.7, 0.03];

export interface WordInk {
  ink: Ink;
  /** Where it lies in the picture. */
  left: number;
  top: number;
  /** The part of the picture, as it is. */
  part: GrayImage;
  /** The grays of the paper and of the ink. */
  paper: number;
  dark: number;
}

/** With so many pixels around the box. `undefined` for an empty one. */
export function wordInk({ data, width, height }: GrayImage, box: PixelBox, margin: number): WordInk | undefined {
  const [left, top] = [Math.max(0, box.x0 - margin), Math.max(0, box.y0 - margin)];
  const [across, down] = [Math.min(width, box.x1 + margin) - left, Math.min(height, box.y1 + margin) - top];
  if (across <= 0 || down <= 0) return undefined;
  const part = new Uint8Array(across * down);
  for (let y = 0; y < down; y++) {
    const from = (top + y) * width + left;
    part.set(data.subarray(from, from + across), y * across);
  }
  const grays = part.slice().sort();
  const [paper, dark] = [PAPER_RANK, INK_RANK].map((rank) => grays[Math.floor(rank * grays.length)]);
  const size = { width: across, height: down };
  const ink = part.map((gray) => (gray < (paper + dark) / 2 ? 1 : 0));
  return { ink: { data: ink, ...size }, left, top, part: { data: part, ...size }, paper, dark };
}
