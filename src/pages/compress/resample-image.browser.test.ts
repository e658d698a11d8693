/*
 * Sends small pictures with a known pattern to the worker and reads pixels of the returned JPEG.
 * Most checks only need to know which corners are dark, which shows at once whether a picture was
 * turned, cut or expanded wrongly. The last test compares the gray file with the coloured one made
 * from the same request.
 */
import { expect, test } from 'vitest';
import { concatBytes, fromHex } from '../../formats/bytes.ts';
import { encodeCanvas } from '../../pdf/raster/page-canvas.ts';
import type { PixelArea, PixelSize, ResampleSource } from './compress-document.ts';
import { resampleImage } from './resample-image.ts';

const SIZE = { width: 200, height: 200 };
const REQUEST = { sourceSize: SIZE, targetSize: SIZE, quality: 0.8, isGray: false };
/** An Exif segment that says "turn by 90 degrees". */
const TURNED = fromHex('ffe10022 457869660000 4d4d002a00000008 0001 011200030000000100060000 00000000');

/** Whether the corners are dark: top left, top right, bottom left. */
async function darkCorners(source: ResampleSource, area?: PixelArea) {
  // The later `targetSize` replaces the one from the shared request. The points read below lie 5
  // pixels from the edges, away from blurred borders.
  const { bytes } = (await resampleImage({ source, ...REQUEST, area, targetSize: { width: 40, height: 40 } }))!;
  const context = new OffscreenCanvas(40, 40).getContext('2d')!;
  context.drawImage(await createImageBitmap(new Blob([bytes as Uint8Array<ArrayBuffer>])), 0, 0);
  return [
    [5, 5],
    [35, 5],
    [5, 35],
  ].map(([x, y]) => context.getImageData(x, y, 1, 1).data[1] < 128);
}

// The left half stays unpainted and turns black in a JPEG, so top left and bottom left are dark.
// Had the Exif note been obeyed, the dark half would be on top and the result true, true, false.
test('a photo is not turned by what its camera noted', async () => {
  const canvas = Object.assign(document.createElement('canvas'), SIZE);
  const context = canvas.getContext('2d')!;
  context.fillStyle = 'white';
  context.fillRect(100, 0, 100, 200);
  const jpeg = await encodeCanvas(canvas, 'image/jpeg');
  // The segment goes right behind the two bytes that start every JPEG.
  const bytes = concatBytes(jpeg.subarray(0, 2), TURNED, jpeg.subarray(2));
  expect(await darkCorners({ kind: 'jpeg', bytes })).toEqual([true, false, true]);
  // The area counts in pixels of the source and holds only white.
  const rightHalf = { left: 100, top: 0, width: 100, height: 200 };
  expect(await darkCorners({ kind: 'jpeg', bytes }, rightHalf)).toEqual([false, false, false]);
});

test.each([1, 3] as const)('plain pixels of %i components', async (components) => {
  // The first 100 rows stay 0 and the rest becomes 255, so only the upper corners are dark.
  const pixels = new Uint8Array(200 * 200 * components).fill(255, 200 * 100 * components);
  expect(await darkCorners({ kind: 'raw', pixels, components })).toEqual([true, true, false]);
});

test('a damaged photo gives nothing', async () => {
  // Breaks off right after the marker of a segment.
  const source = { kind: 'jpeg', bytes: fromHex('ffd8ffe1') } as const;
  expect(await resampleImage({ source, ...REQUEST })).toBeUndefined();
});

/** Of a picture file, as shades of red. */
async function shadesOf(jpeg: Uint8Array, { width, height }: PixelSize) {
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  context.drawImage(await createImageBitmap(new Blob([jpeg as Uint8Array<ArrayBuffer>])), 0, 0);
  return context.getImageData(0, 0, width, height).data.filter((_, index) => index % 4 === 0);
}

// 61 × 143 doesn't fill whole blocks of 8 pixels, and 1 × 1 is the smallest picture there is.
test.each([
  [200, 200],
  [61, 143],
  [1, 1],
])('a gray picture of %i × %i pixels stays gray, looks the same and is smaller', async (width, height) => {
  // Dark rings around (30, 50): distances 0 to 9 give 20, up to 40 a light shade from 200 to 206,
  // then dark again.
  const pixels = Uint8Array.from({ length: width * height }, (_, at) => {
    return Math.hypot((at % width) - 30, at / width - 50) % 40 < 9 ? 20 : 200 + (at % 7);
  });
  const size = { width, height };
  const request = {
    source: { kind: 'raw', pixels, components: 1 },
    ...REQUEST,
    sourceSize: size,
    targetSize: size,
  } as const;
  const [colored, gray] = [(await resampleImage(request))!, (await resampleImage({ ...request, isGray: true }))!];
  expect([colored.components, gray.components]).toEqual([3, 1]);
  expect(gray.bytes.length).toBeLessThan(0.95 * colored.bytes.length);
  const [before, after] = [await shadesOf(colored.bytes, size), await shadesOf(gray.bytes, size)];
  // Shades are whole numbers, so no pixel may differ by more than 2.
  expect(Math.max(...before.map((shade, at) => Math.abs(shade - after[at])))).toBeLessThan(3);
});
