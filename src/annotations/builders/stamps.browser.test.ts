/*
 * Stamps an empty page, saves and reloads the document, and reads back the text that its first
 * annotation draws. So the check covers the appearance as it was stored, not what the builder held
 * in memory.
 */
import { expect, test } from 'vitest';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { drawnText } from '../../pdf/annotations/drawn-text.ts';
import { createPdf, loadPdf, savePdf } from '../../pdf/document.ts';
import { addStampAnnotation } from './stamps.ts';

test.each([
  // Letters are drawn from left to right.
  ['محمد', 'دمحم, '],
  ['Ju\u0308rgen', 'Jürgen, '],
])('a stamp shows the name of "%s"', async (author, expected) => {
  const pdf = await createPdf();
  pdf.addPage([300, 300]);
  await addStampAnnotation(pdf, 0, [150, 100], 'Final', { author });
  const saved = await loadPdf(await savePdf(pdf));
  expect(drawnText(saved, pageAnnots(saved.getPage(0))[0])).toContain(expected);
});
