import { expect, test } from 'vitest';
import { stampBates, stampHeaderFooter, stampWatermark } from '../../editing/marks/page-marks.ts';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { withRenderDocument } from '../with-render-document.ts';
import { findBlankPagesBeneathMarks } from './blank-pages.ts';

test('the empty backs of a scan are found after all pages were numbered and marked as a draft, but no sheet that parts annexes', async () => {
  const doc = await createPdf();
  for (let index = 0; index < 5; index++) doc.addPage([600, 800]);
  doc.getPage(0).drawText('Bewohnerakte');
  doc.getPage(2).drawLine({ start: { x: 100, y: 400 }, end: { x: 300, y: 420 } });
  const number = { prefix: 'AKTE-', suffix: '', start: 1, digits: 4, size: 9, margin: 28 };
  await stampBates(doc, { ...number, position: 'footer', slot: 'right' });
  await stampWatermark(doc, { text: 'ENTWURF', size: 60, angle: 45, opacity: 0.2, color: [0.7, 0.1, 0.2] });
  const texts = { left: '', center: 'Anlage 3', right: '' };
  const look = { size: 40, margin: 28, color: [0, 0, 0] as [number, number, number], startNumber: 1 };
  await stampHeaderFooter(doc, { ...look, header: texts, footer: { ...texts, center: '' }, pages: [4] });
  const bytes = await savePdf(doc);
  const blank = await withRenderDocument({ open: openRenderDocument }, bytes, (proxy) =>
    findBlankPagesBeneathMarks({ bytes, proxy }),
  );
  expect(blank).toEqual([1, 3]);
});
