/*
 * Draws a black strip along the right of a page at a pixel ratio of 8/7, looks for its left edge
 * in the canvas and compares that place with where the viewport puts it.
 */
import { rgb } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { setZoom } from '../view-commands.ts';
import { makePages, openTestDocument, pageDrawn, showDocument } from '../view-fixture.tsx';

test('on a screen with an uneven pixel ratio, a page is drawn where fields and tools expect it', async () => {
  const ratio = window.devicePixelRatio;
  window.devicePixelRatio = 8 / 7;
  const bytes = await makePages([[424.5, 600]], (pdf) =>
    pdf.getPage(0).drawRectangle({ x: 400, y: 0, width: 24.5, height: 600, color: rgb(0, 0, 0) }),
  );
  const doc = await openTestDocument(bytes);
  const shown = await showDocument(doc);
  setZoom(doc.id, '1');
  const { div, viewport } = await pageDrawn(shown.entry, 1);
  const canvas = div.querySelector('canvas')!;
  const row = canvas.getContext('2d')!.getImageData(0, 100, canvas.width, 1).data;
  // A pixel takes four bytes: only its red value, at every fourth index, is tested, and the index
  // divided by 4 is the column.
  const edge = row.findIndex((value, at) => at % 4 === 0 && value < 128) / 4;
  const seen = (edge / canvas.width) * canvas.getBoundingClientRect().width;
  expect(Math.abs(seen - viewport.convertToViewportPoint(400, 0)[0])).toBeLessThan(1.5);
  expect(viewport.width - div.clientWidth).toBeLessThan(1);
  shown.close();
  window.devicePixelRatio = ratio;
});
