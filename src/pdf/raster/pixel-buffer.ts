/** The pixels of one page after another, read into the same memory: new memory can take longer than drawing a page. */

import type { PageCanvas } from './page-canvas.ts';
import type { Pixels } from './pixels.ts';

export class PixelBuffer {
  #data = new Uint8ClampedArray(0);
  #isWhite = false;

  /** Gives pixels that stay as they are until the next call. */
  async read({ canvas, context }: Pick<PageCanvas, 'canvas' | 'context'>): Promise<Pixels> {
    const { width, height } = canvas;
    const data = this.#sized(width * height);
    this.#isWhite = false;
    try {
      const frame = new VideoFrame(canvas, { timestamp: 0 });
      await frame.copyTo(data, { format: 'RGBA' }).finally(() => frame.close());
    } catch {
      // Not every browser gives a frame's pixels in this order.
      data.set(context.getImageData(0, 0, width, height).data);
    }
    return { width, height, data };
  }

  /** Only to be read: the next page may get the same. */
  white(width: number, height: number): Pixels {
    const data = this.#sized(width * height);
    if (!this.#isWhite) data.fill(255);
    this.#isWhite = true;
    return { width, height, data };
  }

  #sized(pixels: number): Uint8ClampedArray<ArrayBuffer> {
    if (this.#data.length !== 4 * pixels) {
      this.#data = new Uint8ClampedArray(4 * pixels);
      this.#isWhite = false;
    }
    return this.#data;
  }
}
