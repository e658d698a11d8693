/** The pixels of one page after another, read into the same memory: new memory can take longer than drawing a page. */

import type { PageCanvas } from './page-canvas.ts';
import type { Pixels } from './pixels.ts';

async function copyFrame(canvas: CanvasImageSource, data: Uint8ClampedArray<ArrayBuffer>): Promise<void> {
  const frame = new VideoFrame(canvas, { timestamp: 0 });
  await frame.copyTo(data, { format: 'RGBA' }).finally(() => frame.close());
}

/** Safari takes no notice of the format that is asked for, and gives blue before red. */
async function copiesRedFirst(): Promise<boolean> {
  const canvas = new OffscreenCanvas(2, 2);
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#f00';
  context.fillRect(0, 0, 2, 2);
  const data = new Uint8ClampedArray(16);
  await copyFrame(canvas, data);
  return data[0] > data[2];
}

export class PixelBuffer {
  /** Whether frames, which are the quicker way, can be read here. */
  #readsFrames?: Promise<boolean>;
  #data = new Uint8ClampedArray(0);
  #isWhite = false;

  /** Gives pixels that stay as they are until the next call. */
  async read({ canvas, context }: Pick<PageCanvas, 'canvas' | 'context'>): Promise<Pixels> {
    const { width, height } = canvas;
    const data = this.#sized(width * height);
    this.#isWhite = false;
    this.#readsFrames ??= copiesRedFirst().catch(() => false);
    const isRead =
      (await this.#readsFrames) &&
      (await copyFrame(canvas, data).then(
        () => true,
        () => false,
      ));
    if (!isRead) data.set(context.getImageData(0, 0, width, height).data);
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
