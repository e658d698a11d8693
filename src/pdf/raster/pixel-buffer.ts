/** The pixels of one page after another, read into the same memory: new memory can take longer than drawing a page. */

import type { PageCanvas } from './page-canvas.ts';
import type { Pixels } from './pixels.ts';

export class PixelBuffer {
  #data = new Uint8ClampedArray(0);

  /** Gives pixels that stay as they are until the next call. */
  async read({ canvas, context }: Pick<PageCanvas, 'canvas' | 'context'>): Promise<Pixels> {
    const { width, height } = canvas;
    const data = this.#sized(width * height);
    try {
      const frame = new VideoFrame(canvas, { timestamp: 0 });
      await frame.copyTo(data, { format: 'RGBA' }).finally(() => frame.close());
    } catch {
      // Not every browser gives a frame's pixels in this order.
      data.set(context.getImageData(0, 0, width, height).data);
    }
    return { width, height, data };
  }

  white(width: number, height: number): Pixels {
    return { width, height, data: this.#sized(width * height).fill(255) };
  }

  #sized(pixels: number): Uint8ClampedArray<ArrayBuffer> {
    if (this.#data.length !== 4 * pixels) this.#data = new Uint8ClampedArray(4 * pixels);
    return this.#data;
  }
}
