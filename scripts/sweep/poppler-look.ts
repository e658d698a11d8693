/** Whether a converted file looks as its original, to a reader that isn't the program's own. */

import { loadPdf } from '../../src/pdf/document.ts';
import { popplerPicture } from '../judges/pdf-judges.ts';

const LONG_SIDE = 400;
/** Substitute fonts and fields drawn anew differ in their strokes; in the mean of a square only what is lost shows. */
const SQUARE_POINTS = 9;
const MIN_SQUARE_PIXELS = 4;
const CLEAR_DIFFERENCE = 48;
const TOLERATED_SHARE = 0.004;

async function squares(bytes: Uint8Array, side: number): Promise<number[] | undefined> {
  const picture = await popplerPicture(bytes, LONG_SIDE);
  if (!picture) return undefined;
  const { width, pixels } = picture;
  const means: number[] = [];
  for (const [index, value] of pixels.entries()) {
    const pixel = Math.floor(index / 3);
    const square = Math.floor(pixel / width / side) * Math.ceil(width / side) + Math.floor((pixel % width) / side);
    const at = square * 3 + (index % 3);
    means[at] = (means[at] ?? 0) + value / side ** 2;
  }
  return means;
}

export async function expectSamePicture(original: Uint8Array, changed: Uint8Array): Promise<void> {
  const { width, height } = (await loadPdf(changed)).getPage(0).getCropBox();
  const side = Math.max(MIN_SQUARE_PIXELS, Math.round((SQUARE_POINTS * LONG_SIDE) / Math.max(width, height)));
  const [before, after] = await Promise.all([original, changed].map((bytes) => squares(bytes, side)));
  if (!before) return;
  if (before.length !== after?.length) throw new Error('poppler draws the first page in another size, or not at all');
  const share =
    before.filter((value, index) => Math.abs(value - after[index]) > CLEAR_DIFFERENCE).length / before.length;
  if (share > TOLERATED_SHARE)
    throw new Error(`the first page looks different in ${(share * 100).toFixed(1)} % of its picture`);
}
