/*
 * Reads a finished PDF back with pdf.js, both as text and as drawing operators.
 */
import { OPS } from 'pdfjs-dist';
import { expect, test } from 'vitest';
import { openRenderDocument } from '../render-document.ts';
import { textToPdf } from './text-to-pdf.ts';

test('letters and signs that the program’s type lacks are on the page and in its text', async () => {
  const doc = await openRenderDocument(await textToPdf('Café → Ελλάδα\n你好 ✓'));
  const page = await doc.getPage(1);
  const { items } = await page.getTextContent();
  expect(items.map((item) => ('str' in item ? item.str : '')).join('')).toMatch(/Café\s*→\s*Ελλάδα\s*你好\s*✓/);
  const { fnArray } = await page.getOperatorList();
  // More than two image masks must be painted, so the signs are visible and not merely found in
  // the text.
  expect(fnArray.filter((operator) => operator === OPS.paintImageMaskXObject).length).toBeGreaterThan(2);
});
