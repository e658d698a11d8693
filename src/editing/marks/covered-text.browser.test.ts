/*
 * Builds a three-page document in memory, renders it, and asks findCoveredPage which page a
 * centred footer would be written over. The first page has text near the top, the second along the
 * bottom, the third along the edge that becomes its bottom once it is turned.
 */
import { degrees } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { findCoveredPage } from './covered-text.ts';
import type { HeaderFooterOptions } from './page-marks.ts';

const NONE = { left: '', center: '', right: '' };
const MARK: HeaderFooterOptions = {
  header: NONE,
  footer: { ...NONE, center: 'Seite {seite} von {seiten}' },
  size: 9,
  margin: 28,
  startNumber: 1,
  color: [0, 0, 0],
};

// At margin 28 the mark spans 806.8 to 814 from the top and the bank line about 805.6 to 812, so
// they overlap. Margin 45 ends the mark at 797, above that line.
test('a footer over one of the page’s own is found, also on a turned page, and none beside or above it', async () => {
  const pdf = await createPdf();
  pdf.addPage([595, 842]).drawText('Nur oben', { x: 60, y: 780, size: 11 });
  pdf.addPage([595, 842]).drawText('Bank: DE12 3456', { x: 260, y: 30, size: 8 });
  const turned = pdf.addPage([595, 842]);
  turned.setRotation(degrees(90));
  turned.drawText('Bank: DE12 3456', { x: 567, y: 390, size: 8, rotate: degrees(90) });
  const proxy = await openRenderDocument(await savePdf(pdf));
  const find = (change: Partial<HeaderFooterOptions>) =>
    findCoveredPage(proxy, { ...MARK, ...change }, new AbortController().signal);
  expect(await find({})).toBe(1);
  expect(await find({ pages: [0, 2] })).toBe(2);
  expect(await find({ margin: 45 })).toBeUndefined();
  expect(await find({ footer: { ...NONE, right: 'Seite {seite}' } })).toBeUndefined();
  await proxy.loadingTask.destroy();
});
