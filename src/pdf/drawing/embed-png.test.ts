/*
 * Encodes tiny PNGs with chosen row filters, sends them through the PDF code and compares what
 * outside tools read back with the values that went in. The encoder filters rows itself, because
 * the embedding passes filtered rows on and has to cope with each filter, above all in the first
 * row, where nothing lies above. Pixel values come from a formula, so the expected picture is
 * computed and not stored.
 */
import { deflateSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { runJudge } from '../../../scripts/judges/judge.ts';
import { popplerPicture } from '../../../scripts/judges/pdf-judges.ts';
import { concatBytes, decodeLatin1, encodeLatin1 } from '../../formats/bytes.ts';
import { createPdf } from '../document.ts';
import { embedPng } from './embed-png.ts';
import { imagesToPdf } from './images-to-pdf.ts';

const WIDTH = 12;
const HEIGHT = 10;

function chunk(name: string, data: Uint8Array): Uint8Array {
  const length = new Uint8Array(4);
  new DataView(length.buffer).setUint32(0, data.length);
  // Nobody here looks at the checksum.
  return concatBytes(length, encodeLatin1(name), data, new Uint8Array(4));
}

/** What each filter expects of a value, from those left of it, above, and above on the left. */
const PREDICTIONS = [
  () => 0,
  (left: number) => left,
  (_left: number, up: number) => up,
  (left: number, up: number) => (left + up) >> 1,
  (left: number, up: number, corner: number) => {
    // On a tie `indexOf` takes the first, in the order left, up, corner, as the PNG format
    // demands. With left 0, up 15 and corner 10 the estimate is 5, the distances are 5, 10 and 5,
    // and left wins.
    const distances = [left, up, corner].map((value) => Math.abs(left + up - corner - value));
    return [left, up, corner][distances.indexOf(Math.min(...distances))];
  },
];

/** Each row has another filter; `first` is that of the first one. */
function makePng(colorType: number, size: number, first: number, value: (index: number) => number): Uint8Array {
  const at = (row: number, column: number) => (row < 0 || column < 0 ? 0 : value(row * WIDTH * size + column));
  const rows = Array.from({ length: HEIGHT }, (_, row) => {
    const filter = (first + row) % 5;
    const filtered = Array.from({ length: WIDTH * size }, (_, column) => {
      const around = [at(row, column - size), at(row - 1, column), column < size ? 0 : at(row - 1, column - size)];
      // Differences may be negative; `Uint8Array.of` wraps them modulo 256. With one value per
      // pixel, 3 after 222 on the left gives -219, stored as 37.
      return at(row, column) - PREDICTIONS[filter](around[0], around[1], around[2]);
    });
    return Uint8Array.of(filter, ...filtered);
  });
  const header = Uint8Array.of(0, 0, 0, WIDTH, 0, 0, 0, HEIGHT, 8, colorType, 0, 0, 0);
  // Color number n is the gray 255 - n, so mixing up numbers and colors would show.
  const palette = Uint8Array.from({ length: 768 }, (_, index) => 255 - Math.floor(index / 3));
  return concatBytes(
    Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10),
    chunk('IHDR', header),
    ...(colorType === 3 ? [chunk('PLTE', palette)] : []),
    chunk('IDAT', deflateSync(concatBytes(...rows))),
    chunk('IEND', new Uint8Array()),
  );
}

/** The picture's own pixels, three bytes each. */
async function pixelsIn(pdf: Uint8Array): Promise<number[]> {
  const { files } = await runJudge('pdfimages', ['a.pdf', 'a'], { 'a.pdf': pdf });
  // A PPM has a text header before its pixels, so the last 12 * 10 * 3 = 360 bytes are counted
  // from the end.
  return [...files['a-000.ppm'].subarray(-WIDTH * HEIGHT * 3)];
}

const shade = (index: number) => (index * 37) % 256;

test.each([
  ['gray', 0, 1, (pixel: number, _band: number) => shade(pixel)],
  ['colors', 2, 3, (pixel: number, band: number) => shade(pixel * 3 + band)],
  ['a palette', 3, 1, (pixel: number) => 255 - shade(pixel)],
  ['full opacity', 6, 4, (pixel: number, band: number) => shade(pixel * 4 + band)],
])('a PNG with %s keeps every pixel, whichever filters its rows have', async (_name, colorType, size, expected) => {
  // Every fourth value is the opacity. At 255 throughout, the mask must be dropped, which is why
  // no /SMask may appear below.
  const value = (index: number) => (colorType === 6 && index % 4 === 3 ? 255 : shade(index));
  const pixels = Array.from({ length: WIDTH * HEIGHT * 3 }, (_, index) => expected(Math.floor(index / 3), index % 3));
  for (const first of PREDICTIONS.keys()) {
    const pdf = await imagesToPdf([{ bytes: makePng(colorType, size, first, value) }], 'image');
    expect(await pixelsIn(pdf)).toEqual(pixels);
    expect(decodeLatin1(pdf)).not.toContain('/SMask');
  }
});

test('a PNG that is half transparent lets the page shine through', async () => {
  const png = makePng(4, 2, 4, (index) => (index % 2 ? 128 : 0));
  const { pixels } = (await popplerPicture(await imagesToPdf([{ bytes: png }], 'image'), WIDTH))!;
  // Black at an opacity of 128 over white paper gives 255 - 128 = 127 everywhere.
  expect(new Set(pixels)).toEqual(new Set([127]));
});

test('a damaged PNG is refused', async () => {
  // 30 bytes hold the whole IHDR data but no IDAT, so the fast way gives up and the library's own
  // reader has to refuse the file.
  const png = makePng(2, 3, 0, shade);
  await expect(createPdf().then((doc) => embedPng(doc, png.subarray(0, 30)))).rejects.toThrow();
});
