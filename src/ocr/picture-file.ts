/** Pixels as the file that the engine reads quickest: a TIFF that isn't packed. With a PNG a page takes a third longer. */

import type { Pixels } from '../pdf/raster/pixels.ts';
import type { PixelBox } from './words.ts';

/** Header, eight entries, and the end of the directory. */
const DATA_AT = 8 + 2 + 8 * 12 + 4;
const LONG = 4;

/** Colour is kept, because pale orange letters would be too light as gray. */
function hasColor({ width, data }: Pixels, { y0, y1 }: PixelBox): boolean {
  for (let at = y0 * width * 4, end = y1 * width * 4; at < end; at += 4) {
    if (data[at] !== data[at + 1] || data[at] !== data[at + 2]) return true;
  }
  return false;
}

export function pictureFile(pixels: Pixels, box: PixelBox): Uint8Array<ArrayBuffer> {
  const { x0, y0, x1, y1 } = box;
  const channels = hasColor(pixels, box) ? 3 : 1;
  const size = (x1 - x0) * (y1 - y0) * channels;
  const entries = [
    [256, x1 - x0],
    [257, y1 - y0],
    [258, 8], // bits per sample
    [259, 1], // not packed
    [262, channels === 3 ? 2 : 1], // RGB, or gray from black
    [273, DATA_AT],
    [277, channels],
    [279, size],
  ];
  const file = new Uint8Array(DATA_AT + size);
  const view = new DataView(file.buffer);
  file.set([0x49, 0x49, 0x2a, 0, 8, 0, 0, 0, entries.length]);
  for (const [index, [tag, value]] of entries.entries()) {
    const at = 10 + 12 * index;
    view.setUint16(at, tag, true);
    view.setUint16(at + 2, LONG, true);
    view.setUint32(at + 4, 1, true);
    view.setUint32(at + 8, value, true);
  }
  const { width, data } = pixels;
  for (let y = y0, to = DATA_AT; y < y1; y++) {
    for (let from = (y * width + x0) * 4, end = (y * width + x1) * 4; from < end; from += 4) {
      file[to++] = data[from];
      if (channels === 1) continue;
      file[to++] = data[from + 1];
      file[to++] = data[from + 2];
    }
  }
  return file;
}
