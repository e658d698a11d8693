/*
 * Draws a scan, writes a text layer for all but some of its lines, and expects the search to give
 * the places of just those lines. The words are not recognised but computed from the measures the
 * scan is drawn with, so the layer lies where the letters are. A browser is needed because the
 * scan is drawn on a canvas.
 */
import { expect, test } from 'vitest';
import { modifyPdf } from '../pdf/document.ts';
import type { Rect } from '../pdf/geometry/rect.ts';
import { openRenderDocument } from '../pdf/render-document.ts';
import { SCAN, scannedPdf } from './scan-fixture.ts';
import { addOcrTextLayers } from './text-layer.ts';
import { findUnreadLines } from './unread-lines.ts';

const { left, top, size, height } = SCAN;
const LINES = ['Name und Anschrift', 'yusuf@example.com', 'Mit besten Wünschen'];

test.each([
  [[0, 1, 2], []],
  [[0, 2], [1]],
])('of a scan with the recognised lines %j, the unread ones are %j', async (read, unread) => {
  // The scan is measured from above, the PDF from below: row 0 stands at 200 - 60 = 140, and row 1
  // is 27 points lower, at 113.
  const baselineOf = (row: number) => height - top - row * size * 1.5;
  const words = read.map((row) => {
    const baseline = baselineOf(row);
    const rect: Rect = [left, baseline, left + 170, baseline + size];
    return { text: LINES[row], confidence: 90, x0: left, x1: left + 170, baseline, size, rect };
  });
  const bytes = await modifyPdf(await scannedPdf([{ lines: LINES }]), (doc) =>
    addOcrTextLayers(doc, [{ page: 1, turn: 0, words, confidence: 90, isIllegible: false }]),
  );
  const proxy = await openRenderDocument(bytes);
  const found = await findUnreadLines(proxy, 1);
  await proxy.loadingTask.destroy();
  // Turns `baselineOf` round: a lower edge within half a line, 13.5 points, of a baseline still
  // gives its row.
  const rows = found.map(([x1, y1]) => [Math.abs(x1 - left) < 3, Math.round((height - top - y1) / (size * 1.5))]);
  expect(rows).toEqual(unread.map((row) => [true, row]));
});

test('unread lines of a sheet whose page is a quarter as large are found, too', async () => {
  const sheet = { width: 500, height: 300, left: 40, top: 60, size: 11 };
  const text = Array.from({ length: 8 }, () => 'Nora Beispielhaus übernimmt die laufenden Reparaturen');
  // Row 3 stands at (300 - 60 - 49.5) / 4 = 47.625 on the small page.
  const footOf = (row: number) => (sheet.height - sheet.top - row * sheet.size * 1.5) / 4;
  const [x0, x1, size, unread] = [10, 80, sheet.size / 4, 3];
  const words = text.flatMap((line, row) => {
    const rect: Rect = [x0, footOf(row), x1, footOf(row) + size];
    return row === unread ? [] : [{ text: line, confidence: 90, x0, x1, baseline: footOf(row), size, rect }];
  });
  const bytes = await modifyPdf(await scannedPdf([{ lines: text }], sheet), async (doc) => {
    // The page shrinks before the layer is written, as the words are already in the small page's
    // points. Afterwards it would shrink them a second time.
    doc.getPage(0).scale(1 / 4, 1 / 4);
    await addOcrTextLayers(doc, [{ page: 1, turn: 0, words, confidence: 90, isIllegible: false }]);
  });
  const proxy = await openRenderDocument(bytes);
  const found = await findUnreadLines(proxy, 1);
  await proxy.loadingTask.destroy();
  expect(found).toHaveLength(1);
  const [left, bottom] = found[0];
  // Rows are 4.125 points apart here, so a distance below 1.5 cannot belong to a neighbouring
  // line.
  expect(Math.hypot(left - x0, bottom - footOf(unread))).toBeLessThan(1.5);
});
