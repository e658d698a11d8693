/** Pixels that were worked on outside a canvas, and the same as a picture file. */

import { encodeCanvas } from './page-canvas.ts';

export interface Pixels {
  width: number;
  height: number;
  /** Red, green, blue and alpha, row by row from the top left. */
  data: Uint8ClampedArray<ArrayBuffer>;
}

export async function encodePixels(
  { width, height, data }: Pixels,
  type: 'image/png' | 'image/jpeg',
  quality?: number,
) {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  try {
    const context = canvas.getContext('2d', { willReadFrequently: true });
    if (!context) throw new Error('Für das Bild reicht der Speicher nicht.');
    context.putImageData(new ImageData(data, width, height), 0, 0);
    return await encodeCanvas(canvas, type, quality);
  } finally {
    canvas.width = 0;
  }
}
