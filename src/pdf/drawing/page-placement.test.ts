/*
 * Checks the translation between places as seen on a turned page and the page's own space, then
 * the order of content streams when something is drawn beneath. The pages have a crop box that
 * doesn't start at 0, so a forgotten offset shows up in the numbers.
 */
import { degrees, PDFArray, type PDFImage, type PDFPage } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { readPageContent } from '../content/page-content.ts';
import { createPdf } from '../document.ts';
import {
  centeredRect,
  drawImageFitted,
  drawUnderContent,
  pageFrame,
  pageRotation,
  rotatedPlacement,
} from './page-placement.ts';

async function turnedPage(angle: number): Promise<PDFPage> {
  const page = (await createPdf()).addPage([400, 600]);
  page.setRotation(degrees(angle));
  page.setCropBox(10, 20, 300, 500);
  return page;
}

// The visible part reaches from (10, 20) to (310, 520). Turned by 450, which is 90, the point
// (100, 50) becomes (310 - 50, 20 + 100) = (260, 120).
test.each([
  [0, 0, [110, 70]],
  [450, 90, [260, 120]],
  [180, 180, [210, 470]],
  [-90, 270, [60, 420]],
])('turned by %i: a point as seen is found in the page', async (angle, rotation, point) => {
  const page = await turnedPage(angle);
  const frame = pageFrame(page);
  expect(pageRotation(page)).toBe(rotation);
  expect([frame.w, frame.h]).toEqual(rotation % 180 ? [500, 300] : [300, 500]);
  expect(frame.toUser(100, 50)).toEqual(point);
});

test.each([
  [0, { x: 100, y: 200, width: 200, height: 50, rotate: 0 }],
  [90, { x: 300, y: 200, width: 50, height: 200, rotate: 90 }],
  [180, { x: 300, y: 250, width: 200, height: 50, rotate: 180 }],
  [270, { x: 100, y: 250, width: 50, height: 200, rotate: 270 }],
])('content stands upright in a rectangle on a page turned by %i', (rotation, placement) => {
  expect(rotatedPlacement([100, 200, 300, 250], rotation)).toEqual(placement);
});

test('an image keeps its shape and sits in the middle', async () => {
  const page = await turnedPage(90);
  expect(centeredRect(page, [100, 100], 40, 10)).toEqual([95, 80, 105, 120]);
  const drawn: unknown[] = [];
  // Replaced on this one page, so that the options are recorded and an image with nothing but a
  // size will do.
  page.drawImage = (_image, options) => void drawn.push(options);
  drawImageFitted(page, { width: 200, height: 100 } as PDFImage, [0, 0, 100, 100]);
  // The scale is min(100 / 200, 100 / 100) = 0.5, so 100 by 50 as seen. In the page's space that
  // covers 25 to 75 across, and a turn by 90 starts at its right edge, x = 75.
  expect(drawn).toEqual([{ x: 75, y: 0, width: 100, height: 50, rotate: degrees(90), opacity: 1 }]);
});

test('what is drawn beneath stays there, what comes next is on top again', async () => {
  const doc = await createPdf();
  const page = doc.addPage();
  page.drawText('Mitte');
  await drawUnderContent(page, () => page.drawText('Unten'));
  // If the page went on writing into the stream beneath, this would come before "Mitte".
  page.drawText('Oben');
  const order = Array.from(decodeLatin1(readPageContent(doc, page)).matchAll(/<([0-9A-F]+)> Tj/g), ([, hex]) => hex);
  const hex = (text: string) =>
    Array.from(text, (letter) => letter.charCodeAt(0).toString(16))
      .join('')
      .toUpperCase();
  expect(order).toEqual(['Unten', 'Mitte', 'Oben'].map(hex));
  expect(page.node.Contents()).toBeInstanceOf(PDFArray);
});
