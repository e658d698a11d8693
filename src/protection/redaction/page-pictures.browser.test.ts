/*
 * Renders a scanned sheet at its own size and with its page shrunk to a quarter, and compares the
 * widths of the pictures in pixels.
 */
import { expect, test } from 'vitest';
import { scannedPdf } from '../../ocr/scan-fixture.ts';
import { modifyPdf } from '../../pdf/document.ts';
import { createRedactionRasterizer } from './page-pictures.ts';

test('a scanned sheet stays as readable whatever size its page claims, and small pages of common print their size', async () => {
  const sheet = { width: 420, height: 300, left: 40, top: 60, size: 11 };
  const scan = await scannedPdf([{ lines: Array(8).fill('Der Mieter übernimmt die laufenden Reparaturen') }], sheet);
  const widthOf = async (bytes: Uint8Array) => {
    const rasterizer = await createRedactionRasterizer(bytes);
    const { jpeg } = await rasterizer.render(0, []);
    await rasterizer.close();
    return (await createImageBitmap(new Blob([new Uint8Array(jpeg)]))).width;
  };
  // 420 points at the default 200 dpi: 1166.7, so 1167 pixels.
  const usual = Math.ceil((420 * 200) / 72);
  expect(await widthOf(scan)).toBe(usual);
  const small = await modifyPdf(scan, (doc) => doc.getPage(0).scale(1 / 4, 1 / 4));
  // Without enlargement the small page would be about 292 pixels wide, a deviation of 0.75.
  expect(Math.abs((await widthOf(small)) / usual - 1)).toBeLessThan(0.5);
});
