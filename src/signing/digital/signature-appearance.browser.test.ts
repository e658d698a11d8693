/*
 * Builds a stamp with one Latin and one Arabic row, draws it on a page, saves the file and reads
 * the page's text back through the rendering engine, so both rows must survive as real,
 * extractable text.
 */
import { drawObject, PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { buildSignatureAppearance } from './signature-appearance.ts';

test('the stamp names a signer in letters of any script', async () => {
  const pdf = await createPdf();
  const page = pdf.addPage([300, 100]);
  const lines = [
    { text: 'Digital signiert von', muted: true },
    { text: 'محمد', strong: true },
  ];
  page.node.setXObject(PDFName.of('Stamp'), await buildSignatureAppearance(pdf, 200, 60, lines));
  page.pushOperators(drawObject('Stamp'));
  const doc = await openRenderDocument(await savePdf(pdf));
  const { items } = await (await doc.getPage(1)).getTextContent();
  await doc.loadingTask.destroy();
  // Entries without a string, and empty ones, are dropped before the comparison; the order of the
  // rows still counts.
  expect(items.map((item) => ('str' in item ? item.str : '')).filter(Boolean)).toEqual([
    'Digital signiert von',
    'محمد',
  ]);
});
