/** Pixels as the file that the engine reads quickest: a TIFF that isn't packed. With a PNG a page takes a third longer. */

import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import type { Pixels } from '../../pdf/raster/pixels.ts';
import type { PixelBox } from '../words/words.ts';

/** Header, eight entries, and the end of the directory. */
const DATA_AT = 8 + 2 + 8 * 12 + 4;
const LONG = 4;

/**
 * Halfway between how light a colour looks and its darkest part: orange letters on white paper are too light for the
 * engine by the one, black letters on yellow paper too dark by the other.
 */
const grayOf = (red: number, green: number, blue: number) =>
  (0.299 * red + 0.587 * green + 0.114 * blue + Math.min(red, green, blue)) / 2;

export function toReadableGray({ data: colors, width, height }: Pixels): GrayImage {
  const data = new Uint8Array(width * height);
  for (let pixel = 0, at = 0; pixel < data.length; pixel++, at += 4) {
    data[pixel] = grayOf(colors[at], colors[at + 1], colors[at + 2]);
  }
  return { data, width, height };
}

export function pictureFile({ data, width }: GrayImage, box: PixelBox): Uint8Array<ArrayBuffer> {
  const { x0, y0, x1, y1 } = box;
  const size = (x1 - x0) * (y1 - y0);
  const entries = [
    [256, x1 - x0],
    [257, y1 - y0],
    [258, 8], // bits per sample
    [259, 1], // not packed
    [262, 1], // gray from black
    [273, DATA_AT],
    [277, 1],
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
  for (let y = y0, to = DATA_AT; y < y1; y++, to += x1 - x0) {
    file.set(data.subarray(y * width + x0, y * width + x1), to);
  }
  return file;
}
