import { PDFDocument } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import type { TextStyle } from '../rich-text/rich-runs.ts';
import { addOwnText, readOwnTexts } from './own-text.ts';
import { isDrawnBy, ownTextAtPoint, placeOwnTexts } from './own-text-hits.ts';

const style: TextStyle = { font: { family: 'sans', bold: false, italic: false }, size: 10, color: [0, 0, 0] };

async function placed(angle: number, width?: number) {
  const document = await PDFDocument.create();
  const page = document.addPage([600, 800]);
  page.drawText('Gedruckt', { x: 100, y: 300, size: 10 });
  await addOwnText(document, 0, [200, 400], 'eins zwei drei vier', style, angle, 'own', { width });
  return placeOwnTexts(readOwnTexts(document, 0), readPageRuns(document, page));
}

test.each([
  {
    name: 'the line',
    angle: 0,
    width: undefined,
    hits: [[240, 403]],
    misses: [
      [240, 380],
      [320, 403],
      [110, 303],
    ],
  },
  { name: 'the second line of a wrapped text', angle: 0, width: 45, hits: [[210, 390]], misses: [[260, 390]] },
  { name: 'a text on a turned page', angle: 90, width: undefined, hits: [[197, 440]], misses: [[240, 403]] },
])('a press finds $name', async ({ angle, width, hits, misses }) => {
  const texts = await placed(angle, width);
  for (const [x, y] of hits) expect(ownTextAtPoint(texts, [x, y])?.id).toBe('own');
  for (const [x, y] of misses) expect(ownTextAtPoint(texts, [x, y])).toBeNull();
});

test('items of own texts are told from those of the page', async () => {
  const texts = await placed(0, 45);
  const item = (x: number, y: number) => ({
    str: 'x',
    transform: [10, 0, 0, 10, x, y],
    width: 5,
    height: 10,
    fontName: 'f',
  });
  expect(
    isDrawnBy(
      texts.flatMap(({ runs }) => runs),
      item(200, 387.5),
    ),
  ).toBe(true);
  expect(
    isDrawnBy(
      texts.flatMap(({ runs }) => runs),
      item(100, 300),
    ),
  ).toBe(false);
});
